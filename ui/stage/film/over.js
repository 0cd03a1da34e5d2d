// The pictures of what lies over a film's ground: only as large as that is, and one for all frames
// that look the same.
import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { openPage } from './browser.js';
import { hidePage, inkBetween, moveTo, nextPicture, watchPage } from './in-page.js';

const STRETCH = 150; // frames that one page draws before it takes the next ones
const AHEAD = 2400; // frames: moving pictures of a long film would fill the disk

// Beside a picture, so that it has a see-through part: the browser saves others in another format, at
// which ffmpeg would begin anew in the middle of a piece.
const EDGE = 2;

const even = (v) => 2 * Math.floor(v / 2);

/** A box of whole, even pixels of the frame around [left, top, right, bottom]. */
function boxAround([left, top, right, bottom], { width, height }) {
  const x = Math.max(0, even(left));
  const y = Math.max(0, even(top));
  return {
    ...{ x, y, width: Math.min(even(width), even(right + 2)) - x },
    height: Math.min(even(height), even(bottom + 2)) - y,
  };
}

/** Saves the picture of a page as it is now. */
async function savePicture(page, file) {
  const png = await page.picture();
  if (png[25] !== 6) throw new Error('A picture is not see-through.'); // its kind of colours
  writeFileSync(file, png);
}

/** Parts the frames of `pieces` among the pages: [{a, b, piece, made}], `made` a promise of pictures. */
function stretchesOf(pieces) {
  const stretches = [];
  for (const piece of pieces) {
    const end = piece.from + piece.frames;
    for (let a = piece.from; a < end; a += STRETCH) {
      const { promise: made, ...settle } = Promise.withResolvers();
      made.catch(() => {});
      stretches.push({ a, b: Math.min(end, a + STRETCH), piece, made, ...settle });
    }
  }
  return stretches;
}

/** Lets each page take the next stretch as soon as it is done with one. */
async function share(pages, stretches, work) {
  const left = [...stretches];
  const take = async (page) => {
    for (let one = left.shift(); one; one = left.shift()) await work(page, one);
  };
  await Promise.all(pages.map(take));
}

/**
 * Draws what the page `file` shows over `pieces` {from, frames}, with several browsers. Answers {box,
 * blank, pictures(piece), drop(piece)}: where the pictures lie in the frame, a picture of nothing, and
 * those of a piece as [{frame, file}] once they are there, until it is dropped. Null when nothing is
 * ever to be seen.
 */
export async function drawOver(file, { browser, folder, film, workers: most, pieces }) {
  const url = pathToFileURL(file).href;
  const stretches = stretchesOf(pieces);
  if (!stretches.length) return null;
  const pages = await Promise.all(
    Array.from({ length: Math.min(most, stretches.length) }, () =>
      openPage(browser, folder, url, film),
    ),
  );
  const close = () => pages.forEach((page) => page.close());
  try {
    const inked = [];
    await Promise.all(pages.map((page) => page.run(watchPage, film.fps)));
    await share(pages, stretches, async (page, { a, b }) => {
      const box = await page.run(inkBetween, a, b);
      if (box) inked.push(box);
    });
    if (!inked.length) {
      close();
      return null;
    }
    const sides = [0, 1, 2, 3].map((i) => inked.map((box) => box[i]));
    const all = sides.map((side, i) => (i < 2 ? Math.min(...side) : Math.max(...side)));
    const box = boxAround(all, film);
    await Promise.all(
      pages.map(async (page) => {
        await page.resize({ width: box.width + EDGE, height: box.height });
        await page.run(moveTo, box.x, box.y);
      }),
    );

    const blank = join(folder, 'blank.png');
    await pages[0].run(hidePage, true);
    await savePicture(pages[0], blank);
    await pages[0].run(hidePage, false);

    let kept = 0; // frames whose pictures are there or on their way
    let goOn = Promise.withResolvers();
    const draw = async (page, { a, b, resolve }) => {
      while (kept >= AHEAD) await goOn.promise;
      kept += b - a;
      const made = [];
      let next = await page.run(nextPicture, a, b, true);
      for (; next; next = await page.run(nextPicture, next.frame + 1, b, false)) {
        const name = next.empty ? blank : join(folder, `over-${next.frame}.png`);
        if (!next.empty) await savePicture(page, name);
        made.push({ frame: next.frame, file: name });
      }
      resolve(made);
    };
    const drawn = share(pages, stretches, draw).finally(close);
    drawn.catch((error) => stretches.forEach(({ reject }) => reject(error)));
    const picturesOf = async (piece) => {
      const own = stretches.filter((one) => one.piece === piece);
      return (await Promise.all(own.map(({ made }) => made))).flat();
    };
    return {
      box,
      blank,
      pictures: picturesOf,
      async drop(piece) {
        for (const { file: name } of await picturesOf(piece)) if (name !== blank) rmSync(name);
        kept -= piece.frames;
        goOn.resolve();
        goOn = Promise.withResolvers();
      },
    };
  } catch (error) {
    close();
    throw error;
  }
}

// The pictures of what lies over a film's ground: only as large as that is, and one for all frames
// that look the same.
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { openPage } from './browser.js';
import { hidePage, inkBetween, moveTo, nextPicture, watchPage } from './in-page.js';

const STRETCH = 150; // frames that one page draws before it takes the next ones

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

/**
 * Draws the page `file` from frame `from` to `to` with several browsers. Answers {box, blank, pictures}:
 * where the pictures lie in the frame, a picture of nothing, and `pictures(a, b)` gives those of the
 * frames a to b as [{frame, file}] once they are there. Null when nothing is ever to be seen.
 */
export async function drawOver(file, { browser, folder, film, workers: most, from, to }) {
  const url = pathToFileURL(file).href;
  const workers = Math.min(most, Math.ceil((to - from) / STRETCH));
  const pages = await Promise.all(
    Array.from({ length: workers }, () => openPage(browser, folder, url, film)),
  );
  const close = () => pages.forEach((page) => page.close());
  try {
    const part = Math.ceil((to - from) / workers);
    const boxes = await Promise.all(
      pages.map(async (page, i) => {
        await page.run(watchPage, film.fps);
        const first = from + i * part;
        return first < to ? page.run(inkBetween, first, Math.min(to, first + part)) : null;
      }),
    );
    const inked = boxes.filter(Boolean);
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

    const stretches = [];
    for (let a = from; a < to; a += STRETCH)
      stretches.push({ a, b: Math.min(to, a + STRETCH), ...Promise.withResolvers() });
    for (const { promise } of stretches) promise.catch(() => {});
    const left = [...stretches];
    const draw = async (page) => {
      for (let one = left.shift(); one; one = left.shift()) {
        const made = [];
        let next = await page.run(nextPicture, one.a, one.b, true);
        for (; next; next = await page.run(nextPicture, next.frame + 1, one.b, false)) {
          const name = next.empty ? blank : join(folder, `over-${next.frame}.png`);
          if (!next.empty) await savePicture(page, name);
          made.push({ frame: next.frame, file: name });
        }
        one.resolve(made);
      }
    };
    const drawn = Promise.all(pages.map(draw)).finally(close);
    drawn.catch((error) => stretches.forEach(({ reject }) => reject(error)));
    return {
      box,
      blank,
      async pictures(a, b) {
        const some = stretches.filter((one) => one.a < b && one.b > a);
        return (await Promise.all(some.map(({ promise }) => promise))).flat();
      },
    };
  } catch (error) {
    close();
    throw error;
  }
}

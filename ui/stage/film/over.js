// The pictures of what lies over a film's ground: only as large as that is, and one for all frames
// that look the same.
import { pathToFileURL } from 'node:url';
import { openPage } from './browser.js';
import { lookThrough, moveTo, showFrame, watchPage } from './in-page.js';
import { send, streamHead, streamed } from './stream.js';

// Beside a picture, so that it has a see-through part: the browser saves others in another format, at
// which ffmpeg would begin anew in the middle of a piece.
const EDGE = 2;

const EARLY = 0.005; // seconds: rounded times would show the picture before

const even = (v) => 2 * Math.floor(v / 2);

/** A box of whole, even pixels of the frame around [left, top, right, bottom]. */
function boxAround([left, top, right, bottom], { width, height }) {
  const x = Math.max(0, even(left));
  const y = Math.max(0, even(top));
  return {
    x,
    y,
    width: Math.min(even(width), even(right + 2)) - x,
    height: Math.min(even(height), even(bottom + 2)) - y,
  };
}

async function pictureOf(page) {
  const png = await page.picture();
  if (png[25] === 6) return png; // its kind of colours
  throw new Error('A picture is not see-through.');
}

/**
 * Opens the page `file` in a browser that draws what it shows over the `shares` of a film. Answers {look(share),
 * close()}: what is to be seen over a share {from, frames} is {box, draw(stream)}, its place in the frame
 * and a function that writes its pictures; null when nothing is.
 */
export async function openOver(file, { browser, folder, film, shares }) {
  const page = await openPage(browser, folder, pathToFileURL(file).href, film);
  const mayBlend = await page.run(watchPage, film.fps);
  // That is the renderer's to draw: better to know it before anything is saved.
  for (const { from, frames } of mayBlend ? shares : [])
    await page.run(lookThrough, from, from + frames);

  async function draw(stream, { from, changes, size }) {
    stream.write(streamHead(size));
    let blank = null; // one picture of nothing is enough
    for (const { frame, empty } of changes) {
      if (!empty || !blank) await page.run(showFrame, frame);
      const png = (empty && blank) || (await pictureOf(page));
      if (empty) blank = png;
      const at = Math.max(0, (frame - from) / film.fps - EARLY);
      if (!(await send(stream, streamed(png, at)))) return;
    }
    stream.end();
  }

  return {
    async look({ from, frames }) {
      const { box: ink, changes } = await page.run(lookThrough, from, from + frames);
      if (!ink) return null;
      const box = boxAround(ink, film);
      if (!(box.width > 0 && box.height > 0)) return null; // it lies beside the frame
      const size = { width: box.width + EDGE, height: box.height };
      await page.resize(size);
      await page.run(moveTo, box.x, box.y);
      return { box, draw: (stream) => draw(stream, { from, changes, size }) };
    },
    close: page.close,
  };
}

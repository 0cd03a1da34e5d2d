// The frames of a film that only the stage can draw, footage and all.
import { mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { openPage } from './browser.js';
import { watchPage } from './in-page.js';
import { savePictures } from './pictures.js';
import { send } from './stream.js';
import { putPictures, showMoment } from './still-page.js';

const BATCH = 60; // frames whose footage is read at once, while those before are drawn
const JPEG = { format: 'jpeg', quality: 98, optimizeForSpeed: true };

/**
 * Opens the page `file` of the folder `dir` in a browser. Answers {draw(piece, stream, onDrawn), close()},
 * of which the first writes the pictures of a piece {from, frames}, one JPEG after the other.
 */
export async function openWhole(dir, file, { browser, folder, film }) {
  const { fps, width, height } = film;
  const url = pathToFileURL(join(dir, file)).href;
  const page = await openPage(browser, folder, url, { width, height, programs: true });
  await page.run(watchPage, 1);

  /**
   * Finds the footage that is seen in `count` frames from `first` on, and has its pictures saved: {frames (the
   * ids of each), saved (when it is done: the address of each id in each frame), done()}.
   */
  async function look(first, count) {
    const frames = [];
    const videos = new Map();
    for (let i = 0; i < count; i += 1) {
      const seen = await page.run(showMoment, (first + i) / fps);
      frames.push(seen.map(({ id }) => id));
      for (const video of seen) {
        if (!videos.has(video.id)) videos.set(video.id, { ...video, from: i });
        videos.get(video.id).to = i + 1;
      }
    }
    const place = join(folder, `footage-${first}`);
    mkdirSync(place, { recursive: true }); // a try that was ended may have left it
    const save = async ({ id, file: name, at, speed, from, to }, k) => {
      const source = { path: join(dir, name), at, speed };
      const address = await savePictures(source, join(place, `${k}`), { fps, count: to - from });
      return [id, (i) => address(i - from)];
    };
    const saved = Promise.all([...videos.values()].map(save)).then((all) => new Map(all));
    saved.catch(() => {}); // awaited when its frames are drawn
    return { frames, saved, done: () => rmSync(place, { recursive: true, force: true }) };
  }

  async function draw({ from, frames: length }, stream, onDrawn) {
    const batch = (first) => {
      const count = Math.min(BATCH, from + length - first);
      return count > 0 ? look(first, count) : null;
    };
    let next = await batch(from);
    for (let first = from; next; first += BATCH) {
      const { frames, saved, done } = next;
      const addresses = await saved;
      next = await batch(first + BATCH); // its pictures are saved while these are drawn
      for (const [i, ids] of frames.entries()) {
        await page.run(showMoment, (first + i) / fps);
        const pictures = ids.map((id) => ({ id, url: addresses.get(id)(i) }));
        await page.run(putPictures, pictures);
        const isRead = await send(stream, await page.picture(JPEG));
        onDrawn();
        if (!isRead) return;
      }
      done();
    }
    stream.end();
  }

  return { draw, close: page.close };
}

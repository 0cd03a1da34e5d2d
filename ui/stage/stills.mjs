// Draws still pictures of a composed page, each of them as its film shows that moment:
//
//   node stills.mjs <page folder> --at 1,2.5 --out <folder> --browser <program>
//
// It prints one JSON line, {"ok": true, "pictures"}, the files in the order of the moments, or {"ok":
// false, "error"}, also when the page needs the renderer.
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { parseArgs } from 'node:util';
import { openPage } from './film/browser.js';
import { watchPage } from './film/in-page.js';
import { savePictures, withoutVideos } from './film/pictures.js';
import { putPictures, showMoment } from './film/still-page.js';

const options = Object.fromEntries(
  ['at', 'out', 'browser'].map((name) => [name, { type: 'string' }]),
);

/** Writes a copy of the page without its videos, which the browser would all read: {file, width, height}. */
function writePage(dir) {
  const whole = readFileSync(join(dir, 'index.html'), 'utf8');
  const file = join(dir, 'stills.html');
  writeFileSync(file, withoutVideos(whole));
  const size = /id="root"[^>]*data-width="(\d+)" data-height="(\d+)"/.exec(whole);
  return { file, width: Number(size[1]), height: Number(size[2]) };
}

async function makeStills(dir, { at, out, browser }) {
  const { file, ...size } = writePage(dir);
  // Named as all unfinished work of a process, by which the app knows what a dead one left.
  const work = mkdtempSync(join(out, `.work.part-${process.pid}-`));
  const page = await openPage(browser, work, pathToFileURL(file).href, { ...size, programs: true });
  const made = [];
  try {
    await page.run(watchPage, 1);
    for (const moment of at.split(',').map(Number)) {
      const videos = await page.run(showMoment, moment);
      const frames = await Promise.all(
        videos.map(async (video, i) => {
          const source = { path: join(dir, video.file), at: video.at };
          const how = { fps: 25, count: 1, isExact: true };
          const address = await savePictures(source, join(work, `${made.length}-${i}`), how);
          return { id: video.id, url: address(0) };
        }),
      );
      await page.run(putPictures, frames);
      made.push(join(out, `at-${moment}s.png`));
      writeFileSync(made.at(-1), await page.picture());
    }
  } finally {
    await page.close();
    rmSync(work, { recursive: true, force: true, maxRetries: 5 });
  }
  return made;
}

const { values, positionals } = parseArgs({ options, allowPositionals: true });
let answer;
try {
  const [dir, out] = [positionals[0], values.out].map((folder) => resolve(folder));
  answer = { ok: true, pictures: await makeStills(dir, { ...values, out }) };
} catch (error) {
  answer = { ok: false, error: error.message };
}
console.log(JSON.stringify(answer));
process.exit(0);

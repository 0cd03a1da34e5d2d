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
import { ffmpeg } from './film/ffmpeg.js';
import { readFootage, shownFrom } from './film/footage.js';
import { watchPage } from './film/in-page.js';
import { putPictures, showMoment } from './film/still-page.js';

const options = Object.fromEntries(
  ['at', 'out', 'browser'].map((name) => [name, { type: 'string' }]),
);

/** Saves the picture that a video {file, at} shows. */
async function saveFrame(dir, { file, at }, out) {
  const path = join(dir, file);
  const footage = await readFootage(path);
  if (footage.why) throw new Error(`A video has ${footage.why}.`);
  const { input, filters } = shownFrom({ file: path, at, speed: 1 }, 25);
  const range = footage.full ? 'pc' : 'tv';
  const colours = [`scale=in_color_matrix=${footage.matrix}:in_range=${range}`, 'format=bgr24'];
  await ffmpeg([...input, '-vf', [...filters, ...colours].join(','), '-frames:v', '1', out]);
}

/** Writes a copy of the page without its videos, which the browser would all read: {file, width, height}. */
function writePage(dir) {
  const whole = readFileSync(join(dir, 'index.html'), 'utf8');
  if (/<video [^>]*data-alpha/.test(whole)) throw new Error('A video is see-through.');
  const file = join(dir, 'stills.html');
  writeFileSync(file, whole.replace(/(<video [^>]*?) src="/g, '$1 data-file="'));
  const size = /id="root"[^>]*data-width="(\d+)" data-height="(\d+)"/.exec(whole);
  return { file, width: Number(size[1]), height: Number(size[2]) };
}

async function makeStills(dir, { at, out, browser }) {
  const { file, ...size } = writePage(dir);
  const work = mkdtempSync(join(out, 'work-'));
  const page = await openPage(browser, work, pathToFileURL(file).href, { ...size, programs: true });
  const made = [];
  try {
    await page.run(watchPage, 1);
    for (const moment of at.split(',').map(Number)) {
      const videos = await page.run(showMoment, moment);
      const name = (i) => join(work, `${made.length}-${i}.bmp`);
      await Promise.all(videos.map((video, i) => saveFrame(dir, video, name(i))));
      const frames = videos.map(({ id }, i) => ({ id, url: pathToFileURL(name(i)).href }));
      await page.run(putPictures, frames);
      made.push(join(out, `at-${moment}s.png`));
      writeFileSync(made.at(-1), await page.picture());
    }
  } finally {
    page.close();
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

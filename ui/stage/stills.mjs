// Draws still pictures of a composed page, each of them as its film shows that moment:
//
//   node stills.mjs <page folder> --at 1,2.5 --out <folder>
//
// The browser is that of HYPERFRAMES_BROWSER_PATH. It prints the files as a line of JSON, in the order
// of the moments, and ends with 1 when something went wrong or when the page needs the renderer.
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { parseArgs } from 'node:util';
import { openPage } from './film/browser.js';
import { ffmpeg } from './film/ffmpeg.js';
import { readFootage, shownFrom } from './film/footage.js';
import { watchPage } from './film/in-page.js';
import { putPictures, showMoment } from './film/still-page.js';

const options = { at: { type: 'string' }, out: { type: 'string' } };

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

/** A copy of the page without its videos: the browser would read them all. */
function writePage(dir) {
  const whole = readFileSync(join(dir, 'index.html'), 'utf8');
  if (/<video [^>]*data-alpha/.test(whole)) throw new Error('A video is see-through.');
  const file = join(dir, 'stills.html');
  writeFileSync(file, whole.replace(/(<video [^>]*?) src="/g, '$1 data-file="'));
  return file;
}

async function makeStills(dir, { at, out }) {
  const file = writePage(dir);
  const size = /id="root"[^>]*data-width="(\d+)" data-height="(\d+)"/.exec(readFileSync(file));
  const [width, height] = size.slice(1).map(Number);
  const browser = process.env.HYPERFRAMES_BROWSER_PATH;
  const work = mkdtempSync(join(out, 'work-'));
  const page = await openPage(browser, work, pathToFileURL(file).href, {
    ...{ width, height, programs: true },
  });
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
try {
  const made = await makeStills(resolve(positionals[0]), { ...values, out: resolve(values.out) });
  console.log(JSON.stringify(made));
  process.exit(0);
} catch (error) {
  console.error(error.message);
  process.exit(1);
}

// What lies over a film's footage is drawn apart, in a box around it, and is whole to its edges there.
import assert from 'node:assert/strict';
import { execFileSync, spawnSync } from 'node:child_process';
import {
  createWriteStream,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { finished } from 'node:stream/promises';
import { after, before, test } from 'node:test';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { cleanDef } from '../../ui/stage/components/definition.js';
import { compose } from '../../ui/stage/compose.mjs';
import { openPage } from '../../ui/stage/film/browser.js';
import { joinShares, saveShare } from '../../ui/stage/film/encode.js';
import { readFootage } from '../../ui/stage/film/footage.js';
import { showFrame, watchPage } from '../../ui/stage/film/in-page.js';
import { openOver } from '../../ui/stage/film/over.js';
import { streamed, streamHead } from '../../ui/stage/film/stream.js';
import { ffmpeg } from '../support/footage.mjs';

const ROOT = fileURLToPath(new URL('../..', import.meta.url));
const BROWSER = '/usr/bin/chromium-headless-shell';
const film = { width: 640, height: 360, fps: 10 };
const FRAMES = 10; // of each case

const still = { anim: 'none', animOut: 'none' };
const text = (own) => ({ titles: { text: 'Small steps every day', style: 'plain', y: 0.5, ...still, ...own } }); // prettier-ignore
const photo = (own) => ({ overlays: { media: 'photo', in: 0, scale: 0.5, ...own } });
const square = (css) => {
  const sizes = { frame: { width: 1920, height: 1080 }, size: { w: 900, h: 400 }, length: 3 };
  const json = { contract: 1, name: 'Square', ...sizes, timing: { in: 0, out: 0 }, controls: [] };
  const { def } = cleanDef({ json, html: '<p class="a"></p>', css, motion: { steps: [] } });
  return { comps: { def }, def };
};

const CASES = [
  ['the shadow of a card', photo({ mode: 'card' })],
  ['the shadow of a card that was moved and turned', photo({ mode: 'card', x: 0.1, rotation: 20 })],
  ['an edge that fades outwards', photo({ blur: 0.5, blurEdge: 1, blurEdgeDir: 'out' })],
  ['a thick line', { shapes: { kind: 'rect', w: 0.2, h: 0.2, scale: 3, stroke: { color: '#E5484D', width: 0.05 } } }], // prettier-ignore
  [
    'the far shadow of a text that turns in space',
    text({
      fx: { shadow: { x: 1, y: 1, blur: 1, color: '#000000', opacity: 1 } },
      motion: { in: { id: 'flip', dur: 1, amount: 2, dir: 'left' } },
    }),
  ],
  ['the copies beside a text that vibrates', text({ motion: { loop: { id: 'vibrate', amount: 2 } } })], // prettier-ignore
  ['high letters in narrow lines', text({ text: 'ẪŔ\ngjy', size: 2.5, font: { family: 'League Gothic' }, lineHeight: 0.6 })], // prettier-ignore
  ['what the styles of a component paint', square('.a::before { content: "■■"; font-size: 600px; line-height: 1 }')], // prettier-ignore
  ['shares of the window', square('.a { width: 20vw; height: 10vh; background: #E5484D }')],
  ['shares of a component', square('.a { width: 50cqw; height: 50cqh; background: #E5484D }')],
];

let folder;
before(() => (folder = mkdtempSync(join(tmpdir(), 'ovr-edges-'))));
after(() => rmSync(folder, { recursive: true, force: true }));

/** Writes the pages of a film with one case after the other. */
function writeFilm() {
  const [paper, picture] = ['paper.mp4', 'photo.png'].map((name) => join(folder, name));
  ffmpeg('-f', 'lavfi', '-i', 'color=s=64x36:r=10', '-t', '1', paper);
  ffmpeg('-f', 'lavfi', '-i', 'color=0x2244CC:s=320x180', '-frames:v', '1', picture);
  const length = FRAMES / film.fps;
  const duration = CASES.length * length;
  const project = {
    canvas: film,
    media: [
      { id: 'paper', kind: 'video', path: paper, duration, ...film, hasVideo: true },
      { id: 'photo', kind: 'image', path: picture, width: 320, height: 180 },
    ],
    clips: [{ id: 'c', media: 'paper', in: 0, out: duration }],
    tracks: [
      { id: 'T1', kind: 'text' },
      { id: 'hidden', kind: 'video', hidden: true }, // blends with nothing
      { id: 'V2', kind: 'video' },
      { id: 'V1', kind: 'video', main: true },
    ],
    shapes: [{ id: 's', track: 'hidden', blend: 'multiply', start: 0, duration }],
    compDefs: {},
  };
  for (const [i, [, { def, ...items }]] of CASES.entries())
    for (const [type, own] of Object.entries(items)) {
      const track = type === 'titles' ? 'T1' : 'V2';
      const item = { id: `i${i}`, track, start: i * length, duration: length, ...own };
      if (def) project.compDefs[(item.def = `k-square${i}`)] = def;
      (project[type] ??= []).push(item);
    }
  const file = join(folder, 'project.json');
  writeFileSync(file, JSON.stringify(project));
  const page = join(folder, 'page');
  assert.equal(compose(file, page, { engine: ROOT, range: 'all' }).ground, 'plain');
  execFileSync(process.execPath, [join(ROOT, 'tools/build-fonts.mjs'), join(page, 'lib/fonts')]);
  return join(page, 'over.html');
}

/** The colours and the cover of each pixel of a picture file's first frame. */
const pixelsOf = (file, filter = 'null') =>
  ffmpeg('-i', file, '-vf', filter, '-frames:v', '1', '-f', 'rawvideo', '-pix_fmt', 'rgba', '-');

test('what lies over the footage is whole to its edges', async (t) => {
  const file = writeFilm();
  const { width, height, fps } = film;
  const whole = await openPage(BROWSER, folder, pathToFileURL(file).href, film);
  const over = await openOver(file, { browser: BROWSER, folder, film, shares: [] });
  try {
    await whole.run(watchPage, fps);
    for (const [i, [why]] of CASES.entries())
      await t.test(why, async () => {
        const from = i * FRAMES + 3;
        const [all, part] = ['all.png', 'part.mkv'].map((name) => join(folder, name));
        await whole.run(showFrame, from);
        writeFileSync(all, await whole.picture());
        const { box, draw } = await over.look({ from, frames: 1 });
        const stream = createWriteStream(part);
        await draw(stream);
        await finished(stream);
        const { x, y, width: w, height: h } = box;
        const place = `crop=${w}:${h}:0:0,format=rgba,pad=${width}:${height}:${x}:${y}:black@0`;
        const [want, got] = [pixelsOf(all), pixelsOf(part, place)];
        let off = 0;
        assert.ok(
          want.some((value, at) => at % 4 === 3 && value > 60),
          'nothing is drawn',
        );
        for (let at = 3; at < want.length; at += 4) {
          const isIn = (at >> 2) % width >= x && (at >> 2) % width < x + w;
          const most = isIn && got[at] ? 60 : 4; // edges between pixels are rounded apart
          if (Math.abs(want[at] - got[at]) > most) off += 1;
        }
        assert.equal(off, 0, `${off} pixels differ`);
      });
  } finally {
    await Promise.all([whole.close(), over.close()]);
  }
});

test('what blends with its footage gives a film to the renderer before any of it is saved', () => {
  const [talk, file, page, work] = ['talk.mp4', 'talk.json', 'talk', 'work'].map((name) =>
    join(folder, name),
  );
  const duration = 70; // more than one share
  ffmpeg('-f', 'lavfi', '-i', 'color=s=64x36:r=10', '-t', String(duration), talk);
  const canvas = { width: 64, height: 36, fps: 10 };
  const { comps, def } = square('.a { backdrop-filter: blur(9px); width: 50cqw; height: 50cqh }');
  const project = {
    canvas,
    media: [{ id: 'talk', kind: 'video', path: talk, duration, ...canvas, hasAudio: false }],
    clips: [{ id: 'c', media: 'talk', in: 0, out: duration }],
    comps: [{ ...comps, id: 'm', def: 'k-glass', start: 68, duration: 2 }],
    compDefs: { 'k-glass': def },
  };
  writeFileSync(file, JSON.stringify(project));
  assert.equal(compose(file, page, { engine: ROOT }).ground, 'plain');
  const script = join(ROOT, 'ui/stage/film.mjs');
  const args = [script, page, '--out', join(folder, 'talk-film.mp4'), '--work', work];
  const env = { ...process.env, HYPERFRAMES_BROWSER_PATH: BROWSER };
  const { stderr } = spawnSync(process.execPath, [...args, '--memory', '1'], {
    env,
    encoding: 'utf8',
  });
  assert.match(stderr, /blends/);
  assert.deepEqual(
    readdirSync(work).filter((name) => name.startsWith('share-')),
    [],
  );
});

test('footage keeps its colours around a text', async () => {
  const [file, letter] = ['bars.mp4', 'letter.png'].map((name) => join(folder, name));
  const HD = 'scale=out_color_matrix=bt709:out_range=tv:flags=area,format=yuv420p';
  const told = ['-colorspace', 'bt709', '-color_range', 'tv', '-qp', '0'];
  ffmpeg(
    '-f',
    'lavfi',
    '-i',
    `testsrc2=s=640x360:r=10,format=gbrp,${HD}`,
    '-t',
    '1',
    ...told,
    file,
  );
  // A red square in the middle of nothing.
  const drawn = 'color=red:s=202x100,format=rgba,geq=r=255:g=0:b=0:a=255*between(X\\,80\\,119)';
  ffmpeg('-f', 'lavfi', '-i', drawn, '-frames:v', '1', letter);
  const whole = { x: 0, y: 0, w: 640, h: 360 };
  const footage = await readFootage(file);
  const layer = { file, at: 0, speed: 1, picture: whole, window: whole, corners: [], footage };
  const share = { frames: 1, pieces: [{ frames: 1, layers: [layer] }] };
  const box = { x: 100, y: 60, width: 200, height: 100 };
  const draw = (stream) => {
    stream.write(streamHead({ width: 202, height: 100 }));
    stream.end(streamed(readFileSync(letter), 0));
  };
  const settings = { preset: 'ultrafast', crf: 0, colours: 0, threads: 1 };
  const [plain, under] = await Promise.all(
    [null, { box, draw }].map(async (over, i) => {
      const out = join(folder, `share-${i}.mp4`);
      await saveShare(share, film, { over }, { dir: folder, work: folder, out, settings });
      return ffmpeg('-i', out, '-vf', 'scale=flags=neighbor,format=yuv444p', '-f', 'rawvideo', '-');
    }),
  );
  const changed = new Set();
  plain.forEach((value, at) => value !== under[at] && changed.add(at % 640));
  assert.deepEqual([Math.min(...changed), Math.max(...changed)], [180, 219]);
});

test('thin coloured letters are as strong in whole frames as over the footage', async () => {
  const [jpeg, out] = ['lines.jpg', 'lines.mp4'].map((name) => join(folder, name));
  const lines = ['-f', 'lavfi', '-i', 'color=white:s=640x360,format=gbrp,geq=r=255:g=255*mod(X\\,3):b=255*mod(X\\,3)']; // prettier-ignore
  const one = (...how) => ffmpeg(...lines, '-frames:v', '1', ...how);
  one('-vf', 'scale=out_range=pc:flags=area,format=yuvj420p', '-qmin', '1', '-q:v', '1', jpeg);
  const draw = (stream) => stream.end(readFileSync(jpeg));
  const settings = { preset: 'ultrafast', crf: 0, colours: 0, threads: 1 };
  await saveShare({ frames: 1, pieces: [{}] }, film, { draw }, { dir: folder, work: folder, out, settings }); // prettier-ignore
  const raw = ['-f', 'rawvideo', '-'];
  const want = one('-vf', 'scale=out_color_matrix=bt709:out_range=tv:flags=area,format=yuv420p', ...raw); // prettier-ignore
  const red = (planes) => planes.subarray(-160 * 180 * 2).reduce((sum, v) => sum + v - 128, 0);
  const share = red(ffmpeg('-i', out, ...raw)) / red(want);
  assert.ok(Math.abs(share - 1) < 0.05, `${share}`);
});

test('the parts of a film follow each other frame by frame, however short or many they are', async () => {
  const [picture, out] = ['black.jpg', 'joined.mp4'].map((name) => join(folder, name));
  ffmpeg('-f', 'lavfi', '-i', 'color=s=64x36', '-frames:v', '1', picture);
  const odd = { ...film, fps: 1.0004 }; // a second has no whole number of its units of time
  const settings = { preset: 'faster', crf: 30, colours: 0, threads: 1 };
  const files = [1, 600, 600, 2, 1, 600].map((frames, i) => ({ file: `part-${i}.mp4`, frames }));
  for (const { file, frames } of files) {
    const draw = (stream) => stream.end(Buffer.concat(Array(frames).fill(readFileSync(picture))));
    const where = { dir: folder, work: folder, out: join(folder, file), settings };
    await saveShare({ frames, pieces: [{}] }, odd, { draw }, where);
  }
  const total = files.reduce((sum, { frames }) => sum + frames, 0);
  await joinShares(files, null, { fps: odd.fps, length: total / odd.fps, folder, out });
  const show = ['-v', 'error', '-show_entries', 'packet=pts', '-of', 'csv=p=0', out];
  const times = execFileSync('ffprobe', show, { encoding: 'utf8' }).trim().split('\n').map(Number);
  const inOrder = times.sort((a, b) => a - b);
  assert.deepEqual(
    inOrder,
    Array.from({ length: total }, (_, i) => 1000 * i),
  );
});

// Clips and pictures without their background: every frame of a copy has its own matte, only what is
// missing is made, and the film shows what lies below. A script stands for the matte tool.
import assert from 'node:assert/strict';
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import test, { after, before, describe } from 'node:test';
import { colourAt, ffmpeg, isColour, loudness } from '../support/footage.mjs';
import { startApp } from './harness.mjs';

const folder = mkdtempSync(path.join(tmpdir(), 'ovrel-cutouts-'));
const at = (name) => path.join(folder, name);
let app;

before(async () => {
  mkdirSync(at('tools'));
  copyFileSync(path.join(import.meta.dirname, '../support/fake-matte.mjs'), at('tools/ovr-matte'));
  writeFileSync(at('calls'), '');
  // A white square on black, which jumps with every frame.
  const square = ['-f', 'lavfi', '-i', 'color=black:s=640x360:r=30000/1001:d=4.004'];
  const jump = "[0][1]overlay=x='mod(n*40,600)':y=150,format=yuv420p[v]";
  const white = ['-f', 'lavfi', '-i', 'color=white:s=40x40:r=30000/1001:d=4.004'];
  const film = ['-map', '[v]', '-map', '2', '-crf', '4', '-g', '40', at('jump.mp4')];
  const tone = ['-f', 'lavfi', '-i', 'sine=d=4'];
  ffmpeg(...square, ...white, ...tone, '-filter_complex', jump, ...film);
  for (const name of ['jump.mkv', 'jump.ts']) ffmpeg('-i', at('jump.mp4'), '-c', 'copy', at(name));
  ffmpeg('-f', 'lavfi', '-i', 'color=red:s=640x360:r=25:d=4', at('red.mp4'));
  app = await startApp({ env: { OVR_TOOLS_DIR: at('tools'), OVR_FAKE_MATTE: at('calls') } });
});
after(async () => {
  await app?.stop();
  rmSync(folder, { recursive: true, force: true });
});

/** What the tool was asked for since the last time, as lines "from to". */
function calls() {
  const lines = readFileSync(at('calls'), 'utf8').trim().split('\n').filter(Boolean);
  writeFileSync(at('calls'), '');
  return lines;
}

/** A project with a file above a red video, without its background from second 0 to `to`. */
async function project(name, to = 2) {
  const { id } = await app.api('project.create', { name });
  const add = { projectId: id, paths: [at(name), at('red.mp4')], add: true };
  const { result } = await app.job(await app.api('media.import', add));
  const [media, red] = result.media;
  const set = async (cutout, end) => {
    const item = {
      id: 'o',
      media: media.id,
      start: 0,
      duration: end,
      in: 0,
      out: end,
      volume: 1,
      cutout,
    };
    const stored = await app.api('project.open', { id });
    const canvas = { width: 640, height: 360, fps: 30 };
    const clips = [{ id: 'c', media: red.id, in: 0, out: end }];
    const saved = { ...stored, canvas, clips, overlays: [item] };
    await app.api('project.save', { id, project: saved });
  };
  await set({ kind: 'person' }, to);
  const ask = { projectId: id, mediaId: media.id, kind: 'person' };
  const prepare = async () => {
    const answer = await app.api('cutout.prepare', ask);
    return answer.job ? app.job(answer) : answer;
  };
  const cache = path.join(app.projects, id, 'cache', media.id);
  return { id, ask, set, prepare, cache, media, status: () => app.api('cutout.status', ask) };
}

/** The darkest brightness of all that can be seen in each frame, and how many pixels that are. */
function seen(file) {
  const raw = ['-f', 'rawvideo', '-pix_fmt', 'rgba', '-fps_mode', 'passthrough', '-'];
  const pixels = ffmpeg(
    '-c:v',
    'libvpx-vp9',
    '-i',
    file,
    '-vf',
    'scale=320:180:flags=neighbor',
    ...raw,
  );
  const frames = [];
  for (let from = 0; from < pixels.length; from += 320 * 180 * 4) {
    let [dark, count] = [255, 0];
    for (let i = from; i < from + 320 * 180 * 4; i += 4) {
      if (pixels[i + 3] < 200) continue;
      dark = Math.min(dark, pixels[i]);
      count += 1;
    }
    frames.push([dark, count]);
  }
  return frames;
}

describe('copies without background', () => {
  for (const name of ['jump.mp4', 'jump.mkv', 'jump.ts'])
    test(`every frame of ${path.extname(name)} has its own matte, also where two pieces meet`, async () => {
      const own = await project(name);
      assert.equal((await own.prepare()).message, 'Done.');
      await own.set({ kind: 'person' }, 4);
      const { result } = await own.prepare();
      assert.equal(result.matteSeconds, 2, 'only what was missing');
      assert.deepEqual(
        result.copies.map(({ file, from, to }) => [file, from, to]),
        [['cut-person-0-4000-e0f0.mov', 0, 4]],
      );
      const frames = seen(path.join(own.cache, result.copies[0].file));
      assert.ok(frames.length >= 118 && frames.length <= 121, `${frames.length} frames`);
      const wrong = frames.findIndex(([dark, count]) => dark < 150 || count < 200);
      assert.equal(wrong, -1, `frame ${wrong}: ${frames[wrong]}`);
    });
});

test('the film shows what lies below, in every frame, and is heard', async () => {
  const own = await project('jump.mp4');
  rmSync(own.cache, { recursive: true }); // as in a copy of the project that came without its previews
  await own.prepare();
  const film = at('film.mp4');
  const options = { outPath: film, quality: 'standard' };
  const saved = await app.job(await app.api('render.start', { projectId: own.id, options }));
  assert.equal(saved.state, 'done', saved.error);
  // Red and white are both full of red; black, where a matte came too late, is not.
  const raw = ['-f', 'rawvideo', '-pix_fmt', 'rgb24', '-fps_mode', 'passthrough', '-'];
  const pixels = ffmpeg('-i', film, '-vf', 'scale=160:90:flags=neighbor', ...raw);
  const size = 160 * 90 * 3;
  assert.equal(pixels.length / size, 60);
  for (let frame = 0; frame < 60; frame += 1) {
    const reds = pixels.subarray(frame * size, (frame + 1) * size).filter((_, i) => i % 3 === 0);
    const greens = pixels.subarray(frame * size, (frame + 1) * size).filter((_, i) => i % 3 === 1);
    assert.ok(Math.min(...reds) > 150, `black in frame ${frame}`);
    // It comes and goes softly.
    if (frame > 6 && frame < 54)
      assert.ok(Math.max(...greens) > 200, `no square in frame ${frame}`);
  }
  assert.ok(loudness(film)[10] > 0.05);
});

test('only what is missing is made; a changed file begins anew, a missing one keeps all', async () => {
  const own = await project('jump.mp4', 2);
  calls();
  assert.equal((await own.status()).state, 'none');
  assert.equal((await own.status()).missingSeconds, 2);
  await own.prepare();
  assert.deepEqual(calls(), ['0.000 2.000']);
  const ready = await own.status();
  assert.deepEqual([ready.state, ready.needed, ready.missingSeconds], ['ready', 1, 0]);
  assert.deepEqual(
    [ready.subjectOk, ready.subjectReason],
    [false, 'Only people can be cut out here.'],
  );
  assert.equal((await own.prepare()).ready, true);

  await own.set({ kind: 'person', edge: 0.3 }, 2);
  const { result } = await own.prepare();
  assert.deepEqual(calls(), [], 'another edge needs no new matte');
  assert.deepEqual(
    result.copies.map(({ file }) => file),
    ['cut-person-0-2000-e3f0.mov'],
  );

  const source = own.media.path;
  const mattes = () => readdirSync(path.join(own.cache, 'matte-person'));
  const made = mattes();
  assert.ok(made.includes('m-0-2000.mov') && made.includes('m-0-2000.json'));
  const { id } = own;
  copyFileSync(source, at('kept.mp4'));
  rmSync(source);
  await assert.rejects(app.api('cutout.prepare', own.ask), {
    message: 'The file "jump.mp4" is missing. Put it back first.',
  });
  assert.deepEqual(mattes(), made);
  copyFileSync(at('kept.mp4'), source);
  utimesSync(source, 1e9, 1e9);
  assert.deepEqual((await own.status()).copies, [], 'copies of another state are not shown');
  await own.prepare();
  assert.deepEqual(calls(), ['0.000 2.000']);
  assert.ok(existsSync(path.join(app.projects, id, 'project.json')));
});

test('a preview is as sharp at its start as later; old ones are made anew from their mattes', async () => {
  const still = ['-loop', '1', '-i', path.join(import.meta.dirname, '../support/portrait.jpg')];
  ffmpeg(...still, '-vf', 'scale=960:-2,format=yuv420p', '-t', '2', '-r', '30', at('still.mp4'));
  const own = await project('still.mp4');
  const { result } = await own.prepare();
  const copy = path.join(own.cache, result.copies[0].file);
  const one = ['-frames:v', '1', '-f', 'rawvideo', '-pix_fmt', 'gray', '-'];
  const frame = (...how) => ffmpeg(...how, '-c:v', 'libvpx-vp9', '-i', copy, ...one);
  const [first, later] = [frame(), frame('-ss', '1.5')];
  const off = first.reduce((sum, value, i) => sum + Math.abs(value - later[i]), 0) / first.length;
  assert.ok(off < 1.5, `${off}`);

  const film = copy.replace('.mov', '.master.mov');
  writeFileSync(film, 'of a film');
  writeFileSync(path.join(own.cache, 'matte-person/preview.v'), '1');
  calls();
  const { state, copies } = await own.status();
  assert.deepEqual([state, copies, existsSync(copy), existsSync(film)], ['none', [], false, true]);
  assert.deepEqual((await own.prepare()).result.copies, result.copies);
  assert.deepEqual([calls(), (await own.status()).state], [[], 'ready']);
});

test('a clip can be cut out to the end of a sound that is longer than the picture', async () => {
  const picture = ['-f', 'lavfi', '-i', 'color=white:s=64x36:r=25:d=3'];
  ffmpeg(...picture, '-f', 'lavfi', '-i', 'sine=d=3.5', '-pix_fmt', 'yuv420p', at('long.mp4'));
  const own = await project('long.mp4', 3);
  await own.prepare();
  calls();
  await own.set({ kind: 'person' }, 3.5);
  const { state, error, result } = await own.prepare();
  assert.deepEqual([state, error], ['done', undefined]);
  assert.deepEqual(calls(), ['3.000 4.000']);
  assert.equal(result.copies[0].file, 'cut-person-0-4000-e0f0.mov');
});

test('nothing is written where a link of a strange project leads', async () => {
  const own = await project('jump.mp4');
  mkdirSync(at('mine'));
  // As the mattes of this very video would have it.
  const { mtimeMs, size } = statSync(own.media.path);
  const stamp = { mtime: Math.floor(mtimeMs / 1000), path: own.media.path, recipe: 1, size };
  writeFileSync(at('mine/source.json'), JSON.stringify(stamp));
  writeFileSync(at('mine/matte.png'), 'mine');
  mkdirSync(own.cache, { recursive: true });
  symlinkSync(at('mine'), path.join(own.cache, 'matte-person'));
  const { state, error } = await own.prepare();
  assert.equal(state, 'done', error);
  assert.deepEqual(readdirSync(at('mine')).sort(), ['matte.png', 'source.json']);
  assert.equal(readFileSync(at('mine/matte.png'), 'utf8'), 'mine');
});

test('a picture, what is refused, and a failure that is told later', async () => {
  const draw = 'color=black:s=300x200,drawbox=x=100:y=50:w=100:h=100:c=white:t=fill';
  ffmpeg('-f', 'lavfi', '-i', draw, '-frames:v', '1', at('box.png'));
  const own = await project('box.png');
  const { result } = await own.prepare();
  const copy = path.join(own.cache, 'cut-person-e0f0.png');
  assert.deepEqual(result.copies, [{ file: 'cut-person-e0f0.png', look: 'e0f0' }]);
  assert.ok(isColour(colourAt(copy), [255, 255, 255, 255]) && colourAt(copy, { x: 0.1 })[3] === 0);
  const served = await app.get(`media/${own.id}/${own.media.id}/cut-person-e0f0.png`);
  assert.equal(served.status, 200);

  for (const [change, message] of [
    [{ kind: 'Person' }, 'Say which kind: "person" or "subject".'],
    [{ kind: 'subject' }, 'Only people can be cut out here. Use Person instead.'],
    [{ mediaId: '../x' }, 'This media id is not valid.'],
  ])
    await assert.rejects(app.api('cutout.prepare', { ...own.ask, ...change }), { message });

  rmSync(path.join(own.cache, 'matte-person'), { recursive: true });
  rmSync(copy);
  writeFileSync(at('tools/ovr-matte'), '#!/bin/sh\necho "It <b>broke</b>." >&2\nexit 1\n');
  assert.equal((await own.prepare()).error, 'It <b>broke</b>.');
  const failed = await own.status();
  assert.deepEqual([failed.state, failed.reason], ['failed', 'It <b>broke</b>.']);
});

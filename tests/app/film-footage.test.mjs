// What cameras, recorders and browsers write, in one film: its frames are those that the player
// shows, and its sound is as loud.
import assert from 'node:assert/strict';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import test, { after, before, describe } from 'node:test';
import { ffmpeg, loudness, numbered, numbersIn, numbersShown } from '../support/footage.mjs';
import { startApp } from './harness.mjs';

const folder = mkdtempSync(path.join(tmpdir(), 'ovrel-footage-'));
let app;
before(async () => (app = await startApp()));
after(async () => {
  await app?.stop();
  rmSync(folder, { recursive: true, force: true });
});

const video = ['-f', 'lavfi', '-i', numbered(5)];
const tone = ['-f', 'lavfi', '-i', 'sine=d=5'];
const camera = ['-c:a', 'ac3', '-f', 'mpegts', '-mpegts_m2ts_mode', '1'];
const centre = ['-f', 'lavfi', '-i', 'aevalsrc=0|0|0.4*sin(2765*t)|0|0|0:c=5.1:s=48000:d=5'];

const FILES = [
  ['an animated GIF', 'moving.gif', video],
  ['a clip of a camera', 'camera.MTS', [...video, ...tone, '-g', '60', '-bf', '2', ...camera]],
  [
    'a clip with two fields in each frame',
    'fields.MTS',
    [...video, ...tone, '-vf', 'setfield=tff', '-flags', '+ildct+ilme', '-bf', '2', ...camera],
  ],
  [
    'an old camera',
    'old.MPG',
    [...video, ...tone, '-q:v', '2', '-g', '15', '-bf', '2', '-f', 'vob'],
  ],
  [
    'a part of a longer recording, which does not begin at 0',
    'part.mkv',
    [...video, ...tone, '-output_ts_offset', '1.36'],
  ],
  ['sound of six channels', 'six.mp4', [...video, ...centre, '-c:a', 'ac3']],
  ['a recording of a browser', 'browser.webm', [...video, ...tone, '-c:v', 'libvpx', '-b:v', '1M']],
];

describe('one film of all kinds of footage', () => {
  const shown = {}; // name -> the numbers that the player shows
  let film, project, media, pictures;

  before(async () => {
    for (const [, name, args] of FILES) {
      const file = path.join(folder, name);
      if (name !== 'browser.webm') ffmpeg(...args, file);
      else writeFileSync(file, ffmpeg(...args, '-f', 'webm', 'pipe:1')); // which tells no length
    }
    const { id } = await app.api('project.create', { name: 'All' });
    project = id;
    const paths = FILES.map(([, name]) => path.join(folder, name));
    const add = { projectId: id, paths, add: true };
    const imported = await app.job(await app.api('media.import', add));
    assert.equal(imported.state, 'done', imported.error);
    media = imported.result.media;
    // Ten frames of each, from a moment that is no keyframe.
    const clips = media.map((one, i) => ({ id: `c${i}`, media: one.id, in: 3.2, out: 3.6 }));
    const stored = await app.api('project.open', { id });
    const canvas = { width: 320, height: 180, fps: 50 };
    await app.api('project.save', { id, project: { ...stored, canvas, clips } });
    for (const one of media) {
      const copy = path.join(app.projects, id, 'cache', one.id, 'proxy.mp4');
      const times = Array.from({ length: 10 }, (_, i) => 3.2 + i / 25);
      shown[one.name] = { copy, numbers: numbersShown(copy, times) };
    }
    // Pictures for assistants come at once, whatever a film would have to make first.
    const at = media.map((_, i) => (i * 10 + 5) / 25);
    const drawn = await app.job(await app.api('project.snapshot', { projectId: id, at }));
    assert.equal(drawn.state, 'done', drawn.error);
    pictures = drawn.result.frames.map(({ path: file }) => numbersIn(file)[0]);
    film = path.join(folder, 'film.mp4');
    const options = { outPath: film, quality: 'draft', fps: 25 };
    const saved = await app.job(await app.api('render.start', { projectId: id, options }));
    assert.equal(saved.state, 'done', saved.message);
    project = id;
  });

  for (const [i, [why, name]] of FILES.entries())
    test(why, async () => {
      const numbers = numbersIn(film).slice(i * 10, i * 10 + 10);
      assert.deepEqual(numbers, shown[name].numbers);
      assert.ok(Math.abs(numbers[0] - 80) <= 1, 'and those of that moment');
    });

  test('sound of the centre is as loud as in the player', () => {
    const at = FILES.findIndex(([, name]) => name === 'six.mp4') * 4;
    const [heard, preview] = [loudness(film)[at + 2], loudness(shown['six.mp4'].copy)[34]];
    assert.ok(Math.abs(20 * Math.log10(heard / preview)) < 0.5, `${heard} for ${preview}`);
  });

  test('pictures for assistants show what the player shows', () =>
    assert.deepEqual(
      pictures,
      media.map(({ name }) => shown[name].numbers[5]),
    ));

  test('a freeze frame shows what the player shows', async () => {
    for (const { id: mediaId, name } of media) {
      const ask = { projectId: project, mediaId, at: 3.4 };
      const { media: still } = await app.api('media.freezeFrame', ask);
      assert.deepEqual(numbersIn(still.path), [shown[name].numbers[5]], name);
    }
  });
});

// Films whose footage ffmpeg lays down by itself look like those that the renderer draws whole.
import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { after, test } from 'node:test';
import { ffmpeg, probe } from '../support/footage.mjs';
import { startApp } from './harness.mjs';

const app = await startApp();
after(() => app.stop());

const FPS = 24;
const media = [
  ['wide', '960x540', 25],
  ['old', '480x360', 30],
].map(([id, size, fps]) => {
  const file = path.join(app.home, `${id}.mp4`);
  ffmpeg(
    '-f',
    'lavfi',
    '-i',
    `testsrc2=s=${size}:r=${fps}`,
    '-t',
    '3',
    '-pix_fmt',
    'yuv420p',
    file,
  );
  const [width, height] = size.split('x').map(Number);
  const facts = { duration: 3, width, height, fps, hasVideo: true, hasAudio: false };
  return { id, kind: 'video', name: id, path: file, ...facts };
});

const words = 'small steps every day'.split(' ').map((text, i) => ({
  ...{ id: `w${i}`, free: true, text },
  ...{ start: 0.1 + 0.3 * i, end: 0.35 + 0.3 * i },
}));

/** Exports a film of cuts at odd frames with texts over them; `more` goes to each clip. */
async function exported(name, more) {
  const { id } = await app.api('project.create', { name });
  const stored = await app.api('project.open', { id });
  const clip = (of, from, to, own) => ({
    id: `${of}-${from}`,
    media: of,
    in: from,
    out: to,
    ...own,
  });
  const clips = [
    clip('wide', 0.2, 0.742),
    clip('old', 1, 1.292, { gap: 0.083 }), // stands in black
    clip('wide', 1.5, 2.083, { speed: 2 }),
  ];
  const titles = [
    { id: 't', text: 'Ready 😀', style: 'banner', start: 0.25, duration: 0.8, y: 0.3 },
  ];
  const shape = { id: 's', kind: 'ellipse', track: 'V2', fill: '#3355FF', opacity: 0.5 };
  const project = {
    ...{ ...stored, media, titles, canvas: { width: 640, height: 360, fps: FPS } },
    clips: clips.map((one) => ({ ...one, ...more })),
    shapes: [{ ...shape, start: 0.4, duration: 0.5, w: 0.3, h: 0.4, x: 0.3 }],
    captions: { ...stored.captions, words },
  };
  await app.api('project.save', { id, project });
  const film = path.join(app.home, `${name}.mp4`);
  const start = { projectId: id, options: { outPath: film } };
  const record = await app.job(await app.api('render.start', start));
  assert.equal(record.message, 'Done.');
  return film;
}

test('every frame of a quick film is that of the whole page', async () => {
  const log = () => readFileSync(path.join(app.home, 'Library/Logs/Ovrel.log'), 'utf8');
  const quick = await exported('quick', {});
  assert.doesNotMatch(log(), /draws every frame/);
  // An effect that moves nothing.
  const whole = await exported('whole', { effect: { type: 'punch-in', amount: 0 } });
  assert.match(log(), /draws every frame, because of a motion effect/);

  const entries = 'stream=width,height,r_frame_rate,color_space,color_range,nb_frames';
  assert.deepEqual(probe(quick, entries), probe(whole, entries));
  const compare = ['-i', quick, '-i', whole, '-lavfi', 'ssim=stats_file=-', '-f', 'null', '-'];
  const { stdout } = spawnSync('ffmpeg', ['-v', 'error', ...compare], { encoding: 'utf8' });
  const alike = [...stdout.matchAll(/ Y:([\d.]+)/g)].map(([, y]) => Number(y));
  assert.equal(alike.length, probe(whole, entries).nb_frames);
  const worst = Math.min(...alike);
  assert.ok(worst >= 0.99, `frame ${alike.indexOf(worst)}: ${worst}`);
});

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
const HD = ['-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709'];
const media = [
  ['wide', '960x540', 25, 'mp4', []],
  ['old', '480x360', 30, 'mp4', []],
  ['web', '1280x720', 24, 'webm', ['-c:v', 'libvpx-vp9', '-cpu-used', '8', '-b:v', '4M']],
  ['phone', '960x720', 30, 'mov', [...HD, '-color_range', 'pc']],
].map(([id, size, fps, type, how]) => {
  const file = path.join(app.home, `${id}.${type}`);
  const isPhone = id === 'phone'; // it turns what it films, and uses all numbers for its colours
  const told = isPhone ? 'out_color_matrix=bt709:out_range=pc' : 'out_color_matrix=bt601';
  const source = `testsrc2=s=${size}:r=${fps},format=gbrp,scale=${told},format=yuv420p`;
  const encoded = isPhone ? path.join(app.home, 'upright.mov') : file;
  ffmpeg('-f', 'lavfi', '-i', source, '-t', '3', ...how, encoded);
  if (isPhone) ffmpeg('-i', encoded, '-c', 'copy', '-metadata:s:v', 'rotate=90', file);
  const [width, height] = size.split('x').map(Number);
  const shown = isPhone ? { width: height, height: width } : { width, height };
  const facts = { duration: 3, ...shown, fps, hasVideo: true, hasAudio: false };
  return { id, kind: 'video', name: id, path: file, ...facts };
});

const words = 'small steps every day'
  .split(' ')
  .map((text, i) => ({ id: `w${i}`, free: true, text, start: 0.1 + 0.3 * i, end: 0.35 + 0.3 * i }));

const shape = { id: 's', kind: 'ellipse', track: 'V2', fill: '#3355FF', opacity: 0.5 };

const clip = (of, from, to, own) => ({ id: `${of}-${from}`, media: of, in: from, out: to, ...own });

const projects = {}; // the id of each film's project

/** Exports a film; `more` goes to each clip. */
async function exported(name, { clips, ...own }, more = {}) {
  const { id } = await app.api('project.create', { name });
  const stored = await app.api('project.open', { id });
  const canvas = { width: 640, height: 360, fps: FPS };
  const project = {
    ...stored,
    media,
    canvas,
    ...own,
    clips: clips.map((one) => ({ ...one, ...more })),
    captions: { ...stored.captions, words },
  };
  await app.api('project.save', { id, project });
  projects[name] = id;
  const film = path.join(app.home, `${name}.mp4`);
  const start = { projectId: id, options: { outPath: film } };
  const record = await app.job(await app.api('render.start', start));
  assert.equal(record.message, 'Done.');
  return film;
}

/** Cuts at odd frames with texts and shapes over them. */
const short = {
  clips: [
    clip('wide', 0.2, 0.742),
    clip('old', 1, 1.292, { gap: 0.083 }), // stands in black
    clip('wide', 1.5, 2.083, { speed: 2 }),
    clip('web', 0.5, 0.792),
    clip('phone', 0.21, 0.543),
  ],
  titles: [{ id: 't', text: 'Ready 😀', style: 'banner', start: 0.25, duration: 0.8, y: 0.3 }],
  shapes: [
    { ...shape, start: 0.4, duration: 0.5, w: 0.3, h: 0.4, x: 0.3 },
    { ...shape, id: 'all', kind: 'rect', opacity: 1, start: 1.3, duration: 0.1, w: 1, h: 1 },
  ],
};

/** The colours of each frame in a few places, as numbers from 0 to 255. */
const colours = (film) =>
  ffmpeg('-i', film, '-vf', 'scale=16:9:flags=area,format=rgb24', '-f', 'rawvideo', '-');

const still = { effect: { type: 'punch-in', amount: 0 } }; // an effect that moves nothing
const log = () => readFileSync(path.join(app.home, 'Library/Logs/Ovrel.log'), 'utf8');

/** Fails unless two films have the same form, the same length and the same pictures. */
function assertSame(quick, whole) {
  const entries = 'stream=width,height,r_frame_rate,color_space,color_range,nb_frames';
  assert.deepEqual(probe(quick, entries), probe(whole, entries));
  const compare = ['-i', quick, '-i', whole, '-lavfi', 'ssim=stats_file=-', '-f', 'null', '-'];
  const { stdout } = spawnSync('ffmpeg', ['-v', 'error', ...compare], { encoding: 'utf8' });
  const alike = [...stdout.matchAll(/ Y:([\d.]+)/g)].map(([, y]) => Number(y));
  assert.equal(alike.length, probe(whole, entries).nb_frames);
  const worst = Math.min(...alike);
  assert.ok(worst >= 0.99, `frame ${alike.indexOf(worst)}: ${worst}`);
  const [own, other] = [quick, whole].map(colours);
  const off = own.reduce((most, value, i) => Math.max(most, Math.abs(value - other[i])), 0);
  // Coloured edges are rounded apart; a mistaken kind of colours makes 30 and more.
  assert.ok(off <= 10, `colours differ by ${off}`);
}

test('every frame of a quick film is that of the whole page', async () => {
  const quick = await exported('quick', short);
  assert.doesNotMatch(log(), /draws every frame/);
  const whole = await exported('whole', short, still);
  assert.match(log(), /draws every frame, because of a motion effect/);
  assertSame(quick, whole);
});

test('a film is drawn whole only where it has to be', async () => {
  const clips = [0, 1, 2, 3, 4, 5].map((i) => ({ ...clip('wide', 0, 2.9), id: `c${i}` }));
  clips[2].transition = { type: 'zoom', duration: 0.5 };
  clips.splice(4, 0, clip('old', 1, 1.5, { rotation: 20 }));
  const before = log().length;
  const quick = await exported('mixed', { clips });
  assert.doesNotMatch(log().slice(before), /draws every frame/);
  const whole = await exported('mixed-whole', { clips }, still);
  assertSame(quick, whole);

  const at = [0.5, 5.75, 11.75, 17.4]; // plain, in a transition, turned, the end
  const ask = { projectId: projects.mixed, at, width: 640 };
  const { result } = await app.job(await app.api('project.snapshot', ask));
  assert.doesNotMatch(log(), /renderer draws the pictures/);
  for (const [i, { path: picture }] of result.frames.entries()) {
    const input = ['-i', picture, '-ss', String(at[i]), '-i', whole];
    // Of half the size: fine edges are softer in a film.
    const half = 'scale=320:180:flags=area,format=gray';
    const grey = `[0]${half}[a];[1]${half}[b];[a][b]ssim=stats_file=-`;
    const compare = ['-lavfi', grey, '-frames:v', '1', '-f', 'null', '-'];
    const { stdout } = spawnSync('ffmpeg', ['-v', 'error', ...input, ...compare], {
      encoding: 'utf8',
    });
    const alike = Number(/All:([\d.]+)/.exec(stdout)[1]);
    assert.ok(alike > 0.88, `the still picture at ${at[i]} s: ${alike}`);
  }
});

test('a clip that begins after its file ends leaves no frame out', async () => {
  const late = clip('old', 3.2, 3.7);
  const film = await exported('late', { ...short, clips: [...short.clips, late] });
  const frames = (of) => probe(of, 'stream=nb_frames').nb_frames;
  assert.equal(frames(film), frames(path.join(app.home, 'quick.mp4')) + 12);
});

test('a quick film sounds like the whole page', async () => {
  const sources = [
    ['speech', 'aevalsrc=0.4*sin((900+400*t)*t):s=44100'], // mono
    ['music', 'aevalsrc=0.3*sin(1500*t)|0.3*sin(2100*t):s=48000'],
    ['loud', 'aevalsrc=0.9*sin(900*t)|0.9*sin(900*t):s=48000'],
  ];
  const files = sources.map(([id, source]) => {
    const file = path.join(app.home, `${id}.m4a`);
    ffmpeg('-f', 'lavfi', '-i', source, '-t', '4', '-b:a', '256k', file);
    return { id, kind: 'audio', name: id, path: file, duration: 4, hasAudio: true };
  });
  const heard = (id, start, more) => ({
    id,
    media: id,
    track: 'A2',
    in: 0.405, // between two samples
    out: 2,
    start,
    ...more,
  });
  for (const [name, audio] of [
    ['quiet', [heard('speech', 0.25, { volume: 0.8 }), heard('music', 0.7, { track: 'A3' })]],
    ['limited', [heard('loud', 0), heard('speech', 0.5, { track: 'A3', volume: 1.5 })]],
  ]) {
    const parts = { ...short, media: [...media, ...files], audio };
    const [quick, whole] = [
      await exported(name, parts),
      await exported(`${name}-whole`, parts, still),
    ];
    const mix = '[0:a]asplit[heard][a];[1:a]aeval=-val(0)|-val(1)[b];[a][b]amix=normalize=0[apart]';
    const [level, apart] = ['heard', 'apart'].map((of) => {
      const one = `${mix};[${of}]astats=measure_perchannel=none[told]`;
      const rest = of === 'heard' ? 'apart' : 'heard';
      const maps = ['-map', '[told]', '-map', `[${rest}]`, '-f', 'null', '-'];
      const args = ['-hide_banner', '-i', quick, '-i', whole, '-filter_complex', one, ...maps];
      const { stderr } = spawnSync('ffmpeg', args, { encoding: 'utf8' });
      return Number(/RMS level dB: (\S+)/.exec(stderr)[1].replace('inf', 'Infinity'));
    });
    assert.ok(level > -15, `${name}: ${level} dB`);
    assert.ok(apart < -55, `${name}: ${apart} dB apart`);
  }
});

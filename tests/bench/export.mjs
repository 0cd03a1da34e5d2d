// What an export costs beyond drawing its frames: node tests/bench/export.mjs [--all]
// With "--all" it makes a talk of ten minutes too, and films with other transitions.
import { execFileSync } from 'node:child_process';
import * as fs from 'node:fs';
import { cpus, loadavg } from 'node:os';
import path from 'node:path';
import { program, startApp } from '../app/harness.mjs';

const SECONDS = 10;
const ALL = process.argv.includes('--all');
const BROWSER = '/usr/bin/chromium-headless-shell';
const resources = path.join(path.dirname(program), '../Resources');
const node = path.join(resources, 'bin/node');
const engine = path.join(resources, 'engine');
const renderer = path.join(engine, 'node_modules/hyperframes/bin/hyperframes.mjs');

const app = await startApp();
const stage = path.join(app.data, 'stage');

const title = { id: 't', text: 'Speed', style: 'hook', start: 1, duration: 8 };
const scale = [0, 8].map((t) => ({ t, v: 0.7 + t / 16 }));

/** A project of one clip; `items` are what lies over it. */
async function project(file, { length = SECONDS, effect = null, ...items } = {}) {
  const { id } = await app.api('project.create', { name: 'Bench' });
  const stored = await app.api('project.open', { id });
  const facts = { duration: length, width: 1920, height: 1080, fps: 30, hasVideo: true };
  const media = [{ id: 'm', kind: 'video', name: 'm', path: file, ...facts, hasAudio: true }];
  const clips = [{ id: 'c', media: 'm', in: 0, out: length, effect }];
  const canvas = { width: 1920, height: 1080, fps: 30 };
  await app.api('project.save', { id, project: { ...stored, canvas, media, clips, ...items } });
  return path.join(app.projects, id);
}

/** Words that are spoken one after the other for so many seconds. */
const talk = (length) =>
  Array.from({ length: 3 * length }, (_, i) => {
    const text = 'small steps every day add up to something great'.split(' ')[i % 9];
    return { id: `w${i}`, media: 'm', text, start: 0.3 + 0.32 * i, end: 0.58 + 0.32 * i };
  });

/** The same words for the other engine. */
const spoken = (length) =>
  talk(length).flatMap(({ text, start, end }) => [
    '-attach',
    `dynamictext:${text}`,
    'size=70',
    'valign=bottom',
    'halign=center',
    `in=${Math.round(30 * start)}`,
    `out=${Math.round(30 * end) - 1}`,
  ]);

/** Clips of two seconds, each with a look and a wipe from the one before. */
const looks = (length) =>
  Array.from({ length: length / 2 }, (_, i) => {
    const from = 1 + ((2.7 * i) % 6);
    const wipe = i ? { transition: { type: 'wipe', duration: 1 } } : {};
    const filter = { id: 'sepia', strength: 1 };
    return { id: `c${i}`, media: 'm', in: from, out: from + 2, filter, ...wipe };
  });

/** The same clips for the other engine, the first one without its file; a wipe follows the picture `luma`. */
const wiped = (length, file, luma) =>
  looks(length).flatMap(({ in: from, out: to }, i) => [
    ...(i ? [file] : []),
    `in=${Math.round(30 * from) - (i ? 30 : 0)}`,
    `out=${Math.round(30 * to) - 1}`,
    '-attach-cut',
    'sepia',
    ...(i ? ['-mix', '30', '-mixer', `luma:${luma}`] : []),
  ]);

async function seconds(work) {
  const start = performance.now();
  await work();
  return (performance.now() - start) / 1000;
}

const run = (...args) =>
  execFileSync(node, args, {
    stdio: 'ignore',
    env: {
      ...process.env,
      HOME: app.home,
      HYPERFRAMES_BROWSER_PATH: BROWSER,
      HYPERFRAMES_NO_TELEMETRY: '1',
      HYPERFRAMES_EXTRACT_CACHE_DIR: path.join(app.home, '.cache/hyperframes/frames'),
    },
  });

/** Saves a film with the settings of a film of plain footage, without anything over it. */
const saveWithFfmpeg = (file, out) =>
  execFileSync('ffmpeg', [
    '-v',
    'error',
    '-y',
    '-i',
    file,
    '-c:v',
    'libx264',
    '-preset',
    'faster',
    '-crf',
    '18',
    '-x264-params',
    'aq-mode=3:aq-strength=0.8:deblock=1,1:chroma-qp-offset=-2',
    '-c:a',
    'copy',
    out,
  ]);

const MELT = fs.existsSync('/usr/bin/melt') && '/usr/bin/melt';

/** Saves the same film with `texts` attached to it. */
const saveWithMelt = (file, texts, out) =>
  execFileSync(
    MELT,
    [
      file,
      ...texts,
      '-consumer',
      `avformat:${out}`,
      'vcodec=libx264',
      'preset=medium',
      'crf=18',
      'acodec=aac',
      'real_time=-4',
    ],
    { stdio: 'ignore' },
  );

/** The quickest of several runs of the compose script. */
async function composing(folder) {
  const script = [path.join(stage, 'compose.mjs'), path.join(folder, 'project.json')];
  const times = [];
  for (let i = 0; i < 7; i += 1)
    times.push(await seconds(() => run(...script, path.join(folder, 'build'), '--engine', engine)));
  return Math.min(...times);
}

const bytesIn = (folder) =>
  fs
    .readdirSync(folder, { withFileTypes: true, recursive: true })
    .filter((entry) => entry.isFile())
    .reduce((sum, entry) => sum + fs.statSync(path.join(entry.parentPath, entry.name)).size, 0);

/** Makes a film; answers after how many seconds its first frame was drawn. */
async function exported(folder, options) {
  const start = { projectId: path.basename(folder), options };
  const began = performance.now();
  let first = 0;
  const onProgress = ({ message }) => {
    if (!first && message.startsWith('Drawing')) first = (performance.now() - began) / 1000;
  };
  const job = await app.api('render.start', start);
  const record = await app.job(job, { every: 10, onProgress });
  if (record.state !== 'done') throw new Error(record.message);
  return first;
}

/** The processor time that the machine has spent, in seconds. */
const spent = () => {
  const [, user, nice, system] = fs.readFileSync('/proc/stat', 'utf8').split(/\s+/).map(Number);
  return (user + nice + system) / 100;
};

/** The least processor time that one still picture takes. */
async function still(folder) {
  const costs = [];
  for (let i = 0; i < 4; i += 1) {
    const before = spent();
    const ask = { projectId: path.basename(folder), at: [5] };
    const { state, message } = await app.job(await app.api('project.snapshot', ask));
    if (state !== 'done') throw new Error(message);
    costs.push(spent() - before);
  }
  return Math.min(...costs);
}

const tell = (what, value, limit) => console.log(`${what}: ${value} (at most ${limit})`);

try {
  const small = path.join(app.home, 'small.mp4');
  execFileSync('ffmpeg', [
    '-v',
    'error',
    '-f',
    'lavfi',
    '-i',
    'testsrc2=s=1920x1080:r=30',
    '-f',
    'lavfi',
    '-i',
    'sine=r=48000',
    '-t',
    String(SECONDS),
    '-pix_fmt',
    'yuv420p',
    '-g',
    '30',
    small,
  ]);
  const large = path.join(app.home, 'large.mp4');
  fs.copyFileSync(small, large);
  fs.truncateSync(large, 5e9);
  // The clips grow, so that the renderer draws every frame.
  const grows = { effect: { type: 'slow-zoom-in' }, titles: [title] };
  const [plain, heavy] = [await project(small, grows), await project(large, grows)];
  const [few, many] = [await composing(plain), await composing(heavy)];
  tell('composing with 5 GB against 5 MB', (many / few).toFixed(2), 1.5);
  tell('MB in its build folder', (bytesIn(path.join(heavy, 'build')) / 1e6).toFixed(1), 10);

  // The first run also reads the source's frames, which the renderer keeps. The others take turns,
  // since other programs may be busy.
  await exported(plain, {});
  const out = path.join(app.home, 'alone.mp4');
  const options = ['-o', out, '--sdr', '--quality', 'standard', '--workers', '4'];
  let [film, alone, first] = [Infinity, Infinity, Infinity];
  const timed = async () => (first = Math.min(first, await exported(plain, {})));
  for (let i = 0; i < 2; i += 1) {
    film = Math.min(film, await seconds(timed));
    const drawing = () => run(renderer, 'render', path.join(plain, 'build'), ...options);
    alone = Math.min(alone, await seconds(drawing));
  }
  tell('seconds of a film', film.toFixed(1), `${(1.15 * alone + 3).toFixed(1)}, by the renderer`);
  tell('seconds until the first frame is drawn', first.toFixed(1), '1.05 of the state before');
  const draft = await seconds(() => exported(plain, { quality: 'draft' }));
  const sound = await seconds(() => exported(plain, { format: 'mp3' }));
  tell('an MP3 against the draft film', (sound / draft).toFixed(2), 0.5);

  // Films whose footage ffmpeg lays down, side by side with ffmpeg alone and with another engine.
  const long = path.join(app.home, 'long.mp4');
  execFileSync('ffmpeg', ['-v', 'error', '-stream_loop', '2', '-i', small, '-c', 'copy', long]);
  const move = 'geometry=0=25%/30%:50%x15%;299=15%/25%:70%x25%';
  const lecture = path.join(app.home, 'lecture.mp4');
  if (ALL)
    execFileSync('ffmpeg', [
      '-v',
      'error',
      '-stream_loop',
      '59',
      '-i',
      small,
      '-c',
      'copy',
      lecture,
    ]);
  const luma = path.join(app.home, 'wipe.pgm');
  const slope = "color=black:s=1920x1080,format=gray16le,geq=lum='65535*(1-Y/H)'";
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', slope, '-frames:v', '1', luma]);
  const talks = [['30 s', long, 30], ...(ALL ? [['10 min', lecture, 600]] : [])];
  for (const [what, file, items, texts, limits] of [
    ['30 s of video alone', long, { length: 30 }, [], [1.3]],
    [
      '10 s with a moving title',
      small,
      { titles: [{ ...title, keys: { scale } }] },
      ['-attach', 'dynamictext:Speed', 'size=120', move, 'in=30', 'out=269'],
      [, 1.3],
    ],
    ...[10, ...(ALL ? [60] : [])].map((length) => [
      `${length} s with a look on each clip and a wipe at each cut`,
      small,
      { length: SECONDS, clips: looks(length) },
      wiped(length, small, luma),
      [, 1],
    ]),
    ...talks.map(([name, file, length]) => [
      `${name} of a talk with captions`,
      file,
      { length, captions: { words: talk(length) } },
      spoken(length),
      [, 1],
    ]),
  ]) {
    const folder = await project(file, items);
    const took = [
      await seconds(() => exported(folder, {})),
      await seconds(() => saveWithFfmpeg(file, out)),
      MELT ? await seconds(() => saveWithMelt(file, texts, out)) : null,
    ];
    ['ffmpeg alone', 'melt'].forEach((other, i) => {
      const ratio = took[i + 1] && (took[0] / took[i + 1]).toFixed(2);
      if (ratio)
        tell(`${what} (${took[0].toFixed(1)} s) against ${other}`, ratio, limits[i] ?? '-');
    });
  }
  // Each kind of transition beside wipes, in turn.
  const passing = (type) => {
    const clips = looks(SECONDS).map((clip, i) => ({ ...clip, transition: i ? { type } : null }));
    return project(small, { clips });
  };
  const wipes = ALL && (await passing('wipe'));
  for (const type of ALL ? ['push', 'slide', 'zoom', 'spin', 'blur', 'flash', 'pan'] : []) {
    const folder = await passing(type);
    const [took, wipe] = [
      await seconds(() => exported(folder, {})),
      await seconds(() => exported(wipes, {})),
    ];
    const limit = type === 'pan' ? '-' : 1.5; // pans need a browser
    tell(`10 s with a ${type} at each cut against wipes`, (took / wipe).toFixed(2), limit);
  }
  const shown = await project(long, { length: 30, titles: [title], captions: { words: talk(30) } });
  tell('seconds of processor time for a still picture', (await still(shown)).toFixed(1), 3);
  console.log(
    `other work on this machine: ${loadavg()[0].toFixed(0)} on ${cpus().length} processors`,
  );
} finally {
  await app.stop();
}

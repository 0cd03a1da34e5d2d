// How many pictures a second the real window shows while a film with looks plays, and what each costs:
//   node tests/bench/playing.mjs [part of a name]      (needs Xvfb, pulseaudio and the built program)
import { spawn } from 'node:child_process';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { FILTERS } from '../../ui/stage/filters.js';
import { TRANSITION_LIST } from '../../ui/stage/transitions.js';
import { isLookId, VFX } from '../../ui/stage/vfx.js';
import { program } from '../app/harness.mjs';
import { ffmpeg } from '../support/footage.mjs';
import { until } from '../support/home.mjs';

const FPS = 30;
const SECONDS = 4; // that one look is watched
const FILM = 'a look on each clip, a transition at each cut';
const STRIP = { x: 360, y: 480, width: 1200, height: 120 }; // px of the footage

const home = mkdtempSync(path.join(tmpdir(), 'ovrel-playing-'));
const runtime = path.join(home, 'run');
mkdirSync(runtime, { mode: 0o700 });
const port = 20000 + (process.pid % 12000); // outgoing connections get higher ones
const children = [];
const start = (name, args, options) => {
  const child = spawn(name, args, { stdio: 'ignore', ...options });
  children.push(child);
  return child;
};

/** Footage with a white bar that stands elsewhere in each frame. */
function makeFootage(file, hue) {
  const { x, y, width, height } = STRIP;
  const source = (text) => ['-f', 'lavfi', '-i', text];
  const picture = source(`testsrc2=s=1920x1080:r=${FPS}:d=12,hue=h=${hue}`);
  const bar = source(`color=white:s=80x${height}:r=${FPS}:d=12`);
  const place = `[0][1]overlay=x='${x}+mod(n*370,${width - 80})':y=${y},format=yuv420p`;
  const coded = ['-c:v', 'libx264', '-preset', 'veryfast', '-c:a', 'aac'];
  ffmpeg(...picture, ...bar, ...source('sine=d=12'), '-filter_complex', place, ...coded, file);
}

/** What is played, by name: main clips of two files. */
function films(files) {
  const cut = (length, more) => (one, i) => ({
    id: `c${i}`,
    media: files[i % 2],
    in: 2,
    out: 2 + length,
    ...more(one, i),
  });
  const looks = {
    plain: {},
    ...Object.fromEntries(FILTERS.slice(1).map(({ id }) => [id, { filter: { id, strength: 1 } }])),
    grade: { grade: { exposure: 0.2, contrast: 0.2, vibrance: 0.4, vignette: { amount: 0.5 } } },
    blur: { blur: 0.3 },
    ...Object.fromEntries(
      VFX.map(({ id }) => [id, { [isLookId(id) ? 'vlook' : 'vover']: { id } }]),
    ),
  };
  const found = Object.entries(looks).map(([name, look]) => [name, [0].map(cut(8, () => look))]);
  for (const { id } of TRANSITION_LIST) {
    const transition = (_, i) => (i ? { transition: { type: id, duration: 0.9 } } : {});
    found.push([`transition ${id}`, Array(8).fill().map(cut(1, transition))]);
  }
  const mixed = (id, i) => ({
    filter: { id, strength: 1 },
    ...(i && { transition: { type: ['wipe', 'push', 'zoom', 'blur'][i - 1], duration: 0.6 } }),
  });
  return [...found, [FILM, ['sepia', 'teal-orange', 'film', 'soft-glow', 'vivid'].map(cut(2, mixed))]]; // prettier-ignore
}

/** Processor seconds that a process has used, with all that it started. */
function processorTime(root) {
  const all = new Map();
  for (const pid of readdirSync('/proc').filter((name) => /^\d+$/.test(name))) {
    try {
      const fields = readFileSync(`/proc/${pid}/stat`, 'utf8').replace(/^.*\) /s, '').split(' '); // prettier-ignore
      all.set(Number(pid), { parent: Number(fields[1]), used: (+fields[11] + +fields[12]) / 100 });
    } catch {
      // It has ended.
    }
  }
  const isOwn = (pid) => pid === root || (all.has(pid) && isOwn(all.get(pid).parent));
  return [...all].reduce((sum, [pid, { used }]) => sum + (isOwn(pid) ? used : 0), 0);
}

/** Looks at a part of the screen for some seconds; answers how often it changed, once a frame at most. */
async function changesOn(display, { x, y, width, height }, seconds) {
  const size = ['-video_size', `${width & ~1}x${height & ~1}`, '-framerate', String(2 * FPS)];
  const grab = ['-f', 'x11grab', '-draw_mouse', '0', ...size, '-i', `${display}+${x},${y}`];
  const out = [
    '-t',
    String(seconds),
    '-fps_mode',
    'cfr',
    '-vf',
    'scale=200:1:flags=area',
    '-pix_fmt',
    'gray',
  ];
  const child = spawn('ffmpeg', ['-v', 'error', ...grab, ...out, '-f', 'rawvideo', '-']);
  const bytes = Buffer.concat(await child.stdout.toArray());
  const row = (i) => bytes.subarray(200 * i, 200 * (i + 1));
  const changed = new Set();
  for (let i = 1; i < bytes.length / 200; i += 1)
    if (!row(i).equals(row(i - 1))) changed.add(i >> 1);
  return changed.size;
}

async function openWindow() {
  const size = ['-screen', '0', '1600x1000x24', '-nolisten', 'tcp'];
  const stdio = ['ignore', 'ignore', 'ignore', 'pipe'];
  const screen = start('Xvfb', ['-displayfd', '3', ...size], { stdio });
  const [number] = await screen.stdio[3].take(1).toArray();
  const env = {
    ...process.env,
    ...(process.getuid() === 0 && { WEBKIT_DISABLE_SANDBOX_THIS_IS_DANGEROUS: '1' }),
    HOME: home,
    DISPLAY: `:${String(number).trim()}`,
    XDG_RUNTIME_DIR: runtime,
    PULSE_SERVER: `unix:${runtime}/pulse/native`,
    OVR_TOKEN: 'tok',
    OVR_PORT: String(port),
    OVR_TEST_HOOKS: '1',
    OVR_SPLASH: 'off',
  };
  const modules = ['--load=module-null-sink', '--load=module-native-protocol-unix'];
  start('pulseaudio', ['-n', '--exit-idle-time=-1', '--daemonize=no', ...modules], { env });
  return { display: env.DISPLAY, app: start(program, [], { env }) };
}

async function api(method, body = {}) {
  const url = `http://127.0.0.1:${port}/tok/api/${method}`;
  const answer = await fetch(url, { method: 'POST', body: JSON.stringify(body) });
  const { ok, data, error } = await answer.json();
  if (!ok || data.error) throw new Error(error ?? data.error);
  return data;
}
const run = async (js) => (await api('debug.eval', { js })).value;

try {
  const paths = ['a.mp4', 'b.mp4'].map((name) => path.join(home, name));
  paths.forEach((file, i) => makeFootage(file, 120 * i));
  const { display, app } = await openWindow();
  await until(async () => (await api('window.fullscreen')).available, 'The window');
  const { id } = await api('project.create', { name: 'Playing' });
  const { job } = await api('media.import', { projectId: id, paths, add: true });
  await until(async () => (await api('jobs.get', { id: job })).state === 'done', 'The import');
  await run(`location.hash = '#/p/${id}'`);
  const stage = `document.querySelector('.ovr-host')?.__ovrStage`;
  await until(() => run(`return !!window.__S && !!${stage}`), 'The editor');
  const files = await run('return window.__S.root.media.map(({ id }) => id)');

  for (const [name, clips] of films(files)) {
    if (!new RegExp(process.argv[2] ?? '').test(name)) continue;
    const canvas = { width: 1920, height: 1080, fps: FPS };
    await run(`window.__S.replaceFromDisk({
        ...JSON.parse(JSON.stringify(window.__S.root)), ...${JSON.stringify({ canvas, clips })} });
      window.__S.seek(0)`);
    await wait(2000);
    const strip = await run(`
      const { x, y, width } = document.querySelector('.ovr-canvas').getBoundingClientRect();
      const k = width / 1920;
      const top = y + outerHeight - innerHeight;
      const places = [x + ${STRIP.x} * k, top + ${STRIP.y} * k, ${STRIP.width} * k, ${STRIP.height} * k];
      return places.map(Math.round)`);
    const [x, y, width, height] = strip;
    await run(`${stage}.play()`);
    await wait(500);
    const seconds = name === FILM ? 9 : SECONDS;
    const before = processorTime(app.pid);
    const shown = await changesOn(display, { x, y, width, height }, seconds);
    const each = (1000 * (processorTime(app.pid) - before)) / shown;
    await run(`${stage}.pause()`);
    const rate = (shown / seconds).toFixed(1).padStart(5);
    console.log(`${rate} of ${FPS} pictures a second, ${each.toFixed(0).padStart(4)} ms each: ${name}`); // prettier-ignore
  }
  await api('app.quit');
  await new Promise((resolve) => app.on('exit', resolve));
} finally {
  for (const child of children.reverse()) child.kill();
  await wait(300);
  rmSync(home, { recursive: true, force: true, maxRetries: 5 });
}

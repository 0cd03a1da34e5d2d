// Thirty short sounds in a composition hold up neither its start nor its picture. In the window itself,
// which needs a display and a sound device:
//   pulseaudio --start --load=module-null-sink; xvfb-run node tests/bench/composition-sounds.mjs
import { execFileSync, spawn } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { program } from '../app/harness.mjs';
import { tell } from '../support/measure.mjs';

const home = mkdtempSync(path.join(tmpdir(), 'ovrel-bench-'));
const port = 20000 + (process.pid % 12000); // outgoing connections get higher ones
const root = process.getuid() === 0 ? { WEBKIT_DISABLE_SANDBOX_THIS_IS_DANGEROUS: '1' } : {};
const own = { HOME: home, OVR_TOKEN: 'tok', OVR_PORT: String(port) };
const env = { ...process.env, ...root, ...own, OVR_SPLASH: 'off', OVR_TEST_HOOKS: '1' };
const app = spawn(program, [], { env, stdio: 'ignore' });
const ended = new Promise((resolve) => app.on('exit', resolve));
const wait = (ms) => new Promise((resolve) => setTimeout(resolve, ms));

async function api(method, body = {}) {
  const url = `http://127.0.0.1:${port}/tok/api/${method}`;
  const answer = await fetch(url, { method: 'POST', body: JSON.stringify(body) });
  return (await answer.json()).data;
}

/** Opens a composition with so many sounds, and plays it: [ms until it moves, longest gap in ms]. */
async function play(count) {
  const { id, path: folder } = await api('hf.new', { name: 'Sounds' });
  const tone = ['-v', 'error', '-f', 'lavfi', '-i', 'sine=f=880:d=0.3'];
  execFileSync('ffmpeg', [...tone, path.join(folder, 'assets/tone.wav')]);
  const sounds = Array.from({ length: count }, (_, i) => {
    const time = `data-start="${(0.5 + i * 0.1).toFixed(1)}" data-duration="0.3"`;
    return `<audio id="s${i}" class="clip" src="assets/tone.wav" ${time} data-track-index="${9 + (i % 4)}"></audio>`;
  });
  const file = path.join(folder, 'index.html');
  const html = readFileSync(file, 'utf8').replace('<div id="caption-1"', `${sounds.join('')}$&`);
  writeFileSync(file, html);
  const js = `
    const until = async (test) => { while (!test()) await new Promise((r) => setTimeout(r, 10)); };
    location.hash = '#/c/${id}';
    await until(() => window.__ovrZezedPlayer?.comp.id === '${id}');
    const { comp } = __ovrZezedPlayer;
    await until(() => document.querySelector('#pv-play:enabled'));
    const start = performance.now();
    document.querySelector('#pv-play').click();
    await until(() => comp.time > 0.05);
    const moved = performance.now() - start;
    let last = performance.now(), longest = 0;
    while (comp.time < 4) {
      const now = await new Promise(requestAnimationFrame);
      longest = Math.max(longest, now - last);
      last = now;
    }
    document.querySelector('#pv-play').click();
    return [moved, longest];`;
  return (await api('debug.eval', { js, timeoutMs: 60_000 })).value;
}

try {
  while (!(await api('debug.eval', { js: 'return 1' }).catch(() => null))) await wait(200);
  await wait(1000);
  await play(0);
  const [none, many] = [await play(0), await play(30)];
  tell('from Play to the first picture, with 30 sounds', many[0] / 1000, 1.5, 's');
  tell('the longest gap between pictures, against none', many[1] / none[1], 1.5);
} finally {
  await api('app.quit').catch(() => app.kill());
  await ended;
  rmSync(home, { recursive: true, force: true });
}

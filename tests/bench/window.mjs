// The window costs nothing where there is none, and an open file panel holds up nobody.
//   node tests/bench/window.mjs      (the second half needs a display)
import { spawn, spawnSync } from 'node:child_process';
import { mkdtempSync, renameSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { program, startApp } from '../app/harness.mjs';

const object = path.resolve(path.dirname(program), '../lib/ovrel-window.so');
const median = (list) => list.sort((a, b) => a - b)[Math.floor(list.length / 2)];

async function timed(count, work) {
  const times = [];
  for (let i = 0; i < count; i++) {
    const start = performance.now();
    await work();
    times.push(performance.now() - start);
  }
  return median(times);
}

const help = () => timed(40, () => spawnSync(program, ['--help']));
const headless = () => timed(10, async () => (await startApp()).stop());

async function withoutWindow(work) {
  renameSync(object, `${object}.away`);
  try {
    return await work();
  } finally {
    renameSync(`${object}.away`, object);
  }
}

for (const [name, work] of [
  ['ovrel --help', help],
  ['headless start and stop', headless],
]) {
  await work();
  const away = await withoutWindow(work);
  const there = await work();
  console.log(`${name}: ${there.toFixed(1)} ms, ${(there / away).toFixed(2)} x (at most 1.1)`);
}

if (process.env.DISPLAY) {
  const home = mkdtempSync(path.join(tmpdir(), 'ovrel-bench-'));
  const url = 'http://127.0.0.1:28080/tok/api/';
  const api = (method, body = {}) =>
    fetch(url + method, { method: 'POST', body: JSON.stringify(body) }).then((r) => r.json());
  const env = {
    ...process.env,
    HOME: home,
    OVR_TOKEN: 'tok',
    OVR_PORT: '28080',
    OVR_SPLASH: 'off',
  };
  const app = spawn(program, [], { env, stdio: 'ignore' });
  for (;;) {
    const state = await api('window.fullscreen').catch(() => null);
    if (state?.data.available) break;
    await new Promise((resolve) => setTimeout(resolve, 200));
  }
  const poll = () => timed(200, () => api('jobs.running'));
  await poll();
  const closed = await poll();
  const panel = api('app.pickFiles');
  await new Promise((resolve) => setTimeout(resolve, 1500));
  const open = await poll();
  console.log(`jobs.running beside an open panel: ${(open / closed).toFixed(2)} x (at most 1.5)`);
  await api('app.quit');
  await panel;
  await new Promise((resolve) => app.on('exit', resolve));
  rmSync(home, { recursive: true, force: true });
}

// What is left when the program ends: nothing, however it ends and whatever it has running.
import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readdirSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import test from 'node:test';
import { until } from '../support/home.mjs';
import { startApp } from './harness.mjs';
import { commands } from './processes.mjs';

/** The program, asked for its status while the Node.js that it asks in turn never answers. */
async function busyApp(t, sleep) {
  const home = mkdtempSync(path.join(tmpdir(), 'ovrel-test-'));
  t.after(() => rmSync(home, { recursive: true, force: true }));
  const app = await startApp({ home, env: { OVR_TOOLS_DIR: home } });
  const script = `#!/bin/sh\ntrap '' TERM\nsetsid ${sleep} &\n${sleep}\n${sleep}\n`;
  writeFileSync(path.join(home, 'node'), script, { mode: 0o755 });
  app.api('app.status').catch(() => {});
  await until(() => commands(sleep).length === 2, 'both run');
  assert.equal(commands(sleep).length, 2);
  return app;
}

test('after SIGTERM the program closes in order and leaves no process', async (t) => {
  const sleep = `sleep 971.${process.pid}`;
  const app = await busyApp(t, sleep);
  const record = path.join(app.data, 'run.json');
  assert.equal(JSON.parse(readFileSync(record, 'utf8')).pid, app.pid);
  assert.equal(await app.stop(), 0);
  assert.deepEqual(commands(sleep), []);
  assert.ok(!existsSync(record));
  const log = readFileSync(path.join(app.home, 'Library/Logs/Ovrel.log'), 'utf8');
  assert.match(
    log,
    /Z got SIGTERM, closing\n.*Z Ovrel closed \(0 running task\(s\) stopped, 0 still ending\)\.\n$/,
  );
});

test('after SIGKILL its tools end by themselves', async (t) => {
  const sleep = `sleep 972.${process.pid}`;
  const app = await busyApp(t, sleep);
  process.kill(app.pid, 'SIGKILL');
  assert.equal(await app.stop(), 'SIGKILL');
  await until(() => commands(sleep).length === 0, 'both have ended');
  assert.deepEqual(commands(sleep), []);
});

test('what a killed program left goes when the next one starts, and nothing that is in use', async (t) => {
  const home = mkdtempSync(path.join(tmpdir(), 'ovrel-test-'));
  const env = { TMPDIR: path.join(home, 'tmp') };
  mkdirSync(env.TMPDIR);
  const killed = await startApp({ home, env });
  const { id } = await killed.api('project.create', { name: 'A' });
  process.kill(killed.pid, 'SIGKILL');
  await killed.stop();

  const project = path.join(killed.projects, id);
  const at = (...parts) => path.join(project, 'components', ...parts);
  for (const name of ['k-lost', 'k-mine']) {
    mkdirSync(at(name, 'assets'), { recursive: true });
    mkdirSync(at(`.copy.part-${killed.pid}-1a2b`), { recursive: true });
    writeFileSync(at(`.copy.part-${killed.pid}-1a2b`, `new-${name}`), '');
  }
  const stored = killed.stored(id);
  const file = path.join(project, 'project.json');
  writeFileSync(file, JSON.stringify({ ...stored, compDefs: { 'k-mine': { name: 'Mine' } } }));
  mkdirSync(path.join(project, `cache/.work.part-${killed.pid}-1a2b/browser`), { recursive: true });
  const [old, used] = ['ovr-ops-1a2b3c4d', 'ovr-ops-2a2b3c4d'].map((name) =>
    path.join(env.TMPDIR, name),
  );
  for (const folder of [old, used]) mkdirSync(folder);
  const user = spawn('flock', [used, 'sh', '-c', 'echo; exec sleep 100'], { detached: true });
  t.after(() => process.kill(-user.pid));
  await new Promise((resolve) => user.stdout.once('data', resolve));

  const next = await startApp({ home, env });
  t.after(async () => {
    await next.stop();
    rmSync(home, { recursive: true, force: true });
  });
  await next.api('project.open', { id });
  await until(() => !existsSync(old), 'its copies are gone');
  assert.ok(existsSync(used));
  assert.deepEqual(readdirSync(at()), ['k-mine']);
  assert.deepEqual(readdirSync(path.join(project, 'cache')), []);
});

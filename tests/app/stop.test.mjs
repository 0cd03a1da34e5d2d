// What is left when the program ends: nothing, however it ends and whatever it has running.
import assert from 'node:assert/strict';
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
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

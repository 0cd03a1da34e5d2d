// What is left when the program ends: nothing, however it ends and whatever it has running.
import assert from 'node:assert/strict';
import { existsSync, mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import test from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { startApp } from './harness.mjs';

/** The command lines of this machine's processes that hold `text`. */
function commands(text) {
  const found = [];
  for (const id of readdirSync('/proc').filter((name) => /^\d+$/.test(name))) {
    try {
      const line = readFileSync(`/proc/${id}/cmdline`, 'latin1').replaceAll('\0', ' ');
      if (line.includes(text)) found.push(line);
    } catch {
      // it has ended
    }
  }
  return found;
}

async function soon(done) {
  for (let i = 0; i < 100 && !done(); i++) await wait(50);
}

/** The program, asked for its status while the Node.js that it asks in turn never answers. */
async function busyApp(t, sleep) {
  const home = mkdtempSync(path.join(tmpdir(), 'ovrel-test-'));
  t.after(() => rmSync(home, { recursive: true, force: true }));
  const app = await startApp({ home, env: { OVR_TOOLS_DIR: home } });
  const script = `#!/bin/sh\ntrap '' TERM\nsetsid ${sleep} &\n${sleep}\n${sleep}\n`;
  writeFileSync(path.join(home, 'node'), script, { mode: 0o755 });
  app.api('app.status').catch(() => {});
  await soon(() => commands(sleep).length === 2);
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
  await soon(() => commands(sleep).length === 0);
  assert.deepEqual(commands(sleep), []);
});

// Home folders with projects for the program's other modes, and waiting for what they do.
import assert from 'node:assert/strict';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { allowAssistants, endAssistants, projectsIn } from './assistant.mjs';
import { PATIENCE } from './browser.mjs';

/** A home in which assistants may work, gone after the test. */
export function newHome(t, agent) {
  const home = mkdtempSync(path.join(tmpdir(), 'ovrel-test-'));
  t.after(() => {
    endAssistants(home);
    rmSync(home, { recursive: true, force: true });
  });
  allowAssistants(home, agent);
  return home;
}

/** Writes a small project; answers its file. */
export function plantProject(home, id, more = {}) {
  const folder = path.join(projectsIn(home), id);
  mkdirSync(folder, { recursive: true });
  const canvas = { width: 320, height: 240, fps: 30 };
  writeFileSync(
    path.join(folder, 'project.json'),
    JSON.stringify({ id, name: 'Trip', canvas, media: [], clips: [], ...more }),
  );
  return path.join(folder, 'project.json');
}

/** Waits for something to come true; answers it. */
export async function until(done, what) {
  let last;
  for (const end = Date.now() + PATIENCE; Date.now() < end; await wait(50)) {
    try {
      last = await done();
      if (last) return last;
    } catch (error) {
      last = error.message;
    }
  }
  assert.fail(`It never came to this: ${what} (${last})`);
}

/** Waits until `read` answers what is wanted. */
export const untilEqual = (read, want, what = 'what is wanted') =>
  until(async () => {
    assert.deepEqual(await read(), want);
    return true;
  }, what);

export const isAlive = (pid) => {
  try {
    return !/^State:\s+Z/m.test(readFileSync(`/proc/${pid}/status`, 'utf8'));
  } catch {
    return false;
  }
};

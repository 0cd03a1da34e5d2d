import assert from 'node:assert/strict';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import test from 'node:test';
import { startApp } from './harness.mjs';

test('the guide to transitions is found in a home folder of any name', async () => {
  const home = mkdtempSync(path.join(tmpdir(), 'ovrel #1 100%25 é-'));
  const app = await startApp({ home });
  const { text } = await app.api('agent.guide', { topic: 'transitions' });
  assert.match(text, /^Transitions: how a clip .*\n.*set-transition/);
  assert.equal(await app.stop(), 0);
  rmSync(home, { recursive: true, force: true });
});

import assert from 'node:assert/strict';
import { execFile } from 'node:child_process';
import { test } from 'node:test';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';

const script = fileURLToPath(new URL('colour-compare.mjs', import.meta.url));

// One of each kind; the script itself compares every filter, grade and look.
test('the preview shows colour work as the film does', async () => {
  const names = 'dreamy|families|halftone|crt|soft edge|adjustment';
  const { stdout } = await promisify(execFile)(process.execPath, [script, '', names]);
  assert.match(stdout, /preview and film look the same/);
});

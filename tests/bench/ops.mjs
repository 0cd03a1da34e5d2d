// What one operation on the command line costs beside reading and writing the same file.
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { bigProject, median, ratio } from './big-project.mjs';

const script = fileURLToPath(new URL('../../ui/stage/ops.mjs', import.meta.url));
const dir = mkdtempSync(join(tmpdir(), 'ovr-bench-'));
const file = join(dir, 'p.json');
const project = JSON.stringify(bigProject(), null, 2);
console.log(`${(project.length / 1e6).toFixed(1)} MB`);

const node = (args) => median(() => execFileSync(process.execPath, args), 9);
const update = (count) => {
  const ops = Array.from({ length: count }, (_, i) => ({
    op: 'set-item',
    args: { id: `t${i}`, y: 0.5 },
  }));
  return node([script, file, 'update', JSON.stringify({ ops })]);
};

try {
  writeFileSync(file, project);
  const copy = `const fs = require('node:fs');
    fs.writeFileSync(process.argv[1], JSON.stringify(JSON.parse(fs.readFileSync(process.argv[1])), null, 2));`;
  const plain = node(['-e', copy, file]);
  const one = node([script, file, 'set-item', '{"id":"t1","y":0.5}']);
  console.log(`reading and writing ${plain.toFixed(0)} ms, one operation ${one.toFixed(0)} ms`);
  ratio('one operation / reading and writing', one / plain, 4);
  ratio('a list of 40 / a list of 1', update(40) / update(1), 3);
} finally {
  rmSync(dir, { recursive: true });
}

// How long the project model takes on a large project, beside copying and cleaning that project.
// Run with `node tests/bench/model.mjs`; it answers 1 when a step is slower than it should be.
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { valueAt } from '../../ui/stage/keyframes.js';
import * as M from '../../ui/stage/model.js';
import { largeProject, time } from './large-project.mjs';

let slow = 0;
function report(what, took, unit, most) {
  const ratio = took / unit;
  if (ratio > most) slow = 1;
  const mark = ratio > most ? '  TOO SLOW' : '';
  console.log(`${what}: ${took.toFixed(1)} ms, ${ratio.toFixed(2)} x (at most ${most})${mark}`);
}

const project = largeProject();
console.log(`Project: ${(JSON.stringify(project).length / 1e6).toFixed(1)} MB`);
const copy = time(() => structuredClone(project));
const clean = time(() => M.normalizeProject(project));
console.log(`structuredClone ${copy.toFixed(1)} ms, normalizeProject ${clean.toFixed(1)} ms`);

let step = 0;
const dragStep = (id) => () => {
  M.moveItems(project, [id], { dt: step++ % 2 ? -0.1 : 0.1 });
  M.layout(project);
  M.linkedSounds(project);
};
report('Drag step, a text', time(dragStep('t299')), copy, 2);
report('Drag step, a clip with its own sound', time(dragStep('c499')), copy, 2);
report('Drag step, a clip with a linked sound', time(dragStep('c250')), copy, 2);

const once = largeProject();
const captions = time(() => M.captionGroups(once));
report('captionGroups of 10,000 words', captions, clean, 5);
const stacked = { ...once, captions: { ...once.captions, style: 'pair' } };
report(
  'captionGroups, stacked',
  time(() => M.captionGroups(stacked)),
  clean,
  5,
);
const twice = largeProject(20000);
report(
  'captionGroups of twice the words',
  time(() => M.captionGroups(twice)),
  captions,
  2.5,
);

const keyed = (ease) =>
  Array.from({ length: 100 }, () => ({
    duration: 5,
    keys: Object.fromEntries(
      ['x', 'y', 'scale', 'rotation', 'opacity'].map((prop) => [
        prop,
        [0, 1, 2, 3, 4].map((t) => ({ t, v: t, ease })),
      ]),
    ),
  }));
const values = (items) => () => {
  for (const item of items)
    for (const prop of Object.keys(item.keys))
      for (let t = 0; t < 5; t += 0.02) valueAt(item, prop, t);
};
const linear = time(values(keyed('linear')));
const curve = { segs: [[0.25, 0.1, 0.25, 1, 1, 1]] };
report('valueAt on own curves', time(values(keyed(curve))), linear, 3);

const dir = mkdtempSync(join(tmpdir(), 'ovrel-bench-'));
try {
  const file = join(dir, 'project.json');
  const ops = new URL('../../ui/stage/ops.mjs', import.meta.url).pathname;
  const node = (...args) => execFileSync(process.execPath, args, { maxBuffer: 1 << 28 });
  const rewrite = `const fs = require('fs'); const f = ${JSON.stringify(file)};
    fs.writeFileSync(f, JSON.stringify(JSON.parse(fs.readFileSync(f)), null, 2));`;
  const list = (n) =>
    JSON.stringify({
      ops: Array.from({ length: n }, (_, i) => ({ op: 'add-marker', args: { t: i } })),
    });
  writeFileSync(file, JSON.stringify(project, null, 2));
  const plain = time(() => node('-e', rewrite), 3);
  report(
    'One operation',
    time(() => node(ops, file, 'add-marker', '{"t":1}'), 3),
    plain,
    4,
  );
  const one = time(() => node(ops, file, 'update', list(1)), 3);
  report(
    'A list of 40 operations',
    time(() => node(ops, file, 'update', list(40)), 3),
    one,
    3,
  );
} finally {
  rmSync(dir, { recursive: true });
}
process.exitCode = slow;

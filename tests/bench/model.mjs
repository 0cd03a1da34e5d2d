// How long the project model takes on a large project, beside copying and cleaning that project.
// Run with `node tests/bench/model.mjs`; it answers 1 when a step is slower than it should be.
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { valueAt } from '../../ui/stage/keyframes.js';
import * as M from '../../ui/stage/model.js';

const CLIPS = 500;
const CLIP = 4;

function words(count) {
  const text = 'so this is how we made the film, and it took us about 5 days. Then we cut it'.split(
    ' ',
  );
  const length = (CLIPS * CLIP) / count; // all of them are inside the clips
  return Array.from({ length: count }, (_, i) => ({
    id: `w${i}`,
    media: 'talk',
    text: text[i % text.length],
    start: i * length,
    end: (i + 0.9) * length,
  }));
}

function largeProject(wordCount = 10000) {
  const clips = Array.from({ length: CLIPS }, (_, i) => ({
    id: `c${i}`,
    media: 'talk',
    in: i * CLIP,
    out: (i + 1) * CLIP,
    ...(i % 5 ? {} : { detached: true, link: `l${i}` }),
  }));
  const audio = clips
    .filter((clip) => clip.link)
    .map((clip, i) => ({
      ...{ id: `a${i}`, media: 'talk', link: clip.link, track: 'A2' },
      ...{ start: clip.in, in: clip.in, duration: CLIP, volume: 1 },
    }));
  const titles = Array.from({ length: 300 }, (_, i) => ({
    ...{ id: `t${i}`, text: `Text ${i}`, start: i * 6, duration: 3 },
    keys: {
      opacity: [
        { t: 0, v: 0 },
        { t: 1, v: 1 },
      ],
    },
  }));
  const inner = { clips: clips.slice(0, 20), titles: titles.slice(0, 20), overlays: [] };
  const nests = Array.from({ length: 20 }, (_, i) => [`n${i}`, { ...inner, name: `Part ${i}` }]);
  return M.normalizeProject({
    ...{ id: 'p-bench', name: 'Bench', clips, titles, audio },
    media: [{ id: 'talk', kind: 'video', duration: 4000, width: 1920, height: 1080 }],
    captions: { words: words(wordCount) },
    nests: Object.fromEntries(nests),
  });
}

/** The middle of several runs, in milliseconds. */
function time(run, times = 15) {
  run();
  const taken = Array.from({ length: times }, () => {
    const start = performance.now();
    run();
    return performance.now() - start;
  });
  return taken.sort((a, b) => a - b)[times >> 1];
}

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

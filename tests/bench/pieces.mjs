// What the moving parts of ready-made components cost a frame: node tests/bench/pieces.mjs
import { BUILTINS } from '../../ui/stage/components-builtin.js';
import { inTurns, tell } from '../support/measure.mjs';
import { stageBrowser } from '../support/stage-pages.mjs';

const many = (count, make) => Array.from({ length: count }, (_, i) => make(i));
const place = (i) => ({
  start: 0,
  duration: 60,
  x: (i % 5) / 6 - 0.33,
  y: Math.floor(i / 5) / 5 - 0.3,
});
const compDefs = Object.fromEntries(BUILTINS.map(({ key, input }) => [key, input]));
const comps = (def, count, values) =>
  many(count, (i) => ({ id: `m${i}`, def, track: `V${i + 2}`, values, scale: 0.3, ...place(i) }));

const project = (more) => ({ canvas: { width: 1920, height: 1080, fps: 30 }, ...more });
const projects = [
  project({ compDefs, comps: comps('k-isostack', 1, { count: 6, countTime: 20 }) }),
  project({ compDefs, comps: comps('k-isostack', 1, { count: 24, countTime: 20 }) }),
  project({
    titles: many(20, (i) => ({ id: `t${i}`, text: '$12,480', track: `V${i + 2}`, ...place(i) })),
  }),
  project({ compDefs, comps: comps('k-croll', 20, {}) }),
];

const stage = await stageBrowser();
const pages = [];
for (const one of projects) pages.push((await stage.open(one)).page);
/** Two seconds of frames, with their layout; all counters have settled by then. */
const play = (page) => () =>
  page.evaluate(() => {
    for (let i = 0; i < 60; i += 1) {
      window.__timelines.main.totalTime(25 + i / 30);
      document.body.getBoundingClientRect();
    }
  });
await inTurns(2, ...pages.map(play));
const [few, all, texts, counters] = await inTurns(9, ...pages.map(play));
console.log(
  [few, all, texts, counters].map((s) => `${((1000 * s) / 60).toFixed(2)} ms`).join(', '),
);
tell('a moment of a Stack with 24 blocks, against 6', all / few, 6);
tell('a frame of 20 settled counters, against 20 texts', counters / texts, 1.5);
await stage.close();

// What components cost: node tests/bench/components.mjs
import { cleanDef, cleanSvg } from '../../ui/stage/components.js';
import { pill } from '../support/components.mjs';
import { stageBrowser } from '../support/stage-pages.mjs';

const median = (times) => times.sort((a, b) => a - b)[Math.floor(times.length / 2)];
const timed = (run, rounds = 7) =>
  median(
    Array.from({ length: rounds }, () => {
      const start = performance.now();
      run();
      return performance.now() - start;
    }),
  );
const told = (what, ratio, most) =>
  console.log(
    `${what}: ${ratio.toFixed(2)} times (at most ${most})${ratio > most ? '  TOO SLOW' : ''}`,
  );

// ---- pictures of 8 MB -----------------------------------------------------------------------------

const MB8 = 8 * 1024 * 1024 - 100;
const filled = (piece, most) => {
  const count = Math.min(most, Math.floor(MB8 / piece.length));
  return `<svg>${piece.repeat(count)}</svg>`;
};
const attributes = Array.from({ length: 20 }, (_, i) => `data-x${i}=""`).join(' ');
const pictures = {
  'many short elements': filled(`<path d="M0 0L1 1"/>${' '.repeat(398)}`, 19900),
  'many elements with much in them': filled(
    `<path class="a b" fill="#ff0000" style="stroke:red;opacity:0.5" d="${'M10 10L20 20'.repeat(27)}"/>`,
    19900,
  ),
  'far too many elements': filled('<g/>', Infinity),
  'notes of a drawing program': `<svg><metadata>${'<a b="c"/>'.repeat(800000)}</metadata></svg>`,
  'unclosed comments in notes': `<svg><metadata>${'<!--'.repeat(2000000)}`,
  // Nobody draws such a picture; it shows that the time grows with the size only.
  'nothing but references': `<svg><text>${'&amp;'.repeat(1600000)}</text></svg>`,
  'nothing but wrong attributes': `<svg ${`${attributes} `.repeat(30000)}/>`,
};
for (const [name, text] of Object.entries(pictures)) {
  const json = JSON.stringify(
    Array.from({ length: text.length / 20 }, (_, i) => `${i}`.padStart(16)),
  );
  const parse = timed(() => JSON.parse(json), 5);
  const clean = timed(() => cleanSvg(text), 3);
  told(
    `cleanSvg, ${name} (${clean.toFixed(0)} ms), against JSON.parse`,
    clean / parse,
    name.startsWith('nothing') ? 60 : 20,
  );
}

// ---- a redraw with many definitions -----------------------------------------------------------------

const small = cleanDef(pill(), { files: [] }).def;
const long = pill();
long.css += Array.from(
  { length: 400 },
  (_, i) => `\n.c${i} { color: #123456; width: ${i}px }`,
).join('');
long.html = `<div class="all">${long.html}${'<i class="line"></i>'.repeat(500)}</div>`;
long.motion.steps.push(
  ...Array.from({ length: 200 }, (_, i) => ({
    part: 'line',
    phase: 'hold',
    at: i / 100,
    dur: 0.1,
    from: { x: i },
    to: { x: i + 1 },
    ease: 'power2.out',
  })),
);
const { def: large, errors } = cleanDef(long, { files: [] });
if (!large) throw new Error(JSON.stringify(errors));

const project = (count, def) => ({
  canvas: { width: 1080, height: 1920, fps: 30 },
  compDefs: {
    'k-small': small,
    ...Object.fromEntries(
      Array.from({ length: count }, (_, i) => [`k-def${i}`, { ...def, rev: i }]),
    ),
  },
  comps: [{ id: 'm1', def: 'k-small', track: 'V2', start: 0, duration: 3 }],
});

const stage = await stageBrowser();
/** Milliseconds that a page needs to draw a project again after an edit, which copied it. */
async function redraw(stored) {
  const { page } = await stage.open(stored);
  return page.evaluate(async (given) => {
    const { stageMarkup } = await import('./lib/stage/draw/tree.js');
    const { buildScene } = await import('./lib/stage/draw/scene.js');
    const root = document.getElementById('root');
    const times = [];
    for (let i = 0; i < 40; i += 1) {
      const copy = structuredClone(given);
      const start = performance.now();
      root.innerHTML = stageMarkup(copy, { asset: () => '' });
      buildScene(root, copy, gsap).tl.kill();
      root.getBoundingClientRect();
      times.push(performance.now() - start);
    }
    return times.sort((a, b) => a - b)[20];
  }, stored);
}
const one = await redraw(project(0));
const bytes = JSON.stringify(large).length;
const many = await redraw(project(63, large));
console.log(
  `redraw with one definition ${one.toFixed(2)} ms, with 63 more of ${bytes} bytes ${many.toFixed(2)} ms`,
);
told('a redraw with 64 definitions', many / one, 2);

const drawn = (count, def) => {
  const made = project(count, def);
  made.comps = Array.from({ length: count }, (_, i) => ({
    id: `m${i}`,
    def: `k-def${i}`,
    track: `V${i + 2}`,
    start: i,
    duration: 1,
  }));
  return made;
};
const [smalls, larges] = [await redraw(drawn(63, small)), await redraw(drawn(63, large))];
console.log(
  `63 items in a row: small definitions ${smalls.toFixed(1)} ms, large ones ${larges.toFixed(1)} ms`,
);
await stage.close();

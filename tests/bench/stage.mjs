// How the stage's work grows with a project: node tests/bench/stage.mjs
import { fileURLToPath } from 'node:url';
import { canvas, captioned, crowded } from './crowded.mjs';
import { stageBrowser } from '../support/stage-pages.mjs';

const PORTRAIT = fileURLToPath(new URL('../../ui/img/sample-portrait.jpg', import.meta.url));

const stage = await stageBrowser();

/** Milliseconds that a page needs to write and build a project again, as after an edit. */
async function buildTime(project) {
  const { page } = await stage.open(project);
  return page.evaluate(async (stored) => {
    const { stageMarkup } = await import('./lib/stage/draw/tree.js');
    const { buildScene } = await import('./lib/stage/draw/scene.js');
    const root = document.getElementById('root');
    const times = [];
    for (let i = 0; i < 5; i += 1) {
      const start = performance.now();
      root.innerHTML = stageMarkup(stored, { asset: () => '' });
      buildScene(root, stored, gsap).tl.kill();
      root.getBoundingClientRect();
      times.push(performance.now() - start);
    }
    return times.sort((a, b) => a - b)[2];
  }, project);
}

/** Milliseconds of 200 seeks to random moments of the first 2 s, laid out each time. */
async function seekTime(project) {
  const { page } = await stage.open(project);
  return page.evaluate(() => {
    const { main } = window.__timelines;
    const root = document.getElementById('root');
    const run = () => {
      let seed = 7;
      const start = performance.now();
      for (let i = 0; i < 200; i += 1) {
        seed = (seed * 16807) % 2147483647;
        main.totalTime((2 * seed) / 2147483647);
        root.firstElementChild.getBoundingClientRect();
      }
      return performance.now() - start;
    };
    run();
    return Math.min(run(), run(), run());
  });
}

/** Milliseconds of ten pictures out of one second, taken one by one as the renderer does. */
async function secondTime(transition) {
  const media = { id: 'm', kind: 'image', path: PORTRAIT, width: 480, height: 600 };
  const clip = { media: 'm', in: 0, out: 2, fit: 'fill' };
  const clips = [
    { ...clip, id: 'a' },
    { ...clip, id: 'b', transition },
  ];
  const { at } = await stage.open({ canvas, media: [media], clips });
  await at(1.5);
  const start = performance.now();
  for (let i = 0; i < 10; i += 1) await at(1.5 + i / 10);
  return performance.now() - start;
}

const line = (what, big, small, most) =>
  console.log(
    `${what}: ${big.toFixed(1)} ms against ${small.toFixed(1)} ms, ${(big / small).toFixed(2)} times (at most ${most})`,
  );

try {
  line(
    'Building 10,000 caption words against 1,000',
    await buildTime(captioned(10000)),
    await buildTime(captioned(1000)),
    12,
  );
  line(
    '200 seeks among 300 items against 30',
    await seekTime(crowded(300)),
    await seekTime(crowded(30)),
    2,
  );
  const [pan, plain] = [await secondTime({ type: 'pan', duration: 1 }), await secondTime(null)];
  console.log(
    `Ten pictures of a pan: ${pan.toFixed(0)} ms against ${plain.toFixed(0)} ms of plain picture, ${(pan / plain).toFixed(1)} times`,
  );
} finally {
  await stage.close();
}

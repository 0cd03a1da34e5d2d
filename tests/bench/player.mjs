// How the player's work grows with a project: node tests/bench/player.mjs
import { captioned, crowded } from './crowded.mjs';
import { stageBrowser } from '../support/stage-pages.mjs';

const browser = await stageBrowser();

/** Runs `work(player, project)` in a page and answers the middle of five runs, in milliseconds. */
async function measure(project, work) {
  const { page } = await browser.open({ canvas: project.canvas }, 'preview');
  const taken = await page.evaluate(
    async ([stored, text]) => {
      const { createStage } = await import('./lib/stage/stage.js');
      const host = document.createElement('div');
      host.style.cssText = 'position:fixed;inset:0';
      document.body.append(host);
      const none = () => '';
      const player = createStage({ host, urls: { media: none, sfx: none, font: none } });
      player.load(stored);
      await document.fonts.ready;
      const run = new Function(`return ${text}`)();
      run(player, stored);
      return Array.from({ length: 5 }, () => {
        const start = performance.now();
        run(player, stored);
        return performance.now() - start;
      });
    },
    [project, String(work)],
  );
  await page.close();
  return taken.sort((a, b) => a - b)[2];
}

const seeks = (player) => {
  let seed = 7;
  for (let i = 0; i < 200; i += 1) {
    seed = (seed * 16807) % 2147483647;
    player.seek((2 * seed) / 2147483647);
    player.canvas.getBoundingClientRect();
  }
};
const reload = (player, project) => {
  player.load(project);
  player.canvas.getBoundingClientRect();
};

const line = (what, big, small, most) =>
  console.log(
    `${what}: ${big.toFixed(1)} ms against ${small.toFixed(1)} ms, ${(big / small).toFixed(2)} times (at most ${most})`,
  );

try {
  line(
    '200 seeks among 300 items against 30',
    await measure(crowded(300), seeks),
    await measure(crowded(30), seeks),
    2,
  );
  line(
    'Reloading 10,000 caption words against 1,000',
    await measure(captioned(10000), reload),
    await measure(captioned(1000), reload),
    12,
  );
} finally {
  await browser.close();
}

// What picking another item costs with few and with many items on the timeline, and whether a slider
// that is dragged leaves the rows alone: node tests/bench/inspector.mjs
import { startApp } from '../app/harness.mjs';
import { openBrowser, openPage } from '../support/browser.mjs';

const MOST = 1.5; // times as long with 500 items as with 5

const titles = (count) =>
  Array.from({ length: count }, (_, i) => ({
    id: `t${i}`,
    text: `Text ${i}`,
    style: 'plain',
    anim: 'none',
    animOut: 'none',
    track: 'T1',
    start: i * 2,
    duration: 1.5,
  }));

const app = await startApp();
const browser = await openBrowser();
const median = (list) => list.sort((a, b) => a - b)[list.length >> 1];

async function open(count) {
  const { id } = await app.api('project.create', { name: `Texts ${count}` });
  await app.api('project.save', { project: { ...app.stored(id), titles: titles(count) } });
  const page = await openPage(browser, `${app.url}#/p/${id}`, { width: 1440, height: 900 });
  await page.locator('.editor .insp-host').waitFor();
  await page.waitForTimeout(1500);
  return page;
}

/** Milliseconds until everything that shows what is picked has been laid out. */
const pick = (page) =>
  page.evaluate(async () => {
    const times = [];
    for (let i = 0; i < 60; i++) {
      const start = performance.now();
      window.__S.select('title', `t${i % 5}`);
      await null; // the inspector follows when everybody has heard of it
      document.body.getBoundingClientRect();
      times.push(performance.now() - start);
    }
    return times;
  });

try {
  const pages = [await open(5), await open(500)];
  const times = [[], []];
  for (let round = 0; round < 5; round++)
    for (const [i, page] of pages.entries()) times[i].push(...(await pick(page)));
  const [few, many] = times.map(median);
  console.log(`picking another text: ${few.toFixed(1)} ms with 5, ${many.toFixed(1)} ms with 500`);
  console.log(`${(many / few).toFixed(2)} times as long (at most ${MOST})`);
  if (many / few > MOST) process.exitCode = 1;

  const [, page] = pages;
  const slider = page.locator('.insp-host input.rng[aria-label="Rotation"]');
  await slider.scrollIntoViewIfNeeded();
  const { x, y, width, height } = await slider.boundingBox();
  await page.evaluate(() => {
    window.__rows = 0;
    const count = (records) => (window.__rows += records.length);
    const all = { subtree: true, childList: true };
    new MutationObserver(count).observe(document.querySelector('.insp-host'), all);
  });
  await page.mouse.move(x + width / 2, y + height / 2);
  await page.mouse.down();
  await page.mouse.move(x + width, y + height / 2, { steps: 30 });
  const rows = await page.evaluate(() => window.__rows);
  await page.mouse.up();
  console.log(`rows added or removed while a slider is dragged: ${rows}`);
  if (rows) process.exitCode = 1;
} finally {
  await browser.close();
  await app.stop();
}

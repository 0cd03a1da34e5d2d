// How long the start page takes with many projects, and one letter in its search.
import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { startApp } from '../app/harness.mjs';
import { openBrowser, openPage } from '../support/browser.mjs';
import { largeProject } from './large-project.mjs';

const app = await startApp();
const browser = await openBrowser();
const text = JSON.stringify(largeProject(100));

/** Projects as the program keeps them, up to `count` in all. */
let made = 0;
function fill(count) {
  for (; made < count; made++) {
    const id = `p-${made.toString(16).padStart(8, '0')}`;
    const project = { ...JSON.parse(text), id, name: `Project ${made}` };
    mkdirSync(path.join(app.projects, id), { recursive: true });
    writeFileSync(path.join(app.projects, id, 'project.json'), JSON.stringify(project));
  }
}

async function shown(count) {
  fill(count);
  const times = [];
  for (let i = 0; i < 5; i++) {
    const before = performance.now();
    const page = await openPage(browser, app.url, { width: 1280, height: 800 });
    await page
      .locator('.pcard')
      .nth(count - 1)
      .waitFor();
    times.push(performance.now() - before);
    if (i < 4) await page.close();
    else shown.page = page;
  }
  return times.sort((a, b) => a - b)[2];
}

try {
  const some = await shown(100);
  await shown.page.close();
  const many = await shown(200);
  const before = performance.now();
  await app.api('project.list');
  const reading = performance.now() - before;
  const bytes = ((text.length * 200) / 2 ** 20).toFixed(0);
  console.log(`100 projects ${some.toFixed(0)} ms, 200 projects ${many.toFixed(0)} ms`);
  console.log(`of which the program reads ${bytes} MB of projects in ${reading.toFixed(0)} ms`);
  console.log(`twice the projects: ${(many / some).toFixed(2)} x (at most 2.2)`);
  if (many > 1000 || many / some > 2.2) process.exitCode = 1;
  const letters = await shown.page.evaluate(async () => {
    const field = document.querySelector('.search input');
    const cards = [...document.querySelectorAll('.pcard')];
    field.value = '7';
    field.dispatchEvent(new Event('input'));
    await new Promise((resolve) => setTimeout(resolve, 60));
    const before = performance.now();
    document.body.offsetHeight;
    const kept = cards.every((card) => card.isConnected);
    return {
      kept,
      shown: cards.filter((card) => !card.hidden).length,
      ms: performance.now() - before,
    };
  });
  console.log('search:', letters);
  if (!letters.kept) process.exitCode = 1;
} finally {
  await browser.close();
  await app.stop();
}

// What an open editor costs while nobody touches it, and how quickly it opens:
// node tests/bench/editor.mjs
import { readFileSync } from 'node:fs';
import { startApp } from '../app/harness.mjs';
import { openBrowser, openPage } from '../support/browser.mjs';
import { largeProject } from './large-project.mjs';

const IDLE = 20; // s
const LIMIT = 0.01; // of a core, for page and program together

const app = await startApp();
const browser = await openBrowser();
const ticks = () => {
  const stat = readFileSync(`/proc/${app.pid}/stat`, 'utf8');
  const [user, system] = stat
    .slice(stat.lastIndexOf(')') + 2)
    .split(' ')
    .slice(11, 13);
  return (Number(user) + Number(system)) / 100;
};

try {
  const { id } = await app.api('project.create', { name: 'Large' });
  const project = { ...largeProject(30000), id, media: [] };
  project.captions.notes = 'x'.repeat(Math.max(0, 5e6 - JSON.stringify(project).length));
  await app.api('project.save', { project });

  const start = performance.now();
  const page = await openPage(browser, `${app.url}#/p/${id}`, { width: 1440, height: 900 });
  await page.locator('.editor').waitFor();
  console.log(`opened after ${((performance.now() - start) / 1000).toFixed(2)} s`);
  await page.waitForTimeout(8000);

  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable');
  const busy = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'TaskDuration').value;
  };
  const before = [await busy(), ticks()];
  await page.waitForTimeout(IDLE * 1000);
  const page1 = ((await busy()) - before[0]) / IDLE;
  const program = (ticks() - before[1]) / IDLE;
  const percent = (share) => `${(share * 100).toFixed(2)} %`;
  console.log(`idle with 5 MB: page ${percent(page1)}, program ${percent(program)} of a core`);
  if (page1 + program > LIMIT) {
    console.error(`more than ${percent(LIMIT)}`);
    process.exitCode = 1;
  }
} finally {
  await browser.close();
  await app.stop();
}

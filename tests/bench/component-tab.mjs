// Whether the Components tab rests while nobody points at a card, and what one step of a slider in the
// component card costs with 300 components: node tests/bench/component-tab.mjs; needs the built program.
import { startApp } from '../app/harness.mjs';
import { openBrowser } from '../support/browser.mjs';

const STEP_MOST = 16; // ms
const [app, browser] = await Promise.all([startApp(), openBrowser()]);
const say = (text, ok) => {
  console.log(ok ? text : `${text}  TOO MUCH`);
  if (!ok) process.exitCode = 1;
};

try {
  const { id } = await app.api('project.create', { name: 'Many' });
  const page = await browser.newPage({ viewport: { width: 1440, height: 900 } });
  await page.addInitScript(() => {
    const ask = window.requestAnimationFrame.bind(window);
    window.asked = 0;
    window.requestAnimationFrame = (fn) => {
      window.asked += 1;
      return ask(fn);
    };
  });
  await page.goto(`${app.url}#/p/${id}`);
  await page.getByRole('tab', { name: 'Components' }).click();
  await page.locator('.comp-card .ovr-cmp').first().waitFor({ state: 'attached' });
  await page.waitForTimeout(3000);
  const [cards, samples, frames] = await page.evaluate(async () => {
    const before = window.asked;
    await new Promise((resolve) => setTimeout(resolve, 2000));
    const count = (selector) => document.querySelectorAll(selector).length;
    return [count('.comp-card'), count('.comp-card .ovr-cmp'), window.asked - before];
  });
  say(`${samples} of ${cards} cards are drawn`, samples < cards);
  say(`${frames} frames in two seconds of rest`, frames === 0);

  const add = (i) => ({ op: 'add-component', args: { def: 'k-ctimer', start: 8 * i } });
  await page.locator('.comp-card', { hasText: 'Timer' }).first().click();
  await page.evaluate(() => window.__S.flush());
  for (let part = 0; part < 3; part += 1)
    await app.api('agent.projectUpdate', {
      projectId: id,
      ops: Array.from({ length: 100 }, (_, i) => add(1 + i + 100 * part)),
    });
  await page.waitForFunction(() => window.__S.project.comps.length > 300);
  await page.locator('.ti.is-comp').first().click();
  const slider = page.locator('.comp-set .rng').first();
  const { x, y, width, height } = await slider.boundingBox();
  await page.evaluate(() => {
    const list = [];
    const S = window.__S;
    const { edit } = S;
    S.edit = (...args) => {
      const start = performance.now();
      edit.apply(S, args);
      list.push(performance.now() - start);
    };
    window.editTimes = list;
  });
  await page.mouse.move(x + 10, y + height / 2);
  await page.mouse.down();
  for (let i = 0; i < 60; i += 1) await page.mouse.move(x + 10 + ((width - 20) * i) / 60, y + 5);
  await page.mouse.up();
  const steps = await page.evaluate(() => window.editTimes.sort((a, b) => a - b));
  const middle = steps[steps.length >> 1];
  say(`a step of a slider: ${middle.toFixed(1)} ms with 300 components`, middle <= STEP_MOST);
} finally {
  await browser.close();
  await app.stop();
}

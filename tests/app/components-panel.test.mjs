// A ready-made component from its card to the film: placed with a click, its words typed in Controls.
import assert from 'node:assert/strict';
import test from 'node:test';
import { openPage } from '../support/browser.mjs';
import { startInBrowser } from './harness.mjs';

const { app, browser } = await startInBrowser();

test('a person adds a Timer and gives it another caption', async () => {
  const { id } = await app.api('project.create', { name: 'Components' });
  const page = await openPage(browser, `${app.url}#/p/${id}`, { width: 1440, height: 900 });
  const errors = [];
  page.on('pageerror', (error) => errors.push(error.message));
  await page.getByRole('tab', { name: 'Components' }).click();
  const timer = page.locator('.comp-card', { hasText: 'Timer' });
  await timer.locator('.ovr-cmp').waitFor({ state: 'attached' });
  if (process.env.SHOT) await page.screenshot({ path: `${process.env.SHOT}1.png` });
  await timer.click();
  await page.getByLabel('Caption above').fill('<b>Coffee</b>');
  const caption = () => app.stored(id).comps?.[0]?.values.capTop;
  for (let i = 0; i < 200 && caption() !== '<b>Coffee</b>'; i++) await page.waitForTimeout(50);
  assert.equal(caption(), '<b>Coffee</b>');
  await page
    .locator('.ovr-cmp', { hasText: '<b>Coffee</b>' })
    .first()
    .waitFor({ state: 'attached' });
  if (process.env.SHOT) await page.screenshot({ path: `${process.env.SHOT}2.png` });
  await page.getByText('In this project').waitFor();
  assert.deepEqual(errors, []);
});

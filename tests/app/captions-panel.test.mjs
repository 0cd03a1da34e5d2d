// Captions by hand: words taken out and put back, moved on the picture, and another style.
import assert from 'node:assert/strict';
import test from 'node:test';
import { openPage } from '../support/browser.mjs';
import { startInBrowser } from './harness.mjs';

const { app, browser } = await startInBrowser();

test('a person corrects captions, moves them and picks a style', async () => {
  const { id } = await app.api('project.create', { name: 'Captions' });
  const hostile = '<img src=x onerror=document.title=1>';
  const texts = ['Hello', hostile, 'world.'];
  const words = texts.map((text, i) => ({
    ...{ id: `t${i}`, text, start: i * 0.7, end: i * 0.7 + 0.7, free: true },
    ...(i ? { nb: true } : { br: true }),
  }));
  await app.api('agent.projectUpdate', {
    projectId: id,
    ops: [{ op: 'set-words', args: { words } }],
  });
  const page = await openPage(browser, `${app.url}#/p/${id}`, { width: 1440, height: 900 });
  const captions = () => app.stored(id).captions;
  const saved = async (what, want) => {
    for (let i = 0; i < 200 && JSON.stringify(what()) !== JSON.stringify(want); i++)
      await page.waitForTimeout(50);
    assert.deepEqual(what(), want);
  };
  const off = () =>
    captions()
      .words.filter((word) => word.off)
      .map((word) => word.id);

  await page.getByRole('tab', { name: 'Captions' }).last().click();
  await page.getByRole('tab', { name: 'Transcript' }).click();
  await page.locator('.trs .w').nth(2).click();
  await page.getByText('Remove word').click();
  await saved(off, ['t2']);
  await page.keyboard.press('Control+z');
  await saved(off, []);

  const box = await page.locator('.cph-box').boundingBox();
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2];
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x + 20, y - 40, { steps: 3 });
  await page.mouse.move(x + 4, y - 60, { steps: 3 });
  await page.waitForTimeout(100);
  await page.mouse.up();
  await saved(() => [captions().x, captions().y < 0.6], [0.5, true]);

  await page.getByRole('tab', { name: 'Style' }).click();
  await page.locator('.cap-card', { hasText: 'Karaoke' }).click();
  await saved(() => captions().style, 'karaoke');
  assert.notEqual(await page.title(), '1');
});

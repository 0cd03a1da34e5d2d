// How a value moves between two keyframes: tried in the player, drawn by hand, and kept for other projects.
import assert from 'node:assert/strict';
import { before, beforeEach, test } from 'node:test';
import { notice, openPage } from '../support/browser.mjs';
import { startInBrowser } from './harness.mjs';

const { app, browser } = await startInBrowser();
let page;
let id;

async function open(name) {
  await page?.close();
  ({ id } = await app.api('project.create', { name }));
  page = await openPage(browser, `${app.url}#/p/${id}`, { width: 1440, height: 900 });
  await page.waitForFunction(() => document.querySelector('.ovr-host')?.__ovrStage);
  await fill();
}
const fill = () =>
  page.evaluate(async () => {
    const S = window.__S;
    await S.flush();
    const opacity = [
      { t: 0, v: 1, ease: 'linear' },
      { t: 1, v: 0, ease: 'linear' },
    ];
    const shapes = [{ id: 's', kind: 'rect', start: 0, duration: 3, fill: '#2F6FE4', keys: { opacity } }]; // prettier-ignore
    S.replaceFromDisk({ ...JSON.parse(JSON.stringify(S.root)), shapes, tracks: null });
    S.clearHistory();
    S.touch();
    S.seek(0);
    S.select('shape', 's');
  });
before(() => open('Keyframes'));
beforeEach(fill);

const tile = (name) => page.getByRole('radio', { name, exact: true });
const steps = () => page.evaluate(() => [window.__S.undoStack.length, window.__S.lastUndoLabel]);
async function ease() {
  await page.evaluate(() => window.__S.flush());
  return app.stored(id).shapes[0].keys.opacity[0].ease;
}

test('resting on an easing plays it, and changes nothing', async () => {
  const state = () =>
    page.evaluate(async () => {
      await window.__S.flush();
      return [window.__S.time, window.__S.undoStack.length, JSON.stringify(window.__S.root)];
    });
  const now = await state();
  await tile('Ease in').hover();
  await page.getByText('Trying “Ease in” (preview only)').waitFor();
  const shown = () =>
    page.evaluate(() => document.querySelector('.ovr-host').__ovrStage.time > 0.3);
  while (!(await shown())) await page.waitForTimeout(20);
  await page.mouse.move(5, 5);
  await page.getByText('Trying “Ease in”').waitFor({ state: 'hidden' });
  assert.deepEqual(await state(), now);
  await tile('Ease in').click();
  assert.deepEqual([await ease(), await steps()], ['ease-in', [1, 'Change easing']]);
  assert.equal(await tile('Ease in').getAttribute('aria-checked'), 'true');
});

test('a drawn curve is one step, is kept by its name, and stands in another project', async () => {
  await tile('Custom…').click();
  const handle = page.getByRole('button', { name: /^Handle after the start/ });
  const { x, y, width, height } = await handle.boundingBox();
  await page.mouse.move(x + width / 2, y + height / 2);
  await page.mouse.down();
  await page.mouse.move(x + width / 2 + 20, y - 60, { steps: 4 });
  await page.mouse.up();
  assert.deepEqual(await steps(), [0, '']);
  await page.getByRole('button', { name: 'Save as…' }).click();
  await page.keyboard.type('Soft landing');
  await page.keyboard.press('Enter');
  await page.getByText('Saved as “Soft landing”. You will find it under My curves.').waitFor();
  await page.getByRole('button', { name: 'Use', exact: true }).click();
  const { name, segs } = await ease();
  assert.equal(name, 'Soft landing');
  assert.ok(segs[0][1] > 0.5, `${segs}`);
  assert.deepEqual(await steps(), [1, 'Change easing']);

  await open('Another');
  await tile('Soft landing').click();
  assert.deepEqual((await ease()).segs, segs);
  await tile('Soft landing').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Remove' }).click();
  await tile('Soft landing').waitFor({ state: 'detached' });
  assert.deepEqual((await ease()).segs, segs, 'a key keeps its curve');
  await notice(page, 'Removed “Soft landing” from My curves.', 'Undo');
  await tile('Soft landing').waitFor();
});

test('points come and go by keyboard, and an unchanged curve is no step', async () => {
  await tile('Custom…').click();
  await page.getByRole('button', { name: 'Add point' }).click();
  const point = page.getByRole('button', { name: /^Point 1 of 1/ });
  await page.keyboard.press('ArrowUp');
  await page.waitForFunction(() => /amount 51 percent/.test(document.activeElement.ariaLabel));
  await page.keyboard.press('Delete');
  assert.equal(await point.count(), 0);
  await page.getByRole('button', { name: 'Reset', exact: true }).click();
  await page.getByRole('button', { name: 'Use', exact: true }).click();
  assert.deepEqual([await ease(), await steps()], ['linear', [0, '']]);
  assert.deepEqual(page.errors, []);
});

test('a double-click on a number resets it and takes no other keyframe away', async () => {
  await page.evaluate(() => window.__S.seek(1));
  await page.locator('.nf-label', { hasText: 'Opacity' }).dblclick();
  await page.evaluate(() => window.__S.flush());
  const keys = app.stored(id).shapes[0].keys.opacity;
  assert.deepEqual(
    keys.map(({ t, v }) => [t, v]),
    [
      [0, 1],
      [1, 1],
    ],
  );
  assert.deepEqual(await steps(), [1, 'Change opacity']);
});

test('a value typed after a keyframe was pulled is that keyframe’s', async () => {
  await page.evaluate(() => window.__S.seek(1));
  for (const way of [-7, 12, -16, 5, 9]) {
    const { x, y, width, height } = await page.locator('.ti-key').last().boundingBox();
    const [left, top] = [x + width / 2, y + height / 2];
    await page.mouse.move(left, top);
    await page.mouse.down();
    await page.mouse.move(left + way, top, { steps: 3 });
    await page.mouse.up();
    await page.getByRole('textbox', { name: 'Opacity' }).fill(String(50 + way));
    await page.keyboard.press('Enter');
    await page.evaluate(() => window.__S.flush());
    const values = app.stored(id).shapes[0].keys.opacity.map(({ v }) => v);
    assert.deepEqual(values, [1, (50 + way) / 100]);
  }
});

test('who deletes an item while holding the name of a field can go on clicking', async () => {
  const name = await page.locator('.nf-label', { hasText: 'Opacity' }).boundingBox();
  await page.mouse.move(name.x + 5, name.y + 5);
  await page.mouse.down();
  await page.mouse.move(name.x + 30, name.y + 5, { steps: 3 });
  await page.keyboard.press('Delete');
  await page.mouse.up();
  const text = page.getByRole('tab', { name: 'Text', exact: true });
  await text.click();
  assert.equal(await text.getAttribute('aria-selected'), 'true');
  await page.evaluate(() => window.__S.flush());
  assert.equal(app.stored(id).shapes.length, 0);
});

test('what lies below the field that was typed in stays under the pointer that presses it', async () => {
  await page.getByRole('button', { name: 'Add a keyframe here: Rotation' }).click();
  await page.evaluate(() => window.__S.seek(0.5));
  await page.getByRole('textbox', { name: 'Rotation' }).fill('40');
  await page.getByRole('button', { name: 'Add a keyframe here: Opacity' }).click();
  await page.getByRole('group', { name: 'How it moves to the next keyframe' }).first().waitFor();
  await page.evaluate(() => window.__S.flush());
  const { opacity, rotation } = app.stored(id).shapes[0].keys;
  assert.deepEqual([opacity.length, rotation.length], [3, 2]);
});

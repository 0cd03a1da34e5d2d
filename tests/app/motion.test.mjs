// Motion by hand: given with a click, changed in the inspector, copied, and on a text that is added with it.
import assert from 'node:assert/strict';
import { before, beforeEach, test } from 'node:test';
import { inspected, notice, openPage } from '../support/browser.mjs';
import { startInBrowser } from './harness.mjs';

const { app, browser } = await startInBrowser();
let page;
let id;

before(async () => {
  ({ id } = await app.api('project.create', { name: 'Motion' }));
  page = await openPage(browser, `${app.url}#/p/${id}`, { width: 1440, height: 900 });
  await page.waitForFunction(() => document.querySelector('.ovr-host')?.__ovrStage);
  await page.getByRole('tab', { name: 'Motion' }).click();
});
beforeEach(async () => {
  page.errors.length = 0;
  await page.evaluate(async () => {
    const S = window.__S;
    await S.flush();
    const still = { anim: 'none', animOut: 'none', style: 'plain' };
    const titles = [{ ...still, id: 't', text: 'Hello', start: 4, duration: 3 }];
    const shapes = [{ id: 's', kind: 'rect', start: 0, duration: 3, fill: '#2F6FE4' }];
    const now = JSON.parse(JSON.stringify(S.root));
    S.replaceFromDisk({ ...now, titles, shapes, tracks: null });
    S.clearHistory();
    S.touch();
    S.clearSelection();
  });
});

const card = (name) => page.locator(`.trl > .trl-room .trc[data-card="${name}"]`);
async function pick(...refs) {
  await page.evaluate((list) => window.__S.selectMany(list), refs);
  await inspected(page);
}
const TEXT = { type: 'title', id: 't' };
const SHAPE = { type: 'shape', id: 's' };
const says = (text, button) => notice(page, text, button);
const steps = () => page.evaluate(() => [window.__S.undoStack.length, window.__S.lastUndoLabel]);
async function stored() {
  await page.evaluate(() => window.__S.flush());
  const { titles, shapes } = app.stored(id);
  return { title: titles.at(-1).motion, shape: shapes[0].motion, texts: titles.length };
}

test('a click gives the picked items a motion; text animations leave out what is no text', async () => {
  await card('pop').locator('b').click();
  await says('Select text, a shape or a clip first.');
  await pick(SHAPE);
  await page.evaluate(() => window.__S.seek(window.__S.selected.start));
  await card('pop').locator('b').click();
  await says('Added Pop to 1 item.');
  const seen = () => {
    const { selected, time } = window.__S;
    return time + 0.001 - selected.start - selected.motion.in.dur;
  };
  assert.ok((await page.evaluate(seen)) >= 0, 'the playhead stands where the item can be seen');
  assert.equal((await stored()).shape.in.id, 'pop');
  assert.equal(await card('pop').getAttribute('aria-pressed'), 'true');

  await card('letters-rise').locator('b').click();
  await says('Text animations work on text only.');
  await pick(SHAPE, TEXT);
  await card('letters-rise').locator('b').click();
  const { title, shape } = await stored();
  assert.deepEqual([title.in.id, shape.in.id], ['letters-rise', 'pop']);
  assert.deepEqual(await steps(), [2, 'Add Letters rise']);
  const told =
    'Added Letters rise to 1 item. 1 item was left out: text animations work on text only.';
  await says(told, 'Undo');
  assert.equal((await stored()).title, undefined);
});

test('an arrow changes only the direction of what is set', async () => {
  await pick(SHAPE);
  await card('slide').locator('b').click();
  await page.evaluate(() => {
    const S = window.__S;
    S.edit('x', (project) => (project.shapes[0].motion.in.dur = 2));
  });
  await card('slide').getByRole('button', { name: 'From top' }).click();
  const { dir, dur } = (await stored()).shape.in;
  assert.deepEqual([dir, dur], ['top', 2]);
  assert.equal((await steps())[1], 'Change direction');
});

test('a text is added that moves already, by its button and by a double click', async () => {
  await card('pop').hover();
  await card('pop').getByRole('button', { name: 'Add text with Pop' }).click();
  await says('Added text with Pop.');
  assert.deepEqual([(await stored()).texts, (await stored()).title.in.id], [2, 'pop']);
  assert.deepEqual(await steps(), [1, 'Add text']);
  await page.evaluate(() => window.__S.clearSelection());
  await card('drop').locator('b').dblclick();
  await says('Added text with Drop.');
  assert.equal((await stored()).title.in.id, 'drop');
});

test('a card is dragged onto an item, which refuses what it can not have', async () => {
  const onto = async (name, item) => {
    const from = await card(name).locator('.trc-pic').boundingBox();
    const to = await page.locator('.ti', { hasText: item }).boundingBox();
    await page.mouse.move(from.x + 40, from.y + 30);
    await page.mouse.down();
    await page.mouse.move(to.x + 20, to.y + 8, { steps: 5 });
    await page.mouse.up();
  };
  await card('rise').scrollIntoViewIfNeeded();
  await onto('rise', 'Rectangle');
  await says('Added Rise to 1 item.');
  assert.equal((await stored()).shape.in.id, 'rise');
  await card('letters-rise').scrollIntoViewIfNeeded();
  await onto('letters-rise', 'Rectangle');
  await says('Text animations work on text only.');
  assert.equal((await stored()).shape.in.id, 'rise');
});

test('two texts share their settings, and one change sets both', async () => {
  await page.evaluate(() => {
    const S = window.__S;
    S.edit('x', (project) => {
      project.titles[0].motion = { in: { id: 'rise', dur: 0.5 } };
      project.shapes[0].motion = { in: { id: 'pop', dur: 1 } };
    });
    S.clearHistory();
  });
  await pick(SHAPE, TEXT);
  await page
    .getByRole('button', { name: 'In motion' })
    .filter({ hasText: 'Different in each' })
    .waitFor();
  const speed = page.locator('.mo-block').first().getByRole('textbox', { name: 'Speed' });
  assert.equal(await speed.inputValue(), '–');
  await speed.fill('0.8');
  await speed.press('Enter');
  const { title, shape } = await stored();
  assert.deepEqual([title.in.dur, shape.in.dur], [0.8, 0.8]);
  assert.equal((await steps())[0], 1);
  assert.deepEqual(page.errors, []);
});

test('motion goes from one item to another through the menu, text animations only onto text', async () => {
  await page.evaluate(() => {
    const motion = { in: { id: 'letters-rise' }, out: { id: 'fade' } };
    window.__S.edit('x', (project) => {
      project.titles[0].motion = motion;
      project.shapes[0].motion = { in: { id: 'pop' }, loop: { id: 'bob' } };
    });
  });
  const menu = async (item, row) => {
    await page.locator('.ti', { hasText: item }).click({ button: 'right' });
    await page.getByRole('menuitem', { name: 'Motion', exact: true }).click();
    await page.getByRole('menuitem', { name: row }).click();
  };
  await menu('Hello', 'Copy motion');
  await menu('Rectangle', 'Paste motion');
  const { shape } = await stored();
  assert.deepEqual([shape.in.id, shape.out.id, shape.loop], ['pop', 'fade', undefined]);
});

test('the Text tab has the motion of the next text chosen', async () => {
  await page.getByRole('tab', { name: 'Text' }).click();
  await page.getByRole('button', { name: 'Choose…' }).click();
  await page.getByText('Choosing the motion for the next text. Click a preset.').waitFor();
  await card('pop').locator('b').click();
  await says('The next text will use Pop.');
  await page.getByRole('button', { name: 'Done' }).click();
  await page.getByRole('tab', { name: 'Text' }).click();
  await page.getByText('Pop · None').waitFor();
  await page.getByRole('button', { name: 'Add text', exact: true }).click();
  assert.equal((await stored()).title.in.id, 'pop');
  assert.deepEqual(page.errors, []);
});

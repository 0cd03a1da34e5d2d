// Transitions by hand: the marks of the cuts, the library and the settings, with real mouse and keys.
import assert from 'node:assert/strict';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { after, before, beforeEach, test } from 'node:test';
import { inspected, notice, openPage } from '../support/browser.mjs';
import { ffmpeg } from '../support/footage.mjs';
import { untilEqual } from '../support/home.mjs';
import { startInBrowser } from './harness.mjs';

const { app, browser } = await startInBrowser();
let page;
let id;
const folder = mkdtempSync(path.join(tmpdir(), 'ovrel-transitions-'));

before(async () => {
  const video = path.join(folder, 'a.mp4');
  ffmpeg('-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=60:d=12', '-pix_fmt', 'yuv420p', video);
  ({ id } = await app.api('project.create', { name: 'Cuts' }));
  await app.job(await app.api('media.import', { projectId: id, paths: [video], add: true }));
  page = await openPage(browser, `${app.url}#/p/${id}`, { width: 1440, height: 900 });
  await page.waitForFunction(() => document.querySelector('.ovr-host')?.__ovrStage);
});
after(() => rmSync(folder, { recursive: true, force: true }));

beforeEach(async () => {
  page.errors.length = 0;
  await page.evaluate(async () => {
    const S = window.__S;
    await S.flush();
    const [{ id: media }] = S.root.media;
    const clips = [0, 4, 8].map((at) => ({ id: `c${at}`, media, in: at, out: at + 4 }));
    const canvas = { width: 1280, height: 720, fps: 30 };
    S.replaceFromDisk({
      ...JSON.parse(JSON.stringify(S.root)),
      canvas,
      clips,
      audio: [],
      tracks: null,
    });
    S.clearHistory();
    S.touch();
    S.clearSelection();
  });
  await page.keyboard.press('Shift+z');
  await page.waitForTimeout(100);
});

const mark = (n) => page.locator('.tl-cut').nth(n);
const card = (name) => page.locator(`.trc[data-card="${name}"]`);
const steps = () => page.evaluate(() => [window.__S.undoStack.length, window.__S.lastUndoLabel]);
async function stored() {
  await page.evaluate(() => window.__S.flush());
  return app.stored(id).clips.map(({ transition }) => transition && [transition.type, transition.duration, transition.dir]); // prettier-ignore
}

test('a cut gets a transition, another direction, another length, and gives it to the next cut', async () => {
  // A drag from the mark means the edge of the clip under it.
  const plain = await mark(0).boundingBox();
  const at = [plain.x + 4, plain.y + plain.height / 2];
  await page.mouse.move(...at);
  await page.mouse.down();
  await page.mouse.move(at[0] - 20, at[1], { steps: 4 });
  await page.mouse.up();
  assert.deepEqual(await steps(), [1, 'Trim clip']);
  await page.keyboard.press('Control+z');

  await mark(0).click();
  await page.getByText('For the cut between clip 1 and clip 2.').waitFor();
  await card('push').locator('b').click();
  assert.deepEqual(await stored(), [null, ['push', 0.6, 'left'], null]);
  await card('push').getByRole('button', { name: 'Up', exact: true }).click();
  assert.deepEqual(await stored(), [null, ['push', 0.6, 'up'], null]);

  // Its end is pulled at a scale at which it lies inside the mark.
  await page.evaluate(() => window.__S.seek(4));
  for (let i = 0; i < 4; i++) await page.keyboard.press('=');
  await page.waitForTimeout(500);
  const box = await mark(0).boundingBox();
  assert.ok(box.width >= 34);
  const [x, y] = [box.x + box.width - 3, box.y + 10];
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x + 20, y, { steps: 4 });
  await page
    .getByText(/^\d\.\d\d s · \d+ frames$/)
    .first()
    .waitFor();
  await page.mouse.up();
  const [, [, longer]] = await stored();
  assert.ok(longer > 0.7 && Math.abs(longer * 30 - Math.round(longer * 30)) < 0.02, `${longer} s`);
  assert.deepEqual(await steps(), [3, 'Change transition length']);
  await page.keyboard.press('Control+z');

  await page.keyboard.press('Control+c');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Control+v');
  assert.deepEqual(await stored(), [null, ['push', 0.6, 'up'], ['push', 0.6, 'up']]);
  await page.keyboard.press('Delete');
  assert.deepEqual(await stored(), [null, ['push', 0.6, 'up'], null]);
  assert.deepEqual(page.errors, []);
});

test('a double-click on a transition, Enter and its menu put the keys into its settings', async () => {
  await page.evaluate(() => {
    window.__S.edit('x', (p) => (p.clips[1].transition = { type: 'push', duration: 0.6 }));
    window.__S.select('clip', 'c8');
  });
  await inspected(page);
  const { x, y, width, height } = await mark(0).boundingBox();
  const middle = [x + width / 2, y + height / 2];
  for (const open of [
    () => page.mouse.dblclick(...middle),
    () => page.keyboard.press('Enter'),
    async () => {
      await page.mouse.click(...middle, { button: 'right' });
      await page.getByRole('menuitem', { name: 'Settings' }).click();
    },
  ]) {
    await open();
    await page.locator('.tr-part :focus').waitFor();
    await page.locator('.tl-scroll').focus();
  }
});

test('settings: a slider, an ease pulled into shape, and the same on every cut are one step each', async () => {
  await page.evaluate(() => {
    window.__S.edit('x', (p) => (p.clips[1].transition = { type: 'push', duration: 0.6 }));
    window.__S.select('transition', 'c4');
  });
  await inspected(page);
  const panel = page.locator('.tr-part');
  await panel.getByRole('button', { name: 'Slow' }).click();
  const slider = await panel.locator('input.rng[aria-label="Motion blur"]').boundingBox();
  await page.mouse.move(slider.x + 8, slider.y + slider.height / 2);
  await page.mouse.down();
  await page.mouse.move(slider.x + slider.width / 2, slider.y + slider.height / 2, { steps: 5 });
  await page.mouse.up();
  await untilEqual(steps, [3, 'Change motion blur']);

  await panel.getByRole('button', { name: 'Easing' }).click();
  const handle = panel.locator('.eg-handle').first();
  await handle.scrollIntoViewIfNeeded();
  const { x, y, width, height } = await handle.boundingBox();
  await page.mouse.move(x + width / 2, y + height / 2);
  await page.mouse.down();
  await page.mouse.move(x + width / 2 + 20, y + height / 2 - 20, { steps: 4 });
  await page.mouse.up();
  assert.deepEqual(await steps(), [4, 'Change easing']);
  const [, one] = await page.evaluate(() => window.__S.project.clips.map((c) => c.transition));
  assert.ok(one.ease.bezier.length === 4 && one.duration === 1 && one.blur > 0.5);

  await panel.getByRole('button', { name: 'Apply to all cuts' }).click();
  await notice(page, 'Push is on every cut now.');
  assert.deepEqual(await stored(), [null, ['push', 1, 'left'], ['push', 1, 'left']]);
  await page.getByRole('tab', { name: 'Transitions' }).click();
  await card('none').locator('b').click();
  assert.deepEqual(await stored(), [null, null, ['push', 1, 'left']]);
  assert.deepEqual(page.errors, []);
});

test('who has clicked a tab or a card plays and steps through the film with his keys', async () => {
  await page.getByRole('tab', { name: 'Transitions' }).click();
  await page.keyboard.press('End');
  assert.ok(await page.evaluate(() => window.__S.time > window.__S.duration - 0.05));
  await page.keyboard.press('Home');
  await page.evaluate(() => window.__S.select('clip', window.__S.project.clips[1].id));
  await card('push').locator('b').click();
  const before = [await steps(), await stored()];
  const time = () => page.evaluate(() => window.__S.time);
  const start = await time();
  await page.keyboard.press('ArrowRight');
  assert.ok(Math.abs((await time()) - start - 1 / 30) < 0.002);
  await page.keyboard.press('Space');
  await page.waitForFunction((t) => window.__S.time > t + 0.2, start);
  await page.keyboard.press('Space');
  assert.deepEqual([await steps(), await stored()], before);
});

test('a transition brings the sound that suits it, and takes it along', async () => {
  const sounds = async () => {
    await page.evaluate(() => window.__S.flush());
    return app.stored(id).audio.map(({ sfx }) => sfx);
  };
  await mark(0).click();
  await card('push').locator('b').click();
  assert.deepEqual(await sounds(), ['lib-whoosh-05']);
  await page.getByText('Push of air').first().waitFor();
  await card('flash').locator('b').click();
  assert.deepEqual(await sounds(), ['lib-impact-09']);
  await card('none').locator('b').click();
  assert.deepEqual(await sounds(), []);
});

test('only the cards in view have moving pictures, and only the one under the pointer moves', async () => {
  await page.getByRole('tab', { name: 'Transitions' }).click();
  const room = page.locator('.trl-room');
  const alive = () => room.locator('.ovr-loop').count();
  await page.waitForFunction(() => document.querySelectorAll('.trl-room .ovr-loop').length);
  assert.ok((await alive()) < 20);
  await room.evaluate((node) => (node.scrollTop = 1e6));
  await card('green-code').locator('.ovr-loop').waitFor();
  assert.ok((await alive()) < 20);
  assert.equal(await card('dip-black').locator('.ovr-loop').count(), 0);

  const moving = () =>
    room.evaluate(
      (node) =>
        [...node.querySelectorAll('.ovr-loop')].filter((one) => !one.__ovrLoop.tl.paused()).length,
    );
  assert.equal(await moving(), 0);
  await card('green-code').hover();
  assert.equal(await moving(), 1);
  await page.getByLabel('Search transitions').fill('zzz');
  await page.getByText('No transition matches that.').waitFor();
  await page.getByLabel('Search transitions').fill('');
  assert.deepEqual(page.errors, []);
});

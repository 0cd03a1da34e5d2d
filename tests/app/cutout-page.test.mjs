// Remove background by hand: switched on in Effect Control, followed, stopped, and popped out of a card.
// A script stands for the matte tool; it keeps what is white.
import assert from 'node:assert/strict';
import { copyFileSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { after, before, test } from 'node:test';
import { openPage } from '../support/browser.mjs';
import { ffmpeg } from '../support/footage.mjs';
import { untilEqual } from '../support/home.mjs';
import { startInBrowser } from './harness.mjs';

const folder = mkdtempSync(path.join(tmpdir(), 'ovrel-cutout-page-'));
const at = (name) => path.join(folder, name);
mkdirSync(at('tools'));
copyFileSync(path.join(import.meta.dirname, '../support/fake-matte.mjs'), at('tools/ovr-matte'));
writeFileSync(at('calls'), '');
const hold = (on) => (on ? writeFileSync(at('calls.hold'), '') : rmSync(at('calls.hold')));
const calls = () => readFileSync(at('calls'), 'utf8').trim().split('\n');

const { app, browser } = await startInBrowser({
  env: { OVR_TOOLS_DIR: at('tools'), OVR_FAKE_MATTE: at('calls') },
});
after(() => rmSync(folder, { recursive: true, force: true }));
let page;

before(async () => {
  // White on the left, black on the right; red lies below.
  const halves = 'drawbox=x=0:y=0:w=320:h=360:c=white:t=fill,format=yuv420p';
  ffmpeg('-f', 'lavfi', '-i', 'color=black:s=640x360:r=30:d=6', '-vf', halves, at('half.mp4'));
  ffmpeg('-f', 'lavfi', '-i', 'color=red:s=640x360:r=30:d=6', at('red.mp4'));
  const { id } = await app.api('project.create', { name: 'Speaker' });
  const add = { projectId: id, paths: [at('half.mp4'), at('red.mp4')], add: true };
  const { result } = await app.job(await app.api('media.import', add));
  const [half, red] = result.media;
  const stored = await app.api('project.open', { id });
  const canvas = { width: 640, height: 360, fps: 30 };
  const clips = [{ id: 'c', media: red.id, in: 0, out: 6 }];
  const whole = { start: 0, in: 0, cut: true, mode: 'full', track: 'V2' };
  const overlays = [{ id: 'o', media: half.id, duration: 2, ...whole }];
  await app.api('project.save', { id, project: { ...stored, canvas, clips, overlays } });
  page = await openPage(browser, `${app.url}#/p/${id}`, { width: 1440, height: 900 });
  await page.waitForFunction(() => document.querySelector('.ovr-host')?.__ovrStage);
  await page.evaluate(() => window.__S.select('overlay', 'o'));
  await page.getByText('Effect Control', { exact: true }).first().click();
});

const says = (text) => page.locator('.co-status p', { hasText: text }).waitFor();

/** The colours that the player shows a third from its top, at the left and at the right. */
async function colours() {
  const { x, y, width, height } = await page.locator('.ovr-host').boundingBox();
  const png = await page.screenshot({ clip: { x, y, width, height } });
  return page.evaluate(async (bytes) => {
    const blob = new Blob([Uint8Array.from(atob(bytes), (c) => c.charCodeAt(0))]);
    const picture = await createImageBitmap(blob);
    const canvas = new OffscreenCanvas(picture.width, picture.height).getContext('2d');
    canvas.drawImage(picture, 0, 0);
    return [0.25, 0.75].map((part) => {
      const [r, g] = canvas.getImageData(part * picture.width, picture.height / 3, 1, 1).data;
      return r > 200 ? (g > 200 ? 'white' : 'red') : 'black';
    });
  }, png.toString('base64'));
}
const shows = (want) => untilEqual(colours, want);

test('what is behind the person goes, and only what is missing is made', async () => {
  await shows(['white', 'black']);
  await page.locator('[data-fx=cutout] button', { hasText: 'Add' }).click();
  await says('The background is removed.');
  await shows(['white', 'red']);
  assert.deepEqual(calls(), ['0.000 2.000']);
  await page.evaluate(() =>
    window.__S.updateItem('overlay', 'o', (item) => (item.duration = 4), { label: 'Longer' }),
  );
  hold(true);
  await says('Removing the background… 4');
  assert.match(await page.locator('.is-overlay .ti-busy').textContent(), /^Removing background/);
  await page.locator('.co-status button', { hasText: 'Stop' }).click();
  await says('Stopped. The picture shows as it was.');
  hold(false);
  await page.locator('.co-status button', { hasText: 'Remove the background' }).click();
  await says('The background is removed.');
  assert.deepEqual(calls().slice(1), ['2.000 4.000', '2.967 4.000'], 'a stop keeps what is done');
  assert.equal(await page.evaluate(() => window.__S.lastUndoLabel), 'Longer');
});

test('a person comes out of the card, and goes back; each is one step', async () => {
  await page.evaluate(() => {
    const mask = { shape: 'rounded', x: 0.5, y: 0.7, w: 0.9, h: 0.4, radius: 0.1 };
    window.__S.updateItem('overlay', 'o', (item) => {
      item.mask = mask;
      delete item.cutout;
    });
  });
  const box = page.locator('.is-overlay').first();
  const choose = async (name) => {
    await box.click({ button: 'right' });
    await page.getByRole('menuitem', { name }).click();
  };
  const steps = () => page.evaluate(() => window.__S.undoStack.length);
  const before = await steps();
  await shows(['red', 'red']); // above the card
  await choose('Pop out of the card');
  await page.waitForFunction(() => window.__S.project.overlays.length === 2);
  assert.equal(await steps(), before + 1);
  await shows(['white', 'red']);
  await choose('Remove pop out');
  await page.waitForFunction(() => window.__S.project.overlays.length === 1);
  assert.equal(await steps(), before + 2);
  assert.deepEqual(page.errors, []);
});

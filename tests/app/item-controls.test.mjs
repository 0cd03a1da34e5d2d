// A small film by hand without any assistant: words, shapes, captions, music and a transition, with real
// mouse and keys. What counts is the project file.
import assert from 'node:assert/strict';
import { mkdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { before, test } from 'node:test';
import { openPage } from '../support/browser.mjs';
import { ffmpeg } from '../support/footage.mjs';
import { startInBrowser } from './harness.mjs';

const { app, browser } = await startInBrowser();
let page;
before(async () => {
  const folder = path.join(app.home, 'Holiday');
  mkdirSync(path.join(folder, 'sound'), { recursive: true });
  const source = (text) => ['-f', 'lavfi', '-i', text];
  const [picture, tone] = [source('testsrc2=s=320x180:r=25:d=4'), source('sine=d=4')];
  ffmpeg(...picture, ...tone, '-pix_fmt', 'yuv420p', path.join(folder, 'beach.mp4'));
  ffmpeg(...tone, path.join(folder, 'sound/song.wav'));
  page = await openPage(browser, app.url, { width: 1440, height: 900 });
  page.setDefaultTimeout(8000);
  await page.locator('.home').waitFor();
  // As the window tells what was dropped on it.
  const drop = (dropped) =>
    window.dispatchEvent(new CustomEvent('ovr-drop', { detail: { paths: [dropped] } }));
  await page.evaluate(drop, folder);
  await page.locator('.editor').waitFor({ timeout: 30000 });
});

async function stored() {
  const id = await page.evaluate(async () => (await window.__S.flush(), window.__S.id));
  return JSON.parse(readFileSync(path.join(app.projects, id, 'project.json'), 'utf8'));
}
const pick = (type, id) => page.evaluate(([t, i]) => window.__S.select(t, i), [type, id]);
const tab = (name) => page.getByRole('tab', { name, exact: true }).first().click();

test('a folder dropped on the start page becomes a project with its folders', async () => {
  const { name, clips, media, mediaFolders } = await stored();
  assert.deepEqual([name, clips.length, media.length], ['Holiday', 1, 2]);
  assert.deepEqual(
    mediaFolders.map((folder) => folder.name),
    ['Holiday', 'sound'],
  );
});

test('a new text is on the picture at once, and takes the words that are typed', async () => {
  await page.keyboard.press('t');
  const text = page.locator('.ovr-title .ovr-tl', { hasText: 'Your text' });
  await text.waitFor();
  const { x, y, width, height } = await text.boundingBox();
  await page.mouse.dblclick(x + width / 2, y + height / 2);
  await page.waitForFunction(() => document.activeElement.ariaLabel === 'Words');
  await page.keyboard.type('Sun s q and sea');
  await page.getByRole('combobox', { name: 'Comes in' }).selectOption({ label: 'Whip' });
  const [title] = (await stored()).titles;
  assert.deepEqual([title.text, title.motion.in.id], ['Sun s q and sea', 'whip']);
  await page.keyboard.press('Escape');
});

test('the Text tab adds shapes that look even, and gives the picked text a style', async () => {
  await tab('Text');
  await page.getByRole('button', { name: 'Circle' }).click();
  const { shapes, canvas, titles } = await stored();
  assert.equal(Math.round(shapes[0].w * canvas.width), Math.round(shapes[0].h * canvas.height));
  await pick('title', titles[0].id);
  await page.getByRole('button', { name: 'Banner' }).click();
  assert.equal((await stored()).titles[0].style, 'banner');
});

test('a caption is typed by hand', async () => {
  await page.getByRole('button', { name: 'Auto captions' }).click();
  await page.getByRole('menuitem', { name: 'Type captions yourself' }).click();
  await page.keyboard.type('*');
  await page.keyboard.press('Enter');
  await page.getByText('Type some words first.').waitFor();
  await page.keyboard.type('big* day at sea');
  await page.keyboard.press('Enter');
  const { words } = (await stored()).captions;
  assert.deepEqual(
    words.map(({ text, key, br }) => [text, key, br]),
    [
      ['big', true, true],
      ['day', false, false],
      ['at', false, false],
      ['sea', false, false],
    ],
  );
  assert.deepEqual([words[0].start, words.at(-1).end], [0, 1.6]);
});

test('a caption takes new words, and all captions another style', async () => {
  const id = await page.evaluate(() => `c-${window.__S.project.captions.words[0].id}`);
  await pick('caption', id);
  await page.getByRole('textbox', { name: 'Words', exact: true }).fill('a *long* day');
  const style = page.getByRole('combobox', { name: 'Style', exact: true });
  await page.evaluate(() => window.__S.edit('Size', (p) => (p.captions.color = '#123456')));
  await style.selectOption({ index: 3 });
  const { captions } = await stored();
  assert.equal(captions.words[0].line.text, 'a *long* day');
  assert.equal(captions.style, await style.inputValue());
  assert.notEqual(captions.style, 'bold-pop');
  assert.equal(captions.color, null, 'another style brings its own colours');
});

test('a clip gets a transition and another volume, and one undo takes each back', async () => {
  await page.evaluate(() => window.__S.seek(2));
  await page.locator('.tl-scroll').focus();
  await pick('clip', (await stored()).clips[0].id);
  await page.keyboard.press('s');
  const [first, second] = (await stored()).clips;
  await pick('clip', first.id);
  const choose = page.getByRole('button', { name: 'Choose a transition' });
  assert.equal(await choose.count(), 0);
  await pick('clip', second.id);
  await choose.click();
  await page.getByRole('button', { name: 'Push', exact: true }).locator('b').click();
  await page.getByRole('textbox', { name: 'Volume' }).fill('50');
  await page.keyboard.press('Enter');
  const changed = (await stored()).clips[1];
  assert.deepEqual([changed.transition.type, changed.volume], ['push', 0.5]);
  await page.evaluate(() => window.__S.undo());
  assert.deepEqual([(await stored()).clips[1].volume], [1]);
  await page.evaluate(() => window.__S.undo());
  assert.equal((await stored()).clips[1].transition, null);
  assert.deepEqual(page.errors, []);
});

test('the whole video fills its frame, one clip does not, and the project keeps both', async () => {
  await page.evaluate(() => window.__S.select(null));
  await tab('Controls');
  await page
    .getByRole('combobox', { name: 'Clips that do not match the frame' })
    .selectOption({ label: 'Fill the frame' });
  const [clip] = (await stored()).clips;
  await pick('clip', clip.id);
  await page
    .getByRole('combobox', { name: 'Fit', exact: true })
    .selectOption({ label: 'Fit the whole picture' });
  const { look, clips } = await stored();
  assert.deepEqual([look.fit, clips[0].fit], ['fill', 'fit']);
});

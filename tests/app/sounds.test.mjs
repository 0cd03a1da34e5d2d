// A folder of sounds becomes a pack, keeps its sounds when it is added again, and plays in films.
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readdirSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import test, { after, before } from 'node:test';
import { fileURLToPath } from 'node:url';
import { openBrowser, openPage } from '../support/browser.mjs';
import { ffmpeg } from '../support/footage.mjs';
import { until, untilEqual } from '../support/home.mjs';
import { startApp } from './harness.mjs';

let folder;
let app;
const at = (...parts) => path.join(folder, ...parts);

/** A short tone of `hz`, wherever its folder has to be made first. */
function tone(file, hz) {
  mkdirSync(path.dirname(at(file)), { recursive: true });
  const source = `sine=f=${hz}:d=0.2:r=44100`;
  execFileSync('ffmpeg', ['-v', 'error', '-y', '-f', 'lavfi', '-i', source, at(file)]);
}
const add = async () =>
  (await app.job(await app.api('sounds.addPack', { path: at('Hits') }))).result;
const packs = async () => (await app.api('sounds.packs')).packs;

before(async () => {
  folder = mkdtempSync(path.join(tmpdir(), 'ovrel-sounds-'));
  tone('Hits/Impacts/Heavy/Hit 01.wav', 200);
  tone('Hits/Impacts/Light/SLAM_DOOR.wav', 300);
  tone('Hits/Rain.wav', 400);
  writeFileSync(at('Hits/LICENSE'), 'Free <b>for all</b>');
  writeFileSync(at('Hits/bad.mp3'), 'no sound');
  app = await startApp({ env: { OVR_SOUNDS_DIR: at('Packs'), OVR_SOUNDS_TRASH_DIR: at('Trash') } });
});
after(async () => {
  await app.stop();
  rmSync(folder, { recursive: true, force: true });
});

test('a folder becomes a pack; added again, its sounds stay what they are', async () => {
  const first = await add();
  assert.deepEqual([first.name, first.total, first.added, first.skipped], ['Hits', 3, 3, 1]);
  const [{ items }] = await packs();
  assert.deepEqual(
    items.map(({ label, category }) => `${category}: ${label}`),
    ['Other: Rain', 'Impacts · Heavy: Hit 1', 'Impacts · Light: Slam Door'],
  );
  assert.equal((await app.api('sounds.licence', { id: 'hits' })).text, 'Free <b>for all</b>');
  assert.equal((await app.get(items[0].url)).headers.get('content-type'), 'audio/mpeg');
  assert.equal((await app.get('sounds/hits/pack.json')).status, 404);

  // A name that sorts before the others takes nobody's id.
  tone('Hits/A.wav', 500);
  tone('Hits/Rain.wav', 450);
  rmSync(at('Hits/Impacts/Light'), { recursive: true });
  const again = await add();
  assert.deepEqual(
    ['added', 'updated', 'unchanged', 'removed'].map((name) => again[name]),
    [1, 1, 1, 1],
  );
  const idOf = (list, label) => list.find((item) => item.label === label).id;
  assert.equal(idOf((await packs())[0].items, 'Hit 1'), idOf(items, 'Hit 1'));
});

test('a sound that was placed stays as it is when its pack changes or goes', async () => {
  const { id } = await app.api('project.create', { name: 'Sounds' });
  const use = () => app.api('sounds.useInProject', { projectId: id, pack: 'hits', id: 'rain' });
  const { media } = await use();
  const before = readFileSync(media.path);
  assert.equal((await use()).media.path, media.path);
  tone('Hits/Rain.wav', 800);
  await add();
  assert.notEqual((await use()).media.path, media.path);
  assert.ok(readFileSync(media.path).equals(before));
  await app.api('sounds.removePack', { id: 'hits' });
  assert.deepEqual([(await packs()).length, existsSync(media.path)], [0, true]);
  assert.equal(readdirSync(at('Trash')).length, 1);
});

test('the Audio tab finds a sound and puts it at the playhead', async (t) => {
  await add();
  const { id } = await app.api('project.create', { name: 'By hand' });
  const browser = await openBrowser();
  t.after(() => browser.close());
  const page = await openPage(browser, `${app.url}#/p/${id}`, { width: 1440, height: 900 });
  await page.getByRole('tab', { name: 'Audio' }).click();
  await page.getByPlaceholder('Search audio').fill('hits rain');
  await page.getByRole('button', { name: 'Show 1 in Sound effects' }).click();
  const row = page.locator('.aud-row');
  await page.getByText('1 sound', { exact: true }).waitFor();
  if (process.env.SHOT) await page.screenshot({ path: process.env.SHOT });
  await row.getByText('Add').click();
  const placed = () => app.stored(id).audio.map((sound) => sound.pack);
  await untilEqual(placed, [true]);

  await page.getByPlaceholder('Search audio').fill('ding');
  await page.locator('.aud-row', { hasText: 'gliding' }).waitFor();
  assert.match(await row.first().textContent(), /Lift button/, 'not "gliding"');
  await page.getByPlaceholder('Search audio').fill('late reply');
  await page.getByText('1 sound', { exact: true }).waitFor();
  await row.getByText('Add').click();
  await until(() => placed().length === 2, 'the second sound');
  const late = app.stored(id).audio[1];
  assert.ok(late.in > 2.8 && late.in + late.duration > 5, 'without the silence at its start');
});

test('music lies softly under a film and what is said, which is heard in full', async (t) => {
  const { id } = await app.api('project.create', { name: 'Voice' });
  tone('song.wav', 440);
  const voice = fileURLToPath(new URL('../support/speech/hello.flac', import.meta.url));
  ffmpeg('-f', 'lavfi', '-i', 'color=s=64x64:d=6', at('film.mp4'));
  const wanted = { projectId: id, paths: [at('song.wav'), voice, at('film.mp4')], add: true };
  assert.equal((await app.job(await app.api('media.import', wanted))).error, undefined);
  const browser = await openBrowser();
  t.after(() => browser.close());
  const page = await openPage(browser, `${app.url}#/p/${id}`, { width: 1440, height: 900 });
  const card = (name) => page.locator('.bc', { hasText: name });
  await card('hello').waitFor();
  await page.waitForLoadState('networkidle');
  for (const [name, button] of [
    ['film', 'Add'],
    ['hello', 'Add as music'],
    ['song', 'Add as music'],
  ]) {
    await card(name).click();
    await page.getByRole('button', { name: button, exact: true }).click();
  }
  await until(() => app.stored(id).audio.length === 2, 'both are in the film');
  const heard = app.stored(id).audio.map(({ start, volume, fadeOut }) => [start, volume, fadeOut]);
  assert.deepEqual(heard, [
    [0, 1, 0],
    [0, 0.3, 1.5],
  ]);
});

// Hands on the picture: real mouse and keys on the handles of the player, and after every pull the
// stored project and what is drawn.
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { after, before, beforeEach, test } from 'node:test';
import { openPage } from '../support/browser.mjs';
import { startInBrowser } from './harness.mjs';

const { app, browser } = await startInBrowser();
let page;
let id;
const folder = mkdtempSync(path.join(tmpdir(), 'ovrel-handles-'));

before(async () => {
  const picture = path.join(folder, 'tall.png');
  execFileSync('ffmpeg', [
    '-v',
    'error',
    '-f',
    'lavfi',
    '-i',
    'testsrc2=s=180x240',
    '-frames:v',
    '1',
    picture,
  ]);
  ({ id } = await app.api('project.create', { name: 'Hands' }));
  await app.job(await app.api('media.import', { projectId: id, paths: [picture], add: true }));
  page = await openPage(browser, `${app.url}#/p/${id}`, { width: 1440, height: 900 });
  await page.waitForFunction(() => document.querySelector('.ovr-host')?.__ovrStage);
});
after(async () => {
  rmSync(folder, { recursive: true, force: true });
});
beforeEach(() => (page.errors.length = 0));

/** Runs `fn(S, more)` with the page's session. */
const inPage = (fn, more) =>
  page.evaluate(
    ([code, arg]) => new Function('S', 'arg', `return (${code})(S, arg)`)(window.__S, arg),
    [fn.toString(), more],
  );
const settled = () =>
  page.evaluate(async () => {
    // The picture is built anew a moment after the last change.
    await new Promise((done) => setTimeout(done, 220));
    for (const _ of [1, 2]) await new Promise(requestAnimationFrame);
  });

const CLIP = { id: 'c1', in: 0, out: 4 };
const SHAPE = { id: 's1', kind: 'rect', start: 0, duration: 4, w: 0.3, h: 0.2, fill: '#D07030' };
const COMP = { id: 'm1', def: 'gone', kind: 'comp', start: 0, duration: 4 }; // drawn as a grey box
const TEXT = { id: 't1', text: 'Hello', start: 0, duration: 4, y: 0.3, anim: 'none' };

async function start(parts, pick) {
  await inPage(async (S, more) => {
    await S.flush();
    const [{ id: media }] = S.root.media;
    const fill = (item) => (item.kind || item.text || item.nest ? item : { ...item, media });
    const lists = { clips: [], overlays: [], titles: [], shapes: [], comps: [], nests: {} };
    for (const [name, list] of Object.entries(more))
      lists[name] = Array.isArray(list) ? list.map(fill) : list;
    const canvas = { width: 1280, height: 720, fps: 25 };
    S.replaceFromDisk({ ...JSON.parse(JSON.stringify(S.root)), canvas, tracks: null, ...lists });
    S.clearHistory();
    S.touch();
    S.seek(1);
  }, parts);
  if (pick) await inPage((S, [type, one]) => S.select(type, one), pick);
  await settled();
}

async function stored() {
  await page.evaluate(() => window.__S.flush());
  return app.stored(id);
}
const middle = async (selector) => {
  const box = await page.locator(selector).boundingBox();
  return [box.x + box.width / 2, box.y + box.height / 2];
};
/** A point of the canvas, as shares of it, on the screen. */
async function at(x, y) {
  const box = await page.locator('.ovr-host > .ovr-canvas').boundingBox();
  return [box.x + x * box.width, box.y + y * box.height];
}
async function pull([x, y], [dx, dy]) {
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x + dx / 2, y + dy / 2, { steps: 3 });
  await page.mouse.move(x + dx, y + dy, { steps: 3 });
  // One frame for the pull, one for the picture.
  await page.evaluate(async () => {
    for (const _ of [1, 2, 3]) await new Promise(requestAnimationFrame);
  });
}
async function drag(from, way) {
  await pull(from, way);
  await page.mouse.up();
}
const steps = () => inPage((S) => [S.undoStack.length, S.lastUndoLabel]);
const near = (actual, wanted, by, why) =>
  assert.ok(Math.abs(actual - wanted) <= by, `${why}: ${actual} is not ${wanted}`);

test('the frame lies on what is drawn, at any size, turn and zoom, and inside sequences', async () => {
  const turned = { x: 0.1, y: -0.1, scale: 1.3, rotation: 25 };
  const nest = { id: 'n1', name: 'Inner', canvas: { width: 600, height: 800, fps: 25 } };
  const cases = [
    ['a fitted picture', { clips: [{ ...CLIP, ...turned }] }, ['clip', 'c1'], '.ovr-xf'],
    ['a cropped one', { clips: [{ ...CLIP, crop: { l: 0.3 } }] }, ['clip', 'c1'], '.ovr-xf'],
    ['a shape', { shapes: [{ ...SHAPE, ...turned }] }, ['shape', 's1'], '.ovr-shp'],
    ['a component', { comps: [{ ...COMP, ...turned }] }, ['comp', 'm1'], '.ovr-cmp'],
    ['a text', { titles: [{ ...TEXT, x: 0.1, scale: 2 }] }, ['title', 't1'], '.ovr-tlb'],
    [
      'a picture in a sequence',
      {
        clips: [{ id: 'c1', nest: 'n1', in: 0, out: 4 }],
        nests: { n1: { ...nest, shapes: [{ ...SHAPE, ...turned }], clips: [], duration: 4 } },
      },
      ['shape', 's1'],
      '.ovr-shp',
    ],
  ];
  for (const [why, parts, pick, drawn] of cases) {
    await start(parts);
    if (parts.nests) await inPage((S) => S.openSequence('n1'));
    await inPage((S, [type, one]) => S.select(type, one), pick);
    for (const zoom of ['#pv-fit', '#pv-zin']) {
      await page.click(zoom);
      await settled();
      const [frame, picture] = [
        await page.locator('.ch-box').boundingBox(),
        await page.locator(drawn).boundingBox(),
      ];
      for (const side of ['x', 'y', 'width', 'height'])
        near(frame[side], picture[side], 2.5, `${why}, ${zoom}, ${side}`);
    }
    await page.click('#pv-fit');
  }

  // The player shows a new text a moment after the timeline.
  await start({ clips: [CLIP] });
  await page.keyboard.press('t');
  await settled();
  const width = async (what) => (await page.locator(what).boundingBox()).width;
  near(await width('.ch-box'), await width('.ovr-tlb'), 2.5, 'a new text');

  // It shows another moment a little later than the timeline.
  const caption = { free: true, id: 'w1', text: 'Hello', start: 3, end: 3.9 };
  await start({ clips: [CLIP], captions: { words: [caption] } });
  await inPage((S) => {
    S.select('caption', S.captions[0].id);
    S.seek(3.5);
  });
  await page.locator('.ovr-cgi').waitFor();
  await settled();
  near(await width('.cph-box'), await width('.ovr-cgi'), 10.5, 'a caption elsewhere');
  assert.deepEqual(page.errors, []);
});

test('a pull is seen at once and is one step; Escape leaves nothing behind', async () => {
  await start({ clips: [CLIP], shapes: [SHAPE] });
  const [x, y] = await at(0.5, 0.5);
  const before = await page.locator('.ovr-shp').boundingBox();
  await pull([x, y], [40, 20]);
  const during = await page.locator('.ovr-shp').boundingBox();
  near(during.x - before.x, 40, 1, 'the shape follows the pointer');
  await page.keyboard.press('Escape');
  await page.mouse.up();
  assert.deepEqual(await steps(), [0, '']);
  assert.equal((await stored()).shapes[0].x, 0);

  await drag([x, y], [40, 20]);
  assert.deepEqual(await steps(), [1, 'Move']);
  const { width } = await page.locator('.ovr-host > .ovr-canvas').boundingBox();
  near((await stored()).shapes[0].x, 40 / width, 0.002, 'stored place');
  // Arrow keys go on where the pointer stopped, and together are one more step.
  for (const key of ['ArrowRight', 'Shift+ArrowRight']) await page.keyboard.press(key);
  near((await stored()).shapes[0].x, 40 / width + 11 / 1280, 0.002, 'nudged');
  assert.deepEqual(await steps(), [2, 'Move']);
  assert.equal(await inPage((S) => S.time), 1, 'the playhead keeps its arrows');
  assert.deepEqual(page.errors, []);
});

test('what is grouped moves together, with Alt alone', async () => {
  const group = { group: 'g1' };
  const words = { ...TEXT, ...group, y: 0.2 };
  await start({
    clips: [{ ...CLIP, ...group }],
    shapes: [{ ...SHAPE, ...group }],
    titles: [words],
  });
  const places = async () => {
    const { clips, shapes, titles } = await stored();
    return [clips[0].x ?? 0, shapes[0].x, titles[0].x ?? 0];
  };
  await drag(await at(0.5, 0.5), [40, 0]);
  const [clip, shape, text] = await places();
  assert.ok(shape > 0.02 && Math.abs(text - shape) < 0.001, `${shape} ${text}`);
  assert.equal(clip, 0, 'the footage below stays');
  await page.keyboard.press('ArrowRight');
  const [, nudged, beside] = await places();
  assert.ok(nudged > shape && Math.abs(beside - nudged) < 0.001, `${nudged} ${beside}`);
  assert.deepEqual(await steps(), [2, 'Move']);
  await page.keyboard.down('Alt');
  await drag(await at(0.5, 0.5), [40, 0]);
  await page.keyboard.up('Alt');
  const [, alone, left] = await places();
  assert.ok(alone > nudged && left === beside, `${alone} ${left}`);
});

test('a property with keyframes gets its value in the one at the playhead', async () => {
  const keys = {
    x: [
      { t: 0, v: 0, ease: 'linear' },
      { t: 1.01, v: 0, ease: 'linear' },
    ],
  };
  await start({ shapes: [{ ...SHAPE, keys }] }, ['shape', 's1']);
  const from = await at(0.5, 0.5);
  await drag(from, [50, 30]);
  const [shape] = (await stored()).shapes;
  assert.deepEqual(
    shape.keys.x.map(({ t }) => t),
    [0, 1.01],
  );
  assert.ok(shape.keys.x[1].v > 0.05 && shape.x === 0, JSON.stringify(shape));
  assert.ok(shape.y > 0.05 && !shape.keys.y, 'a property without keyframes changes as a whole');
});

test('a side of a turned shape is pulled while the other stays', async () => {
  await start({ shapes: [{ ...SHAPE, rotation: 90 }] }, ['shape', 's1']);
  const [east, west] = ['1', '-1'].map((sx) => `.ch-knob[data-sx="${sx}"][data-sy="0"]`);
  const fixed = await middle(west);
  await drag(await middle(east), [15, 45]); // turned by 90 degrees, its east side looks down
  await settled();
  const now = await middle(west);
  near(now[0], fixed[0], 1, 'x of the other side');
  near(now[1], fixed[1], 1, 'y of the other side');
  const [{ w, h }] = (await stored()).shapes;
  assert.ok(w > 0.35 && h === 0.2, `${w} × ${h}`);
});

test('a press takes what lies on top; nothing can be pulled with two items picked', async () => {
  await start({ clips: [CLIP], titles: [TEXT] }, ['clip', 'c1']);
  await drag(await at(0.5, 0.3), [0, -400]);
  assert.deepEqual(await inPage((S) => S.sel), { type: 'title', id: 't1' });
  assert.equal((await stored()).titles[0].y, 0.05, 'a text stays where it can be found');
  assert.equal(await page.locator('.ch-box').isVisible(), true);
  // A press beside the text, for example beside its handle, picks the clip behind it and moves nothing.
  await drag(await at(0.5, 0.8), [60, 40]);
  assert.deepEqual(await inPage((S) => S.sel), { type: 'clip', id: 'c1' });
  assert.equal((await stored()).clips[0].x ?? 0, 0);
  await inPage((S) =>
    S.selectMany([
      { type: 'clip', id: 'c1' },
      { type: 'title', id: 't1' },
    ]),
  );
  await settled();
  assert.equal(await page.locator('.ch-box').isVisible(), false);
});

test('a picture is cropped, and shown through a soft mask', async () => {
  await start({ clips: [CLIP] }, ['clip', 'c1']);
  await page.click('.ch-modes [data-mode="crop"]');
  await drag(await middle('.ch-bar[data-side="t"]'), [0, 40]);
  const [{ crop }] = (await stored()).clips;
  assert.ok(crop.t > 0.1 && crop.l === 0, JSON.stringify(crop));
  await page.click('.ch-modes [data-mode="mask"]');
  await page.click('[data-add-mask]');
  await drag(await middle('.ch-knob.soft'), [20, 0]);
  const [{ mask }] = (await stored()).clips;
  assert.ok(mask.feather > 0.1 && mask.shape === 'rect', JSON.stringify(mask));
  assert.deepEqual(await steps(), [3, 'Mask feather']);
  await page.click('.ch-modes [data-mode="transform"]');
  assert.deepEqual(page.errors, []);
});

test('a picture that was moved behind its frame stays there while it is cropped and masked', async () => {
  const seen = async () => {
    await settled();
    const [x, y] = await at(0.3, 0.5);
    const clip = { x, y, width: 60, height: 60 };
    return (await page.screenshot({ clip })).toString('base64');
  };
  await start({ clips: [{ ...CLIP, fit: 'fill', y: -0.4 }] }, ['clip', 'c1']);
  const moved = await seen();
  await page.click('.ch-modes [data-mode="crop"]');
  await pull(await middle('.ch-bar[data-side="t"]'), [0, 40]);
  assert.equal(await seen(), moved, 'while its side is pulled');
  await page.mouse.up();
  await inPage((S) => S.updateItem('clip', 'c1', (clip) => (clip.mask = { w: 0.8, h: 0.8 })));
  assert.equal(await seen(), moved, 'behind a mask');
  await inPage((S) =>
    S.updateItem('clip', 'c1', (clip) => {
      delete clip.mask;
      delete clip.crop;
    }),
  );
  assert.equal(await seen(), moved, 'and without them');
  const [{ y, pan }] = (await stored()).clips;
  assert.deepEqual([y, pan], [-0.4, undefined]);
  await page.click('.ch-modes [data-mode="transform"]');
});

test('what a crop leaves of a picture on top stays in its place', async () => {
  await start({ clips: [CLIP], overlays: [{ id: 'o1', start: 0, duration: 4 }] }, [
    'overlay',
    'o1',
  ]);
  await page.click('.ch-modes [data-mode="crop"]');
  const right = await middle('.ch-bar[data-side="r"]');
  const [x, y] = await middle('.ch-bar[data-side="l"]');
  await drag([x, y], [60, 0]);
  await settled();
  near((await middle('.ch-bar[data-side="l"]'))[0], x + 60, 1.5, 'the side that was pulled');
  near((await middle('.ch-bar[data-side="r"]'))[0], right[0], 1.5, 'the other one');
  assert.deepEqual(await steps(), [1, 'Crop']);
  await page.click('.ch-modes [data-mode="transform"]');
});

test('a mask that was added to one item does not keep the next one from being moved', async () => {
  await start({ clips: [CLIP], shapes: [{ id: 's1', start: 0, duration: 3 }] }, ['clip', 'c1']);
  await page.getByRole('tab', { name: 'Effect Control' }).click();
  await page.locator('[data-fx=mask] button', { hasText: 'Add' }).click();
  const pressed = () => page.locator('.ch-modes [aria-pressed=true]').getAttribute('data-mode');
  assert.equal(await pressed(), 'mask');
  await inPage((S) => S.select('shape', 's1'));
  await settled();
  assert.equal(await pressed(), 'transform');
});

test('a guide line is pulled out of a ruler and taken away with a double-click', async () => {
  await start({ clips: [CLIP] });
  const guides = () => inPage((S) => (S.root.view?.guides ?? []).length);
  const before = await guides();
  const ruler = await page.locator('.cv-ruler').first().boundingBox();
  const [x, y] = [ruler.x + 80, ruler.y + ruler.height / 2];
  await drag([x, y], [0, 120]);
  assert.equal(await guides(), before + 1);
  await settled();
  await page.mouse.dblclick(x, y + 120);
  assert.equal(await guides(), before);
  assert.deepEqual(page.errors, []);
});

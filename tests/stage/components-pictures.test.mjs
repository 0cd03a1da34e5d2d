import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { cleanDef } from '../../ui/stage/components.js';
import { builtinDef } from '../../ui/stage/components-builtin.js';
import { badge, layered, pill } from '../support/components.mjs';
import { pixels, ssim, stageBrowser } from '../support/stage-pages.mjs';

let stage;
before(async () => {
  stage = await stageBrowser();
});
after(() => stage.close());

const clean = (make) => cleanDef(make(), { files: [] }).def;
const compDefs = { 'k-pill': clean(pill), 'k-layered': clean(layered), 'k-badge': clean(badge) };
const canvas = { width: 960, height: 540, fps: 30 };
const item = (id, def, track, more) => ({
  id,
  def,
  track,
  start: 0.5,
  duration: 3,
  x: 0,
  y: 0,
  scale: 1,
  rotation: 0,
  opacity: 1,
  values: {},
  ...more,
});
const comps = [
  item('m1', 'k-pill', 'V2', { y: 0.3 }),
  item('m2', 'k-layered', 'V3', {
    x: -0.2,
    y: -0.2,
    keys: {
      x: [
        { t: 0, v: -0.3 },
        { t: 3, v: 0 },
      ],
    },
  }),
  item('m3', 'k-badge', 'V4', { x: 0.3, y: -0.2, blur: 0.1 }),
  item('m4', 'k-badge', 'V5', { x: 0.3, y: 0.2, scale: 0.5, values: { tint: '#3366FF' } }),
];

test('components look the same however the page got to a moment', async () => {
  const times = [0.9, 1.8, 2.2, 3.3];
  // Chromium paints turned letters with a shade more or less here and there; nothing else may differ.
  const same = { all: (a, b) => ssim(a, b) > 0.9999, pill: (a, b) => a.equals(b) };
  for (const [name, shown] of [
    ['all', comps],
    ['pill', comps.slice(0, 1)],
  ]) {
    const project = { canvas, compDefs, comps: shown };
    const wandering = await stage.open(project);
    const first = [];
    for (const t of times) first.push(await wandering.at(t));
    for (const i of [3, 0, 2, 1, 0])
      assert.ok(same[name](first[i], await wandering.at(times[i])), `back at ${times[i]} s`);
    const fresh = await stage.open(project);
    assert.ok(same[name](first[2], await fresh.at(times[2])), 'a fresh page');
    assert.deepEqual(wandering.page.errors, []);
    if (name !== 'all') continue;
    const preview = await stage.open(project, 'preview');
    for (const [i, t] of times.entries())
      assert.ok(ssim(first[i], await preview.at(t)) >= 0.99, `the preview at ${t} s`);
  }
});

test('a title comes in letter by letter, each copy in its own colour', async () => {
  const fill = (id, track, y, colour) =>
    item(id, 'k-pill', track, { y, values: { fill: colour, line: false, title: 'HHHHHHHH' } });
  const { at } = await stage.open({
    canvas,
    compDefs,
    comps: [fill('a', 'V2', -0.25, '#FF0000'), fill('b', 'V3', 0.25, '#0000FF')],
  });
  // Green is only in the white letters: how much of it stands left and right of the middle.
  const green = async (t) => {
    const row = pixels(await at(t), 16, 4).slice(16, 32);
    const sum = (cells) => cells.reduce((all, [, g]) => all + g, 0);
    return [sum(row.slice(0, 8)), sum(row.slice(8))];
  };
  const [early, late] = [await green(0.9), await green(1.6)];
  assert.ok(early[0] > 3 * early[1], `${early}`);
  assert.ok(late[1] > 0.8 * late[0], `${late}`);
  const last = await at(1.6);
  const [upper, lower] = [16 + 5, 32 + 5].map((i) => pixels(last, 16, 4)[i]);
  assert.ok(upper[0] > 3 * upper[2] && lower[2] > 3 * lower[0], `${upper} ${lower}`);
});

test('inside a sequence that is shown from its middle, a component is where it would be', async () => {
  const inner = { name: 'Inner', duration: 4, canvas, clips: [], comps: [comps[0]] };
  inner.tracks = [
    { id: 'V2', kind: 'video' },
    { id: 'V1', kind: 'video', main: true },
  ];
  const overlay = { id: 'o1', nest: 'n1', track: 'V2', in: 1, start: 0, duration: 2, mode: 'full' };
  const nested = await stage.open({ canvas, compDefs, nests: { n1: inner }, overlays: [overlay] });
  const plain = await stage.open({ canvas, compDefs, comps: [comps[0]] });
  for (const t of [0.1, 1.5])
    assert.ok(ssim(await nested.at(t), await plain.at(t + 1)) > 0.99, `at ${t} s`);
});

test("cards of the gallery move and leave the player's own copy alone", async () => {
  const { page, at } = await stage.open({ canvas, compDefs, comps: [comps[0]] });
  const before = await at(2);
  const shown = await page.evaluate(async (def) => {
    const { componentSample } = await import('./lib/stage/draw/component-sample.js');
    const { sampleDestroy } = await import('./lib/stage/draw/samples.js');
    const red = { ...def, css: def.css.replaceAll('var(--fill)', 'red') };
    const cards = [def, red].map((one) => componentSample(one, { width: 200, height: 120 }));
    document.body.append(...cards);
    const look = () =>
      cards.map((card) => {
        const title = card.querySelector('.ovrcp');
        const box = card.querySelector('[data-ci] > *');
        return [getComputedStyle(title).opacity, getComputedStyle(box).backgroundColor];
      });
    const times = [0.1, 2].map((t) => {
      for (const card of cards) card.__ovrLoop.tl.pause().time(t);
      return look();
    });
    const keys = cards.map((card) => card.querySelector('[data-ci]').className);
    cards.forEach((card) => (sampleDestroy(card), card.remove()));
    return { times, keys };
  }, compDefs['k-pill']);
  assert.notEqual(shown.keys[0], shown.keys[1]);
  const [orange, red] = ['rgb(255, 102, 0)', 'rgb(255, 0, 0)'];
  assert.deepEqual(shown.times, [
    [
      ['0', orange],
      ['0', red],
    ],
    [
      ['1', orange],
      ['1', red],
    ],
  ]);
  assert.ok(before.equals(await at(2)));
});

test('long words stay inside a ring, and can be read in an upright flow', async () => {
  const long = 'Kundenzufriedenheit';
  const show = async (key, values) => {
    const { page, at } = await stage.open({
      canvas: { width: 1080, height: 1920, fps: 30 },
      compDefs: { [key]: builtinDef(key) },
      comps: [item('m1', key, 'V2', { start: 0, duration: 5, values })],
    });
    await at(3);
    return page;
  };
  for (const values of [
    { caption: long },
    { caption: `${long} steigt`, thickness: 70 },
    { caption: '' },
  ]) {
    const page = await show('k-cring', values);
    const far = await page.evaluate(() => {
      const range = document.createRange();
      range.selectNodeContents(document.querySelector('[data-part="caption"]'));
      const ring = document.querySelector('[data-bar]').getBoundingClientRect();
      const [x, y] = [ring.x + ring.width / 2, ring.y + ring.height / 2];
      const corners = [...range.getClientRects()].flatMap((r) =>
        [r.left - x, r.right - x].map((dx) => Math.hypot(dx, r.top - y)),
      );
      return Math.max(0, ...corners) / ring.width;
    });
    const inner = (200 - 6 - (values.thickness ?? 34)) / 400;
    assert.ok(far < inner, `${JSON.stringify(values)}: ${far} of ${inner}`);
  }
  const flow = await show('k-isoflow', { steps: `${long}\nVersand\nBuchhaltung\nPost\nEnde` });
  const letters = await flow.evaluate((word) => {
    const text = [...document.querySelectorAll('svg text')].find(
      (one) => one.textContent.trim() === word,
    );
    const { width, height } = text.getBoundingClientRect();
    return Math.min(width, height);
  }, long);
  assert.ok(letters > 24, `${letters} px`);
});

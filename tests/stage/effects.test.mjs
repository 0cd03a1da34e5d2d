import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  addAdjustment,
  copyMotion,
  cutoutCopy,
  cutoutLook,
  cutoutNeeds,
  cutoutRange,
  drawnProject,
  itemEffects,
  normalizeProject,
  openMaskUp,
  pasteMotion,
  popOut,
  removeFx,
  resetGrade,
  setBlur,
  setBlurEdge,
  setBlurEdgeDir,
  setCutout,
  setFit,
  setFxOff,
  setGrade,
  setLut,
  setMotion,
  setTextFx,
  setVfx,
  TrackError,
} from '../../ui/stage/model.js';
import { resolveFilter } from '../../ui/stage/filters.js';
import { resolveFit } from '../../ui/stage/model/fit.js';

const cutouts = {
  person: [
    { file: 'cut-person-0-8-e0f0.mov', from: 0, to: 8, look: 'e0f0' },
    { file: '../cut-person-0-8-e2f0.mov', from: 0, to: 8, look: 'e2f0' },
  ],
};

const sample = () =>
  normalizeProject({
    media: [
      { id: 'v', kind: 'video', name: 'v.mp4', duration: 10, width: 1080, height: 1920, cutouts },
      { id: 'a', kind: 'audio', name: 'a.wav', duration: 10 },
    ],
    clips: [
      { id: 'c1', media: 'v', in: 0, out: 4 },
      { id: 'c2', media: 'v', in: 4, out: 8 },
    ],
    overlays: [
      { id: 'o1', media: 'v', in: 0, start: 0, duration: 4, mode: 'card' },
      { id: 'on', nest: 'n1', start: 5, duration: 2 },
    ],
    titles: [{ id: 't1', text: 'one two', start: 0, duration: 3 }],
    audio: [{ id: 'a1', media: 'a', start: 0, duration: 4 }],
    nests: { n1: { name: 'Inner', clips: [] } },
    look: { filter: { id: 'warm', strength: 1 } },
    luts: [{ id: 'l1', name: 'Look', size: 2 }],
  });

const find = (p, id) =>
  [p.clips, p.overlays, p.titles, p.audio, p.adjust].flat().find((item) => item.id === id);

for (const [sentence, change] of [
  ['A nest has no picture of its own. Change the items inside it.', (p) => setGrade(p, 'on', {})],
  ['Only clips, pictures and adjustment layers take a colour grade.', (p) => setGrade(p, 't1', {})],
  ['A grade has no setting "glow".', (p) => setGrade(p, 'c1', { glow: 1 })],
  [
    'There is no look file "x" in this project. Import it first.',
    (p) => setLut(p, 'c1', { id: 'x' }),
  ],
  ['Choose a look file of this project.', (p) => setLut(p, 'c1', { id: '../x' })],
  [
    'A look file can not be put on an adjustment layer. Use it on the whole project or on each clip.',
    (p) => setLut(p, addAdjustment(p, { start: 0 }), { id: 'l1' }),
  ],
  [
    'There is no text effect "__proto__". Effects: shadow, glow, outline.',
    (p) => setTextFx(p, 't1', JSON.parse('{"__proto__":{}}')),
  ],
  ['Blur is a number from 0 to 1.', (p) => setBlur(p, 'c1', '0.5')],
  [
    'Turn Soft edge up first: the fade direction belongs to the soft edge.',
    (p) => setBlurEdgeDir(p, 'c1', 'out'),
  ],
  ['Unknown look "dust".', (p) => setVfx(p, 'c1', 'look', 'dust')],
  ['Say "look" or "overlay".', (p) => setVfx(p, 'c1', 'constructor', 'dust')],
  [
    'A card or a top-bar picture always fills its box. Set its shape to full frame first.',
    (p) => setFit(p, 'o1', 'fit'),
  ],
  ['"Nod" is a loop preset, not for "in".', (p) => setMotion(p, ['t1'], 'in', { id: 'nod' })],
  ['This sound can not have the effect "Blur".', (p) => setFxOff(p, 'a1', 'blur', true)],
  ['Remove background works on video clips and pictures only.', (p) => setCutout(p, 'a1', {})],
  [
    'Pop out needs a video clip or picture with a mask. Give it a mask first (for example a rounded one for a card).',
    (p) => popOut(p, 'c1'),
  ],
])
  test(`refused: ${sentence}`, () => {
    const p = sample();
    assert.throws(
      () => change(p),
      (error) => error instanceof TrackError && error.message === sentence,
    );
  });

test('the colour of the whole project is the main one, also while a sequence is open', () => {
  const main = sample();
  const opened = { ...main.nests.n1, media: main.media, root: main };
  setGrade(opened, 'project', { exposure: 0.2 });
  setLut(opened, 'project', { id: 'l1', strength: 0.34 });
  assert.deepEqual(main.look.grade, { exposure: 0.2 });
  assert.deepEqual(main.look.lut, { id: 'l1', strength: 0.3 });
  resetGrade(main, 'project');
  assert.equal('grade' in main.look, false);
});

test('an adjustment item lies above the main layer, where it is free', () => {
  const p = sample();
  const id = addAdjustment(p, { start: 1 });
  const rows = p.tracks.filter((t) => t.kind === 'video');
  const at = rows.findIndex((t) => t.id === find(p, id).track);
  assert.ok(at >= 0 && at < rows.findIndex((t) => t.main));
  assert.notEqual(find(p, id).track, find(p, 'o1').track);
});

test('a look keeps its own settings, and its keyframes go with it', () => {
  const p = sample();
  setVfx(p, 'c1', 'look', { id: 'halftone', size: 20 });
  find(p, 'c1').keys = { 'vlook.size': [{ t: 0, v: 4, ease: 'linear' }] };
  assert.equal(setVfx(p, 'c1', 'look', { boil: 0 }).size, 20);
  setVfx(p, 'c1', 'look', 'crt');
  assert.equal(find(p, 'c1').keys, undefined);
  assert.equal(setVfx(p, 'c1', 'look', 'none'), null);
  assert.equal('vlook' in find(p, 'c1'), false);
});

test('a filter that is off is none at all, and comes back as it was', () => {
  const p = sample();
  find(p, 'c1').filter = { id: 'cool', strength: 0.5 };
  setFxOff(p, 'c1', 'filter', true);
  const drawn = drawnProject(p);
  assert.equal(resolveFilter(drawn, find(drawn, 'c1')), null);
  assert.deepEqual(resolveFilter(drawn, find(drawn, 'c2')), { id: 'warm', strength: 1 });
  assert.deepEqual(setFxOff(p, 'c1', 'filter', false), []);
  assert.equal(drawnProject(p), p);
  assert.deepEqual(find(p, 'c1').filter, { id: 'cool', strength: 0.5 });
});

test('removing the blur takes its edge, its keyframes and its switch', () => {
  const p = sample();
  setBlur(p, 'c1', 0.5);
  setBlurEdge(p, 'c1', 0.4, 'out');
  setFxOff(p, 'c1', 'blur', true);
  find(p, 'c1').keys = { blur: [{ t: 0, v: 1 }], x: [{ t: 0, v: 1 }] };
  const item = removeFx(p, 'c1', 'blur');
  for (const name of ['blur', 'blurEdge', 'blurEdgeDir', 'fxOff'])
    assert.equal(name in item, false);
  assert.deepEqual(Object.keys(item.keys), ['x']);
});

test('each item offers the effects that it can have', () => {
  const p = sample();
  const keys = (id) =>
    itemEffects(p, id)
      .map((effect) => effect.key)
      .join(' ');
  assert.equal(keys('on'), 'mask blend');
  assert.equal(keys('t1'), 'mask blend textfx');
  assert.equal(keys('a1'), 'denoise');
  assert.equal(keys('c1').includes('transition'), false);
  assert.equal(keys('c2').includes('transition'), true);
  assert.equal(keys('nobody'), '');
});

test('a locked item among several keeps all from changing', () => {
  const p = sample();
  p.tracks.find((t) => t.id === find(p, 'o1').track).locked = true;
  const before = structuredClone(p);
  assert.throws(() => setMotion(p, ['t1', 'o1'], 'in', { id: 'fade' }), TrackError);
  assert.deepEqual(p, before);
});

test('a title pasted onto itself moves as before, and without Motion it just comes', () => {
  const p = sample();
  const motion = copyMotion(p, 't1');
  assert.equal(motion.in.id, 'words-rise');
  pasteMotion(p, ['t1'], motion);
  assert.deepEqual(copyMotion(p, 't1').in, motion.in);
  setMotion(p, ['t1'], 'in', null);
  assert.equal(find(p, 't1').anim, 'none');
  assert.equal(copyMotion(p, 't1').in, undefined);
});

test('see-through copies: whole seconds, steps of 0.1, and never a name that leaves the folder', () => {
  assert.equal(cutoutLook({ on: true, edge: -0.3, feather: 0.2 }), 'e-3f2');
  assert.deepEqual(cutoutRange({ in: 2.5, out: 4.2 }, { duration: 10 }), [2, 5]);
  assert.deepEqual(cutoutRange({ in: 9.2, out: 9.4 }, { duration: 9.4 }), [9, 10]);
  const p = sample();
  assert.equal(setCutout(p, 'c1', { edge: 0.25 }).edge, 0.3);
  setCutout(p, 'c1', { edge: 0.2 });
  const copy = cutoutCopy(p, find(p, 'c1'));
  assert.deepEqual([copy.file, copy.exact], ['cut-person-0-8-e0f0.mov', false]);
  p.media[0].cutoutsExport = true;
  assert.equal(cutoutCopy(p, find(p, 'c1')), null);
  setCutout(p, 'c2', { edge: 0.2 });
  assert.deepEqual(cutoutNeeds(p), [
    { media: 'v', kind: 'person', look: 'e2f0', edge: 0.2, feather: 0, from: 0, to: 8 },
  ]);
});

test('a person pops out of the top of a card and follows it', () => {
  const p = sample();
  const card = find(p, 'c2');
  card.mask = {
    shape: 'rounded',
    x: 0.5,
    y: 0.6,
    w: 0.8,
    h: 0.4,
    radius: 0.1,
    rotation: 0,
    feather: 0,
    invert: false,
  };
  const copy = popOut(p, 'c2');
  const rows = p.tracks.filter((t) => t.kind === 'video').map((t) => t.id);
  assert.equal(rows.indexOf(copy.track), rows.indexOf('V1') - 1);
  assert.deepEqual(
    [copy.volume, copy.cut, copy.cutout.pop, copy.start, copy.in],
    [0, true, true, 4, 4],
  );
  assert.equal(copy.link, card.link);
  // Same bottom, open at the top.
  assert.ok(Math.abs(copy.mask.y + copy.mask.h / 2 - 0.8) < 0.001);
  assert.ok(copy.mask.y - copy.mask.h / 2 <= -0.6);
  card.scale = 1.4;
  const drawn = find(drawnProject(p), copy.id);
  assert.equal(drawn.scale, 1.4);
  assert.equal(drawn.disabled, undefined);
  p.media[0].cutouts = undefined;
  assert.equal(find(drawnProject(p), copy.id).disabled, true);
});

test('a turned mask grows upwards in its own frame', () => {
  const mask = openMaskUp(
    { shape: 'ellipse', x: 0.5, y: 0.5, w: 0.5, h: 0.5, rotation: 90 },
    1000,
    1000,
  );
  assert.equal(mask.shape, 'rect');
  assert.equal(mask.h, 1.35);
  assert.deepEqual([mask.x, mask.y], [0.925, 0.5]);
});

test('a picture made small for a corner stays whole when the clips are to fill the frame', () => {
  const p = sample();
  const [corner, over] = [
    { id: 'o2', media: 'v', in: 0, start: 0, duration: 2, scale: 0.3 },
    { id: 'o3', media: 'v', in: 0, start: 2, duration: 2 },
  ];
  p.overlays.push(corner, over);
  setFit(p, 'project', 'fill');
  assert.deepEqual(
    [corner, over, p.clips[0]].map((item) => resolveFit(p, item)),
    ['fit', 'fill', 'fill'],
  );
});

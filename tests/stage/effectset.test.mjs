import assert from 'node:assert/strict';
import { test } from 'node:test';
import * as E from '../../ui/stage/effectset.js';
import { normalizeProject } from '../../ui/stage/model.js';

function project() {
  return normalizeProject({
    media: [
      { id: 'm1', kind: 'video', name: 'a.mov', duration: 20, width: 1920, height: 1080 },
      { id: 'm2', kind: 'image', name: 'b.png', width: 800, height: 600 },
    ],
    luts: [{ id: 'abc', name: 'Warm' }],
    clips: [
      { id: 'c1', media: 'm1', in: 0, out: 4 },
      {
        id: 'c2',
        media: 'm1',
        in: 4,
        out: 8,
        crop: { l: 0.1 },
        mask: { shape: 'ellipse' },
        blur: 0.2,
        blurEdge: 0.1,
        effect: { type: 'punch-in', amount: 0.2 },
        transition: { type: 'whip', duration: 0.4, sound: { item: 'a1', clip: 'c2' } },
        filter: { id: 'warm', strength: 0.5 },
        fxOff: ['filter'],
        grade: { exposure: 0.3 },
        lut: { id: 'abc', strength: 1 },
        denoise: 'light',
        cutout: { on: true },
        keys: {
          x: [
            { t: 0, v: 0 },
            { t: 1, v: 0.2 },
            { t: 3, v: 0.5 },
          ],
        },
      },
      { id: 'c3', media: 'm1', in: 8, out: 12 },
      { id: 'c4', media: 'm1', in: 12, out: 13 },
    ],
    titles: [{ id: 't1', text: 'Hi', start: 0, duration: 2, fx: { shadow: {} } }],
    overlays: [{ id: 'o1', media: 'm2', start: 0, duration: 2 }],
    adjust: [{ id: 'j1', start: 5, duration: 2 }],
  });
}
const item = (p, list, id) => p[list].find((entry) => entry.id === id);
const to = (type, id) => [{ type, id }];

test('a clip takes every part of another, but Remove background only when it is chosen', () => {
  const p = project();
  const set = E.copyEffects(p, 'clip', 'c2');
  assert.equal(set.parts.transition.sound, undefined);
  const { applied, skipped, changed } = E.pasteEffects(p, set, to('clip', 'c3'));
  assert.deepEqual(
    applied[0].parts,
    'crop mask blur effect transition filter grade lut denoise anim'.split(' '),
  );
  assert.deepEqual(
    skipped.map(({ part, code }) => [part, code]),
    [['cutout', 'choose']],
  );
  assert.equal(changed, 1);
  const [from, now] = [item(p, 'clips', 'c2'), item(p, 'clips', 'c3')];
  for (const name of [
    'crop',
    'mask',
    'blur',
    'blurEdge',
    'filter',
    'fxOff',
    'grade',
    'lut',
    'keys',
  ])
    assert.deepEqual(now[name], from[name], name);
  assert.equal(E.pasteEffects(p, set, to('clip', 'c3')).changed, 0);
  const chosen = E.pasteEffects(p, set, to('clip', 'c3'), { parts: ['cutout'] });
  assert.deepEqual(chosen.needsCutout, to('clip', 'c3'));
});

test('keys behind the end of a shorter clip go, and a single one left is a plain value', () => {
  const p = project();
  const set = E.copyEffects(p, 'clip', 'c2', { parts: ['anim'] });
  E.pasteEffects(p, set, to('clip', 'c4'));
  assert.deepEqual(
    item(p, 'clips', 'c4').keys.x.map(({ t }) => t),
    [0, 1],
  );
  item(p, 'clips', 'c4').out = 12.5;
  E.pasteEffects(p, set, to('clip', 'c4'));
  assert.equal(item(p, 'clips', 'c4').keys, undefined);
  assert.equal(item(p, 'clips', 'c4').x, 0);
});

for (const [why, from, target, applied, sentence] of [
  [
    'text to a picture',
    ['title', 't1'],
    ['overlay', 'o1'],
    [],
    'This picture can not have Text effects.',
  ],
  ['a clip to text', ['clip', 'c2'], ['title', 't1'], ['mask', 'anim'], E.WHY.textBlur],
  [
    'a clip to an adjustment layer',
    ['clip', 'c2'],
    ['adjust', 'j1'],
    ['blur', 'filter', 'grade'],
    'An adjustment layer has no edge of its own. Use the soft edge on a clip or picture.',
  ],
  ['a clip to the first clip', ['clip', 'c2'], ['clip', 'c1'], null, E.WHY.firstClip],
  ['text to captions', ['title', 't1'], ['caption', ''], [], E.WHY.textFamily],
])
  test(`from ${why}`, () => {
    const p = project();
    const done = E.pasteEffects(p, E.copyEffects(p, ...from), to(...target));
    if (applied) assert.deepEqual(done.applied[0]?.parts ?? [], applied);
    assert.ok(
      done.skipped.some((skip) => skip.why === sentence),
      JSON.stringify(done.skipped),
    );
  });

test('saved styles: names stay apart, and one that would not be read again is refused', () => {
  const set = E.copyEffects(project(), 'clip', 'c2');
  let list = E.addFxPreset([], 'Warm  look', set);
  list = E.addFxPreset(list, 'warm look', set);
  assert.deepEqual(
    list.map(({ id, name }) => [id, name]),
    [
      ['fp1', 'Warm look'],
      ['fp2', 'warm look 2'],
    ],
  );
  while (!E.fxPresetProblem(list, 'x', set)) list = E.addFxPreset(list, 'x', set);
  assert.deepEqual(E.cleanFxPresets(list), list);
  const long = 'a much longer name than the one it had';
  let renamed = list;
  for (const { id } of list) renamed = E.renameFxPreset(renamed, id, long);
  assert.equal(E.cleanFxPresets(renamed).length, list.length);
});

test('a set that is too large or holds nothing is none', () => {
  assert.equal(E.cleanEffectSet({ parts: { style: { text: 'x'.repeat(70000) } } }), null);
  assert.equal(E.cleanEffectSet({ parts: { constructor: {}, blur: { blur: 0 } } }), null);
});

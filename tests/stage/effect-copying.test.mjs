import assert from 'node:assert/strict';
import { test } from 'node:test';
import * as clipboard from '../../ui/js/effects/fx-clipboard.js';
import { presetStore } from '../../ui/js/effects/fx-presets.js';

const SET = {
  v: 1,
  from: 'clip',
  parts: { blend: { mode: 'screen' }, crop: { crop: { l: 0.1 } } },
};

const memory = (start) => {
  const values = new Map(start);
  return { values, get: (key, other) => values.get(key) ?? other, set: (k, v) => values.set(k, v) };
};

test('saved styles live in the settings and keep names apart', () => {
  const settings = memory();
  const store = presetStore(settings);
  const told = [];
  store.onPresetsChange((list) => told.push(list.length));
  assert.equal(store.addPreset('Warm', SET).preset.name, 'Warm');
  assert.equal(store.addPreset('warm', SET).preset.name, 'warm 2');
  assert.deepEqual(store.renamePreset('fp1', ' '), {
    ok: false,
    message: 'Give the style a name.',
  });
  assert.equal(store.removePreset('fp1').name, 'Warm');
  assert.deepEqual(told, [1, 2, 1]);
  const again = presetStore(settings);
  assert.deepEqual(
    again.savedPresets().map(({ id, name }) => [id, name]),
    [['fp2', 'warm 2']],
  );
});

test('a style that would not fit is refused, and a longer name never costs the last one', () => {
  const curve = { segs: Array.from({ length: 8 }, (_, i) => [0, 0, 0, 0, (i + 1) / 8, 1]) };
  const keys = { x: Array.from({ length: 40 }, (_, t) => ({ t, v: 0.1234, ease: curve })) };
  const big = { v: 1, from: 'clip', parts: { anim: { keys } } };
  const store = presetStore(memory());
  let last;
  for (let i = 0; i < 60 && last?.ok !== false; i++) last = store.addPreset(`Style ${i}`, big);
  assert.equal(last.message, 'Your saved styles are full. Remove one first.');
  const before = store.presetCount();
  for (const { id } of store.savedPresets()) store.renamePreset(id, `${id} ${'x'.repeat(35)}`);
  assert.equal(store.presetCount(), before);
});

test('a paste goes to the picked items only when the pointer is on one of them', () => {
  const [a, b, c] = ['a', 'b', 'c'].map((id) => ({ type: 'clip', id }));
  assert.deepEqual(clipboard.pickTargets([a, b], b), [a, b]);
  assert.deepEqual(clipboard.pickTargets([a, b], c), [c]);
  assert.deepEqual(clipboard.pickTargets([a, b, a], null), [a, b]);
});

const nameOf = ({ id }) => id;
const clip = { type: 'clip', id: 'Clip 2' };
for (const [why, res, want] of [
  [
    'one item',
    { applied: [clip], skipped: [], changed: 1 },
    { text: 'Pasted to "Clip 2".', kind: 'ok', hasList: false },
  ],
  [
    'the same again',
    { applied: [clip], skipped: [], changed: 0 },
    { text: 'Nothing changed. It already looks like this.', kind: 'info', hasList: false },
  ],
  [
    'remove background must be ticked',
    {
      applied: [clip],
      skipped: [{ ...clip, part: 'cutout', why: '', code: 'choose' }],
      changed: 1,
    },
    {
      text: 'Pasted to "Clip 2". Remove background was not pasted. Use "Paste effects…" and tick it.',
      kind: 'ok',
      hasList: false,
    },
  ],
  [
    'a locked layer',
    { applied: [], skipped: [{ ...clip, part: null, why: 'Locked.', code: 'locked' }], changed: 0 },
    { text: 'Locked.', kind: 'info', hasList: true },
  ],
])
  test(`after a paste: ${why}`, () => {
    const { list, ...told } = clipboard.summarizePaste(res, { nameOf });
    assert.deepEqual(told, want);
  });

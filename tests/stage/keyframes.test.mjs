import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  cutKeys,
  easeFn,
  easePath,
  easeProblem,
  easeWords,
  exportGain,
  normalizeEase,
  normalizeKeys,
  scaleKeys,
  setKey,
  shiftKeys,
  sliderToVolume,
  splitKeys,
  valueAt,
  volumeToSlider,
} from '../../ui/stage/keyframes.js';

const faded = (ease) => ({
  duration: 5,
  keys: {
    opacity: [
      { t: 1, v: 0, ease },
      { t: 3, v: 0.9 },
      { t: 4, v: 0.2 },
    ],
  },
});

for (const [why, item, t, want] of [
  ['before the first key its value holds', faded(), 0, 0],
  ['after the last key its value holds', faded(), 10, 0.2],
  ['halfway between two keys', faded(), 2, 0.45],
  ['a held value stays until the next key', faded('hold'), 2.99, 0],
  ['and jumps there', faded('hold'), 3, 0.9],
  ['an eased value', faded('ease-in'), 2, 0.225],
  ['without keys the item has its own value', { opacity: 0.4 }, 2, 0.4],
  ['or the usual one', {}, 2, 1],
])
  test(`value at a time: ${why}`, () => {
    assert.ok(Math.abs(valueAt(item, 'opacity', t) - want) < 1e-9);
  });

const CSS_EASE = [0.25, 0.1, 0.25, 1, 1, 1];

test('a curve of one part moves as the same four numbers do in CSS', () => {
  assert.ok(Math.abs(easeFn({ segs: [CSS_EASE] })(0.5) - 0.802403) < 1e-6);
});

test('a curve that is changed in place moves in its new way', () => {
  const curve = { segs: [[...CSS_EASE]] };
  const before = easeFn(curve)(0.5);
  curve.segs[0][1] = 1;
  assert.ok(easeFn(curve)(0.5) > before + 0.05);
});

const parts = (n) => Array.from({ length: n }, (_, i) => [0, 0, 1, 1, (i + 1) / n, 1]);
for (const [ease, sentence] of [
  ['wobble', 'Unknown easing "wobble".'],
  [[1], 'An easing is a name such as'],
  [{ segs: [] }, 'A curve needs a list "segs"'],
  [{ segs: parts(9) }, 'A curve can have at most 8 parts.'],
  [{ segs: [[0, 0, 1, 1, 1]] }, 'Part 1 of the curve must be six numbers'],
  [{ segs: [[0, 0, 1, 1, 1, 1], CSS_EASE] }, 'The parts of a curve must move forward in time'],
])
  test(`no ease: ${sentence}`, () => {
    assert.ok(easeProblem(ease).startsWith(sentence), easeProblem(ease));
    assert.equal(normalizeEase(ease), 'linear');
  });

test('a curve is cleaned, not refused, when only its numbers are out of range', () => {
  const curve = { name: `  my   ${'x'.repeat(60)}`, segs: [[0.2, 3, 2, -4, 0.9, 0.7]] };
  const clean = normalizeEase(curve);
  assert.deepEqual(clean.segs, [[0.2, 2, 1, -1, 1, 1]]);
  assert.equal(clean.name.length, 40);
  assert.equal(
    easeWords({ segs: [[0.3, 1.4, 0.5, 1.5, 1, 1]] }),
    'curve: 1 part, goes past the end',
  );
  assert.equal(easePath('hold', 10, 10), 'M0 10 H10 V0');
});

test('a key lands inside the item, which a faster clip makes shorter', () => {
  const clip = { in: 10, out: 14, speed: 2 };
  assert.equal(setKey(clip, 'x', 5, 0.1).t, 2);
  assert.throws(() => setKey(clip, 'colour', 0, 1), /^Error: "colour" can not have keyframes\.$/);
  assert.throws(() => setKey(clip, 'x', 0, NaN), /A keyframe needs a number\./);
});

const moving = () => ({
  duration: 4,
  keys: {
    x: [
      { t: 0, v: 0, ease: 'ease-in-out' },
      { t: 4, v: 1, ease: 'linear' },
    ],
  },
});

test('both halves of a split meet at the cut and keep their ends', () => {
  const at = valueAt(moving(), 'x', 1.5);
  const [a, b] = splitKeys(moving(), 1.5).map((keys) => ({ duration: 4, keys }));
  for (const value of [valueAt(a, 'x', 1.5), valueAt(b, 'x', 0)])
    assert.ok(Math.abs(value - at) < 1e-4);
  assert.equal(valueAt(b, 'x', 2.5), 1);
});

for (const [why, change, t, was] of [
  ['a later start', (item) => shiftKeys(item, 1), 0, 1],
  ['an earlier end', (item) => cutKeys(item, 2), 2, 2],
  ['double speed', (item) => scaleKeys(item, 0.5), 1, 2],
])
  test(`the picture stays as it was after ${why}`, () => {
    const item = change(moving());
    assert.ok(Math.abs(valueAt(item, 'x', t) - valueAt(moving(), 'x', was)) < 1e-4);
  });

test('keys from a file are sorted, put into the item and told apart', () => {
  const stored = {
    x: [{ t: 3, v: 1 }, { t: -1, v: '2', ease: 'weird' }, { t: 3, v: 5 }, null],
    bogus: [{ t: 0, v: 1 }],
    y: 'no',
    volume: [{ t: 0, v: 40 }],
  };
  assert.deepEqual(normalizeKeys(stored, 2), {
    x: [
      { t: 0, v: 2, ease: 'linear' },
      { t: 2, v: 5, ease: 'linear' },
    ],
    volume: [{ t: 0, v: 9, ease: 'linear' }],
  });
  assert.equal(normalizeKeys({}, 2), undefined);
});

test('loud sound travels as volume and decibels', () => {
  assert.deepEqual(exportGain(9), { volume: 3.98, extraDb: 7.09 });
  assert.deepEqual(exportGain(2), { volume: 2, extraDb: 0 });
  assert.equal(volumeToSlider(1), 0.6);
  assert.equal(sliderToVolume(1), 9);
});

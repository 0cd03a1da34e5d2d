// What the card of picked components shows and stores, and the rules of their clipboard.
import assert from 'node:assert/strict';
import test from 'node:test';
import * as R from '../../ui/js/components/comp-model.js';
import * as L from '../../ui/js/components/comp-lib-model.js';
import { wideCurve } from '../../ui/js/number-rules.js';
import { addComp, putCompDef, removeCompDef } from '../../ui/stage/compitems.js';
import * as M from '../../ui/stage/model.js';
import { typedNumber } from '../../ui/stage/model/numbers.js';

const def = (name, size, more = {}) => ({
  json: {
    contract: 1,
    name,
    frame: { width: 1920, height: 1080 },
    size: { w: 600, h: 300 },
    length: 3,
    timing: { in: 1, out: 0.5 },
    controls: [
      { id: 'title', type: 'text', label: 'Title', part: 'title', default: 'Hello' },
      { id: 'size', type: 'number', label: 'Size', var: '--size', step: 0.5, ...size },
    ],
    ...more,
  },
  html: '<div class="b"><b data-part="title"></b></div>',
  css: '.b { font-size: calc(var(--size) * 1px) }',
  motion: { steps: [] },
});

/** A project with a component for each definition: [project, ...refs]. */
function project(...defs) {
  const P = M.normalizeProject({});
  const refs = defs.map((one, i) => {
    const { key } = putCompDef(P, one, { key: `k-d${i}x` });
    return { type: 'comp', id: addComp(P, { def: key, start: 0 }).item.id };
  });
  return [P, ...refs];
}
const A = def('A', { min: 0, max: 10, default: 6 });

test('several components show what all of them have, within what all of them take', () => {
  for (const [why, other, rows] of [
    [
      'ranges that overlap',
      { min: 5, max: 20, default: 6 },
      ['title', 'size', 'timing.in', 'timing.out'],
    ],
    ['ranges apart', { min: 11, max: 20, default: 12 }, ['title', 'timing.in', 'timing.out']],
  ]) {
    const [P, ...refs] = project(A, def('B', other));
    const state = R.cardState(P, refs);
    assert.deepEqual([why, state.rows.map(({ id }) => id)], [why, rows]);
    const size = state.rows.find(({ id }) => id === 'size');
    if (size) assert.deepEqual([size.min, size.max, size.mixed], [5, 10, false]);
    R.applyRow(P, [refs[0].id], 'title', 'text', 'Bye');
    assert.ok(R.cardState(P, refs).rows[0].mixed);
    assert.equal(
      R.applyRow(
        P,
        refs.map(({ id }) => id),
        'title',
        'text',
        'Bye',
      ),
      1,
    );
  }
});

test('only what differs from the design is stored', () => {
  const [P, ref] = project(A);
  const item = () => M.findItem(P, ref.id).item;
  for (const [row, type, value, values, timing] of [
    ['title', 'text', 'Bye', { title: 'Bye' }, undefined],
    ['title', 'text', 'Hello', {}, undefined],
    ['timing.in', 'timing', 1.5, {}, { in: 1.5 }],
    ['timing.in', 'timing', 1.00004, {}, undefined],
    ['size', 'number', 99, { size: 10 }, undefined],
    ['size', 'number', 'much', { size: 10 }, undefined],
    ['size', 'number', null, {}, undefined],
  ]) {
    R.applyRow(P, [ref.id], row, type, value);
    const { in: way } = item().timing ?? {};
    assert.deepEqual([row, value, item().values, way], [row, value, values, timing?.in]);
    assert.ok(!R.wouldChange(P, [ref.id], row, type, value));
  }
  assert.ok(R.atDefaults(P, [ref]));
});

for (const [picked, taken, want] of [
  ['/a/photo.png', [], 'assets/photo.png'],
  ['/a/photo.png', ['assets/Photo.PNG', 'assets/photo-2.png'], 'assets/photo-3.png'],
  ['/a/Über  uns (1).JPG', [], 'assets/U-ber-uns-1.jpg'],
  ['/a/.png', [], 'assets/picture.png'],
  ['/a/film.gif', [], undefined],
  ['/a/png', [], undefined],
])
  test(`a picture called ${picked} beside ${taken.length} others`, () =>
    assert.equal(R.pictureTarget(picked, taken).path, want));

test('a copy outlives its definition, and goes into another project through the program', () => {
  const [P, ref] = project(A);
  const payload = R.copyPayload(P, [ref], 'p1');
  assert.equal(L.pastePlan(P, payload, 'p1').mode, 'same');
  M.deleteItems(P, [ref.id]);
  removeCompDef(P, 'k-d0x');
  assert.deepEqual(R.pasteComps(P, payload, 1, 'p1'), { error: R.WORDS.noLonger });
  const plan = L.pastePlan(P, payload, 'p1');
  assert.deepEqual([plan.mode, plan.from, plan.keys], ['import', 'p1', ['k-d0x']]);
  const Q = M.normalizeProject({});
  assert.deepEqual(R.pasteComps(Q, payload, 1, 'p2'), { error: R.WORDS.notCopiedYet });
  const answer = { keys: { 'k-d0x': 'k-new1' }, defs: { 'k-new1': payload.defs['k-d0x'] } };
  const { ids } = L.pasteImported(Q, payload, 1.5, 'p2', answer);
  assert.deepEqual([ids.length, Q.comps[0].def, Q.comps[0].start], [1, 'k-new1', 1.5]);
});

test('what lay on top in another project lies on top here, and is seen', () => {
  const [P, ...refs] = project(A, A, A);
  const order = ({ comps, tracks }) =>
    comps
      .map(({ track, values }) => [tracks.findIndex(({ id }) => id === track), values.title])
      .sort(([a], [b]) => a - b)
      .map(([, title]) => title);
  refs.forEach(({ id }, i) => R.applyRow(P, [id], 'title', 'text', `${i}`));
  const payload = R.copyPayload(P, refs.toReversed(), 'p1');
  for (const layers of [0, 1, 4]) {
    const Q = M.normalizeProject({});
    M.setTrack(Q, 'V2', { hidden: true });
    for (let n = 0; n < layers; n += 1) M.addTrack(Q, 'video');
    const keys = Object.fromEntries(Object.keys(payload.defs).map((key) => [key, key]));
    L.pasteImported(Q, payload, 0, 'p2', { keys, defs: payload.defs });
    assert.deepEqual(order(Q), order(P));
    assert.ok(Q.comps.every(({ track }) => M.visible(Q, track)));
  }
});

test('typed numbers are read as people write them', () => {
  const small = (n) => n <= 10;
  for (const [typed, want, fits] of [
    ['1,000,000', 1e6],
    ['12,480', 12480],
    ['1,250', 1.25, small],
    ['1.250', 1.25],
    ['1.234,5', 1234.5],
    ['1 234,75 €', 1234.75],
    ['0,500', 0.5],
    ['−4,75 %', -4.75],
    ['1.2.3', NaN],
    ['-', NaN],
  ])
    assert.equal(typedNumber(typed, fits), want, typed);
});

test('every number of a wide range is within reach of its slider', () => {
  for (const [min, max, unit] of [
    [0.5, 3600, 0.5],
    [-1e9, 1e9, 1],
  ]) {
    const { toPos, fromPos } = wideCurve(min, max, unit);
    assert.deepEqual([toPos(min), toPos(max), fromPos(0), fromPos(1)], [0, 1, min, max]);
    for (const v of [5, 60, 900]) assert.ok(Math.abs(fromPos(toPos(v)) - v) <= v / 10, `${v}`);
  }
});

test('the smallest part under the pointer is typed in', () => {
  const rect = (left, top, width, height) => ({ rect: { left, top, width, height } });
  const [pill, word] = [rect(0, 0, 200, 80), rect(50, 20, 60, 30)];
  assert.equal(R.pickTextTarget([pill, word], 60, 30), word);
  assert.equal(R.pickTextTarget([pill, word], 10, 10), pill);
  assert.equal(R.pickTextTarget([pill, word], 300, 10), null);
  assert.deepEqual(
    [1, 2].map((lines) => R.typedText('a\r\nb', { lines })),
    ['a b', 'a\nb'],
  );
});

// The rules by which cuts are found, and transitions measured, pulled and searched in the editor.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import * as M from '../../ui/stage/model.js';
import {
  formatCss,
  graphMap,
  handleFromPixels,
  parseBezier,
} from '../../ui/js/motion/bezier-model.js';
import {
  cutIds,
  cutOf,
  durFromEdge,
  durRange,
  markerZones,
  nextCut,
  searchTransitions,
  shortNote,
  snapDur,
  zoneAt,
} from '../../ui/js/transitions/transition-model.js';

/** Clips of these lengths, {gap} or {transition} in between. */
function film(...parts) {
  const clips = parts.map(([length, more], i) => ({
    id: `c${i}`,
    media: 'v',
    in: 0,
    out: length,
    ...more,
  }));
  return M.layout(M.normalizeProject({ media: [{ id: 'v', kind: 'video', duration: 60 }], clips }))
    .clips;
}
const push = { transition: { type: 'push', duration: 0.6 } };

test('a cut is where two clips meet: not before the first, and not across empty time', () => {
  const segs = film([4], [4, push], [4, { gap: 1 }], [4]);
  assert.deepEqual(cutIds(segs), ['c1', 'c3']);
  assert.deepEqual(
    [nextCut(segs, 'c1', 1), nextCut(segs, 'c1', -1), nextCut(segs, 'c2', 1)],
    ['c3', null, null],
  );
  assert.deepEqual([cutOf(segs, 'c0'), cutOf(segs, 'c2'), cutOf(segs, 'gone')], [null, null, null]);
  const { at, tr, span, index } = cutOf(segs, 'c1');
  assert.deepEqual([at, tr.type, span, index], [4, 'push', { pre: 0.3, post: 0.3 }, 1]);
  assert.equal(cutOf(segs, 'c3').tr, null);
});

for (const [why, transition, lengths, side, t, fps, want] of [
  ['half of it lies before the cut', { type: 'push' }, [4, 4], 'l', 3.5, 25, 1],
  ['the cut of a dip lies at 36 %', { type: 'dip' }, [4, 4], 'r', 4.64, 25, 1],
  ['it has whole frames', { type: 'push' }, [4, 4], 'r', 4.275, 25, 0.56],
  ['no longer than its clips allow', { type: 'push' }, [1, 4], 'l', 0, 30, 1],
  ['no shorter than its kind', { type: 'push' }, [4, 4], 'l', 4, 30, 0.1],
])
  test(`an end is pulled: ${why}`, () => {
    const segs = film([lengths[0]], [lengths[1], { transition }]);
    const cut = cutOf(segs, 'c1');
    assert.equal(durFromEdge(cut, side, t - 4 + lengths[0], fps), want);
  });

test('at 24 frames a second a length is a whole number of frames within its range', () => {
  for (const d of [0.01, 0.5, 0.77, 9]) {
    const frames = snapDur(d, 24, { min: 0.1, max: 0.77 }) * 24;
    assert.ok(
      Math.abs(frames - Math.round(frames)) < 0.02 && frames >= 2.98 && frames <= 18.01,
      `${d}: ${frames}`,
    );
  }
});

test('between short clips it says how long it really plays', () => {
  const cut = cutOf(film([1], [1, { transition: { type: 'push', duration: 2 } }]), 'c1');
  assert.equal(shortNote(cut, 30), 'The clips are short here, so it plays 1.00 s · 30 frames.');
  assert.equal(durRange(cut).max, 1);
  assert.equal(shortNote(cutOf(film([4], [4, push]), 'c1'), 30), '');
});

test('marks: wide ones have their ends inside, narrow ones beside them and only while picked', () => {
  const cut = { at: 4, pre: 0.3, post: 0.3, lenA: 4, lenB: 4 };
  const zone = (pps, x, picked) => zoneAt(markerZones({ ...cut, pps, picked }), x);
  assert.deepEqual(
    [371, 400, 429].map((x) => zone(100, x)),
    ['l', 'body', 'r'],
  );
  assert.deepEqual(
    [65, 80, 95].map((x) => zone(20, x)),
    [null, 'body', null],
  );
  assert.deepEqual(
    [65, 80, 95].map((x) => zone(20, x, true)),
    ['l', 'body', 'r'],
  );
  const short = markerZones({ ...cut, lenA: 0.5, pre: 0.01, post: 0.01, pps: 20 });
  assert.deepEqual(short.body, [76, 84], 'never narrower than 8 px');
});

for (const [q, some, none] of [
  ['black', 'dip-black', 'push'],
  ['whip-left', 'whip', 'push'],
  ['glitch signal', 'signal-tear', 'green-code'],
  ['anticlockwise', 'whirl', 'zoom'],
])
  test(`searching "${q}"`, () => {
    const found = searchTransitions(q).map(({ id }) => id);
    assert.deepEqual([found.includes(some), found.includes(none)], [true, false]);
  });

test('curves: pasted from CSS, and handles that stay where a curve can have them', () => {
  assert.deepEqual(parseBezier(' Cubic-Bezier(0.2, 1.4, 0.6, 1);'), [0.2, 1.4, 0.6, 1]);
  assert.deepEqual(parseBezier('1.3 0 .5 9'), [1, 0, 0.5, 2]);
  assert.deepEqual(['1 2 3', 'ease-in', '', null].map(parseBezier), [null, null, null, null]);
  assert.equal(formatCss([0.5, 0, 0.1, 1]), 'cubic-bezier(0.5, 0, 0.1, 1)');
  const map = graphMap({ low: -0.25, high: 1.25 });
  assert.deepEqual(handleFromPixels(map, 999, -999), [1, 2]);
  assert.deepEqual([map.x(0), map.x(1), map.y(-0.25), map.y(1.25)], [30, 190, 112, 10]);
});

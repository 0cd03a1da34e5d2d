// Curves drawn by hand keep their shape while points come and go, and the list of saved ones stays sound.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { EASINGS, easeFn, easeProblem } from '../../ui/stage/keyframes.js';
import * as E from '../../ui/js/keyframes/ease-model.js';

const STEPS = Array.from({ length: 101 }, (_, i) => i / 100);
const apart = (a, b) => Math.max(...STEPS.map((x) => Math.abs(easeFn(a)(x) - easeFn(b)(x))));

for (const { id } of EASINGS)
  test(`${id} as parts moves as before, and is known again`, () => {
    const segs = E.segsOf(id);
    assert.equal(easeProblem({ segs }), '');
    const at = id === 'hold' ? STEPS.slice(0, -1) : STEPS;
    for (const x of at) assert.ok(Math.abs(easeFn({ segs })(x) - easeFn(id)(x)) < 0.002, `${x}`);
    assert.equal(E.easeFromSegs(segs, []), id);
  });

test('whatever is given becomes a curve that a keyframe takes', () => {
  const nine = Array.from({ length: 9 }, () => [0, 0, 0, 0, 0.5, 0]);
  for (const segs of [
    null,
    [],
    [[NaN]],
    nine,
    [
      [0, 9, 0, -9, 1.2, 5],
      [0, 0, 0, 0, 0.1, 0],
    ],
  ])
    // prettier-ignore
    assert.equal(easeProblem({ segs: E.clampSegs(segs) }), '');
  assert.equal(E.clampSegs(nine).length, 8);
});

test('a point changes nothing when it is added, nor when it goes again', () => {
  const segs = E.clampSegs([[0.1, 0.9, 0.4, 1.6, 1, 1]]);
  const { segs: more, index } = E.insertPoint(segs, 0.37);
  assert.ok(apart({ segs }, { segs: more }) < 0.001);
  assert.ok(apart({ segs }, { segs: E.removePoint(more, index) }) < 0.002);
  assert.equal(E.insertPoint(more, 0.38), null, 'too close to be grabbed');
  const moved = E.setPoint(more, index, 2, 0.5);
  assert.ok(E.pointsOf(moved)[index][0] <= 0.98);
  let full = segs;
  for (let i = 1; i < 8; i++) full = E.insertPoint(full, i / 8).segs;
  assert.equal(E.insertPoint(full, 0.06), null);
});

test('names and stored lists', () => {
  const segs = E.linearSegs();
  const list = [{ id: 'c1', name: 'Soft landing', segs }];
  for (const [name, problem] of [
    ['  ', /^Type a name/],
    ['x'.repeat(41), /This name has 41\.$/],
    [' soft   LANDING', /already have a curve called “Soft landing”/],
    ['Other', /^$/],
  ])
    assert.match(E.nameProblem(name, list), problem);
  const stored = [null, 5, { id: 'a' }, { id: 'b', name: 'B', segs: [[1]] }, ...list, ...list];
  assert.deepEqual(E.cleanList(stored), list);
  assert.deepEqual(E.cleanList('text'), []);
});

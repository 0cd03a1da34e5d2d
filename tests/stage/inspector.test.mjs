// What the buttons of Effect Control do to a project, and which effects several items share.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  isAtRest,
  removeFx,
  resetFx,
  resetMotion,
  resetWouldChange,
  sharedEffects,
} from '../../ui/js/inspector/fx-model.js';
import { normalizeProject } from '../../ui/stage/model.js';

const keys = (...times) => times.map((t) => ({ t, v: 0.3 }));
const sample = (more = {}) =>
  normalizeProject({
    media: [{ id: 'v', kind: 'video', name: 'v.mp4', duration: 10, width: 640, height: 360 }],
    clips: [
      { id: 'c1', media: 'v', in: 0, out: 4 },
      { id: 'c2', media: 'v', in: 4, out: 8, ...more },
    ],
    titles: [{ id: 't1', text: 'one', start: 0, duration: 3 }],
    look: { filter: { id: 'warm', strength: 1 } },
  });

for (const [why, key, has, want] of [
  [
    'a mask keeps its shape, not its keyframes',
    'mask',
    { mask: { shape: 'ellipse', x: 0.2, w: 0.3, invert: true }, keys: { 'mask.x': keys(0, 1) } },
    ({ mask, keys: left }) =>
      assert.deepEqual(
        [mask.shape, mask.x, mask.w, mask.invert, left],
        ['ellipse', 0.5, 0.8, false, undefined],
      ),
  ],
  [
    'blur goes, with its soft edge and its keyframes, and other keyframes stay',
    'blur',
    { blur: 0.4, blurEdge: 0.2, keys: { blur: keys(0, 1), x: keys(0, 1) } },
    (clip) =>
      assert.deepEqual(
        [clip.blur, clip.blurEdge, Object.keys(clip.keys)],
        [undefined, undefined, ['x']],
      ),
  ],
  [
    'a transition gets the length of its card and keeps the sound that came with it',
    'transition',
    { transition: { type: 'push', duration: 1.5, dir: 'up', sound: { item: 'a1', start: 3 } } },
    ({ transition }) => {
      assert.equal(transition.type, 'push');
      assert.notEqual(transition.duration, 1.5);
      assert.ok(transition.sound);
    },
  ],
  [
    'a look keeps its kind',
    'vlook',
    { vlook: { id: 'halftone', size: 33 }, keys: { 'vlook.size': keys(0, 1) } },
    ({ vlook, keys: left }) =>
      assert.deepEqual([vlook.id, vlook.size, left], ['halftone', 9, undefined]),
  ],
  [
    'a filter is whole again',
    'filter',
    { filter: { id: 'cool', strength: 0.2 } },
    ({ filter }) => assert.deepEqual(filter, { id: 'cool', strength: 1 }),
  ],
])
  test(`reset: ${why}`, () => {
    const project = sample(has);
    assert.ok(resetWouldChange(project, 'c2', key));
    resetFx(project, 'c2', key);
    want(project.clips[1]);
    if (project.clips[1][key] !== undefined) assert.ok(!resetWouldChange(project, 'c2', key));
  });

test('a removed filter does not let the filter of the whole video through', () => {
  const project = sample({ filter: { id: 'cool', strength: 1 } });
  removeFx(project, 'c2', 'filter');
  assert.equal(project.clips[1].filter.id, 'none');
});

test('several items share only what makes sense for all of them', () => {
  const project = sample({ blur: 0.4 });
  const shared = sharedEffects(project, ['c1', 'c2']);
  assert.deepEqual(
    shared.map(({ key, has }) => [key, has]),
    [
      ['blur', true],
      ['grade', false],
      ['lut', false],
      ['denoise', false],
    ],
  );
  assert.deepEqual(sharedEffects(project, ['c1', 't1']), []);
  assert.ok(!sharedEffects(project, ['c1']).some(({ key }) => key === 'transition'));
});

test('a text at rest lies where new texts lie', () => {
  const { titles } = sample();
  Object.assign(titles[0], { x: 0.3, keys: { scale: keys(0, 1) } });
  assert.ok(!isAtRest(titles[0], 'title'));
  resetMotion(titles[0], 'title');
  assert.deepEqual([titles[0].x, titles[0].y, titles[0].keys], [0, 0.22, undefined]);
  assert.ok(isAtRest(titles[0], 'title'));
});

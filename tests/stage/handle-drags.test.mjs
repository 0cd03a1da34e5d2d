import assert from 'node:assert/strict';
import { test } from 'node:test';
import * as drags from '../../ui/js/handles/drags.js';

const pose = ({ w = 1000, h = 500, ...more } = {}) => ({
  type: 'overlay',
  W: 1000,
  H: 500,
  px: 500,
  py: 250,
  dx: 0,
  dy: 0,
  w,
  h,
  mw: w,
  mh: h,
  x: 0,
  y: 0,
  scale: 1,
  rotation: 0,
  fitted: false,
  crop: { l: 0, t: 0, r: 0, b: 0 },
  mask: { shape: 'rect', x: 0.5, y: 0.5, w: 0.4, h: 0.4, feather: 0, rotation: 0 },
  ...more,
});
const right = pose({ crop: { l: 0, t: 0, r: 0.2, b: 0 } });
const fitted = pose({ fitted: true, w: 500, crop: { l: 0.5, t: 0, r: 0, b: 0 } });
const shape = pose({ type: 'shape', w: 200, h: 100 });

for (const [why, out, want] of [
  ['a side is cropped up to the other one', drags.crop(right, 'l', 900, 0), { 'crop.l': 0.75 }],
  [
    'a turned picture is cropped along its own side',
    drags.crop(pose({ rotation: 90 }), 'l', 0, 100),
    { 'crop.l': 0.1 },
  ],
  [
    'a fitted picture is cropped in shares of all of it',
    drags.crop(fitted, 'l', 100, 0),
    { 'crop.l': 0.6 },
  ],
  [
    'Shift keeps the larger direction',
    drags.move(pose(), 100, 30, { shift: true }),
    { x: 0.1, y: 0 },
  ],
  [
    'a text stays in the picture',
    drags.move(pose({ type: 'title', y: 0.2 }), 0, -400),
    { x: 0, y: 0.05 },
  ],
  [
    'turning stops after a whole turn',
    drags.rotate(pose({ rotation: 300 }), 200),
    { rotation: 360 },
  ],
  ['Shift turns in steps', drags.rotate(pose(), 50, { shift: true }), { rotation: 45 }],
  [
    'a shape keeps its opposite corner and proportions',
    drags.sizeShape(shape, 1, 1, 200, 100, { shift: true }),
    { scale: 2, x: 0.1, y: 0.1 },
  ],
  ['Alt sizes about the middle', drags.sizeShape(shape, 1, 0, 50, 0, { alt: true }), {}],
  [
    'the mask of a scaled item follows the pointer',
    drags.moveMask(pose({ scale: 2 }), 200, 0),
    { 'mask.x': 0.6, 'mask.y': 0.5 },
  ],
])
  // prettier-ignore
  test(why, () => assert.deepEqual(out.values, want));

test('a pointer that goes over the half turn turns on', () =>
  assert.equal(drags.turnBetween(170, -170), 20));

// What each handle does, as numbers: from the pose at the press and the pointer's way in canvas pixels
// to the item's new values and the words beside the pointer.
import { fieldOf } from '../../stage/model/item-fields.js';
import { clamp } from '../dom.js';
import { turned, wholeSize } from './pose.js';

const round = (v, digits) => Number(v.toFixed(digits)) || 0;
const percent = (v, digits = 0) => `${round(100 * v, digits).toFixed(digits)}%`.replace('-', '−');
const places = (x, y) => `X ${percent(x, 1)}  Y ${percent(y, 1)}`;
const sizes = (w, h) => `Width ${percent(w)}  Height ${percent(h)}`;
const scaleTip = (scale) => `Scale ${percent(scale)}`;

// Handles lead as far as sliders do.
const rangeOf = (name, type) => {
  const { min, max } = fieldOf(name, type);
  return [min, max];
};
const SCALE = rangeOf('scale');
const PLACE = rangeOf('x');

/** The larger of the two directions when `one` is held. */
const along = (dx, dy, one) => (!one ? [dx, dy] : Math.abs(dx) >= Math.abs(dy) ? [dx, 0] : [0, dy]);

/** Where an item may stand: a text keeps to the picture, so that it can be found again. */
export const yRange = (type) => rangeOf('y', type);

export function move(pose, dx, dy, { shift } = {}) {
  const [ax, ay] = along(dx, dy, shift);
  const x = ax ? round(clamp(pose.x + ax / pose.W, ...PLACE), 5) : pose.x;
  const y = ay ? round(clamp(pose.y + ay / pose.H, ...yRange(pose.type)), 5) : pose.y;
  return { values: { x, y }, tip: places(x, y) };
}

/** `from` and `to` are the pointer's distances from the turning point; `least` is 4 px of the screen. */
export function scale(pose, from, to, least) {
  const value = round(clamp((pose.scale * to) / Math.max(least, from), ...SCALE), 3);
  return { values: { scale: value }, tip: scaleTip(value) };
}

/**
 * A shape pulled at the corner or side (`sx`, `sy`: -1, 0 or 1). The other side stays, or the middle
 * with `alt`; `shift` on a corner keeps the proportions.
 */
export function sizeShape(pose, sx, sy, dx, dy, { shift, alt } = {}) {
  const way = turned(dx, dy, -pose.rotation);
  const both = alt ? 2 : 1;
  const [w0, h0] = [pose.w * pose.scale, pose.h * pose.scale];
  const [w1, h1] = [w0 + both * sx * way.x, h0 + both * sy * way.y];
  let [w, h] = [w0, h0];
  let out;
  if (shift && sx && sy) {
    const grown = (w1 * w0 + h1 * h0) / (w0 * w0 + h0 * h0);
    const value = round(clamp(pose.scale * grown, ...SCALE), 3);
    [w, h] = [pose.w * value, pose.h * value];
    out = { values: { scale: value }, tip: scaleTip(value) };
  } else {
    const share = (size, whole) => round(clamp(size / (pose.scale * whole), 0.02, 4), 4);
    const own = { w: share(sx ? w1 : w0, pose.W), h: share(sy ? h1 : h0, pose.H) };
    [w, h] = [own.w * pose.W * pose.scale, own.h * pose.H * pose.scale];
    out = { plain: own, values: {}, tip: sizes(own.w, own.h) };
  }
  if (alt) return out;
  const off = turned((sx * (w - w0)) / 2, (sy * (h - h0)) / 2, pose.rotation);
  out.values.x = round(clamp(pose.x + off.x / pose.W, ...PLACE), 4);
  out.values.y = round(clamp(pose.y + off.y / pose.H, ...PLACE), 4);
  return out;
}

/** The short way from one angle to another, in degrees. */
export const turnBetween = (from, to) => ((((to - from) % 360) + 540) % 360) - 180;

export function rotate(pose, by, { shift } = {}) {
  const to = pose.rotation + by;
  const rotation =
    clamp(shift ? 15 * Math.round(to / 15) : round(to, 1), ...rangeOf('rotation')) || 0;
  return { values: { rotation }, tip: `Rotation ${String(rotation).replace('-', '−')}°` };
}

const SIDES = {
  l: ['Left', 'r', 1, 0],
  r: ['Right', 'l', -1, 0],
  t: ['Top', 'b', 0, 1],
  b: ['Bottom', 't', 0, -1],
};

export function crop(pose, side, dx, dy) {
  const [name, other, sx, sy] = SIDES[side];
  const way = turned(dx, dy, -pose.rotation);
  const whole = wholeSize(pose);
  const by = ((sx * way.x) / whole.w + (sy * way.y) / whole.h) / pose.scale;
  const most = Math.max(0, Math.min(0.95, 0.95 - pose.crop[other]));
  const value = round(clamp(pose.crop[side] + by, 0, most), 3);
  return { values: { [`crop.${side}`]: value }, tip: `${name} ${percent(value)}` };
}

/**
 * What keeps a fitted picture where it was while its crop was pulled, as `before` has it: `now` is where it would
 * stand otherwise, in the middle and as large as fits.
 */
export function keepPlace(before, now) {
  const scale = round(clamp((before.scale * before.w) / now.w, ...SCALE), 3);
  const at = (from, to, size) => round(clamp(from + to / size, ...PLACE), 5);
  const values = {
    scale,
    x: at(before.x, before.cx - now.cx, before.W),
    y: at(before.y, before.cy - now.cy, before.H),
  };
  return { values };
}

// --- The mask, in the item's own frame --------------------------------------------------------------

const MASK_PLACE = rangeOf('mask.x');
const MASK_SIZE = rangeOf('mask.w');

function ownWay(pose, dx, dy) {
  const { x, y } = turned(dx, dy, -pose.rotation);
  return [x / pose.scale, y / pose.scale];
}

export function moveMask(pose, dx, dy, { shift } = {}) {
  const [ax, ay] = along(...ownWay(pose, dx, dy), shift);
  const x = round(clamp(pose.mask.x + ax / pose.mw, ...MASK_PLACE), 3);
  const y = round(clamp(pose.mask.y + ay / pose.mh, ...MASK_PLACE), 3);
  return { values: { 'mask.x': x, 'mask.y': y }, tip: places(x, y) };
}

export function sizeMask(pose, sx, sy, dx, dy, { shift } = {}) {
  const { mask } = pose;
  const way = turned(...ownWay(pose, dx, dy), -(mask.rotation || 0));
  const [w0, h0] = [mask.w * pose.mw, mask.h * pose.mh];
  let [w1, h1] = [w0 + sx * way.x, h0 + sy * way.y];
  if (shift && sx && sy) {
    const grown = (w1 * w0 + h1 * h0) / (w0 * w0 + h0 * h0);
    const [smallest, largest] = MASK_SIZE;
    const least = Math.max(smallest / mask.w, smallest / mask.h);
    const most = Math.min(largest / mask.w, largest / mask.h);
    const k = clamp(grown, least, Math.max(least, most));
    [w1, h1] = [w0 * k, h0 * k];
  }
  const w = sx ? round(clamp(w1 / pose.mw, ...MASK_SIZE), 3) : mask.w;
  const h = sy ? round(clamp(h1 / pose.mh, ...MASK_SIZE), 3) : mask.h;
  const off = turned(
    (sx * (w * pose.mw - w0)) / 2,
    (sy * (h * pose.mh - h0)) / 2,
    mask.rotation || 0,
  );
  const values = {
    'mask.w': w,
    'mask.h': h,
    'mask.x': round(clamp(mask.x + off.x / pose.mw, ...MASK_PLACE), 3),
    'mask.y': round(clamp(mask.y + off.y / pose.mh, ...MASK_PLACE), 3),
  };
  return { values, tip: sizes(w, h) };
}

export function feather(pose, dx, dy) {
  const way = turned(...ownWay(pose, dx, dy), -(pose.mask.rotation || 0));
  const by = way.x / Math.max(10, Math.min(pose.mw, pose.mh) / 2);
  const value = round(clamp(pose.mask.feather + by, 0, 1), 2);
  return { values: { 'mask.feather': value }, tip: `Feather ${percent(value)}` };
}

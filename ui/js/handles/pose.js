// Where an item stands on the canvas, as numbers: the one place that knows it for every kind.
import { compBox } from '../../stage/components/state.js';
import { val } from '../items/item-api.js';
import { M } from '../stage-api.js';

const TURN = Math.PI / 180;
const LEAST_KEPT = 0.05; // of a fitted picture, as the stage draws it

/** The vector (x, y) turned by `deg` degrees. */
export function turned(x, y, deg) {
  const [sin, cos] = [Math.sin(deg * TURN), Math.cos(deg * TURN)];
  return { x: x * cos - y * sin, y: x * sin + y * cos };
}

/** An item's box before its own move, scale and turn: its middle, its size, and how it fits. */
function baseBox(p, type, item, t, text) {
  const { width: W, height: H } = p.canvas;
  const centred = (w, h) => ({ cx: W / 2, cy: H / 2, w, h });
  if (type === 'shape') return centred(item.w * W, item.h * H);
  if (type === 'comp') {
    const { w, h } = compBox(M.compState(p, item.def), W, H);
    return centred(w, h);
  }
  if (type === 'title') {
    const { w, h, dx = 0, dy = 0 } = text ?? M.titleBox(item, p.canvas);
    return { cx: W / 2, cy: 0, w, h, dx, dy };
  }
  if (type !== 'clip' && type !== 'overlay') return centred(W, H);
  const drawn = M.drawnItem(item);
  const { x, y, w, h } = M.pictureBox(p, drawn, t);
  const fitted = M.resolveFit(p, drawn) === 'fit';
  return { cx: x + w / 2, cy: y + h / 2, w, h, fitted };
}

/**
 * How an item stands `t` seconds after its start, in canvas pixels: `px`, `py` is the point that it is
 * turned and scaled about, `w` × `h` its box before that, whose middle lies `dx`, `dy` from the point.
 * Crop and mask are shares of `mw` × `mh` about the same middle: for a sequence that is the whole frame.
 * `text` is the size of a drawn text {w, h, dx, dy}.
 */
export function poseOf(p, type, item, t, text) {
  const { width: W, height: H } = p.canvas;
  const at = (prop) => val(item, prop, t);
  const box = { dx: 0, dy: 0, fitted: false, ...baseBox(p, type, item, t, text) };
  const [x, y] = [at('x'), at('y')];
  const crop = { l: at('crop.l'), t: at('crop.t'), r: at('crop.r'), b: at('crop.b') };
  const mask = item.mask && {
    ...item.mask,
    x: at('mask.x'),
    y: at('mask.y'),
    w: at('mask.w'),
    h: at('mask.h'),
    feather: at('mask.feather'),
  };
  return {
    type,
    W,
    H,
    ...box,
    x,
    y,
    crop,
    mask: mask ?? null,
    scale: at('scale'),
    rotation: at('rotation'),
    px: box.cx + x * W,
    py: box.cy + y * H,
    mw: item.nest ? W : box.w,
    mh: item.nest ? H : box.h,
  };
}

/** Whether a crop takes something off the box; a fitted picture is placed anew instead. */
export const isCut = ({ type, fitted, crop }) =>
  !fitted &&
  (type === 'clip' || type === 'overlay') &&
  Object.values(crop).some((share) => share > 0);

/** What a crop leaves of its frame, about the turning point: {x, y, w, h}. */
export function keptBox(pose) {
  const { w, h, dx, dy, mw, mh, crop } = pose;
  if (pose.fitted) return { x: dx - w / 2, y: dy - h / 2, w, h };
  return {
    x: dx + (crop.l - 0.5) * mw,
    y: dy + (crop.t - 0.5) * mh,
    w: Math.max(0, 1 - crop.l - crop.r) * mw,
    h: Math.max(0, 1 - crop.t - crop.b) * mh,
  };
}

/** The part of the box that is seen, in the same way. */
export function seenBox(pose) {
  const { w, h, dx, dy } = pose;
  const [left, top] = [dx - w / 2, dy - h / 2];
  if (!isCut(pose)) return { x: left, y: top, w, h };
  const kept = keptBox(pose);
  const [x, y] = [Math.max(left, kept.x), Math.max(top, kept.y)];
  return {
    x,
    y,
    w: Math.max(0, Math.min(left + w, kept.x + kept.w) - x),
    h: Math.max(0, Math.min(top + h, kept.y + kept.h) - y),
  };
}

/** What a crop is a share of; a fitted picture shows only what its crop keeps. */
export function wholeSize({ mw, mh, fitted, crop }) {
  const kept = (a, b) => (fitted ? Math.max(LEAST_KEPT, 1 - a - b) : 1);
  return { w: mw / kept(crop.l, crop.r), h: mh / kept(crop.t, crop.b) };
}

/** A canvas point in the item's own axes, from its turning point, before its scale. */
export function ownPoint(pose, X, Y) {
  const { x, y } = turned(X - pose.px, Y - pose.py, -pose.rotation);
  return { x: x / pose.scale, y: y / pose.scale };
}

/** Whether the item shows at a canvas point. */
export function covers(pose, X, Y) {
  const at = ownPoint(pose, X, Y);
  const box = seenBox(pose);
  return at.x >= box.x && at.y >= box.y && at.x <= box.x + box.w && at.y <= box.y + box.h;
}

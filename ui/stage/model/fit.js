// Where a picture lies in the frame before its own move, scale and turn.
import { hasKeys, valueAt } from '../keyframes.js';
import { FIT_MODES } from './catalog.js';
import { findMedia } from './items.js';
import { FIT_SNAP } from './limits.js';
import { nestFrame } from './nests.js';
import { clampNum } from './numbers.js';

/** Whether an item shows its whole picture or fills the frame; only footage can fit. */
export function resolveFit(project, item) {
  if (item.nest || !item.media || (item.mode && item.mode !== 'full')) return 'fill';
  const kind = findMedia(project, item.media)?.kind;
  if (kind !== 'video' && kind !== 'image') return 'fill';
  return [item.fit, project.look?.fit].find((fit) => FIT_MODES.includes(fit)) ?? 'fit';
}

let held = null; // {id, crop}

/**
 * While somebody pulls at the crop of an item, its picture stays in the place that the `crop` of the
 * beginning gives it, under the pointer. It fits anew when nothing is held.
 */
export const holdPicture = (id, crop) => (held = crop ? { id, crop } : null);

function cropAt(item, local) {
  const side = (name) => clampNum(valueAt(item, `crop.${name}`, local), 0, 0.95, 0);
  const crop = { l: side('l'), t: side('t'), r: side('r'), b: side('b') };
  return crop.l || crop.t || crop.r || crop.b ? crop : null;
}

/** The shares of width and height that a crop keeps. */
const keptOf = (crop) => ({
  fw: Math.max(0.05, 1 - (crop?.l ?? 0) - (crop?.r ?? 0)),
  fh: Math.max(0.05, 1 - (crop?.t ?? 0) - (crop?.b ?? 0)),
});

/**
 * Where a fitted picture goes, in canvas pixels: `{x, y, w, h, crop}`. Undefined when the item does
 * not fit; null when it fits but looks exactly like one that fills. A main clip that fills the frame has
 * a place, too: null, or where its picture is moved within the frame.
 */
export function fitLayout(project, item, local) {
  if (resolveFit(project, item) !== 'fit') return panLayout(project, item, local);
  const media = findMedia(project, item.media);
  const { width: W, height: H } = project.canvas;
  if (!(media.width > 0) || !(media.height > 0)) return null;
  const crop = cropAt(item, local);
  return held && held.id === item.id
    ? heldLayout(project, item, local, crop)
    : layoutWith(project, media, crop);
}

const KEEPS = 0.9; // scale from which a clip is a small picture that moves as a whole
const SIDES = { x: ['l', 'r'], y: ['t', 'b'] };

/** Whether an item shows its frame from edge to edge along "x" or "y": neither cropped there nor masked. */
export const isWhole = (item, axis) =>
  !item.mask &&
  SIDES[axis].every((side) => !(item.crop?.[side] > 0) && !hasKeys(item, `crop.${side}`));

/**
 * How the picture of a clip that fills the frame lies behind it, in px: {x, y}, each {hidden, size, fixed, slide}.
 * `hidden` is what lies outside on either side of a picture of that `size`. Where moving the clip would leave
 * the frame bare, the picture moves by `slide` instead; `fixed` is how far it had been moved when the clip was
 * cropped or masked, and its move became that of what is left. `isFree` leaves crop and mask out of account.
 */
export function picturePan(project, item, local, isFree = false) {
  const isMain = item.start === undefined || item.main;
  // Under a clip on another layer there is more to see than black.
  if (item.nest || !item.media || (item.mode && item.mode !== 'full') || !(isMain || item.pan))
    return undefined;
  const { canvas } = project;
  const media = findMedia(project, item.media);
  if (!(media?.width > 0) || !(media.height > 0)) return undefined;
  const scale = valueAt(item, 'scale', local);
  const moves = clampNum((scale - KEEPS) / (1 - KEEPS), 0, 1, 0);
  const cover = Math.max(canvas.width / media.width, canvas.height / media.height);
  const along = (axis, frame, size) => {
    const hidden = Math.max(0, (size - frame) / 2);
    const fixed = clampNum((item.pan?.[axis] ?? 0) * frame, -hidden, hidden, 0);
    const move = valueAt(item, axis, local);
    const slides = isFree || item.pan?.keyed || (isMain && (!item.pan || isWhole(item, axis)));
    const bare = slides ? Math.abs(move) * frame - (Math.max(1, scale) - 1) * (frame / 2) : 0;
    const room = Math.max(0, hidden - Math.sign(move) * fixed);
    const slide = Math.sign(move) * moves * clampNum(bare / scale, 0, room, 0);
    return { hidden, size, fixed, slide };
  };
  return {
    x: along('x', canvas.width, media.width * cover),
    y: along('y', canvas.height, media.height * cover),
  };
}

/** What a slide within the frame takes back of an item's move, in px. */
export function takenBack(item, local, x, y) {
  const scale = valueAt(item, 'scale', local);
  const turn = (valueAt(item, 'rotation', local) * Math.PI) / 180;
  const [cos, sin] = [scale * Math.cos(turn), scale * Math.sin(turn)];
  return { x: sin * y - cos * x, y: -sin * x - cos * y };
}

/** The place of a clip that fills the frame: `crop` is what of its picture is hidden now. */
function panLayout(project, item, local) {
  const pan = picturePan(project, item, local);
  if (!pan) return undefined;
  // Films from before such clips could be cropped keep their look.
  if (!item.pan && (item.mask || cropAt(item, local))) return null;
  const { x, y } = pan;
  const by = { x: x.fixed + x.slide, y: y.fixed + y.slide };
  if (Math.hypot(by.x, by.y) < 0.01) return null;
  const share = ({ hidden, size }, way) => Math.max(0, hidden + way) / size;
  return {
    ...takenBack(item, local, x.slide, y.slide),
    w: project.canvas.width,
    h: project.canvas.height,
    crop: { l: share(x, -by.x), t: share(y, -by.y), r: share(x, by.x), b: share(y, by.y) },
    pans: true,
  };
}

function layoutWith({ canvas: { width: W, height: H } }, media, crop) {
  const { fw, fh } = keptOf(crop);
  const a = (media.width * fw) / (media.height * fh) / (W / H);
  const w = a < 1 - FIT_SNAP ? W * a : W;
  const h = a > 1 + FIT_SNAP ? H / a : H;
  if (!crop && w === W && h === H) return null;
  return { x: (W - w) / 2, y: (H - h) / 2, w, h, crop };
}

/** What the crop of now leaves of the picture, in its place and size of before. */
function heldLayout(project, item, local, now) {
  const { crop: from } = held;
  const crop = now ?? { l: 0, t: 0, r: 0, b: 0 };
  const { width, height } = project.canvas;
  const whole = { x: 0, y: 0, w: width, h: height };
  const at = layoutWith(project, findMedia(project, item.media), from) ?? whole;
  const [before, after] = [keptOf(from), keptOf(crop)];
  const [pw, ph] = [at.w / before.fw, at.h / before.fh];
  const [w, h] = [pw * after.fw, ph * after.fh];
  const x = at.x + (crop.l - from.l) * pw;
  const y = at.y + (crop.t - from.t) * ph;
  // An item is turned and scaled about its middle, which must not take the picture along.
  const [dx, dy] = [x + w / 2 - at.x - at.w / 2, y + h / 2 - at.y - at.h / 2];
  const turn = (valueAt(item, 'rotation', local) * Math.PI) / 180;
  const scale = valueAt(item, 'scale', local);
  const [cos, sin] = [scale * Math.cos(turn), scale * Math.sin(turn)];
  return { x: x + cos * dx - sin * dy - dx, y: y + sin * dx + cos * dy - dy, w, h, crop };
}

/** The box that an item's picture fills; the handles in the player are drawn from it too. */
export function pictureBox(project, item, local) {
  const { width: W, height: H } = project.canvas;
  if (item.mode === 'card') return { x: 0.08 * W, y: 0.14 * H, w: 0.84 * W, h: 0.34 * H };
  if (item.mode === 'top') return { x: 0, y: 0, w: W, h: H / 2 };
  if (item.nest) {
    const { k, ox, oy, Wc, Hc } = nestFrame(project, item);
    return { x: ox, y: oy, w: Wc * k, h: Hc * k };
  }
  const fitted = fitLayout(project, item, local);
  return fitted
    ? { x: fitted.x, y: fitted.y, w: fitted.w, h: fitted.h }
    : { x: 0, y: 0, w: W, h: H };
}

// One pure rule for every transition: given its full settings, its progress and the frame's size, what
// becomes of both pictures. Preview, film and the moving cards draw the same answer.
//
// A frame: `out` and `in` (layers), `top` ("in" or "out" in front), `back` (a colour behind both),
// `flash` {color, opacity}, `draw` (commands for the transition canvas).
// A layer: show, x, y (1 = the frame), scale…, rotate (degrees), opacity, blur (px of 1080; [x, y] runs
// along a direction), brightness…, tint, clip, mask, `carry` (both move with the picture), `cam` (what
// the picture pass draws).

import {
  cutOfTr,
  fullTransition,
  progressAt,
  transitionDef,
  transitionSpan,
} from '../transitions.js';
import { CAMERA_KINDS } from './transition-camera.js';
import { BURN_DRAWING } from './transition-film.js';
import { LIGHT_LEAK } from './transition-light.js';
import { dirVec, gsapCurve, halfEases } from './transition-math.js';
import { PLAIN_KINDS } from './transition-plain.js';

const DRAWINGS = new Map(
  Object.entries({
    ...PLAIN_KINDS,
    ...CAMERA_KINDS,
    'film-burn': BURN_DRAWING,
    'light-leak': LIGHT_LEAK,
  }),
);

/** How a kind is drawn: {keys | frame, paint?, paintGlow?}; each gets full settings, p and the size. */
export const drawingOf = (def) => DRAWINGS.get(def.id) ?? {};

const mixPose = ([a, b], k) => {
  const pose = {};
  for (const key in b) pose[key] = (a[key] ?? b[key]) + (b[key] - (a[key] ?? b[key])) * k;
  return pose;
};

function poseLayer({ xPercent = 0, yPercent = 0, scale = 1, rotation = 0, blur, brightness }, t) {
  const [dx, dy] = t.streak ? dirVec(t.dir).map((v) => Math.abs(v) * blur * 1.8) : [0, 0];
  return {
    x: xPercent / 100,
    y: yPercent / 100,
    scale,
    rotate: rotation,
    blur: t.streak ? [dx, dy] : (blur ?? 0),
    brightness: brightness ?? 1,
  };
}

function keysFrame(drawing, t, p, size) {
  const K = drawing.keys(t, size);
  const [leave, arrive] = t.ease ? halfEases(t.ease) : K.ease.map(gsapCurve);
  const before = p < 0.5;
  const e = before ? leave(2 * p) : arrive(2 * p - 1);
  const poses = before ? K.out : K.in;
  const frame = poses ? { [before ? 'out' : 'in']: poseLayer(mixPose(poses, e), t) } : {};
  if (K.flash) frame.flash = { color: K.flash.color, opacity: K.flash.peak * (before ? e : 1 - e) };
  return frame;
}

const ONLY_OLD = { out: { show: true }, in: { show: false }, top: 'in' };
const ONLY_NEW = { out: { show: false }, in: { show: true }, top: 'in' };

/** The frame of a known kind with full settings. `size` is {w, h, dur, cut}. */
export function frameOf(def, t, p, size) {
  if (!(p > 0)) return ONLY_OLD;
  if (p >= 1) return ONLY_NEW;
  const drawing = drawingOf(def);
  const F = drawing.keys ? keysFrame(drawing, t, p, size) : (drawing.frame?.(t, p, size) ?? {});
  const before = p < (drawing.keys ? 0.5 : size.cut);
  return {
    ...F,
    top: F.top ?? 'in',
    out: { ...F.out, show: def.overlap || before },
    in: { ...F.in, show: def.overlap || !before },
  };
}

/** The same for any id, also an unknown one, with settings as they are stored. */
export function frameAt(id, params, p, size) {
  const t = fullTransition({ ...params, type: id });
  if (!t) return p < 0.5 ? ONLY_OLD : ONLY_NEW;
  const def = transitionDef(t.type);
  return frameOf(def, t, p, { dur: t.duration, cut: cutOfTr(def, t), ...size });
}

/** How a transition with this span stands to the film's frame: {w, h, dur, cut}. */
export function sizeOf(def, t, { pre, post }, w, h) {
  const dur = pre + post;
  return { w, h, dur, cut: def.overlap ? pre / dur : cutOfTr(def, t) };
}

/** How many px of a frame of W by H one px of a layer's blur is, with full settings `t`. */
export function blurUnit(def, t, W, H) {
  const short = Math.min(W, H) / 1080;
  // Moves between poses have always kept their blur within that of a 1080 px frame.
  return drawingOf(def).keys && !t.streak ? Math.min(1, short) : short;
}

/** The frame at a timeline time, for measuring. */
export function frameAtTime(tr, time, cut, lenA, lenB, W, H) {
  const t = fullTransition(tr);
  const def = t && transitionDef(t.type);
  const span = transitionSpan(tr, lenA, lenB);
  if (!t || !(span.pre + span.post > 0)) return time < cut ? ONLY_OLD : ONLY_NEW;
  const size = sizeOf(def, t, span, W, H);
  return frameOf(def, t, progressAt(def, span, time - (cut - span.pre), size.cut), size);
}

/** Whether it blurs along a direction. */
export function hasStreak(tr) {
  const t = fullTransition(tr);
  const streak = t && transitionDef(t.type).streak;
  return !!(typeof streak === 'function' ? streak(t) : streak);
}

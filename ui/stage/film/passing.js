// How a main clip takes the place of the one before it, where the stage's own frames of the transition say
// no more than how both are moved and how much of the next one is seen already. What nobody here knows of is
// the stage's to draw.
import { blurUnit, drawingOf, frameAtTime } from '../draw/transition-frames.js';
import { softEdge } from '../draw/transition-css.js';
import { mainTransitions } from '../draw/transition.js';
import { firstFrame } from '../model/frames.js';
import { fullTransition } from '../transitions.js';

// What a layer of a transition may hold as long as it changes nothing.
const REST = { x: 0, y: 0, scale: 1, rotate: 0, blur: 0, brightness: 1, opacity: 1 };

const MOVES = ['x', 'y', 'scale', 'rotate', 'blur', 'brightness'];

const NOTHING = { shape: [] };

const isIdle = (values, known) =>
  Object.entries(values).every(([name, value]) => known.includes(name) || value === REST[name]);

/** Whether a shape turns one way only. */
function isConvex(points) {
  const turns = points.map(([x, y], i) => {
    const [[ax, ay], [bx, by]] = [1, 2].map((k) => points[(i + k) % points.length]);
    return (ax - x) * (by - ay) - (ay - y) * (bx - ax);
  });
  return turns.every((turn) => turn >= -1e-6) || turns.every((turn) => turn <= 1e-6);
}

/** The corners of a hard shape in px; null for one that is not known here. */
function cornersOf({ inset, poly, ...more }, { width: W, height: H }) {
  if (Object.keys(more).length) return null;
  if (poly) return isConvex(poly) ? poly.map(([x, y]) => [x * W, y * H]) : null;
  const [top, right, bottom, left] = inset;
  const [x, y] = [(1 - right) * W, (1 - bottom) * H];
  return [[left * W, top * H], [x, top * H], [x, y], [left * W, y]]; // prettier-ignore
}

const isMoved = ({ x, y, scale = 1, rotate }) => !!(x || y || rotate || scale !== 1);

/** Whether `posing` can do what a layer says. */
const isPose = (layer) =>
  isIdle(layer, ['show', ...MOVES]) && !(isMoved(layer) && (layer.brightness ?? 1) !== 1);

/** How the picture of a layer is moved, as `posing` takes it; null when it stays as it is. */
function poseOf(layer, { width, height }, unit) {
  const { x, y, scale, rotate, blur, brightness } = { ...REST, ...layer };
  const streak = Array.isArray(blur);
  const pose = {
    x: x * width,
    y: y * height,
    scale,
    rotate,
    blur: (streak ? blur : [blur, blur]).map((v) => v * unit),
    streak,
    brightness,
  };
  return isMoved(layer) || brightness !== 1 || Math.max(...pose.blur) > 0 ? pose : null;
}

/**
 * How much of the upper picture covers the one below it: {shape: its corners in px}, {edge, angle}, as
 * `softEdge` tells it, or {} for all of it; null when the stage does more than that.
 */
function coverOf({ clip, mask, ...more }, canvas) {
  if (clip || mask ? !isIdle(more, ['show']) || (clip && mask) : !isPose(more)) return null;
  if (clip) {
    const shape = cornersOf(clip, canvas);
    return shape && { shape };
  }
  if (!mask) return {};
  const { angle, at, soft, ...strange } = mask;
  return Object.keys(strange).length ? null : { edge: softEdge({ at, soft }), angle };
}

/**
 * What a frame of a transition is for ffmpeg: {cover, flash, out, in (the poses of both pictures)}; null when only
 * the stage can draw it. `unit` is that of its blur.
 */
function readFrame({ out, in: next, top, flash, ...more }, canvas, unit) {
  const cover = next.show ? coverOf(next, canvas) : NOTHING;
  const isKnown = !Object.keys(more).length && top === 'in' && isPose(out) && cover;
  const [before, after] = [out, next].map((layer) => poseOf(layer, canvas, unit));
  return isKnown ? { cover, flash, out: before, in: after } : null;
}

/**
 * The transitions of a drawn project between main clips in a film of `fps`: [{i (index of the second clip), start, end, from, to (frames),
 * moments}]. `moments` are what `readFrame` answers of each frame, or null when only the stage can draw them.
 */
export function passings(P, L, fps) {
  const { width: W, height: H } = P.canvas;
  return mainTransitions(P, L).map(({ i, tr, def, cut, span }) => {
    const [start, end] = [cut - span.pre, cut + span.post];
    const [from, to] = [firstFrame(start, fps), firstFrame(end, fps)];
    const [a, b] = [L.clips[i - 1], L.clips[i]].map((one) => one.end - one.start);
    // Everything else of a kind's drawing is painted on canvases.
    const isPlain = Object.keys(drawingOf(def)).every((name) => ['keys', 'frame'].includes(name));
    const unit = blurUnit(def, fullTransition(tr), W, H);
    const moments = [];
    for (let frame = from; isPlain && frame < to; frame += 1) {
      const moment = readFrame(frameAtTime(tr, frame / fps, cut, a, b, W, H), P.canvas, unit);
      if (!moment) break;
      moments.push(moment);
    }
    return {
      i,
      start,
      end,
      from,
      to,
      moments: isPlain && moments.length === to - from ? moments : null,
    };
  });
}

// Clips that were moved within their frame, such as a wide one in an upright film, and are cropped or masked then.
import { hasKeys } from '../keyframes.js';
import { isWhole, picturePan, resolveFit, takenBack } from './fit.js';
import { itemsOf } from './items.js';
import { roundTo } from './numbers.js';

const AXES = { x: 'width', y: 'height' };
const MOVES = ['x', 'y', 'scale', 'rotation'];

function shift(item, prop, by) {
  const moved = (v) => roundTo(v + by, 5);
  if (hasKeys(item, prop)) for (const key of item.keys[prop]) key.v = moved(key.v);
  else item[prop] = moved(item[prop] ?? 0);
}

/** Moves a clip by pixels of the frame. */
function moveBy({ canvas }, clip, { x, y }) {
  shift(clip, 'x', x / canvas.width);
  shift(clip, 'y', y / canvas.height);
}

/** From now on the clip's move is that of what is left of it along `axis`; its picture stays behind that. */
function hold(project, clip, axis) {
  const now = picturePan(project, clip, 0, true);
  if (!now || !(now.x.hidden || now.y.hidden)) return;
  clip.pan = { x: 0, y: 0, ...clip.pan };
  if (MOVES.some((prop) => hasKeys(clip, prop))) clip.pan.keyed = true;
  if (clip.pan.keyed) return;
  const { fixed, slide } = now[axis];
  const by = { x: 0, y: 0, [axis]: slide };
  clip.pan[axis] = roundTo((fixed + slide) / project.canvas[AXES[axis]], 5);
  moveBy(project, clip, takenBack(clip, 0, by.x, by.y));
}

/** A clip that leaves the main layer, where its hidden sides come in, goes on showing what it shows. Answers it. */
export function holdPan(project, clip) {
  if (resolveFit(project, clip) !== 'fill' || clip.pan) return clip;
  if (clip.x || clip.y || MOVES.some((prop) => hasKeys(clip, prop)))
    for (const axis of Object.keys(AXES)) if (isWhole(clip, axis)) hold(project, clip, axis);
  return clip;
}

/** The whole frame is seen again, and its picture moves with the clip. */
function release(project, clip) {
  const now = picturePan(project, clip, 0);
  if (now) {
    const { x, y } = takenBack(clip, 0, now.x.fixed, now.y.fixed);
    moveBy(project, clip, { x: -x, y: -y });
  }
  delete clip.pan;
}

const WHOLE = { x: true, y: true };
const isPlainly = (clip) => !clip.mask && !clip.crop && !clip.keys;
const sidesOf = (clip) =>
  isPlainly(clip) ? WHOLE : { x: isWhole(clip, 'x'), y: isWhole(clip, 'y') };

/**
 * Runs an edit of a timeline and answers what it does. Clips that are cropped or masked by it go on showing what
 * they showed.
 */
export function keepPictures(project, change) {
  const before = new Map(itemsOf(project, 'clip').map((clip) => [clip.id, sidesOf(clip)]));
  const answer = change(project);
  for (const clip of itemsOf(project, 'clip')) {
    if (isPlainly(clip) && !clip.pan) continue; // most of a long film
    const was = before.get(clip.id);
    if (!was) continue;
    const now = sidesOf(clip);
    if (now.x && now.y) {
      if (clip.pan) release(project, clip);
    } else if ((clip.pan || (was.x && was.y)) && resolveFit(project, clip) === 'fill')
      for (const axis of Object.keys(AXES)) if (was[axis] && !now[axis]) hold(project, clip, axis);
  }
  return answer;
}

// What panels and the handles on the picture know about one item: where it is, its values at the
// playhead, and how one of them is changed.
import * as K from '../../stage/keyframes.js';
import { MASK_DEFAULT } from '../../stage/model/effect-kinds.js';
import { isWithin } from '../../stage/model/frames.js';
import { LISTS, findItem } from '../adv/items.js';
import { clamp } from '../dom.js';

export { K, LISTS as LIST, MASK_DEFAULT, findItem };

export const VISUAL = ['clip', 'overlay', 'title', 'shape', 'comp'];

export const EASE_IDS = K.EASINGS.map(({ id }) => id);
export const EASE_NAMES = Object.fromEntries(K.EASINGS.map(({ id, name }) => [id, name]));

const WHOLE = { crop: { l: 0, t: 0, r: 0, b: 0 }, mask: MASK_DEFAULT };

/** The picked item as {type, id, item}; null for nothing, for several and for a caption. */
export function current(S) {
  const { selection } = S;
  if (selection.length !== 1) return null;
  const [{ type, id }] = selection;
  const item = findItem(S.project, type, id);
  return item && { type, id, item };
}

/** When an item is on the timeline: {start, dur}. */
export function span(S, type, item) {
  if (type !== 'clip') return { start: item.start || 0, dur: item.duration || 0 };
  const seg = S.layout.clips.find(({ clip }) => clip.id === item.id);
  return seg ? { start: seg.start, dur: seg.end - seg.start } : { start: 0, dur: 0 };
}

/** The playhead in seconds from the item's start, held inside the item. */
export function localTime(S, type, item) {
  const { start, dur } = span(S, type, item);
  return clamp(S.time - start, 0, dur);
}

export function insideItem(S, type, item) {
  const { start, dur } = span(S, type, item);
  return isWithin(S.time, start, start + dur);
}

// --- Values -----------------------------------------------------------------------------------------

/** The member that a property such as "crop.l" names, or undefined. */
export const getPath = (item, prop) => prop.split('.').reduce((holder, key) => holder?.[key], item);

export const hasKeys = (item, prop) => K.hasKeys(item, prop);
export const keyTimesOf = (item, prop) =>
  (hasKeys(item, prop) ? item.keys[prop] : []).map((k) => k.t);

/** The key within half a frame of `t`, or null. */
export function keyAt(item, prop, t, fps = 30) {
  const keys = hasKeys(item, prop) ? item.keys[prop] : [];
  const near = keys.filter((key) => Math.abs(key.t - t) <= 0.5 / fps + 1e-6);
  return near.sort((a, b) => Math.abs(a.t - t) - Math.abs(b.t - t))[0] ?? null;
}

/** The value of a property `t` seconds into its item: from its keys, its own, or the usual one. */
export const val = (item, prop, t) => K.valueAt(item, prop, t);

/** Sets the plain value of a property. */
export function setPlain(item, prop, v) {
  if (prop === 'blur') {
    const blur = Math.round(clamp(v, 0, 1) * 1e4) / 1e4;
    if (blur) item.blur = blur;
    else delete item.blur;
    return;
  }
  const [holder, key] = prop.split('.');
  if (key) item[holder] = { ...WHOLE[holder], ...item[holder], [key]: v };
  else item[prop] = v;
}

/** Sets a value at `t`: in its keyframe there when the property has keyframes, else for all times. */
export function write(item, prop, v, t, fps = 30) {
  if (hasKeys(item, prop)) K.setKey(item, prop, keyAt(item, prop, t, fps)?.t ?? t, v);
  else setPlain(item, prop, v);
}

/**
 * One edit of an item, which is looked up by its id, so that this also works after an undo. A refusal
 * is told and answers false.
 */
export const updateItem = (S, type, id, fn, opts) => S.updateItem(type, id, fn, opts);

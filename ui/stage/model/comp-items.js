// Component items: placing one on the timeline, and changing its values and its timing.
import { LIMITS, storedTiming } from '../components/basics.js';
import { BUILTINS } from '../components/ready-made.js';
import { compBox } from '../components/state.js';
import { cleanTiming } from '../components/timing.js';
import { mergeValues } from '../components/values.js';
import { withTracks } from './clean.js';
import { putCompDef, separateComp as separate, usableDef } from './comp-defs.js';
import { compDefEntry, compMerge, compState, compValueOpts } from './comp-values.js';
import { uid } from './ids.js';
import { readField } from './item-fields.js';
import { findItem } from './items.js';
import { clamp, isPlain, roundMs, roundTo } from './numbers.js';
import { openItem } from './open-item.js';
import { videoTrackFor } from './places.js';
import { refuse } from './refuse.js';

export const PASTE_SETTINGS_TEXT =
  'Component settings can only be pasted onto items of the same component.';

export const isComp = (project, id) => findItem(project, id)?.type === 'comp';

function needComp(project, id) {
  const { type, item } = openItem(project, id);
  return type === 'comp' ? item : refuse(`"${id}" is not a component.`);
}

const SPEED = `a speed from ${LIMITS.speedMin} to ${LIMITS.speedMax} (1 = as designed).`;

/** An item's timing after a change; null takes it away. */
function timingWith(old, timing) {
  if (timing === null) return null;
  if (!isPlain(timing))
    refuse('"timing" is {"in": speed, "out": speed} (0.25 to 4; 1 = as designed), or null.');
  const merged = cleanTiming(old);
  for (const side of ['in', 'out']) {
    const speed = timing[side];
    if (speed === undefined || speed === null) continue;
    const fits = typeof speed === 'number' && speed >= LIMITS.speedMin && speed <= LIMITS.speedMax;
    if (!fits) refuse(`timing.${side} is ${SPEED}`);
    merged[side] = speed;
  }
  return storedTiming(merged);
}

function putTiming(item, timing) {
  if (timing) item.timing = timing;
  else delete item.timing;
}

/**
 * Where a component stands when nobody says. What was whole in the frame of its design is moved in
 * until it is whole in a picture of another shape too.
 */
function designedPlace(project, key, { place, size, frame }, scale) {
  const { width, height } = project.canvas;
  const box = compBox(compState(project, key), width, height);
  const cut = (at, half) => at - half < -1e-6 || at + half > 1 + 1e-6;
  const [x, y] = [place.x - 0.5, place.y - 0.5];
  if (cut(place.x, size.w / frame.width / 2) || cut(place.y, size.h / frame.height / 2))
    return { x, y };
  const within = (at, share) => {
    const room = Math.max(0, (1 - scale * share) / 2);
    return clamp(at, -room, room);
  };
  return { x: within(x, box.w / width), y: within(y, box.h / height) };
}

/**
 * Places a component: {item, notes}. `spec`: {def, start, duration, track, x, y, scale, rotation,
 * opacity, values, timing, label}.
 */
export function addComp(project, spec = {}) {
  withTracks(project);
  const key = spec.def;
  if (!key) refuse('Say which component ("def": its key).');
  const ready = BUILTINS.find((one) => one.key === key);
  if (ready && !compDefEntry(project, key)) putCompDef(project, ready.input, { key });
  const { def } = usableDef(project, key);
  const number = (name, usual) => readField(name, 'comp', spec[name] ?? usual);
  const start = roundMs(number('start', 0));
  const duration = roundMs(number('duration', def.length));
  const item = { id: uid('m'), def: key, track: '', start, duration };
  const scale = number('scale', 1);
  const place = designedPlace(project, key, def, scale);
  item.x = roundTo(number('x', place.x), 4);
  item.y = roundTo(number('y', place.y), 4);
  item.scale = scale;
  item.rotation = number('rotation', 0);
  item.opacity = number('opacity', 1);
  const given = spec.values ?? {};
  if (!isPlain(given)) refuse('"values" is an object {controlId: value}.');
  const { values, notes } = mergeValues(def, {}, given, compValueOpts(project));
  item.values = values;
  putTiming(item, timingWith(null, spec.timing ?? null));
  const { label } = spec;
  if (label !== undefined && label !== null) {
    if (!Number.isInteger(label) || label < 0 || label > 11)
      refuse('A label is a number from 0 to 11.');
    item.label = label;
  }
  item.track = videoTrackFor(project, spec.track, start, duration);
  (project.comps ??= []).push(item);
  return { item, notes };
}

/** Changes an item's values by control id: {item, notes}; `replace` sets the whole set. */
export function setCompValues(project, id, values, opts) {
  const item = needComp(project, id);
  const merged = compMerge(project, item, values, opts);
  item.values = merged.values;
  return { item, notes: merged.notes };
}

/** Changes how fast an item comes in and goes out; null gives it the design's own timing. */
export function setCompTiming(project, id, timing) {
  const item = needComp(project, id);
  putTiming(item, timingWith(item.timing, timing));
  return item;
}

/** Gives one item its own copy of its definition: {item, key}. */
export const separateComp = (project, id, opts) => separate(project, needComp(project, id), opts);

/** Gives items the values and the timing of another one of the same component: {items}. */
export function pasteCompSettings(project, fromId, toIds) {
  const found = findItem(project, fromId);
  if (found?.type !== 'comp') refuse(`"${fromId}" is not a component.`);
  const source = found.item;
  const ids = [...new Set([toIds ?? []].flat())].filter((id) => id !== fromId);
  if (!ids.length) refuse('Say which items get the settings.');
  const targets = ids.map((id) => {
    const { type, item } = openItem(project, id);
    if (type !== 'comp' || item.def !== source.def)
      refuse(`${PASTE_SETTINGS_TEXT} "${id}" uses another one.`);
    return item;
  });
  for (const item of targets) {
    item.values = structuredClone(source.values ?? {});
    putTiming(item, source.timing && { ...source.timing });
  }
  return { items: ids };
}

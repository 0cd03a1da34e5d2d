// Copying the effects of one item onto others. The caller makes it one undo step.
import { COMP_TEXT } from './components/basics.js';
import { withTracks } from './model/clean.js';
import { cardOf } from './model/drawn.js';
import { itemEffects, setFxOff } from './model/effects-off.js';
import { findItem, findMedia, itemsOf } from './model/items.js';
import { tracksOfKind, trackLockReason } from './model/layers.js';
import { isPlain } from './model/numbers.js';
import { itemLockReason } from './model/open-item.js';
import { TrackError } from './model/refuse.js';
import {
  ANIM_PROPS,
  CAPTION_LOOK_FIELDS,
  isEffectPart,
  PART_KEYS,
  PART_LABELS,
  partWords,
  readPart,
} from './effectset/parts.js';
import { putPart } from './effectset/paste.js';
import { cleanEffectSet } from './effectset/set.js';

export { PART_KEYS, PART_LABELS } from './effectset/parts.js';
export {
  cleanEffectSet,
  EFFECT_SET_MAX_BYTES,
  EFFECT_SET_VERSION,
  ITEM_KINDS,
} from './effectset/set.js';
export * from './effectset/presets.js';

export const WHY = {
  missing: 'This item is no longer there.',
  card: 'This copy follows its card. Change the card instead.',
  choose: 'Remove background is not pasted unless you choose it.',
  lookfile: 'The look file is not in this project.',
  firstClip: 'The first clip can not have a transition, because nothing comes before it.',
  textBlur: 'Text is never blurred.',
  textFamily: 'Text and captions have different looks, so this was left out.',
};

const typeOf = (type) => (type === 'audio' ? 'sound' : type);

// ---- copying --------------------------------------------------------------------------------

const EXTRAS = {
  title: ['style', 'motion'],
  shape: ['shape'],
  sound: ['fades'],
};

/** The keys of the parts that an item has, cleaned or not. */
function partsOn(project, type, item) {
  const own = itemEffects(project, item)
    .filter(({ has }) => has)
    .map(({ key }) => key);
  const moves = ANIM_PROPS.some((prop) => item.keys?.[prop]?.length);
  const keys = new Set([
    ...own,
    ...(EXTRAS[type] ?? []),
    ...(moves && type !== 'adjust' ? ['anim'] : []),
  ]);
  return PART_KEYS.filter((key) => keys.has(key));
}

function captionParts({ captions = {} }) {
  const look = Object.fromEntries(CAPTION_LOOK_FIELDS.map((name) => [name, captions[name]]));
  const { motion, style } = captions;
  return {
    style: { for: 'caption', ...look },
    motion: { for: 'caption', motion, style },
  };
}

/** An item's set, with all its parts or only the named ones; null when it has nothing. */
export function copyEffects(project, type, id, { parts } = {}) {
  const wanted = (key) => !parts || parts.includes(key);
  let data;
  if (type === 'caption') data = captionParts(project);
  else {
    const found = findItem(project, id);
    if (!found) return null;
    const { item } = found;
    data = Object.fromEntries(
      partsOn(project, found.type, item).map((key) => [
        key,
        { ...readPart(key, item, project), ...(item.fxOff?.includes(key) && { off: true }) },
      ]),
    );
  }
  const chosen = Object.entries(data).filter(([key]) => wanted(key));
  return cleanEffectSet({ from: typeOf(type), parts: Object.fromEntries(chosen) });
}

/** The parts that can be copied from an item now: [{key, label, summary}]. */
export function effectPartsOf(project, type, id) {
  const set = copyEffects(project, type, id);
  return Object.entries(set?.parts ?? {}).map(([key, data]) => ({
    key,
    label: PART_LABELS[key],
    summary: partWords(key, data),
  }));
}

// ---- what a target can take -----------------------------------------------------------------

const NOUNS = {
  title: 'text item',
  shape: 'shape',
  sound: 'sound',
  adjust: 'adjustment layer',
  caption: 'caption',
  comp: 'component',
};

function nounOf(project, { type, item }) {
  if (NOUNS[type]) return NOUNS[type];
  if (item.nest) return 'sequence';
  return { image: 'picture', audio: 'sound' }[findMedia(project, item.media)?.kind] ?? 'clip';
}

function canTake(project, { type, item }) {
  if (type === 'caption') return ['style', 'motion'];
  const noun = nounOf(project, { type, item });
  return [
    ...itemEffects(project, item).map(({ key }) => key),
    ...(EXTRAS[type] ?? []),
    ...(['sound', 'adjust'].includes(type) || noun === 'sound' ? [] : ['anim']),
  ];
}

function refusal(project, found, key) {
  const { type, item } = found;
  const words = type === 'title' || type === 'caption';
  if (key === 'blur' && words) return WHY.textBlur;
  if (key === 'transition' && type === 'clip' && itemsOf(project, 'clip')[0] === item)
    return WHY.firstClip;
  if (key === 'transition' && type === 'comp') return COMP_TEXT.transition;
  if ((key === 'style' || key === 'motion') && words) return WHY.textFamily;
  return `This ${nounOf(project, found)} can not have ${PART_LABELS[key]}.`;
}

/** Why a part is not pasted, as `{why, code}`; null when it can be. */
function skipped(project, found, key, data, { parts, replace }) {
  if (!canTake(project, found).includes(key))
    return { why: refusal(project, found, key), code: 'kind' };
  if (data.for && (data.for === 'caption') !== (found.type === 'caption'))
    return { why: WHY.textFamily, code: 'kind' };
  if (key === 'cutout' && !parts?.includes('cutout')) return { why: WHY.choose, code: 'choose' };
  const luts = (project.root ?? project).luts ?? [];
  if (key === 'lut' && !luts.some(({ id }) => id === data.id))
    return { why: WHY.lookfile, code: 'lookfile' };
  if (
    !replace &&
    (found.type === 'caption' || partsOn(project, found.type, found.item).includes(key))
  )
    return {
      why: `This ${nounOf(project, found)} already has ${PART_LABELS[key]}, so it was kept.`,
      code: 'kept',
    };
  return null;
}

// ---- pasting --------------------------------------------------------------------------------

/** The same text for the same content, whatever the order of members. */
const sorted = (value) =>
  JSON.stringify(value, (_, v) =>
    isPlain(v) ? Object.fromEntries(Object.entries(v).sort(([a], [b]) => (a < b ? -1 : 1))) : v,
  );

function restore(item, snapshot) {
  for (const name of Object.keys(item)) delete item[name];
  Object.assign(item, snapshot);
}

/** The target as `{type, item}`, or why it can not be changed at all. */
function targetOf(project, { type, id }) {
  if (type === 'caption') {
    const locked = tracksOfKind(project, 'captions')
      .map((track) => trackLockReason(project, track.id))
      .find(Boolean);
    if (locked) return { why: locked, code: 'locked' };
    return { type, item: (project.captions ??= {}) };
  }
  const found = findItem(project, id);
  if (!found) return { why: WHY.missing, code: 'missing' };
  const locked = itemLockReason(project, found);
  if (locked) return { why: locked, code: 'locked' };
  if (found.item.cutout?.pop && cardOf(project, found.item)) return { why: WHY.card, code: 'card' };
  return found;
}

function putOnCaptions(captions, key, data) {
  if (key === 'motion') captions.motion = structuredClone(data.motion);
  else for (const name of CAPTION_LOOK_FIELDS) captions[name] = structuredClone(data[name] ?? null);
}

/** Puts one part on; a part that is refused leaves the item as it was. Answers a note or null. */
function putOn(project, found, key, data) {
  if (found.type === 'caption') {
    putOnCaptions(found.item, key, data);
    return null;
  }
  const { item } = found;
  // Less noise also goes to what is linked to the item.
  const touched = [item, ...(key === 'denoise' && item.link ? linkedTo(project, item) : [])];
  const before = touched.map((one) => structuredClone(one));
  try {
    const note = putPart(project, key, found, data);
    if (isEffectPart(key) && !!item.fxOff?.includes(key) !== !!data.off)
      setFxOff(project, item.id, key, !!data.off);
    return note;
  } catch (error) {
    touched.forEach((one, i) => restore(one, before[i]));
    throw error;
  }
}

const linkedTo = (project, item) =>
  ['clip', 'overlay', 'sound'].flatMap((type) =>
    itemsOf(project, type).filter((one) => one !== item && one.link === item.link),
  );

/**
 * Applies a set to targets [{type, id}]. Answers {applied: [{type, id, parts}], skipped: [{type, id,
 * part, why, code}], needsCutout: [{type, id}], changed}: how many targets look different now.
 */
export function pasteEffects(project, set, targets, { parts, replace = true } = {}) {
  const result = { applied: [], skipped: [], needsCutout: [], changed: 0 };
  const clean = cleanEffectSet(set);
  const chosen = Object.entries(clean?.parts ?? {}).filter(
    ([key]) => !parts || parts.includes(key),
  );
  if (!chosen.length) return result;
  withTracks(project);
  const seen = new Set();
  for (const { type: given, id } of targets) {
    const type = typeOf(given);
    const once = type === 'caption' ? type : id;
    if (seen.has(once)) continue;
    seen.add(once);
    const ref = { type, id };
    const found = targetOf(project, ref);
    const skip = (part, { why, code }) => result.skipped.push({ ...ref, part, why, code });
    if (found.why) {
      skip(null, found);
      continue;
    }
    const before = sorted(found.item);
    const applied = [];
    for (const [key, data] of chosen) {
      const reason = skipped(project, found, key, data, { parts, replace });
      if (reason) {
        skip(key, reason);
        continue;
      }
      try {
        const note = putOn(project, found, key, data);
        applied.push(key);
        if (note) skip(key, { why: note, code: 'refused' });
        if (key === 'cutout') result.needsCutout.push(ref);
      } catch (error) {
        const why = error instanceof TrackError ? error.message : 'This could not be pasted.';
        skip(key, { why, code: 'refused' });
      }
    }
    if (applied.length) result.applied.push({ ...ref, parts: applied });
    if (sorted(found.item) !== before) result.changed++;
  }
  return result;
}

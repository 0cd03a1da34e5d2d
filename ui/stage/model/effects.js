// Giving an item, or the whole sequence, its picture effects.
import { cleanLut, GradeError, gradeIsEmpty, patchGrade } from '../grade.js';
import { cleanMotion, cleanMotionSide, motionOf, presetById, PRESETS, SIDES } from '../motion.js';
import { cleanVlook, cleanVover, isLookId, isOverlayId, patchVfx, vfxDefaults } from '../vfx.js';
import { BLEND_MODES, BLUR_EDGE_DIRS, FIT_MODES, MOTION_TYPES, TEXT_FX } from './catalog.js';
import { withTracks } from './clean.js';
import { dropLostVfxKeys, put } from './clean-items.js';
import { cleanBlur, cleanBlurEdge, cleanTextFx } from './clean-members.js';
import { keysWithout } from './drawn.js';
import { EFFECT_KINDS } from './effect-kinds.js';
import { resolveFit } from './fit.js';
import { uid } from './ids.js';
import { ITEM_FIELDS } from './item-fields.js';
import { findItem, findMedia } from './items.js';
import { tracksOfKind } from './layers.js';
import { clampNum, isPlain, roundMs } from './numbers.js';
import { openItem } from './open-item.js';
import { freeSpot, videoTrackFor } from './places.js';
import { refuse } from './refuse.js';
import { addTrackTo } from './tracks.js';

const FOOTAGE = ['clip', 'overlay'];
const isSound = (project, item) => findMedia(project, item.media)?.kind === 'audio';

/** An item of one of these kinds. Each other case ends with its own sentence. */
function needKind(project, id, types, { other, nest, sound, ...own }) {
  const found = openItem(project, id);
  if (!types.includes(found.type)) refuse(own[found.type] ?? other);
  if (nest && found.item.nest) refuse(nest);
  if (sound && isSound(project, found.item)) refuse(sound);
  return found;
}

/** An item that can take an effect. */
const needEffect = (project, id, key) =>
  needKind(project, id, Object.keys(EFFECT_KINDS[key].on), EFFECT_KINDS[key].refusal);

function checkType(project, id, wanted) {
  const type = findItem(project, id)?.type;
  if (wanted && type && type !== wanted) refuse(`"${id}" is a ${type}, not a ${wanted}.`);
}

// --- Adjustment items ---------------------------------------------------------------------------

/** Adds an item that changes every layer below it; answers its id. */
export function addAdjustment(project, spec = {}) {
  withTracks(project);
  const start = roundMs(clampNum(spec.start, 0, Infinity, 0));
  const duration = spec.duration > 0 ? roundMs(spec.duration) : 3;
  let { track } = spec;
  if (track) track = videoTrackFor(project, track, start, duration);
  else {
    const video = tracksOfKind(project, 'video');
    const above = video.slice(
      0,
      video.findIndex((t) => t.main),
    );
    track = above.find((t) => freeSpot(project, t.id, start, duration))?.id;
    track ??= addTrackTo(project.tracks, 'video').id;
  }
  const item = { id: uid('j'), track, start, duration, strength: 1 };
  (project.adjust ??= []).push(item);
  return item.id;
}

// --- Colour and look files ----------------------------------------------------------------------

// The whole project's colour is the main project's, also while a sequence is open: it is the one
// that is drawn.
const mainOf = (project) => project.root ?? project;
const lookOf = (project) => (mainOf(project).look ??= {});
const isWhole = (target) => target === null || target === undefined || target === 'project';

function colourHolder(project, target, key) {
  if (isWhole(target)) return lookOf(project);
  const id = isPlain(target) ? target.id : target;
  checkType(project, id, target.type);
  return needEffect(project, id, key).item;
}

/** Changes some settings of a grade; null takes one away. Answers the new grade. */
export function setGrade(project, target, patch) {
  const holder = colourHolder(project, target, 'grade');
  try {
    holder.grade = patchGrade(holder.grade, patch);
  } catch (error) {
    if (error instanceof GradeError) refuse(error.message);
    throw error;
  }
  const { grade } = holder;
  // On an item an empty grade hides the project's; on the project it says nothing.
  if (isWhole(target) && gradeIsEmpty(grade)) delete holder.grade;
  return grade;
}

/** Takes an item's own grade away: it follows the whole project again. */
export function resetGrade(project, target) {
  delete colourHolder(project, target, 'grade').grade;
}

/** Sets the look file {id, strength}, {id: "none"} or null; answers what is stored. */
export function setLut(project, target, value) {
  const holder = colourHolder(project, target, 'lut');
  const lut = value === null || value === undefined ? null : cleanLut(value);
  if (value && !lut) refuse('Choose a look file of this project.');
  if (
    lut &&
    lut.id !== 'none' &&
    !(mainOf(project).luts ?? []).some((entry) => entry.id === lut.id)
  )
    refuse(`There is no look file "${lut.id}" in this project. Import it first.`);
  const stored = isWhole(target) && lut?.id === 'none' ? null : lut;
  put(holder, 'lut', stored);
  return stored;
}

// --- Text effects -------------------------------------------------------------------------------

/** Changes shadow, glow and outline of a text item; null or false takes one away. */
export function setTextFx(project, titleId, patch) {
  const { item } = needEffect(project, titleId, 'textfx');
  const fx = { ...cleanTextFx(item.fx) };
  for (const [key, value] of Object.entries(patch ?? {})) {
    if (!Object.hasOwn(TEXT_FX, key))
      refuse(`There is no text effect "${key}". Effects: ${Object.keys(TEXT_FX).join(', ')}.`);
    if (value === null || value === false) delete fx[key];
    else fx[key] = { ...fx[key], ...(isPlain(value) ? value : {}) };
  }
  put(item, 'fx', cleanTextFx(fx));
  return item.fx ?? null;
}

// --- Blur and soft edge -------------------------------------------------------------------------

const share = (v) => typeof v === 'number' && v >= 0 && v <= 1;

export function setBlur(project, itemId, amount) {
  const { item } = needEffect(project, itemId, 'blur');
  if (!share(amount)) refuse('Blur is a number from 0 to 1.');
  put(item, 'blur', cleanBlur(amount) || null);
  return item;
}

const softEdged = (project, itemId) =>
  needKind(project, itemId, ITEM_FIELDS.blurEdge.kinds, {
    ...EFFECT_KINDS.blur.refusal,
    other: 'The soft edge is for blurred clips, pictures and components. Text is never blurred.',
    adjust: 'An adjustment layer has no edge of its own. Use the soft edge on a clip or picture.',
  }).item;

function checkEdgeDir(dir) {
  if (!BLUR_EDGE_DIRS.includes(dir))
    refuse(
      'The fade is "in" (inside the edge), "both" (centred on the edge) or "out" (outside the edge).',
    );
}

/** The soft edge of a blurred picture; without `dir` the item keeps its own direction. */
export function setBlurEdge(project, itemId, amount, dir) {
  const item = softEdged(project, itemId);
  if (!share(amount)) refuse('The soft edge is a number from 0 to 1.');
  if (dir !== undefined && dir !== null) checkEdgeDir(dir);
  put(item, 'blurEdge', cleanBlurEdge(amount) || null);
  const side = item.blurEdge ? (dir ?? item.blurEdgeDir) : null;
  put(item, 'blurEdgeDir', side === 'in' ? null : side);
  return item;
}

export function setBlurEdgeDir(project, itemId, dir) {
  const item = softEdged(project, itemId);
  checkEdgeDir(dir);
  if (!item.blurEdge)
    refuse('Turn Soft edge up first: the fade direction belongs to the soft edge.');
  put(item, 'blurEdgeDir', dir === 'in' ? null : dir);
  return item;
}

// --- Looks and overlays -------------------------------------------------------------------------

const LOOK = {
  field: 'vlook',
  known: isLookId,
  clean: cleanVlook,
  name: 'look',
  one: 'A look',
};
const OVERLAY = {
  field: 'vover',
  known: isOverlayId,
  clean: cleanVover,
  name: 'overlay',
  one: 'An overlay',
};
const VFX_KINDS = { look: LOOK, vlook: LOOK, overlay: OVERLAY, vover: OVERLAY };

/**
 * Sets an item's look or overlay: an id, settings {id?, …} that change what it has, or null to take
 * it away together with its keyframes. Answers the clean look or overlay, or null.
 */
export function setVfx(project, itemId, which, value) {
  if (!Object.hasOwn(VFX_KINDS, which)) refuse('Say "look" or "overlay".');
  const kind = VFX_KINDS[which];
  const { item } = needEffect(project, itemId, kind.field);
  const own = kind.clean(item[kind.field]);
  let spec = null;
  if (value !== null && value !== undefined && value !== 'none' && value.id !== 'none') {
    const patch = typeof value === 'string' ? { id: value } : value;
    if (!isPlain(patch)) refuse(`${kind.one} is an id or {id, ...settings}.`);
    const id = patch.id ?? own?.id;
    if (id === undefined) refuse(`${kind.one} is an id or {id, ...settings}.`);
    if (!kind.known(id)) refuse(`Unknown ${kind.name} "${id}".`);
    spec = patchVfx(own?.id === id ? own : vfxDefaults(id), patch);
  }
  put(item, kind.field, spec);
  if (own?.id !== spec?.id) {
    const keys = Object.keys(item.keys ?? {}).filter((prop) => prop.startsWith(`${kind.field}.`));
    put(item, 'keys', keysWithout(item.keys, keys));
  }
  dropLostVfxKeys(item);
  return spec;
}

// --- Fit and blend ------------------------------------------------------------------------------

/** A picture that somebody made small, for a corner, is none that should fill the frame. */
function keepSmallPictures(project) {
  for (const item of project.overlays ?? []) {
    const follows = !item.fit && !item.nest && (item.mode ?? 'full') === 'full';
    if (follows && (item.scale ?? 1) < 1) item.fit = resolveFit(project, item);
  }
}

/** Whether pictures show whole ("fit") or fill the frame ("fill"): of a sequence or of one item. */
export function setFit(project, target, value) {
  const fit = value ?? null;
  if (fit !== null && !FIT_MODES.includes(fit))
    refuse('Choose "fit" (show the whole picture) or "fill" (fill the frame).');
  let holder = (project.look ??= {});
  if (isWhole(target)) {
    if ((fit ?? 'fit') !== (holder.fit ?? 'fit')) keepSmallPictures(project);
  } else {
    const id = isPlain(target) ? target.id : target;
    checkType(project, id, target.type);
    holder = needKind(project, id, FOOTAGE, {
      other: 'Fit and fill are for video clips and pictures.',
      sound: 'A sound has no picture.',
    }).item;
    if (holder.mode && holder.mode !== 'full')
      refuse(
        'A card or a top-bar picture always fills its box. Set its shape to full frame first.',
      );
  }
  put(holder, 'fit', fit);
  return fit;
}

/** How an item mixes with what lies below it. */
export function setBlend(project, type, id, mode) {
  checkType(project, id, type);
  const { item } = needEffect(project, id, 'blend');
  const blend = mode ?? 'normal';
  if (!BLEND_MODES.includes(blend))
    refuse(`Unknown blend mode "${blend}". Modes: ${BLEND_MODES.join(', ')}.`);
  put(item, 'blend', blend === 'normal' ? null : blend);
  return item;
}

// --- Motion -------------------------------------------------------------------------------------

function checkMotion(side, motion) {
  if (!SIDES.includes(side)) refuse(`"side" is one of: ${SIDES.join(', ')}.`);
  if (motion === null || motion === undefined) return null;
  const known = PRESETS.filter(({ sides }) => sides.includes(side)).map(({ id }) => id);
  const preset =
    presetById(motion.id) ??
    refuse(`Unknown Motion preset "${motion.id}". Presets for "${side}": ${known.join(', ')}.`);
  if (!preset.sides.includes(side))
    refuse(`"${preset.label}" is a ${preset.sides.join(' / ')} preset, not for "${side}".`);
  return cleanMotionSide(motion, side);
}

function movingItems(project, refs) {
  const list = Array.isArray(refs) ? refs : [refs];
  if (!list.length) refuse('Choose at least one item.');
  return list.map((ref) => {
    const id = isPlain(ref) ? ref.id : ref;
    checkType(project, id, isPlain(ref) ? ref.type : null);
    return needKind(project, id, MOTION_TYPES, {
      other: 'Motion is for text, shapes, components and clips or pictures on video layers.',
    });
  });
}

const OLD_ANIMATION = { in: ['anim', 'animDir'], out: ['animOut', 'animOutDir'] };

/** Stores one side of an item's Motion, or takes it away. */
export function putMotion({ type, item }, side, motion) {
  put(item, 'motion', cleanMotion({ ...item.motion, [side]: structuredClone(motion) }));
  if (motion || type !== 'title' || side === 'loop') return;
  // Without Motion a text item would come and go by its old animation again.
  const [anim, dir] = OLD_ANIMATION[side];
  item[anim] = 'none';
  delete item[dir];
}

/** Gives another piece of an item the side of Motion with which the whole came or went. */
export function passMotion({ type, item }, to, side) {
  put(to, 'motion', cleanMotion({ ...to.motion, [side]: structuredClone(item.motion?.[side]) }));
  if (type === 'title')
    for (const name of OLD_ANIMATION[side]) put(to, name, structuredClone(item[name]));
}

/** Puts one side of Motion on several items, all or none; null takes it away. Answers the items. */
export function setMotion(project, refs, side, motion) {
  const clean = checkMotion(side, motion);
  const found = movingItems(project, refs);
  for (const one of found) putMotion(one, side, clean);
  return found.map(({ item }) => item);
}

/** The Motion of an item, with a text item's old animation in its place; null without any. */
export function copyMotion(project, id) {
  const found = findItem(project, id) ?? refuse(`There is no item "${id}".`);
  const all = motionOf(found.item);
  const own = cleanMotion(found.item.motion) ?? {};
  const sides = SIDES.filter((side) => all[side]).map((side) => [side, own[side] ?? all[side]]);
  return sides.length ? structuredClone(Object.fromEntries(sides)) : null;
}

/** Gives items exactly this Motion: a side that it lacks is taken away. */
export function pasteMotion(project, refs, motion) {
  const sides = SIDES.map((side) => [side, checkMotion(side, motion?.[side])]);
  const found = movingItems(project, refs);
  for (const one of found) for (const [side, clean] of sides) putMotion(one, side, clean);
  return found.map(({ item }) => item);
}

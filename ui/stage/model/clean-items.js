// One item of a file made complete and safe, kind by kind. Every cleaner answers a copy.
import { LIMITS, storedTiming, storedValues } from '../components/basics.js';
import { cleanFilter } from '../filters.js';
import { cleanGrade, cleanLut, gradeIsEmpty } from '../grade.js';
import { clampVolume, itemLength, normalizeKeys } from '../keyframes.js';
import { cleanMotion } from '../motion.js';
import { cleanTransition } from '../transitions.js';
import { cleanBurn, cleanVlook, cleanVover, vfxKeyProps } from '../vfx.js';
import {
  BLEND_MODES,
  DENOISE_LEVELS,
  FIT_MODES,
  FX_KEYS,
  LABEL_COLORS,
  SHAPE_KINDS,
  TITLE_ANIMS_OUT,
  TITLE_DIRS,
} from './catalog.js';
import {
  cleanBlur,
  cleanBlurEdge,
  cleanBlurEdgeDir,
  cleanSfxName,
  cleanTextFx,
  normalizeCrop,
  normalizeCutout,
  normalizeMask,
} from './clean-members.js';
import { cleanTitleType } from './fonts.js';
import { CLIP_DEFAULTS } from './items.js';
import { SPEED_MAX, SPEED_MIN } from './limits.js';
import { clampNum, isPlain, roundMs } from './numbers.js';

const numberOr = (v, d) => clampNum(v, -Infinity, Infinity, d);
const speed = (v) => clampNum(v, SPEED_MIN, SPEED_MAX, 1);

/** Sets a member, or takes it away when there is nothing to keep. */
export function put(item, name, value) {
  if (value === null || value === undefined || value === false || value === '') delete item[name];
  else item[name] = value;
}

export const cleanLabel = (v) =>
  Number.isInteger(v) && v >= 0 && v < LABEL_COLORS.length ? v : null;

const FLAGS = ['disabled', 'reverse', 'detached', 'still', 'cut'];

function cleanReversed(r) {
  if (!isPlain(r) || !r.file) return null;
  return { file: String(r.file), in: numberOr(r.in, 0), out: numberOr(r.out, 0) };
}

function cleanFxOff(list) {
  const off = Array.isArray(list) ? FX_KEYS.map((k) => k.id).filter((id) => list.includes(id)) : [];
  return off.length ? off : null;
}

function cleanPlace(item) {
  item.x = numberOr(item.x, 0);
  item.y = numberOr(item.y, 0);
  item.scale = numberOr(item.scale, 1) || 1;
  item.rotation = numberOr(item.rotation, 0);
  item.opacity = clampNum(item.opacity, 0, 1, 1);
  put(item, 'crop', normalizeCrop(item.crop));
  put(item, 'mask', normalizeMask(item.mask));
}

function cleanSoftness(item) {
  put(item, 'blur', cleanBlur(item.blur) || null);
  put(item, 'blurEdge', cleanBlurEdge(item.blurEdge) || null);
  const dir = item.blurEdge ? cleanBlurEdgeDir(item.blurEdgeDir) : 'in';
  put(item, 'blurEdgeDir', dir === 'in' ? null : dir);
}

// What every kind of item may hold.
function cleanShared(item, visual) {
  if (visual) {
    cleanPlace(item);
    cleanSoftness(item);
  }
  if (typeof item.volume === 'number') item.volume = clampVolume(item.volume);
  put(item, 'keys', normalizeKeys(item.keys, itemLength(item)));
  put(item, 'label', cleanLabel(item.label));
  for (const flag of FLAGS) put(item, flag, !!item[flag]);
  for (const tie of ['group', 'link']) put(item, tie, item[tie] ? String(item[tie]) : null);
  put(item, 'reversed', cleanReversed(item.reversed));
  put(item, 'denoise', DENOISE_LEVELS.includes(item.denoise) ? item.denoise : null);
  put(item, 'fxOff', cleanFxOff(item.fxOff));
  put(item, 'cutout', normalizeCutout(item.cutout));
  put(item, 'motion', visual ? cleanMotion(item.motion) : null);
}

const without = (item, names) => {
  for (const name of names) delete item[name];
};

/** Takes away the keyframes of a look or an overlay that the item does not have (any more). */
export function dropLostVfxKeys(item) {
  if (!item.keys) return;
  const known = new Set(
    [item.vlook, item.vover].flatMap((spec) => (spec ? vfxKeyProps(spec.id) : [])),
  );
  const lost = Object.keys(item.keys).filter(
    (prop) => /^(vlook|vover)\./.test(prop) && !known.has(prop),
  );
  if (!lost.length) return;
  item.keys = { ...item.keys };
  without(item.keys, lost);
  if (!Object.keys(item.keys).length) delete item.keys;
}

function cleanVfx(item, may) {
  put(item, 'vlook', may ? cleanVlook(item.vlook) : null);
  put(item, 'vover', may ? cleanVover(item.vover) : null);
  dropLostVfxKeys(item);
}

// The colours of footage. An own grade that changes nothing is kept: it hides the project's.
function cleanFootage(item) {
  put(item, 'filter', cleanFilter(item.filter));
  put(item, 'grade', isPlain(item.grade) ? cleanGrade(item.grade) : null);
  put(item, 'lut', cleanLut(item.lut));
  put(item, 'fit', FIT_MODES.includes(item.fit) ? item.fit : null);
  cleanVfx(item, !item.nest);
}

function cleanBlend(item) {
  const { blend } = item;
  put(item, 'blend', blend !== 'normal' && BLEND_MODES.includes(blend) ? blend : null);
}

const WITHOUT_PICTURE = ['blur', 'blurEdge', 'blurEdgeDir'];

function cleanClip(stored) {
  const item = { ...CLIP_DEFAULTS, ...stored };
  item.in = numberOr(item.in, 0);
  item.out = numberOr(item.out, 0);
  item.speed = speed(item.speed);
  item.volume = clampVolume(item.volume);
  cleanShared(item, true);
  const gap = numberOr(item.gap, 0);
  put(item, 'gap', gap >= 0.0005 ? roundMs(gap) : null);
  cleanFootage(item);
  delete item.blend;
  const tr = item.transition;
  if (tr?.type === 'film-burn')
    item.transition = tr.style || tr.preset || tr.sound ? cleanTransition(tr) : cleanBurn(tr);
  return item;
}

function cleanOverlay(stored) {
  const item = { mode: 'full', volume: 0, ...stored };
  item.start = numberOr(item.start, 0);
  item.duration = numberOr(item.duration, 3);
  item.in = numberOr(item.in, 0);
  item.volume = clampVolume(item.volume, 0);
  item.speed = speed(item.speed);
  cleanShared(item, true);
  cleanFootage(item);
  cleanBlend(item);
  return item;
}

function cleanTitle(stored) {
  const item = { style: 'hook', anim: 'rise', y: 0.22, size: 1, color: '#FFFFFF', ...stored };
  item.start = numberOr(item.start, 0);
  item.duration = numberOr(item.duration, 3);
  cleanShared(item, true);
  for (const dir of ['animDir', 'animOutDir'])
    put(item, dir, TITLE_DIRS.includes(item[dir]) ? item[dir] : null);
  const out = TITLE_ANIMS_OUT.some((anim) => anim.id === item.animOut);
  put(item, 'animOut', out ? item.animOut : null);
  cleanTitleType(item);
  put(item, 'fx', cleanTextFx(item.fx));
  cleanBlend(item);
  without(item, WITHOUT_PICTURE);
  cleanVfx(item, false);
  return item;
}

function cleanStroke(stroke) {
  if (!isPlain(stroke)) return null;
  const width = clampNum(stroke.width, 0, 0.2, 0.01);
  return width ? { color: colorOr(stroke.color), width } : null;
}

const colorOr = (v) => (typeof v === 'string' && v ? v : '#FFFFFF');
const lengthOr3 = (v) => {
  const length = numberOr(v, 3);
  return length > 0 ? length : 3;
};

function cleanShape(stored) {
  const item = { ...stored };
  item.kind = SHAPE_KINDS.includes(item.kind) ? item.kind : 'rect';
  item.start = numberOr(item.start, 0);
  item.duration = lengthOr3(item.duration);
  item.w = clampNum(item.w, 0.005, 4, 0.4);
  item.h = clampNum(item.h, 0.005, 4, 0.25);
  item.radius = clampNum(item.radius, 0, 0.5, 0.12);
  item.fill = item.fill === null ? null : colorOr(item.fill);
  item.stroke = cleanStroke(item.stroke);
  cleanShared(item, true);
  cleanBlend(item);
  without(item, WITHOUT_PICTURE);
  cleanVfx(item, false);
  return item;
}

function cleanSound(stored) {
  const item = { kind: 'music', fadeIn: 0, fadeOut: 0, ...stored };
  item.start = numberOr(item.start, 0);
  item.duration = numberOr(item.duration, 1);
  item.in = numberOr(item.in, 0);
  item.volume = clampVolume(item.volume);
  item.speed = speed(item.speed);
  if ('sfx' in item) put(item, 'sfx', cleanSfxName(item.sfx));
  cleanShared(item, false);
  cleanVfx(item, false);
  return item;
}

const NOT_ADJUST = [
  ...['lut', 'denoise', 'reverse', 'reversed', 'speed', 'in', 'volume', 'media', 'blend'],
  ...['blurEdge', 'blurEdgeDir', 'motion'],
];

function cleanAdjust(stored, index) {
  const item = { ...stored };
  item.id = item.id || `adj${index + 1}`;
  item.start = Math.max(0, numberOr(item.start, 0));
  item.duration = lengthOr3(item.duration);
  item.strength = clampNum(item.strength, 0, 1, 1);
  without(item, NOT_ADJUST);
  cleanShared(item, false);
  put(item, 'blur', cleanBlur(item.blur) || null);
  const filter = cleanFilter(item.filter);
  put(item, 'filter', filter?.id === 'none' ? null : filter);
  const grade = cleanGrade(item.grade);
  put(item, 'grade', grade && !gradeIsEmpty(grade) ? grade : null);
  cleanVfx(item, true);
  return item;
}

const NOT_COMP = [
  ...['crop', 'cutout', 'fit', 'filter', 'grade', 'lut', 'denoise', 'reverse', 'reversed'],
  ...['speed', 'in', 'out', 'volume', 'media', 'mode', 'effect', 'transition', 'fx', 'kind'],
  ...['w', 'h', 'radius', 'fill', 'stroke', 'text', 'style', 'anim', 'size', 'color', 'nest'],
  ...['still', 'detached', 'cut', 'link'],
];

function cleanComp(stored) {
  const item = { ...stored };
  without(item, NOT_COMP);
  item.def = typeof item.def === 'string' ? item.def : '';
  item.start = Math.max(0, numberOr(item.start, 0));
  item.duration = clampNum(lengthOr3(item.duration), LIMITS.minLength, LIMITS.maxLength, 3);
  item.values = storedValues(item.values);
  put(item, 'timing', storedTiming(item.timing));
  cleanShared(item, true);
  cleanBlend(item);
  cleanVfx(item, false);
  return item;
}

/** The cleaner of each kind of item. */
export const CLEAN = {
  clip: cleanClip,
  overlay: cleanOverlay,
  title: cleanTitle,
  shape: cleanShape,
  sound: cleanSound,
  adjust: cleanAdjust,
  comp: cleanComp,
};

/** The items of a stored list, clean; entries that are no items are left out. */
export const cleanList = (type, list) =>
  (Array.isArray(list) ? list : []).filter(isPlain).map((item, i) => CLEAN[type](item, i));

/** Cleans an item in place, so that whoever holds it keeps the same object. */
export function cleanInPlace(type, item) {
  const clean = CLEAN[type](item, 0);
  for (const name of Object.keys(item)) if (!Object.hasOwn(clean, name)) delete item[name];
  for (const [name, value] of Object.entries(clean)) if (item[name] !== value) item[name] = value;
  return item;
}

// One item of a file made complete and safe, kind by kind. Every cleaner answers a copy.
import { LIMITS, storedTiming, storedValues } from '../components/basics.js';
import { gradeIsEmpty } from '../grade.js';
import { clampVolume, itemLength, normalizeKeys } from '../keyframes.js';
import { cleanMotion } from '../motion.js';
import { cleanTransition } from '../transitions.js';
import { cleanBurn, vfxKeyProps } from '../vfx.js';
import { FIT_MODES, LABEL_COLORS, SHAPE_KINDS, TITLE_ANIMS_OUT, TITLE_DIRS } from './catalog.js';
import { cleanPan, cleanSfxName } from './clean-members.js';
import { CLEANERS, EFFECT_KEYS } from './effect-kinds.js';
import { cleanTitleType } from './fonts.js';
import { cleanField, ITEM_FIELDS, SPARE_FIELDS } from './item-fields.js';
import { CLIP_DEFAULTS, ITEM, ITEM_TYPES, itemsOf } from './items.js';
import { EDGE_TOL } from './limits.js';
import { clampNum, isPlain, roundMs } from './numbers.js';

const numberOr = (v, d) => clampNum(v, -Infinity, Infinity, d);

/** Sets a member, or takes it away when there is nothing to keep. */
export function put(item, name, value) {
  if (value === null || value === undefined || value === false || value === '') delete item[name];
  else item[name] = value;
}

export const cleanLabel = (v) =>
  Number.isInteger(v) && v >= 0 && v < LABEL_COLORS.length ? v : null;

const PLACE = ['x', 'y', 'scale', 'rotation', 'opacity'];
const FLAGS = ['disabled', 'reverse', 'detached', 'still', 'cut'];

/** How an item stood in the frame that it was made for, and how a later frame left it. */
function cleanFramed(framed) {
  const isWhole = isPlain(framed) && ['canvas', 'was'].every((name) => isPlain(framed[name]));
  const { width, height } = isWhole ? framed.canvas : {};
  return width > 0 && height > 0 ? framed : null;
}

function cleanReversed(r) {
  if (!isPlain(r) || !r.file) return null;
  return { file: String(r.file), in: numberOr(r.in, 0), out: numberOr(r.out, 0) };
}

function cleanFxOff(list) {
  const off = Array.isArray(list) ? EFFECT_KEYS.filter((key) => list.includes(key)) : [];
  return off.length ? off : null;
}

function cleanEffects(item, keys) {
  for (const key of keys)
    for (const [name, clean] of CLEANERS[key])
      if (item[name] !== undefined) put(item, name, clean(item[name], item) || null);
}

function cleanPlace(item) {
  for (const name of PLACE) item[name] = cleanField(name, item[name]);
  item.scale ||= 1;
  cleanEffects(item, ['crop', 'mask']);
}

/** The effects that are numbers. */
const NUMBERS = [...new Set(SPARE_FIELDS.map((name) => ITEM_FIELDS[name].effect))];

function cleanNumbers(type, item) {
  for (const name of SPARE_FIELDS)
    if (item[name] !== undefined && !ITEM_FIELDS[name].kinds.includes(type)) delete item[name];
  cleanEffects(item, NUMBERS);
}

// What every kind of item may hold.
function cleanShared(type, item) {
  const { visual } = ITEM[type];
  if (visual) cleanPlace(item);
  cleanNumbers(type, item);
  if (typeof item.volume === 'number') item.volume = clampVolume(item.volume);
  put(item, 'keys', normalizeKeys(item.keys, itemLength(item)));
  put(item, 'label', cleanLabel(item.label));
  put(item, 'framed', cleanFramed(item.framed));
  for (const flag of FLAGS) put(item, flag, !!item[flag]);
  for (const tie of ['group', 'link']) put(item, tie, item[tie] ? String(item[tie]) : null);
  put(item, 'reversed', cleanReversed(item.reversed));
  put(item, 'fxOff', cleanFxOff(item.fxOff));
  cleanEffects(item, ['denoise', 'cutout']);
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
  if (may) cleanEffects(item, ['vlook', 'vover']);
  else without(item, ['vlook', 'vover']);
  dropLostVfxKeys(item);
}

// The colours of footage. An own grade that changes nothing is kept: it hides the project's.
function cleanFootage(item) {
  cleanEffects(item, ['filter', 'grade', 'lut']);
  put(item, 'fit', FIT_MODES.includes(item.fit) ? item.fit : null);
  put(item, 'pan', cleanPan(item.pan));
  cleanVfx(item, !item.nest);
}

function cleanClip(stored) {
  const item = { ...CLIP_DEFAULTS, ...stored };
  item.in = numberOr(item.in, 0);
  item.out = numberOr(item.out, 0);
  item.speed = cleanField('speed', item.speed);
  item.volume = clampVolume(item.volume);
  cleanShared('clip', item);
  const gap = numberOr(item.gap, 0);
  // A hole that rounding left in older projects would show one black frame.
  put(item, 'gap', gap > 2 * EDGE_TOL ? roundMs(gap) : null);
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
  item.speed = cleanField('speed', item.speed);
  cleanShared('overlay', item);
  cleanFootage(item);
  cleanEffects(item, ['blend']);
  return item;
}

function cleanTitle(stored) {
  const item = { style: 'hook', anim: 'rise', y: 0.22, size: 1, color: '#FFFFFF', ...stored };
  item.start = numberOr(item.start, 0);
  item.duration = numberOr(item.duration, 3);
  cleanShared('title', item);
  for (const dir of ['animDir', 'animOutDir'])
    put(item, dir, TITLE_DIRS.includes(item[dir]) ? item[dir] : null);
  const out = TITLE_ANIMS_OUT.some((anim) => anim.id === item.animOut);
  put(item, 'animOut', out ? item.animOut : null);
  cleanTitleType(item);
  cleanEffects(item, ['textfx', 'blend']);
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
  for (const name of ['w', 'h', 'radius']) item[name] = cleanField(name, item[name]);
  item.fill = item.fill === null ? null : colorOr(item.fill);
  item.stroke = cleanStroke(item.stroke);
  cleanShared('shape', item);
  cleanEffects(item, ['blend']);
  cleanVfx(item, false);
  return item;
}

function cleanSound(stored) {
  const item = { kind: 'music', fadeIn: 0, fadeOut: 0, ...stored };
  item.start = numberOr(item.start, 0);
  item.duration = numberOr(item.duration, 1);
  item.in = numberOr(item.in, 0);
  item.volume = clampVolume(item.volume);
  item.speed = cleanField('speed', item.speed);
  if ('sfx' in item) put(item, 'sfx', cleanSfxName(item.sfx));
  cleanShared('sound', item);
  cleanVfx(item, false);
  return item;
}

const NOT_ADJUST = [
  'lut',
  'denoise',
  'reverse',
  'reversed',
  'speed',
  'in',
  'volume',
  'media',
  'blend',
  'motion',
];

function cleanAdjust(stored, index) {
  const item = { ...stored };
  item.id = item.id || `adj${index + 1}`;
  item.start = Math.max(0, numberOr(item.start, 0));
  item.duration = lengthOr3(item.duration);
  item.strength = cleanField('strength', item.strength);
  without(item, NOT_ADJUST);
  cleanShared('adjust', item);
  cleanEffects(item, ['filter', 'grade']);
  // There is no colour below them that an empty one could hide.
  if (item.filter?.id === 'none') delete item.filter;
  if (gradeIsEmpty(item.grade)) delete item.grade;
  cleanVfx(item, true);
  return item;
}

const NOT_COMP = [
  'crop',
  'cutout',
  'fit',
  'filter',
  'grade',
  'lut',
  'denoise',
  'reverse',
  'reversed',
  'speed',
  'in',
  'out',
  'volume',
  'media',
  'mode',
  'effect',
  'transition',
  'fx',
  'kind',
  'w',
  'h',
  'radius',
  'fill',
  'stroke',
  'text',
  'style',
  'anim',
  'size',
  'color',
  'nest',
  'still',
  'detached',
  'cut',
  'link',
];

function cleanComp(stored) {
  const item = { ...stored };
  without(item, NOT_COMP);
  item.def = typeof item.def === 'string' ? item.def : '';
  item.start = Math.max(0, numberOr(item.start, 0));
  item.duration = clampNum(lengthOr3(item.duration), LIMITS.minLength, LIMITS.maxLength, 3);
  item.values = storedValues(item.values);
  put(item, 'timing', storedTiming(item.timing));
  cleanShared('comp', item);
  cleanEffects(item, ['blend']);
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

/**
 * Gives every item of a sequence an id of its own, in place: who writes a file by hand leaves ids out or
 * copies them. The same file gets the same ids at every reading.
 */
export function nameItems(holder) {
  const taken = new Set();
  const nameless = [];
  for (const type of ITEM_TYPES)
    for (const [i, item] of itemsOf(holder, type).entries()) {
      if (!isPlain(item)) continue;
      if (typeof item.id === 'number') item.id = String(item.id);
      const good = typeof item.id === 'string' && item.id !== '';
      if (good && !taken.has(item.id)) taken.add(item.id);
      else nameless.push({ item, name: good ? item.id : `${ITEM[type].prefix}${i + 1}` });
    }
  for (const { item, name } of nameless) {
    item.id = name;
    for (let n = 2; taken.has(item.id); n++) item.id = `${name}-${n}`;
    taken.add(item.id);
  }
}

/** Cleans an item in place, so that whoever holds it keeps the same object. */
export function cleanInPlace(type, item) {
  const clean = CLEAN[type](item, 0);
  for (const name of Object.keys(item)) if (!Object.hasOwn(clean, name)) delete item[name];
  for (const [name, value] of Object.entries(clean)) if (item[name] !== value) item[name] = value;
  return item;
}

// The parts of an effect set: how each is read from an item, made safe and told in a few words.
import { cleanFilter, filterDef } from '../filters.js';
import { cleanLut } from '../grade.js';
import { normalizeKeys } from '../keyframes.js';
import { TITLE_ANIMS, TITLE_ANIMS_OUT, TITLE_DIRS, titleStyleOf } from '../model/catalog.js';
import { normalizeCutout } from '../model/clean-members.js';
import { clipEffect } from '../model/clips.js';
import { resolveMotion } from '../model/captions-settings.js';
import { CAPTION_ACTIVE, CAPTION_MODES, captionStyleOf } from '../model/captions-styles.js';
import {
  cleanEffect,
  EFFECT_KEYS,
  EFFECT_KINDS,
  effectWords,
  hasEffect,
  keyPropsOf,
  membersOf,
} from '../model/effect-kinds.js';
import { cleanTitleFont, fontRef, TITLE_FONT_FIELDS, titleFontProblem } from '../model/fonts.js';
import { clampNum, isPlain, roundMs, roundTo, present, percent } from '../model/numbers.js';
import { cleanMotion } from '../motion.js';
import { cleanTransition } from '../transitions.js';

export const ANIM_PROPS = ['x', 'y', 'scale', 'rotation', 'opacity'];
/** Captions keep these of their look. */
export const CAPTION_LOOK_FIELDS = [
  'style',
  'mode',
  'size',
  'color',
  'highlight',
  'uppercase',
  'active',
  'lineHeight',
  'letterSpacing',
  'fonts',
];

const r4 = (v) => roundTo(v, 4);
const listed = (list, v, other = null) => (list.some(({ id }) => id === v) ? v : other);
const capital = (text) => text && text[0].toUpperCase() + text.slice(1);
const pick = (item, names) => present(Object.fromEntries(names.map((name) => [name, item[name]])));

/** A colour as text that can do no harm in a style, or `other`. */
function colour(v, other) {
  const text = typeof v === 'string' ? v.trim() : '';
  return text && /^[A-Za-z0-9#(),.% -]{1,40}$/.test(text) ? text : other;
}

/** The keyframes of some properties, as `{keys}`; empty without any. */
function keysOf(keys, props) {
  const own = isPlain(keys) ? Object.entries(keys).filter(([prop]) => props.includes(prop)) : [];
  const clean = normalizeKeys(Object.fromEntries(own), 0);
  return clean ? { keys: clean } : {};
}

const keyCount = ({ keys = {} }) => Object.values(keys).reduce((sum, list) => sum + list.length, 0);

// ---- the look and the motion of words -------------------------------------------------------

function cleanTitleStyle(d) {
  const fonts = TITLE_FONT_FIELDS.filter((k) => (d[k] ?? null) !== null).filter(
    (k) => !titleFontProblem({ [k]: d[k] }),
  );
  return {
    for: 'title',
    style: titleStyleOf(d.style).id,
    size: r4(clampNum(d.size, 0.2, 4, 1)),
    color: colour(d.color, '#FFFFFF'),
    ...Object.fromEntries(fonts.map((k) => [k, k === 'font' ? cleanTitleFont(d.font) : d[k]])),
  };
}

const cleanCaptionStyle = (d) => ({
  for: 'caption',
  style: captionStyleOf(String(d.style)).id,
  mode: listed(CAPTION_MODES, d.mode),
  size: r4(clampNum(d.size, 0.2, 4, 1)),
  color: colour(d.color, null),
  highlight: colour(d.highlight, null),
  uppercase: typeof d.uppercase === 'boolean' ? d.uppercase : null,
  active: listed(CAPTION_ACTIVE, d.active),
  fonts: { sans: fontRef(d.fonts?.sans), serif: fontRef(d.fonts?.serif) },
  lineHeight: clampNum(d.lineHeight, 0.6, 2, null),
  letterSpacing: clampNum(d.letterSpacing, -0.1, 0.5, null),
});

function cleanTitleMotion(d) {
  const dir = (v) => (TITLE_DIRS.includes(v) ? v : undefined);
  return {
    for: 'title',
    anim: listed(TITLE_ANIMS, d.anim, 'rise'),
    ...present({
      animDir: dir(d.animDir),
      animOut: listed(TITLE_ANIMS_OUT, d.animOut),
      animOutDir: dir(d.animOutDir),
      motion: cleanMotion(d.motion),
    }),
  };
}

const cleanCaptionMotion = (d) => ({
  for: 'caption',
  motion: isPlain(d.motion)
    ? resolveMotion(d.motion, captionStyleOf(String(d.style)).motion)
    : null,
});

function styleWords(d) {
  const name = d.for === 'caption' ? captionStyleOf(d.style).label : titleStyleOf(d.style).label;
  const size = d.size === 1 ? '' : `, size ${percent(d.size)}`;
  return `${name}${size}${d.font ? `, ${d.font.family}` : ''}`;
}

function motionWords(d) {
  if (d.for === 'caption') return d.motion ? 'Own motion' : 'As the style';
  const label = (list, id) => list.find((entry) => entry.id === id)?.label;
  const out =
    d.animOut && d.animOut !== 'fade' ? `, out: ${label(TITLE_ANIMS_OUT, d.animOut)}` : '';
  return label(TITLE_ANIMS, d.anim) + out;
}

const MOVES = { x: 'position', y: 'position', scale: 'size', rotation: 'turn', opacity: 'opacity' };

/** "position, size and turn", capitalised. */
function moveWords(keys) {
  const words = [...new Set(Object.keys(keys).map((prop) => MOVES[prop]))];
  const last = words.pop();
  return capital(words.length ? `${words.join(', ')} and ${last}` : last);
}

// ---- effects --------------------------------------------------------------------------------

/**
 * Effects that a set keeps in a form of its own: `read` takes it from an item, `clean` makes it safe,
 * `back` gives the members of an item again. The others are kept as an item has them.
 */
const FORMS = {
  cutout: {
    read: (item) => item.cutout,
    clean(d) {
      const { kind, edge, feather } = normalizeCutout(d);
      return present({ kind, edge, feather });
    },
    back: (cutout) => ({ cutout }),
  },
  effect: {
    read: (item) => item.effect,
    clean(d) {
      const effect = clipEffect({ effect: d });
      return effect && { type: effect.type, amount: r4(clampNum(effect.amount, 0, 2, 0)) };
    },
    back: ({ type, amount }) => ({ effect: { type, amount } }),
  },
  transition: {
    read: (item) => item.transition,
    clean(d) {
      const clean = cleanTransition(d);
      if (!clean) return null;
      const { sound, ...transition } = clean;
      return { ...transition, duration: roundMs(clampNum(transition.duration, 0.05, 3, 0.4)) };
    },
    back: ({ off, ...transition }) => ({ transition }),
  },
  filter: {
    read: (item) => item.filter,
    clean(d) {
      const filter = cleanFilter(d);
      return filter && filter.id !== 'none' && filterDef(filter.id) ? filter : null;
    },
    back: ({ id, strength }) => ({ filter: { id, strength } }),
  },
  lut: {
    read(item, project) {
      const luts = (project.root ?? project).luts ?? [];
      return { ...item.lut, name: luts.find(({ id }) => id === item.lut?.id)?.name };
    },
    clean(d) {
      const lut = cleanLut(d);
      if (!lut || lut.id === 'none') return null;
      const name = typeof d.name === 'string' ? [...d.name.trim()].slice(0, 80).join('') : '';
      return name ? { ...lut, name } : lut;
    },
    back: (lut) => ({ lut }),
  },
  blend: {
    read: (item) => ({ mode: item.blend }),
    clean: ({ mode }) => present(cleanEffect('blend', { blend: mode })).blend && { mode },
    back: ({ mode }) => ({ blend: mode }),
  },
  denoise: {
    read: (item) => ({ level: item.denoise }),
    clean: ({ level }) => cleanEffect('denoise', { denoise: level }).denoise && { level },
    back: ({ level }) => ({ denoise: level }),
  },
};

/** The members of an item that a part stands for. */
export const membersIn = (key, data) => FORMS[key]?.back(data) ?? pick(data, membersOf(key));

function cleanAsItem(key, d) {
  const [first, ...more] = Object.entries(cleanEffect(key, d));
  const members = Object.fromEntries([first, ...more.filter(([, value]) => value)]);
  const out = { ...members, ...keysOf(d.keys, keyPropsOf(key, members)) };
  return hasEffect(key, out) ? out : null;
}

const effectPart = (key) => ({
  label: EFFECT_KINDS[key].label,
  read: (item) => pick(item, [...membersOf(key), 'keys']),
  clean: (d) => cleanAsItem(key, d),
  words: (d) => effectWords(key, membersIn(key, d)),
  ...FORMS[key],
});

const { denoise, ...pictureEffects } = Object.fromEntries(
  EFFECT_KEYS.map((key) => [key, effectPart(key)]),
);

// ---- the table ------------------------------------------------------------------------------

const PARTS = {
  style: {
    label: 'Text look',
    read: (item) => ({
      for: 'title',
      ...pick(item, ['style', 'size', 'color', ...TITLE_FONT_FIELDS]),
    }),
    clean: (d) => (d.for === 'caption' ? cleanCaptionStyle(d) : cleanTitleStyle(d)),
    words: styleWords,
  },
  shape: {
    label: 'Shape look',
    read: ({ fill = '#FFFFFF', stroke, radius }) => ({ fill, stroke, radius }),
    clean({ fill, stroke, radius }) {
      const width = clampNum(stroke?.width, 0, 0.2, 0.01);
      return {
        fill: fill === null ? null : colour(fill, '#FFFFFF'),
        stroke: isPlain(stroke) && width ? { color: colour(stroke.color, '#FFFFFF'), width } : null,
        radius: clampNum(radius, 0, 0.5, 0.12),
      };
    },
    words: ({ fill, stroke }) => `${fill ? 'Filled' : 'No fill'}${stroke ? ', outline' : ''}`,
  },
  ...pictureEffects,
  motion: {
    label: 'Text motion',
    read: (item) => ({
      for: 'title',
      ...pick(item, ['anim', 'animDir', 'animOut', 'animOutDir', 'motion']),
    }),
    clean: (d) => (d.for === 'caption' ? cleanCaptionMotion(d) : cleanTitleMotion(d)),
    words: motionWords,
  },
  denoise,
  fades: {
    label: 'Fade in and out',
    read: ({ fadeIn, fadeOut }) => ({ fadeIn, fadeOut }),
    clean(d) {
      const [fadeIn, fadeOut] = [d.fadeIn, d.fadeOut].map((v) => roundMs(clampNum(v, 0, 60, 0)));
      return fadeIn || fadeOut ? { fadeIn, fadeOut } : null;
    },
    words: ({ fadeIn, fadeOut }) =>
      capital(
        [fadeIn && `in ${fadeIn} s`, fadeOut && `out ${fadeOut} s`].filter(Boolean).join(', '),
      ),
  },
  anim: {
    label: 'Animation (keyframes)',
    read: ({ keys }) => ({ keys }),
    clean(d) {
      const out = keysOf(d.keys, ANIM_PROPS);
      return out.keys ? out : null;
    },
    words: ({ keys }) => moveWords(keys),
  },
};

/** The parts in the order in which they are listed and pasted. */
export const PART_KEYS = Object.keys(PARTS);

export const PART_LABELS = Object.fromEntries(PART_KEYS.map((key) => [key, PARTS[key].label]));

/** Whether a part has an on/off switch in the item's `fxOff` list. */
export const isEffectPart = (key) => EFFECT_KEYS.includes(key);

/** What an item holds of a part, not cleaned yet. */
export const readPart = (key, item, project) => PARTS[key].read(item, project);

/** A part's data made safe; null when nothing is left or it can not be read. */
export function cleanPart(key, data) {
  if (!isPlain(data)) return null;
  try {
    const clean = PARTS[key].clean(data);
    return clean && data.off === true && isEffectPart(key) ? { ...clean, off: true } : clean;
  } catch {
    return null;
  }
}

/** One short line about a clean part. */
export function partWords(key, data) {
  const keys = keyCount(data);
  return `${PARTS[key].words(data)}${keys ? `, ${keys} keyframes` : ''}${data.off ? ' (switched off)' : ''}`;
}

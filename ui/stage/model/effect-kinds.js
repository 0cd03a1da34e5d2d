// The effects of items, a row each, in the order of their cards. What can have one, switching off,
// taking away, copying, checks and the panels read them here; their numbers stand in item-fields.js.
import { cleanFilter, filterDef } from '../filters.js';
import { cleanGrade, cleanLut, gradeIsEmpty } from '../grade.js';
import { hasKeys } from '../keyframes.js';
import { presetIdOf, presetTransition, transitionSummary } from '../transitions.js';
import { cleanVlook, cleanVover, vfxDefaults, vfxKeyProps, vfxSummary } from '../vfx.js';
import { BLEND_MODES, DENOISE_LEVELS, EFFECTS } from './catalog.js';
import {
  cleanBlurEdgeDir,
  cleanTextFx,
  normalizeCrop,
  normalizeCutout,
  normalizeMask,
} from './clean-members.js';
import { clipEffect } from './clips.js';
import { cleanField, effectKeyProps, ITEM_FIELDS, SPARE_FIELDS } from './item-fields.js';
import { percent } from './numbers.js';

// What an effect needs of an item that is a sequence (`nest`), of a sound file (`sound`), a video with
// sound (`noisy`), a sound effect (`effectSound`) or the first main clip (`first`).
const any = () => true;
const picture = ({ nest, sound }) => !nest && !sound;
const PICTURES = { clip: picture, overlay: picture };

/** A new mask. */
export const MASK_DEFAULT = Object.freeze({
  shape: 'rect',
  x: 0.5,
  y: 0.5,
  w: 0.8,
  h: 0.8,
  radius: 0.2,
  rotation: 0,
  feather: 0,
  invert: false,
});

const isSet = (value) => !!value && value.id !== 'none';
const capital = (text) => text && text[0].toUpperCase() + text.slice(1);

const NEST = 'A nest has no picture of its own. Change the items inside it.';
const SOUND = 'A sound has no picture to colour.';
const MASKS = { rect: 'Rectangle', ellipse: 'Oval', rounded: 'Rounded', triangle: 'Triangle' };
const SIDES = { l: 'left', t: 'top', r: 'right', b: 'bottom' };
const EDGES = { both: ' both sides', out: ' outside' };

/**
 * - `on`: the kinds of item that can have it, and when
 * - `members`: what it stores, with the cleaner of each, which is also told the ones before. Numbers of
 *   item-fields.js that belong to the effect come first
 * - `keys`: the properties that take keyframes, where they hang on what is set
 * - `has`: whether an item has it set, where that is not the same as having a member or a keyframe
 * - `none` is stored once it was taken away, `off` is drawn while it is switched off; without, nothing is
 * - `follows`: a pop-out copy takes it from its card
 * - `words`: the effect in a few words; `hint`: what it is for
 * - `begins`: the members of a new one, where it is more than an open card
 * - `standard`: its members after a reset; without, a reset takes the effect away
 * - `shared`: several picked items can be given it at once
 * - `refusal`: why it can not be put on an item of another kind, on a sequence or on a sound
 */
export const EFFECT_KINDS = {
  crop: {
    label: 'Crop',
    hint: 'Cut the edges off the picture.',
    follows: true,
    on: { clip: any, overlay: picture },
    members: { crop: normalizeCrop },
    words({ crop }) {
      const cut = Object.entries(SIDES).filter(([side]) => crop?.[side] > 0);
      return ['Cut', cut.map(([side, name]) => `${name} ${percent(crop[side])}`).join(', ')]
        .filter(Boolean)
        .join(' ');
    },
  },
  mask: {
    label: 'Mask',
    hint: 'Show only a shape of the picture.',
    on: { clip: any, overlay: ({ sound }) => !sound, title: any, shape: any, comp: any },
    members: { mask: normalizeMask },
    has: (item) => !!item.mask,
    standard: ({ mask }) => ({ mask: { ...MASK_DEFAULT, shape: mask.shape } }),
    words({ mask: { shape, feather, invert } }) {
      const soft = feather ? `, soft ${percent(feather / 0.5)}` : '';
      return `${MASKS[shape] ?? 'Shape'}${soft}${invert ? ', turned inside out' : ''}`;
    },
  },
  cutout: {
    label: 'Remove background',
    hint: 'Cut the person or the main thing out of the picture.',
    tip: 'Turns on Remove background. The app finds the person on this computer. It takes a little while.',
    on: PICTURES,
    members: { cutout: normalizeCutout },
    has: (item) => !!normalizeCutout(item.cutout)?.on,
    standard: ({ cutout }) => ({
      cutout: normalizeCutout({ on: true, kind: 'person', pop: cutout?.pop }),
    }),
    words: ({ cutout }) => (cutout.kind === 'subject' ? 'Whole subject' : 'Person'),
  },
  blur: {
    label: 'Blur',
    hint: 'Make the picture soft.',
    shared: true,
    begins: { blur: 0.4 },
    follows: true,
    on: { ...PICTURES, comp: any, adjust: any },
    members: {
      blurEdgeDir: (dir, { blurEdge }) => (blurEdge && cleanBlurEdgeDir(dir) !== 'in' ? dir : null),
    },
    has: (item) => item.blur > 0 || hasKeys(item, 'blur'),
    words: ({ blur, blurEdge, blurEdgeDir }) =>
      percent(blur) +
      (blurEdge ? `, soft edge ${percent(blurEdge)}${EDGES[blurEdgeDir] ?? ''}` : ''),
    refusal: {
      other:
        'Blur is for clips, pictures, components and adjustment layers. Text is never blurred.',
      nest: 'A nest has no picture of its own. Blur the items inside it.',
      sound: 'A sound has no picture to blur.',
    },
  },
  effect: {
    label: 'Motion effect',
    hint: 'Zoom or move the picture all the time.',
    follows: true,
    on: { clip: any },
    members: { effect: (effect) => clipEffect({ effect }) },
    has: (item) => !!clipEffect(item),
    none: null,
    standard(item) {
      const { type } = clipEffect(item);
      return { effect: { type, amount: EFFECTS.find(({ id }) => id === type).amount } };
    },
    words: ({ effect }) => EFFECTS.find(({ id }) => id === effect.type).label,
  },
  transition: {
    label: 'Transition',
    hint: 'Change smoothly from the clip before.',
    on: { clip: ({ first }) => !first },
    members: { transition: (transition) => transition ?? null },
    has: ({ transition }) => !!transition?.type && transition.type !== 'none',
    none: null,
    standard({ transition }) {
      const { sound } = transition;
      return {
        transition: { ...presetTransition(presetIdOf(transition)), ...(sound && { sound }) },
      };
    },
    words: ({ transition }) => transitionSummary(transition),
  },
  filter: {
    label: 'Filter',
    hint: 'Give the picture a ready-made colour style.',
    follows: true,
    on: { ...PICTURES, adjust: any },
    members: { filter: cleanFilter },
    has: (item) => isSet(cleanFilter(item.filter)),
    off: { id: 'none' },
    standard: ({ filter }) => ({ filter: { id: filter.id, strength: 1 } }),
    words: ({ filter: { id, strength } }) =>
      `${filterDef(id).name}${strength === 1 ? '' : ` ${percent(strength)}`}`,
  },
  grade: {
    label: 'Colour',
    hint: 'Change brightness, contrast, warmth and more.',
    shared: true,
    follows: true,
    on: { ...PICTURES, adjust: any },
    members: { grade: cleanGrade },
    has: (item) => !gradeIsEmpty(item.grade),
    off: {},
    words({ grade }) {
      const count = Object.keys(grade).length;
      return `${count} ${count === 1 ? 'change' : 'changes'}`;
    },
    refusal: {
      other: 'Only clips, pictures and adjustment layers take a colour grade.',
      nest: NEST,
      sound: SOUND,
    },
  },
  lut: {
    label: 'Look file',
    hint: 'Use a look file for a ready-made colour style.',
    shared: true,
    follows: true,
    on: PICTURES,
    members: { lut: cleanLut },
    has: (item) => isSet(cleanLut(item.lut)),
    off: { id: 'none' },
    words: ({ lut: { name, strength } }) => `${name ?? 'Look file'} ${percent(strength)}`,
    refusal: {
      other: 'Only clips and pictures take a look file.',
      adjust:
        'A look file can not be put on an adjustment layer. Use it on the whole project or on each clip.',
      nest: NEST,
      sound: SOUND,
    },
  },
  vlook: {
    label: 'Look',
    hint: 'Halftone dots, CRT stripes or two colours.',
    on: { ...PICTURES, adjust: any },
    members: { vlook: cleanVlook },
    has: ({ vlook }) => !!cleanVlook(vlook),
    keys: ({ vlook }) => vfxKeyProps(vlook?.id),
    standard: ({ vlook }) => ({ vlook: vfxDefaults(vlook.id) }),
    words: ({ vlook }) => vfxSummary(vlook),
    refusal: {
      other: 'A look is for clips, pictures and adjustment layers.',
      nest: 'A sequence has no picture of its own. Give the look on an adjustment layer above it.',
      sound: 'A sound has no picture for a look.',
    },
  },
  vover: {
    label: 'Overlay',
    hint: 'Film edges, dust or a light leak over the picture.',
    on: { ...PICTURES, adjust: any },
    members: { vover: cleanVover },
    has: ({ vover }) => !!cleanVover(vover),
    keys: ({ vover }) => vfxKeyProps(vover?.id),
    standard: ({ vover }) => ({ vover: vfxDefaults(vover.id) }),
    words: ({ vover }) => vfxSummary(vover),
    refusal: {
      other: 'An overlay is for clips, pictures and adjustment layers.',
      nest: 'A sequence has no picture of its own. Lay the overlay on an adjustment layer above it.',
      sound: 'A sound has no picture for an overlay.',
    },
  },
  blend: {
    label: 'Blend',
    hint: 'Mix this with what is under it.',
    shared: true,
    follows: true,
    on: { overlay: ({ sound }) => !sound, title: any, shape: any, comp: any },
    members: { blend: (mode) => (mode !== 'normal' && BLEND_MODES.includes(mode) ? mode : null) },
    words: ({ blend }) => capital(blend.replaceAll('-', ' ')),
    refusal: {
      other: 'Blend modes are for text, shapes, components and clips or pictures on video layers.',
    },
  },
  textfx: {
    label: 'Text effects',
    hint: 'Add a shadow, glow or outline to the words.',
    shared: true,
    on: { title: any },
    members: { fx: cleanTextFx },
    standard: ({ fx }) => ({
      fx: cleanTextFx(Object.fromEntries(Object.keys(fx).map((name) => [name, {}]))),
    }),
    words: ({ fx }) => capital(Object.keys(fx).join(', ')),
    refusal: { other: 'Text effects are for text items.' },
  },
  denoise: {
    label: 'Noise reduction',
    hint: 'Make hum and hiss quieter.',
    shared: true,
    on: {
      clip: ({ noisy }) => noisy,
      overlay: ({ noisy, sound }) => noisy || sound,
      sound: ({ effectSound }) => !effectSound,
    },
    members: { denoise: (level) => (DENOISE_LEVELS.includes(level) ? level : null) },
    words: ({ denoise }) => capital(denoise),
  },
};

export const EFFECT_KEYS = Object.keys(EFFECT_KINDS);

/** By effect: [member, its cleaner], in the order in which they are cleaned. */
export const CLEANERS = Object.fromEntries(
  EFFECT_KEYS.map((key) => {
    const numbers = SPARE_FIELDS.filter((name) => ITEM_FIELDS[name].effect === key);
    const cleaners = numbers.map((name) => [name, (v) => cleanField(name, v)]);
    return [key, [...cleaners, ...Object.entries(EFFECT_KINDS[key].members ?? {})]];
  }),
);

/** The same as a list of ids with their labels. */
export const FX_KEYS = EFFECT_KEYS.map((id) => ({ id, label: EFFECT_KINDS[id].label }));

/** Whether an item of that kind can have an effect; `facts` are those that `on` asks for. */
export const effectPossible = (key, type, facts) => !!EFFECT_KINDS[key].on[type]?.(facts);

/** The members of an item that belong to an effect. */
export const membersOf = (key) => CLEANERS[key].map(([name]) => name);

/** Those members as a project keeps them; null or 0 where there is nothing to keep. */
export function cleanEffect(key, item) {
  const out = {};
  for (const [name, clean] of CLEANERS[key]) out[name] = clean(item[name], out);
  return out;
}

/** Its properties that take keyframes, of an item with these members. */
export const keyPropsOf = (key, item) => EFFECT_KINDS[key].keys?.(item) ?? effectKeyProps(key);

/** Whether an item has an effect set, switched off or not. */
export function hasEffect(key, item) {
  const { has } = EFFECT_KINDS[key];
  if (has) return has(item);
  const set = Object.values(cleanEffect(key, item)).some(Boolean);
  return set || keyPropsOf(key, item).some((prop) => hasKeys(item, prop));
}

/** What an item holds without an effect, or with `off` what is drawn while it is switched off. */
export function withoutEffect(key, off = false) {
  const row = EFFECT_KINDS[key];
  const rest = off && 'off' in row ? row.off : row.none;
  return Object.fromEntries(membersOf(key).map((name) => [name, structuredClone(rest)]));
}

/** An effect of an item in a few words. */
export function effectWords(key, item) {
  const { words } = EFFECT_KINDS[key];
  return words ? words(item) : percent(item[membersOf(key)[0]] ?? 0);
}

/** Brings the settings of an effect back; answers its new members, or null where it is to be removed. */
export const standardOf = (key, item) => EFFECT_KINDS[key].standard?.(item) ?? null;

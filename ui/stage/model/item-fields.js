// The numbers of an item that a person sets, a row each. Cleaning, checks, keyframes, effects and the
// sliders of every panel read them here.
import { LIMITS } from '../components/basics.js';
import { SPEED_MAX, SPEED_MIN, VOLUME_MAX } from './limits.js';
import { clampNum, roundTo } from './numbers.js';
import { refuse } from './refuse.js';

const FOOTAGE = ['clip', 'overlay'];
const VISUAL = [...FOOTAGE, 'title', 'shape', 'comp'];
const PLACED = ['overlay', 'title', 'shape', 'comp', 'sound', 'adjust'];

const PERCENT = { step: 0.01, mul: 100, unit: '%' };
const FINE = { step: 0.005, mul: 100, dec: 1, unit: '%' };
const SECONDS = { step: 0.05, dec: 2, unit: ' s' };
const LONGEST = 1e6; // seconds
const TIME = [0, LONGEST];

const side = (label) => ({
  label,
  full: `Crop ${label.toLowerCase()}`,
  kinds: FOOTAGE,
  effect: 'crop',
  keys: true,
  usual: 0,
  min: 0,
  max: 0.95,
  holds: [0, 0.95],
  ...FINE,
});
const box = (label, full, min, max, usual, holds) => ({
  label,
  full,
  kinds: VISUAL,
  effect: 'mask',
  keys: true,
  usual,
  min,
  max,
  holds,
  ...FINE,
});

/**
 * By the name of the property: "crop.l" is the member l of `crop`.
 *
 * `label`, `min`, `max`, `step`, `mul`, `dec` and `unit` are those of its slider, `usual` holds when
 * nothing is set, `kinds` has it. `keys`: it takes keyframes. `effect`: the effect that it belongs to,
 * with which it is switched off, copied and taken away. `full` is its name away from the panel of that
 * effect. `holds` [least, most, decimals] is what a project keeps of it, and `spare` says that it is not
 * stored while it is 0. `takes` [least, most] is what an operation can set where that is more than the
 * slider offers. `only` and `wrong` are what a check says of a kind that has none and of a bad number. A
 * kind with numbers of its own has them under `of`.
 */
// prettier-ignore
export const ITEM_FIELDS = {
  x: { label: 'Position X', kinds: VISUAL, keys: true, usual: 0, min: -1, max: 1, ...FINE, takes: [-10, 10] },
  y: { label: 'Position Y', kinds: VISUAL, keys: true, usual: 0, min: -1, max: 1, ...FINE, takes: [-10, 10], of: { title: { usual: 0.22, min: 0.05, max: 0.95, takes: [0, 1] } } },
  scale: { label: 'Scale', kinds: VISUAL, keys: true, usual: 1, min: 0.05, max: 4, ...PERCENT, takes: [0.01, 100] },
  rotation: { label: 'Rotation', kinds: VISUAL, keys: true, usual: 0, min: -360, max: 360, step: 1, unit: '°', takes: [-3600, 3600] },
  opacity: { label: 'Opacity', kinds: VISUAL, keys: true, usual: 1, min: 0, max: 1, ...PERCENT, holds: [0, 1] },

  'crop.l': side('Left'),
  'crop.t': side('Top'),
  'crop.r': side('Right'),
  'crop.b': side('Bottom'),

  'mask.x': box('Position X', 'Mask X', -0.5, 1.5, 0.5, [-1, 2]),
  'mask.y': box('Position Y', 'Mask Y', -0.5, 1.5, 0.5, [-1, 2]),
  'mask.w': box('Width', 'Mask width', 0.02, 2, 0.8, [0.01, 3]),
  'mask.h': box('Height', 'Mask height', 0.02, 2, 0.8, [0.01, 3]),
  'mask.feather': { ...box('Feather', 'Mask softness', 0, 0.5, 0, [0, 0.5]), ...PERCENT, step: 0.005, mul: 200 },
  'mask.radius': { ...box('Roundness', 'Mask roundness', 0, 0.5, 0.1, [0, 0.5]), ...PERCENT, keys: false },
  'mask.rotation': { ...box('Rotation', 'Mask rotation', -360, 360, 0, [-3600, 3600]), step: 1, mul: 1, dec: 0, unit: '°', keys: false },

  volume: { label: 'Volume', kinds: [...FOOTAGE, 'sound'], keys: true, usual: 1, min: 0, max: VOLUME_MAX, ...PERCENT, holds: [0, VOLUME_MAX], of: { overlay: { usual: 0 } } },

  blur: {
    label: 'Blur',
    kinds: [...FOOTAGE, 'comp', 'adjust'],
    effect: 'blur',
    keys: true,
    usual: 0,
    min: 0,
    max: 1,
    ...PERCENT,
    holds: [0, 1, 4],
    spare: true,
    only: 'Only clips, pictures and adjustment layers can blur.',
  },
  blurEdge: {
    label: 'Soft edge',
    kinds: [...FOOTAGE, 'comp'],
    effect: 'blur',
    usual: 0,
    min: 0,
    max: 1,
    ...PERCENT,
    holds: [0, 1, 3],
    spare: true,
    only: 'Only clips and pictures can have a soft edge.',
    wrong: 'blurEdge must be a number from 0 to 1.',
  },

  speed: { label: 'Speed', kinds: [...FOOTAGE, 'sound'], usual: 1, min: SPEED_MIN, max: SPEED_MAX, holds: [SPEED_MIN, SPEED_MAX] },
  strength: { label: 'Strength', kinds: ['adjust'], usual: 1, min: 0, max: 1, ...PERCENT, holds: [0, 1], wrong: "An adjustment layer's strength must be 0 to 1." },
  size: { label: 'Text size', kinds: ['title'], usual: 1, min: 0.4, max: 2.5, ...PERCENT, takes: [0.2, 4] },
  w: { label: 'Width', kinds: ['shape'], usual: 0.4, min: 0.02, max: 2, ...FINE, holds: [0.005, 4] },
  h: { label: 'Height', kinds: ['shape'], usual: 0.25, min: 0.02, max: 2, ...FINE, holds: [0.005, 4] },
  radius: { label: 'Roundness', kinds: ['shape'], usual: 0.12, min: 0, max: 0.5, ...PERCENT, holds: [0, 0.5] },
  fadeIn: { label: 'Fade in', kinds: ['sound'], usual: 0, min: 0, max: 10, step: 0.1, dec: 1, unit: ' s', takes: TIME },
  fadeOut: { label: 'Fade out', kinds: ['sound'], usual: 0, min: 0, max: 10, step: 0.1, dec: 1, unit: ' s', takes: TIME },
  start: { label: 'Start', kinds: PLACED, usual: 0, min: 0, max: 3600, ...SECONDS, takes: TIME },
  duration: { label: 'Duration', kinds: PLACED, usual: 3, min: 0.1, max: 3600, ...SECONDS, takes: [0.05, LONGEST], of: { title: { min: 0.2, takes: [0.1, LONGEST] }, comp: { min: LIMITS.minLength, max: LIMITS.maxLength, takes: [LIMITS.minLength, LIMITS.maxLength] } } },
  in: { label: 'Start in file', kinds: ['overlay', 'sound'], usual: 0, min: 0, ...SECONDS, takes: TIME },
};

const ROWS = Object.entries(ITEM_FIELDS);
const namesOf = (test) => ROWS.filter(([, row]) => test(row)).map(([name]) => name);

/** The properties that take keyframes. */
export const KEYED_FIELDS = namesOf((row) => row.keys);

/** What is stored only while it is not 0. */
export const SPARE_FIELDS = namesOf((row) => row.spare);

/** The properties of an effect that take keyframes. */
export const effectKeyProps = (effect) => namesOf((row) => row.keys && row.effect === effect);

/** The numbers that an item of that kind has, but for those inside its crop and its mask. */
export const numbersOf = (type) =>
  namesOf((row) => row.kinds.includes(type)).filter((name) => !name.includes('.'));

/** The row of a property for one kind of item. */
export function fieldOf(name, type) {
  const { of, ...row } = ITEM_FIELDS[name];
  return { ...row, ...of?.[type] };
}

/** The least and the most that an operation can give it; without a type, for a keyframe of any item. */
export function rangeOf(name, type) {
  const { takes, holds, min, max } = fieldOf(name, type);
  return (takes ?? holds ?? [min, max]).slice(0, 2);
}

/**
 * What somebody wrote, as a number within a range; a text of digits counts, since people type them on a
 * command line. Anything else is refused, under the `name` by which it was asked for.
 */
export function readNumber(v, name, least, most) {
  const n = typeof v === 'number' || (typeof v === 'string' && v.trim()) ? Number(v) : NaN;
  if (n >= least && n <= most) return n;
  return refuse(`"${name}" must be a number from ${least} to ${most}.`);
}

/** The same for a number of an item. */
export const readField = (name, type, v, asked = name) =>
  readNumber(v, asked, ...rangeOf(name, type));

const ANY = [-Infinity, Infinity];

/** A number as a project keeps it. */
export function cleanField(name, v) {
  const { usual, holds = ANY } = ITEM_FIELDS[name];
  const n = typeof v === 'boolean' ? usual : clampNum(v, holds[0], holds[1], usual);
  return holds.length < 3 ? n : roundTo(n, holds[2]);
}

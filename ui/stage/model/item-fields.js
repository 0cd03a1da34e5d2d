// The numbers of an item that a person sets, a row each. Cleaning, checks, keyframes, effects and the
// sliders of every panel read them here.
import { SPEED_MAX, SPEED_MIN, VOLUME_MAX } from './limits.js';
import { clampNum, roundTo } from './numbers.js';

const FOOTAGE = ['clip', 'overlay'];
const VISUAL = [...FOOTAGE, 'title', 'shape', 'comp'];
const PLACED = ['overlay', 'title', 'shape', 'comp', 'sound', 'adjust'];

const PERCENT = { step: 0.01, mul: 100, unit: '%' };
const FINE = { step: 0.005, mul: 100, dec: 1, unit: '%' };
const SECONDS = { step: 0.05, dec: 2, unit: ' s' };

const side = (label) => ({
  label,
  kinds: FOOTAGE,
  effect: 'crop',
  keys: true,
  usual: 0,
  min: 0,
  max: 0.95,
  ...FINE,
});
const box = (label, min, max, usual) => ({
  label,
  kinds: VISUAL,
  effect: 'mask',
  keys: true,
  usual,
  min,
  max,
  ...FINE,
});

/**
 * By the name of the property: "crop.l" is the member l of `crop`.
 *
 * `label`, `min`, `max`, `step`, `mul`, `dec` and `unit` are those of its slider, `usual` holds when
 * nothing is set, `kinds` has it. `keys`: it takes keyframes. `effect`: the effect that it belongs to,
 * with which it is switched off, copied and taken away. `holds` [least, most, decimals] is what a
 * project keeps of it, and `spare` says that it is not stored while it is 0. `only` and `wrong` are what
 * a check says of a kind that has none and of a bad number. A kind with numbers of its own has them
 * under `of`.
 */
// prettier-ignore
export const ITEM_FIELDS = {
  x: { label: 'Position X', kinds: VISUAL, keys: true, usual: 0, min: -1, max: 1, ...FINE },
  y: { label: 'Position Y', kinds: VISUAL, keys: true, usual: 0, min: -1, max: 1, ...FINE, of: { title: { usual: 0.22, min: 0.05, max: 0.95 } } },
  scale: { label: 'Scale', kinds: VISUAL, keys: true, usual: 1, min: 0.05, max: 4, ...PERCENT },
  rotation: { label: 'Rotation', kinds: VISUAL, keys: true, usual: 0, min: -360, max: 360, step: 1, unit: '°' },
  opacity: { label: 'Opacity', kinds: VISUAL, keys: true, usual: 1, min: 0, max: 1, ...PERCENT, holds: [0, 1] },

  'crop.l': side('Left'),
  'crop.t': side('Top'),
  'crop.r': side('Right'),
  'crop.b': side('Bottom'),

  'mask.x': box('Position X', -0.5, 1.5, 0.5),
  'mask.y': box('Position Y', -0.5, 1.5, 0.5),
  'mask.w': box('Width', 0.02, 2, 0.8),
  'mask.h': box('Height', 0.02, 2, 0.8),
  'mask.feather': { ...box('Feather', 0, 0.5, 0), ...PERCENT, step: 0.005, mul: 200 },
  'mask.radius': { ...box('Roundness', 0, 0.5, 0.1), ...PERCENT, keys: false },

  volume: { label: 'Volume', kinds: [...FOOTAGE, 'sound'], keys: true, usual: 1, min: 0, max: VOLUME_MAX, ...PERCENT, of: { overlay: { usual: 0 } } },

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

  speed: { label: 'Speed', kinds: [...FOOTAGE, 'sound'], usual: 1, min: SPEED_MIN, max: SPEED_MAX },
  strength: { label: 'Strength', kinds: ['adjust'], usual: 1, min: 0, max: 1, ...PERCENT, holds: [0, 1] },
  size: { label: 'Text size', kinds: ['title'], usual: 1, min: 0.4, max: 2.5, ...PERCENT },
  w: { label: 'Width', kinds: ['shape'], usual: 0.4, min: 0.02, max: 2, ...FINE, holds: [0.005, 4] },
  h: { label: 'Height', kinds: ['shape'], usual: 0.25, min: 0.02, max: 2, ...FINE, holds: [0.005, 4] },
  radius: { label: 'Roundness', kinds: ['shape'], usual: 0.12, min: 0, max: 0.5, ...PERCENT, holds: [0, 0.5] },
  fadeIn: { label: 'Fade in', kinds: ['sound'], usual: 0, min: 0, max: 10, step: 0.1, dec: 1, unit: ' s' },
  fadeOut: { label: 'Fade out', kinds: ['sound'], usual: 0, min: 0, max: 10, step: 0.1, dec: 1, unit: ' s' },
  start: { label: 'Start', kinds: PLACED, usual: 0, min: 0, max: 3600, ...SECONDS },
  duration: { label: 'Duration', kinds: PLACED, usual: 3, min: 0.1, max: 3600, ...SECONDS, of: { title: { min: 0.2 }, comp: { min: 0.2 } } },
  in: { label: 'Start in file', kinds: ['overlay', 'sound'], usual: 0, min: 0, ...SECONDS },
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

const ANY = [-Infinity, Infinity];

/** A number as a project keeps it. */
export function cleanField(name, v) {
  const { usual, holds = ANY } = ITEM_FIELDS[name];
  const n = typeof v === 'boolean' ? usual : clampNum(v, holds[0], holds[1], usual);
  return holds.length < 3 ? n : roundTo(n, holds[2]);
}

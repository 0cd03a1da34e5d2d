// What the Motion screens show and in which words, and how long the flags are that mark Motion on the
// timeline. No page needed.
import { MOTION_TYPES } from '../../stage/model/catalog.js';
import { layersOf, mainTrack, trackLabel } from '../../stage/model/layers.js';
import { roundTo } from '../../stage/model/numbers.js';
import { DUR_MAX, DUR_MIN, presetDefaults } from '../../stage/motion.js';

export const ALL = 'All';
export const FAVOURITES = 'Favourites';
export const SIDE_WORD = { in: 'In', out: 'Out', loop: 'Loop' };
const NO_SELECTION_HINT = 'Select text, a shape or a clip first.';

/** Why nothing that is picked can have motion. */
export function noTargetHint(project, refs) {
  if (!refs.some(({ type }) => type === 'clip')) return NO_SELECTION_HINT;
  const main = trackLabel(mainTrack(project, 'video'));
  const other = layersOf(project).findLast(({ kind, main: own }) => kind === 'video' && !own);
  const to = other ? trackLabel(other) : 'a new video layer';
  return `Clips on ${main} have transitions. Move this one to ${to} to give it motion.`;
}
export const TEXT_ONLY_HINT = 'Text animations work on text only.';
export const DIFFERENT = 'Different in each';
const MAIN_CLIP =
  'The main video has transitions instead. Put the clip on a video layer to give it motion.';
const NO_MOTION = 'This item has no motion. Select text, a shape or a clip.';

const items = (n) => (n === 1 ? '1 item' : `${n} items`);

// --- The list of presets -------------------------------------------------------------------------------

export function filterPresets(presets, { query = '', group = ALL, side, favourites = [] }) {
  const words = query.toLowerCase().split(/\s+/).filter(Boolean);
  return presets.filter((preset) => {
    const text = `${preset.label} ${preset.group} ${preset.id}`.toLowerCase();
    const listed =
      group === ALL ||
      (group === FAVOURITES ? favourites.includes(preset.id) : preset.group === group);
    return (!side || preset.sides.includes(side)) && listed && words.every((w) => text.includes(w));
  });
}

/** The groups that have a preset for a side, in the order of `order`. */
export function groupsOf(presets, side, order) {
  const found = new Set(presets.filter(({ sides }) => sides.includes(side)).map((p) => p.group));
  return [...order.filter((group) => found.delete(group)), ...found];
}

// --- What presets go on --------------------------------------------------------------------------------

/** The picked items that can move. */
export const carriers = (refs) => refs.filter(({ type }) => MOTION_TYPES.includes(type));

/** Why an item of a kind can not have a preset; empty when it can. */
export function refusalFor(preset, type) {
  if (type === 'clip') return MAIN_CLIP;
  if (!MOTION_TYPES.includes(type)) return NO_MOTION;
  return preset?.text && type !== 'title' ? TEXT_ONLY_HINT : '';
}

/** {ok, skipped, why}: the items that take a preset, the others, and the first refusal. */
export function targetsFor(refs, preset) {
  const ok = refs.filter(({ type }) => !refusalFor(preset, type));
  const skipped = refs.filter(({ type }) => refusalFor(preset, type));
  return { ok, skipped, why: skipped.length ? refusalFor(preset, skipped[0].type) : '' };
}

/** The settings that all presets of several items have on a side. */
export function commonControls(presets, side) {
  const every = (has) => presets.length > 0 && presets.every(has);
  const loop = side === 'loop';
  return {
    speed: presets.length > 0,
    ease: presets.length > 0 && !loop,
    dir: !loop && every(({ dirs }) => dirs),
    amount: every(({ amount }) => amount !== false),
    stagger: !loop && every(({ text }) => text),
  };
}

/** The side that a preset starts with; `dir` is the direction picked on its card. */
export const motionFromPreset = (preset, side, { dir } = {}) => ({
  ...presetDefaults(preset.id, side),
  ...(dir && preset.dirs && side !== 'loop' && { dir }),
});

// --- Words ---------------------------------------------------------------------------------------------

export function appliedMessage(label, side, n, skipped = 0) {
  const how = { in: 'to', out: 'to the end of', loop: 'as a loop to' }[side];
  const done = `Added ${label} ${how} ${items(n)}.`;
  if (!skipped) return done;
  const left = skipped === 1 ? '1 item was' : `${skipped} items were`;
  return `${done} ${left} left out: ${TEXT_ONLY_HINT[0].toLowerCase()}${TEXT_ONLY_HINT.slice(1)}`;
}
export const clearedMessage = (side, n) =>
  side === 'all' ? `Took all motion off ${items(n)}.` : `Took the ${side} motion off ${items(n)}.`;
const HOW = { in: 'they come in', out: 'they leave', loop: 'they keep moving' };
const HOW_ONE = { in: 'it comes in', out: 'it leaves', loop: 'it keeps moving' };
export const targetLine = (n, side) =>
  `${items(n)} selected. A click sets how ${n === 1 ? HOW_ONE[side] : HOW[side]}.`;

/** What stands for the presets of one side of several items. */
export function presetButtonText(ids, presets) {
  if (ids.some((id) => id !== ids[0])) return DIFFERENT;
  return presets.find(({ id }) => id === ids[0])?.label ?? 'None';
}

// --- Flags on the timeline -----------------------------------------------------------------------------

const LEAST = 6; // px
const MOST = 0.9; // of the item, both flags together

/** Pixels {in, out} of the flags of an item `itemLen` seconds long. */
export function flagWidths(motion, itemLen, pps) {
  const width = (side) => (side ? Math.max(LEAST, side.dur * pps) : 0);
  const widths = [width(motion.in), width(motion.out)];
  const room = itemLen * pps * MOST;
  const sum = widths[0] + widths[1];
  const k = sum > room ? room / sum : 1;
  const [a, b] = widths.map((w) => roundTo(w * k, 1));
  return { in: a, out: b };
}

/** The length of a side after its flag's inner edge was dragged by `dx` px. */
export function flagDrag(side, startDur, dx, pps, otherDur, itemLen) {
  const wanted = startDur + ((side === 'in' ? 1 : -1) * dx) / pps;
  const most = Math.min(DUR_MAX, Math.max(DUR_MIN, itemLen - otherDur));
  return roundTo(Math.min(Math.max(wanted, DUR_MIN), most), 2);
}

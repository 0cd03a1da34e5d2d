// Giving items Motion: every function is one undo step. Also what the page remembers about Motion: the
// copied one, the choice for the next text, and the favourites.
import { motionOf, motionTimes, presetById } from '../../stage/motion.js';
import { Emitter } from '../emitter.js';
import { span } from '../items/item-api.js';
import { tryEdit } from '../panel-kit.js';
import { getSetting, setSetting } from '../settings.js';
import { M } from '../stage-api.js';
import { toast } from '../ui.js';
import {
  TEXT_ONLY_HINT,
  appliedMessage,
  carriers,
  clearedMessage,
  motionFromPreset,
  targetsFor,
} from './motion-ui-model.js';

export const SIDES = ['in', 'out', 'loop'];
const UNDONE = 'Use Undo in the timeline bar to step back.';

/** The full sides {in, out, loop} of an item, each null where it has none. */
export const motionAt = (S, { type, id }) => motionOf(S.itemOf(type, id) ?? {});

/** The frame nearest to the playhead in which all of an item stands still. */
export function readableAt(S, ref) {
  const { start, dur } = span(S, ref.type, S.itemOf(ref.type, ref.id));
  const { inD, outD } = motionTimes(motionAt(S, ref), dur);
  const first = Math.ceil((start + inD) * S.fps - 0.05) / S.fps;
  return Math.max(first, Math.min(S.time, start + dur - outD - 1 / S.fps));
}

const has = (S, ref, side) =>
  side === 'all' ? SIDES.some((one) => motionAt(S, ref)[one]) : !!motionAt(S, ref)[side];
export const carrierRefs = (S) => carriers(S.selection);
export const withMotion = (S, refs, side = 'all') => refs.filter((ref) => has(S, ref, side));

/** Tells what was done; "Undo" steps back only while that is still the last step. */
export function toldWithUndo(S, text, label) {
  const run = () => (S.lastUndoLabel === label ? S.undo() : toast(UNDONE));
  toast(text, { kind: 'ok', action: { label: 'Undo', run } });
}

export const applyPreset = (S, refs, side, preset, opts) =>
  tryEdit(S, `Add ${preset.label}`, (project) =>
    M.setMotion(project, refs, side, motionFromPreset(preset, side, opts)),
  );

const removeLabel = (side) => (side === 'all' ? 'Remove motion' : `Remove ${side} motion`);

/** Takes a side, or "all", off the items that have it; answers how many there were. */
export function clearSide(S, refs, side) {
  const moving = withMotion(S, refs, side);
  const sides = side === 'all' ? SIDES : [side];
  const clear = (project) => sides.forEach((one) => M.setMotion(project, moving, one, null));
  return moving.length && tryEdit(S, removeLabel(side), clear) ? moving.length : 0;
}

/** Puts a preset on the items that take it, and says which; false when none does. */
export function givePreset(S, refs, preset, side, dir) {
  const { ok, skipped, why } = targetsFor(refs, preset);
  if (!ok.length) toast(why);
  if (!ok.length || !applyPreset(S, ok, side, preset, { dir })) return false;
  const text = appliedMessage(preset.label, side, ok.length, skipped.length);
  toldWithUndo(S, text, `Add ${preset.label}`);
  return true;
}

/** The same as `clearSide`, and says so. */
export function takeSide(S, refs, side) {
  const n = clearSide(S, refs, side);
  if (n) toldWithUndo(S, clearedMessage(side, n), removeLabel(side));
  return n;
}

/**
 * Changes settings of a side on every item that has it; `patch` may be a function of the side as it is.
 * Edits with the same `key` shortly after one another are one step.
 */
export function patchSide(S, refs, side, patch, { label = 'Change motion', ...opts } = {}) {
  return tryEdit(
    S,
    label,
    (project) => {
      for (const ref of refs) {
        const now = motionAt(S, ref)[side];
        const change = typeof patch === 'function' ? now && patch(now) : patch;
        if (now) M.setMotion(project, [ref], side, { ...now, ...change });
      }
    },
    { src: 'insp', ...opts },
  );
}

// --- Copying -------------------------------------------------------------------------------------------

let held = null;
export const hasHeldMotion = () => !!held;

export function copyMotion(S, { id }) {
  const copy = M.copyMotion(S.project, id);
  held = copy ?? held;
  return !!copy;
}

/**
 * Gives the items the copied Motion; a side that it lacks is taken away. Text animations stay off what is no
 * text. Answers how many items got something.
 */
export function pasteMotion(S, refs) {
  const fits = ({ type }, side) => type === 'title' || !presetById(held[side]?.id)?.text;
  const able = refs.filter((ref) => SIDES.some((side) => held[side] && fits(ref, side)));
  if (!able.length) {
    toast(TEXT_ONLY_HINT);
    return 0;
  }
  const done = tryEdit(S, 'Paste motion', (project) => {
    for (const side of SIDES) {
      const takes = able.filter((ref) => fits(ref, side));
      if (takes.length) M.setMotion(project, takes, side, held[side] ?? null);
    }
  });
  return done ? able.length : 0;
}

// --- The next text -------------------------------------------------------------------------------------

const changes = new Emitter();
const next = {}; // by side: its motion, or null for none
let choosing = false;

/** Tells when the choice for the next text, or whether there is one to make, changes. */
export const onMemory = (fn) => changes.on('memory', fn);
export const isChoosing = () => choosing;
export function setChoosing(on) {
  if (choosing === on) return;
  choosing = on;
  changes.emit('memory');
}
export function rememberMotion(side, motion) {
  next[side] = motion;
  changes.emit('memory');
}
export const rememberedSide = (side) => next[side];
/** What the choice means for a new text. */
export function rememberedMotion() {
  const chosen = SIDES.filter((side) => next[side]).map((side) => [side, next[side]]);
  return {
    ...(next.in !== undefined && { anim: 'none' }),
    ...(next.out !== undefined && { animOut: 'none' }),
    ...(chosen.length && { motion: structuredClone(Object.fromEntries(chosen)) }),
  };
}

// --- Favourites ----------------------------------------------------------------------------------------

const SETTING = 'motion.favourites';

/** Ids in the order in which they were starred. */
export function favourites() {
  const stored = getSetting(SETTING, []);
  return Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : [];
}
export const isFavourite = (id) => favourites().includes(id);
export const onFavouriteChange = (fn) => changes.on('favourites', fn);
export function toggleFavourite(id) {
  const list = favourites();
  const on = !list.includes(id);
  setSetting(SETTING, on ? [...list, id] : list.filter((one) => one !== id));
  changes.emit('favourites');
  return on;
}

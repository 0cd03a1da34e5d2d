// What main clips show at their cuts, for whoever draws them.
import { cleanTransition } from '../transitions.js';
import { EFFECTS } from './catalog.js';
import { clampNum } from './numbers.js';
import { clipGap } from './time.js';

/** The transition into a main clip; null for a plain cut, the first clip and one after a gap. */
export function clipTransition(project, index) {
  const clip = index > 0 ? project.clips[index] : null;
  const stored = clip?.transition;
  if (!stored?.type || stored.type === 'none' || clipGap(clip)) return null;
  if (typeof stored.duration === 'number' && stored.duration <= 0) return null;
  const transition = cleanTransition(stored);
  return transition?.duration > 0 ? transition : null;
}

/** A main clip's motion effect, or null. */
export function clipEffect(clip) {
  const type = clip.effect?.type === 'slow-zoom' ? 'slow-zoom-in' : clip.effect?.type;
  const effect = EFFECTS.find((entry) => entry.id === type && entry.id !== 'none');
  if (!effect) return null;
  return { type, amount: clampNum(clip.effect.amount, -Infinity, Infinity, effect.amount) };
}

const ZOOMS = {
  'slow-zoom-in': (amount, share) => 1 + amount * share,
  'slow-zoom-out': (amount, share) => 1 + amount * (1 - share),
  'punch-in': (amount, share) => 1 + amount + 0.12 * amount * share,
};

/** How much a motion effect enlarges its clip when a share (0 to 1) of its way is done; 1 for the others. */
export const effectZoom = (effect, share) => ZOOMS[effect?.type]?.(effect.amount, share) ?? 1;

/** Which lane each item takes when items that play together must not share one. */
export function assignLanes(items, base) {
  const ends = [];
  const lanes = new Map();
  for (const item of [...items].sort((a, b) => a.start - b.start)) {
    let lane = ends.findIndex((end) => end <= item.start + 1e-6);
    if (lane < 0) lane = ends.length;
    ends[lane] = item.start + item.duration;
    lanes.set(item.id, base + lane);
  }
  return lanes;
}

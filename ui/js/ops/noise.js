// Less background noise: the sound is cleaned first, then the items take the cleaned copy.
import { api } from '../api.js';
import { copiesFor, prepareCopies } from '../color/look-ops.js';
import { M } from '../stage-api.js';
import { hasSound } from './items.js';

export const NOISE_LEVELS = [
  ['off', 'Off'],
  ['light', 'Light'],
  ['medium', 'Medium'],
  ['strong', 'Strong'],
];

/** The clean-up under way: {ids, level, pct, shown, jobId, cancelled}, or null. */
export let noiseRun = null;
/** The last failure: {ids, msg}, or null. */
export let noiseError = null;

/** The items among `refs` whose sound can be cleaned, as {type, id, item}. */
export const noiseTargets = (S, refs) =>
  refs
    .filter(({ type }) => ['clip', 'overlay', 'audio'].includes(type))
    .map(({ type, id }) => ({ type, id, item: S.itemOf(type, id) }))
    .filter(({ item }) => {
      if (!item || item.nest || item.kind === 'sfx' || item.pack) return false;
      const media = S.media(item.media);
      return !!media?.name && hasSound(media);
    });

/** The level that the targets share; "" when they differ. */
export function noiseLevelOf(targets) {
  const levels = new Set(targets.map(({ item }) => item.denoise || 'off'));
  return levels.size > 1 ? '' : ([...levels][0] ?? 'off');
}

export const noiseBusyFor = (targets) =>
  !!noiseRun && targets.some(({ id }) => noiseRun.ids.has(id));

export async function setNoise(S, refs, level) {
  const targets = noiseTargets(S, refs);
  if (!targets.length || noiseRun) return;
  const ids = new Set(targets.map(({ id }) => id));
  const run = { ids, level, pct: 0, shown: true, jobId: null, cancelled: false };
  noiseError = null;
  try {
    const needs =
      level === 'off'
        ? []
        : copiesFor(
            S,
            targets.map(({ item }) => item),
            { denoise: level },
          );
    if (needs.length) {
      noiseRun = run;
      S.emit('noise');
      await prepareCopies(S, needs, run, () => S.emit('noise'));
    }
    const left = targets.filter(({ type, id }) => S.itemOf(type, id));
    if (left.length) {
      S.edit(
        'Reduce background noise',
        (project) => {
          for (const { id } of left) M.setDenoise(project, id, level);
        },
        { src: 'insp-struct' },
      );
    }
  } catch (error) {
    if (!error.cancelled) {
      const msg = error.message || 'The sound could not be cleaned. Please try again.';
      noiseError = { ids, msg };
    }
  } finally {
    noiseRun = null;
    S.emit('noise');
  }
}

export function cancelNoise(S) {
  if (!noiseRun) return;
  noiseRun.cancelled = true;
  if (noiseRun.jobId) api('jobs.cancel', { id: noiseRun.jobId }).catch(() => {});
  S.emit('noise');
}

export function clearNoiseError(S) {
  noiseError = null;
  S.emit('noise');
}

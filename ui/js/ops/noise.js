// Less background noise: the sound is cleaned first, then the items take the cleaned copy.
import { Waiting } from '../copies/waiting.js';
import { M } from '../stage-api.js';
import { hasSound } from './items.js';
import { stepLater } from './step.js';

export const NOISE_LEVELS = [
  ['off', 'Off'],
  ['light', 'Light'],
  ['medium', 'Medium'],
  ['strong', 'Strong'],
];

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

/** Less noise in the open project `S`; `copies` is its keeper of copies. */
export function attachNoise(S, copies) {
  const waiting = new Waiting(S, copies, 'noise');
  return {
    waiting,
    /** Gives the items a level, once their sound is cleaned. */
    async set(refs, level) {
      const targets = noiseTargets(S, refs);
      if (!targets.length) return;
      const change = (project) => {
        for (const { id } of targets) if (M.findItem(project, id)) M.setDenoise(project, id, level);
      };
      const ids = targets.map(({ id }) => id);
      const ready = waiting.copies(ids, level, change);
      await stepLater(S, ready, 'Reduce background noise', change, {
        early: true,
        src: 'insp-struct',
      });
    },
  };
}

// Muted layers when items go into another timeline: what they kept silent beside something heard stays so there.
import { itemsOf } from './items.js';
import { trackById, trackLabel, tracksOfKind } from './layers.js';
import { openNest } from './sequences.js';
import { linkedSounds, settleSounds } from './sounds.js';

/** All that sounds, each with its id and the audio layer that carries it. */
export const soundsOf = (project) => [...linkedSounds(project), ...itemsOf(project, 'sound')];

/** The ids of the items that a muted layer keeps silent. */
export const mutedIds = (project) =>
  new Set(
    soundsOf(project)
      .filter(({ track }) => trackById(project, track)?.muted)
      .map(({ id }) => id),
  );

/** Mutes the layers that carry nothing but what was `muted` where it came from, by its ids. */
export function muteAgain(project, muted) {
  if (!muted.size) return;
  settleSounds(project);
  const all = soundsOf(project);
  for (const layer of tracksOfKind(project, 'audio')) {
    const own = all.filter(({ track }) => track === layer.id);
    if (own.length && own.every(({ id }) => muted.has(id))) layer.muted = true;
  }
}

/**
 * A new sequence, shown by an item, is heard as what went into it, of which `muted` was silent: layers are muted inside
 * instead of the one that carries the whole. Where that one keeps others silent, it stays as it is.
 */
export function muteInside(project, shown, muted) {
  if (muted.size) settleSounds(project); // a new layer finds the one that carries its sound
  const inner = openNest(project, shown.nest);
  const isSilent = soundsOf(inner).every(({ id }) => muted.has(id));
  const all = soundsOf(project);
  const layer = trackById(project, all.find(({ id }) => id === shown.id)?.track);
  const isNeeded = all.some(({ id, track }) => track === layer?.id && id !== shown.id);
  if (layer?.muted && (isSilent || isNeeded)) return;
  delete layer?.muted;
  muteAgain(inner, muted);
}

/** Tells of a new sequence that the layer which carries it is muted, or answers "". */
export function silentNote(project, shown) {
  const sound = soundsOf(project).find(({ id }) => id === shown.id);
  const layer = trackById(project, sound?.track);
  return layer?.muted ? `The new sequence is silent: "${trackLabel(layer)}" is muted.` : '';
}

// When the caption tabs and caption rows come alive.
import { holdsCaptions } from '../../stage/captions-used.js';

export const CAPTIONS_HINT = 'Use Auto captions first';
/** The tabs that wait for captions. */
export const CAPTION_TABS = ['captions', 'captionset'];

export const seqIdOf = (project) => project.seqId ?? 'main';

/** `job`: the id of the sequence that captions are being made for. */
export const sequenceHasCaptions = (project, job) =>
  project.captionsUsed === true || job === seqIdOf(project) || holdsCaptions(project);
export const hasCaptions = (S) => sequenceHasCaptions(S.project, S.captionsJob);

/** The layers on show: without the caption layers while `on` is false. */
export const shownTracks = (project, on) =>
  (project.tracks ?? []).filter((track) => on || track.kind !== 'captions');

/** A place among the shown layers as a place among all; layer `id` is counted in neither. */
export function fullPlace(project, shown, id, place) {
  const all = (project.tracks ?? []).filter((track) => track.id !== id);
  const next = shown.filter((track) => track.id !== id)[place];
  const at = next ? all.findIndex((track) => track.id === next.id) : -1;
  return at < 0 ? all.length : at;
}

/** `id` when usable, else the nearest usable tab before it, else after it, else "". */
export function neighbourTab(ids, isOff, id) {
  const at = ids.indexOf(id);
  if (at >= 0 && !isOff(id)) return id;
  const usable = (tab) => !isOff(tab);
  const before = ids.slice(0, Math.max(0, at)).findLast(usable);
  return before ?? ids.slice(at + 1).find(usable) ?? '';
}

/** The next usable tab in direction `d` (1 or -1), going round; `id` when there is none. */
export function stepTab(ids, isOff, id, d) {
  const at = ids.indexOf(id);
  for (let i = 1; i <= ids.length; i++) {
    const tab = ids[(((at + i * d) % ids.length) + ids.length) % ids.length];
    if (!isOff(tab)) return tab;
  }
  return id;
}

// How captions on screen map to the words and layers of the project.
import { M } from './stage-api.js';
import { lockMessage } from './tracks.js';

const cache = new WeakMap();

/** All captions of the open sequence. */
export function groups(S) {
  const known = cache.get(S);
  if (known?.rev === S.rev && known.project === S.project) return known.list;
  const list = M.captionGroups(S.project);
  cache.set(S, { rev: S.rev, project: S.project, list });
  return list;
}

export const groupById = (S, id) => groups(S).find((group) => group.id === id) ?? null;

export const captionTracks = (S) =>
  (S.project.tracks ?? []).filter((track) => track.kind === 'captions');

/** The lock sentence of the first locked layer of the given captions (of all without any), or "". */
export function lockedText(S, on) {
  const wanted = [on ?? []].flat();
  const layers = wanted.length
    ? wanted.map((entry) => (entry.kind === 'captions' ? entry.id : S.trackOf('caption', entry.id)))
    : captionTracks(S).map((track) => track.id);
  const locked = captionTracks(S).find((track) => track.locked && layers.includes(track.id));
  return locked ? lockMessage(S.project, locked.id) : '';
}

/** Turns off every source word of the given captions. */
export function turnOff(project, list) {
  const ids = new Set(list.flatMap((group) => group.source));
  for (const word of project.captions?.words ?? []) if (ids.has(word.id)) word.off = true;
}

// Named moments of a timeline, always sorted by time.
import { cleanLabel, put } from './clean-items.js';
import { uid } from './ids.js';
import { clampNum, roundMs } from './numbers.js';
import { refuse } from './refuse.js';

const moment = (t) => roundMs(clampNum(t, 0, Infinity, 0));
const sort = (project) => project.markers.sort((a, b) => a.t - b.t);

export function addMarker(project, t, name = '', label) {
  const marker = { id: uid('mk'), t: moment(t), name: String(name ?? '').toWellFormed() };
  put(marker, 'label', cleanLabel(label));
  project.markers = [...(project.markers ?? []), marker];
  sort(project);
  return marker;
}

export function moveMarker(project, id, t) {
  const marker = (project.markers ?? []).find((m) => m.id === id);
  if (!marker) refuse(`There is no marker "${id}".`);
  marker.t = moment(t);
  sort(project);
  return marker;
}

/** Whether there was such a marker to remove. */
export function removeMarker(project, id) {
  const kept = (project.markers ?? []).filter((m) => m.id !== id);
  if (kept.length === (project.markers ?? []).length) return false;
  project.markers = kept;
  return true;
}

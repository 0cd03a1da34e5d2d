// Finding what is about to be changed: it must exist and its layer must be open.
import { findItem } from './items.js';
import { mainLockReason, needTrack, trackLockReason } from './layers.js';
import { refuse } from './refuse.js';

export const needItem = (project, id) =>
  findItem(project, id) ?? refuse(`There is no item "${id}".`);

/** Refuses while a main layer is locked. */
export function openMain(project) {
  const locked = mainLockReason(project);
  if (locked) refuse(locked);
}

/** The layer with that id, which must be open. */
export function openTrack(project, id) {
  const track = needTrack(project, id);
  const locked = trackLockReason(project, id);
  if (locked) refuse(locked);
  return track;
}

/** The lock sentence of the layer that an item is on, or null. */
export const itemLockReason = (project, { type, item }) =>
  type === 'clip' ? mainLockReason(project) : trackLockReason(project, item.track);

/** Refuses unless the layer of an item that was found is open. */
export function checkOpen(project, found) {
  const locked = itemLockReason(project, found);
  if (locked) refuse(locked);
  return found;
}

/** `{type, item, list}` of an item that must exist and whose layer must be open. */
export const openItem = (project, id) => checkOpen(project, needItem(project, id));

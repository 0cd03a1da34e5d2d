// Finding an item that is about to be changed.
import { findItem } from './items.js';
import { mainLockReason, trackLockReason } from './layers.js';
import { refuse } from './refuse.js';

/** `{type, item, list}` of an item that must exist and whose layer must be open. */
export function openItem(project, id) {
  const found = findItem(project, id) ?? refuse(`There is no item "${id}".`);
  const locked =
    found.type === 'clip' ? mainLockReason(project) : trackLockReason(project, found.item.track);
  if (locked) refuse(locked);
  return found;
}

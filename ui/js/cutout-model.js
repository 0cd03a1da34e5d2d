// Remove background and its pop-out copies, as the page asks about them.
import { refuse } from '../stage/model/refuse.js';
import { M } from './stage-api.js';

export const isPopCopy = (item) => !!item?.cutout?.pop;
export const popSuffix = (item) => (isPopCopy(item) ? ' (pop out)' : '');

const together = (a, b) => a.id !== b.id && !!a.link && a.link === b.link && a.media === b.media;

export const popCopiesOf = (project, item) =>
  (project.overlays ?? []).filter((other) => isPopCopy(other) && together(other, item));

/** The clip or picture that a pop-out copy came from, or null. */
export const popSourceOf = (project, copy) =>
  [...(project.clips ?? []), ...(project.overlays ?? [])].find(
    (item) => !isPopCopy(item) && together(item, copy),
  ) ?? null;

/** Removes pop-out copies alone; their clip stays. Answers {removed, original}. */
export function removePopOut(project, item) {
  const source = isPopCopy(item) ? popSourceOf(project, item) : item;
  const copies = isPopCopy(item) ? [item] : popCopiesOf(project, item);
  for (const copy of copies) {
    const lock = M.trackLockReason(project, copy.track);
    if (lock) refuse(lock);
  }
  const removed = copies.map((copy) => copy.id);
  project.overlays = project.overlays.filter((overlay) => !removed.includes(overlay.id));
  M.dropLoneTies(project);
  return { removed, original: source?.id ?? null };
}

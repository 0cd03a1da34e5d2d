// "Pop out of the card": which item can, how its copy is found and taken away. No page needed.
import { cardOf, drawnItem } from '../../stage/model/drawn.js';
import { refuse } from '../../stage/model/refuse.js';
import { M } from '../stage-api.js';
import { WORDS } from './words.js';

export const isPopCopy = (item) => !!item?.cutout?.pop;
export const popSuffix = (item) => (isPopCopy(item) ? WORDS.popSuffix : '');

export const popCopiesOf = (project, item) =>
  (project.overlays ?? []).filter(
    (other) =>
      isPopCopy(other) &&
      other.id !== item.id &&
      !!item.link &&
      other.link === item.link &&
      other.media === item.media,
  );

/** The clip or picture that a pop-out copy came from, or null. */
export const popSourceOf = (project, copy) => cardOf(project, copy)?.item ?? null;

const PICTURES = 'Pop out works on a video clip or picture.';

function whyNot(project, type, item) {
  if (item.nest)
    return 'Pop out does not work on a sequence. Use it on a clip inside the sequence.';
  const kind = project.media?.find(({ id }) => id === item.media)?.kind;
  if (kind !== 'video' && kind !== 'image') return PICTURES;
  const { mask } = drawnItem(item);
  if (!mask)
    return item.mask
      ? 'The mask is switched off. Turn it on first, then use Pop out.'
      : 'Add a mask first. Pop out needs a card shape for the person to come out of.';
  if (mask.invert)
    return 'Pop out needs a mask that shows the inside. Turn off Invert on the mask first.';
  if (item.mode === 'card' || item.mode === 'top')
    return 'Pop out works on a clip or picture that fills the frame. Set its shape to Full and give it a mask for the card.';
  if (item.reverse) return 'Pop out does not work on a clip that plays backwards.';
  return type === 'clip' ? M.mainLockReason(project) : M.trackLockReason(project, item.track);
}

/**
 * The one item among picked {type, id, item} that "Pop out of the card" is about: what is linked to it is
 * picked along with it. Null for several.
 */
export function popTarget(items) {
  const pictures = items.filter(({ type }) => type === 'clip' || type === 'overlay');
  const cards = pictures.filter(({ item }) => !isPopCopy(item));
  const [one, ...others] = cards.length ? cards : pictures.length ? pictures : items;
  return one && !others.length ? one : null;
}

/** What "Pop out of the card" does with an item: {mode: "pop"}, {mode: "remove", copies} or a reason. */
export function popOutState(project, type, item) {
  if (!item || (type !== 'clip' && type !== 'overlay')) return { mode: 'no', reason: PICTURES };
  const copies = isPopCopy(item) ? [item] : popCopiesOf(project, item);
  if (copies.length) return { mode: 'remove', copies: copies.map(({ id }) => id) };
  const reason = whyNot(project, type, item);
  return reason ? { mode: 'no', reason } : { mode: 'pop' };
}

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

/** The mark of Remove background on the timeline: {title, off}, or null. */
export function effectMark(item) {
  if (!item.cutout || item.cutout.on === false) return null;
  const off = !!item.fxOff?.includes('cutout');
  const title = isPopCopy(item)
    ? off
      ? 'Pop out copy. Its Remove background is switched off.'
      : 'Pop out copy: the top of the person comes out of the card'
    : `Remove background is ${off ? 'switched off' : 'on'}`;
  return { title, off };
}

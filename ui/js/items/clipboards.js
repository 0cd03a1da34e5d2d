// The keys for copying and pasting. There are two clipboards, one of items and one of components; what
// was copied last is pasted.
import { closure } from '../adv.js';
import * as comps from '../components/comp-ops.js';
import { deleteSelection } from '../ops.js';
import * as items from './item-clip-ops.js';

const onlyComps = ({ selection }) =>
  selection.length > 0 && selection.every(({ type }) => type === 'comp');

export function copy(S) {
  if (onlyComps(S)) return comps.copy(S);
  if (!items.copy(S)) return false;
  // The components among them can also go into another project.
  comps.hold(S, items.copiedAt());
  return true;
}

/** What was cut is pasted back whole: groups come along, and captions, which cannot be copied, stay. */
export function cut(S) {
  const things = S.selection.filter(({ type }) => type !== 'caption');
  if (things.length) S.selectMany(things.flatMap(({ type, id }) => closure(S.project, type, id)));
  return copy(S) && deleteSelection(S);
}

export const canPaste = () => items.hasClipboard() || comps.hasClipboard();

export function paste(S) {
  const later = comps.copiedAt() - items.copiedAt();
  const foreign = items.heldFrom() !== S.id;
  return later > 0 || (later === 0 && foreign && comps.hasClipboard())
    ? comps.paste(S)
    : items.paste(S);
}

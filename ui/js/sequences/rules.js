// Frames, copies and use of the sequences of a project, as changes of the project alone.
import { findNest } from '../../stage/model/items.js';
import { refuse } from '../../stage/model/refuse.js';
import { mainOf } from '../../stage/model/sequences.js';
import { M } from '../stage-api.js';
import { nameOf } from './list.js';

const SIDES = ['clips', 'titles', 'overlays', 'shapes', 'comps', 'audio', 'adjust', 'markers'];
// What a person wrote or chose, where an id can only stand by chance.
const WORDS = new Set(['text', 'name', 'values']);

const needNest = (root, id) => {
  const nest = findNest(root, id);
  if (!nest) refuse(`There is no sequence "${id}".`);
  return nest;
};

/** "Sequence 3", a name that no sequence has yet. */
export function nextName(root) {
  const nests = Object.values(root.nests ?? {});
  const names = new Set(nests.map(({ name }) => name));
  let n = nests.length + 1;
  while (names.has(`Sequence ${n}`)) n++;
  return `Sequence ${n}`;
}

/**
 * Sets the frame of a sequence through the model. An open sequence without a frame of its own is lent
 * the project's, and a size written into that would not be saved.
 */
export function setFrame(project, id, opts) {
  const nest = id && id !== 'main' ? findNest(mainOf(project), id) : null;
  const lent = nest && Object.getOwnPropertyDescriptor(nest, 'canvas');
  const isLent = !!lent && !lent.enumerable;
  if (isLent) delete nest.canvas;
  try {
    return M.setSequence(project, id, opts);
  } catch (error) {
    if (isLent) Object.defineProperty(nest, 'canvas', lent);
    throw error;
  }
}

/** Puts new ids in the place of old ones, in every member that names items. */
function swapIds(value, ids) {
  if (typeof value === 'string') return ids.get(value) ?? value;
  if (Array.isArray(value)) return value.map((one) => swapIds(one, ids));
  if (!value || typeof value !== 'object') return value;
  return Object.fromEntries(
    Object.entries(value).map(([key, one]) => [key, WORDS.has(key) ? one : swapIds(one, ids)]),
  );
}

/** Adds a copy of a sequence with item ids of its own; answers its id. */
export function copySequence(project, id) {
  const root = mainOf(project);
  // What an open sequence is lent is not copied with it.
  const copy = structuredClone({ ...needNest(root, id) });
  const names = new Set(Object.values(root.nests).map(({ name }) => name));
  const wanted = `${nameOf(root, id)} copy`;
  let name = wanted;
  for (let n = 2; names.has(name); n++) name = `${wanted} ${n}`;
  const items = SIDES.flatMap((side) => copy[side] ?? []).filter((item) => item?.id);
  const ids = new Map(items.map((item) => [item.id, M.uid(/^[a-z]/i.exec(item.id)?.[0] ?? 'x')]));
  const copyId = M.uid('n');
  root.nests[copyId] = { ...swapIds(copy, ids), name };
  const lines = root.captions?.translation?.lines ?? {};
  for (const word of (root.captions?.words ?? []).filter(({ seq }) => seq === id)) {
    const typed = { ...structuredClone(word), id: M.uid('w'), seq: copyId };
    root.captions.words.push(typed);
    if (lines[word.id]) lines[typed.id] = lines[word.id];
  }
  return copyId;
}

/** The ids of the sequences that the film does not show, not even through others. */
export function unusedIds(root) {
  const used = new Set(M.sequenceUses(root, 'main'));
  return Object.keys(root.nests ?? {}).filter((id) => !used.has(id));
}

/** Deletes what nothing shows, then what only that showed. */
export function removeUnused(project) {
  const root = mainOf(project);
  const free = () => unusedIds(root).filter((id) => !M.sequenceUsedBy(root, id).length);
  for (let ids = free(); ids.length; ids = free()) for (const id of ids) M.removeSequence(root, id);
}

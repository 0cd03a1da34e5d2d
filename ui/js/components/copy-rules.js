// The clipboard of components: what is copied with them, and how copies get their place.
import { cleanValues } from '../../stage/components/values.js';
import { compDefEntry, compState, compValueOpts } from '../../stage/model/comp-values.js';
import { copiesOf } from '../../stage/model/copies.js';
import { copyItems } from '../../stage/model/edit.js';
import { findItem, ITEM } from '../../stage/model/items.js';
import { roundMs } from '../../stage/model/numbers.js';
import { tracksOfKind } from '../../stage/model/layers.js';
import { spotFinder } from '../../stage/model/places.js';
import { addTrackTo } from '../../stage/model/tracks.js';
import { groupMembers } from '../../stage/model/ties.js';
import { compRefs } from './card-rules.js';
import { WORDS } from './words.js';

/** Items that need no file of their project, so that they can go into another one. */
const FREE = ['title', 'shape', 'adjust'];

/**
 * The picked components and those in their groups, with their definitions, so that pasting works
 * whatever happens to these: {kind, from, items, defs, others, layers}; null without a component.
 * `others` are texts, shapes and adjustment layers of the same groups, which come along into another
 * project; `layers` are the ids of the layers there, from the lowest on.
 */
export function copyPayload(project, refs, projectId) {
  const ids = new Set(compRefs(project, refs).flatMap(({ id }) => groupMembers(project, id)));
  const found = [...ids].map((id) => findItem(project, id));
  const copy = (types) =>
    structuredClone(
      found.filter(({ type }) => types.includes(type)).map(({ type, item }) => ({ type, item })),
    );
  const items = copy(['comp']).map(({ item }) => item);
  if (!items.length) return null;
  const keys = [...new Set(items.map(({ def }) => def))];
  const defs = keys.map((key) => [key, compDefEntry(project, key)]).filter(([, def]) => def);
  return {
    kind: 'ovr-comps',
    from: projectId,
    items,
    others: copy(FREE),
    layers: project.tracks.map(({ id }) => id).reverse(),
    defs: structuredClone(Object.fromEntries(defs)),
  };
}

/** Gives copies from another project layers here, so that what lay on top still does. */
function spread(project, copies, layers) {
  for (const kind of ['text', 'video']) {
    const own = copies.filter(({ type }) => ITEM[type].kind === kind);
    const open = tracksOfKind(project, kind).filter((track) => !track.main && !track.hidden);
    let above = open.map(({ id }) => id).reverse(); // from the lowest on
    for (const layer of layers) {
      const items = own.filter(({ item }) => item.track === layer).map(({ item }) => item);
      if (!items.length) continue;
      const spots = spotFinder(project);
      const free = (id) => items.every(({ start, duration }) => spots.free(id, start, duration));
      const at = above.findIndex(free);
      const track = at < 0 ? addTrackTo(project.tracks, kind).id : above[at];
      above = at < 0 ? [] : above.slice(at + 1);
      for (const item of items) item.track = track;
    }
  }
}

/** What an item may not take along into another project. */
function leaveBehind(project, item) {
  const looks = (project.root ?? project).luts ?? [];
  if (item.lut && !looks.some(({ id }) => id === item.lut.id)) delete item.lut;
}

export const isFromElsewhere = (payload, projectId) =>
  !!payload.from && !!projectId && payload.from !== projectId;

/**
 * Pastes copies so that the earliest one starts at `at`: {ids}, or {error}. `keys` tells under which
 * keys another project's definitions were copied here.
 */
export function pasteComps(project, payload, at, projectId, keys) {
  if (!payload?.items?.length) return { error: WORDS.nothingToPaste };
  const elsewhere = isFromElsewhere(payload, projectId);
  if (elsewhere && !keys) return { error: WORDS.notCopiedYet };
  const keyOf = ({ def }) => (keys ? keys[def] : def);
  if (payload.items.some((item) => !keyOf(item))) return { error: WORDS.importMissing };
  if (payload.items.some((item) => !compDefEntry(project, keyOf(item))))
    return { error: WORDS.noLonger };

  const comps = payload.items.map((item) => ({ type: 'comp', item }));
  const copies = copiesOf([...comps, ...(elsewhere ? (payload.others ?? []) : [])]);
  const first = Math.min(...copies.map(({ item }) => item.start));
  const from = Math.max(0, roundMs(at));
  for (const { type, item } of copies) {
    item.start = roundMs(from + item.start - first);
    if (type === 'comp') item.def = keyOf(item);
    if (!elsewhere) continue;
    const { ok, def } = compState(project, item.def);
    if (type === 'comp' && ok)
      item.values = cleanValues(def, item.values, compValueOpts(project)).values;
    leaveBehind(project, item);
  }
  if (elsewhere) spread(project, copies, payload.layers);
  const spots = spotFinder(project);
  for (const { type, item } of copies) {
    if (!elsewhere) spots.place(type, item);
    (project[ITEM[type].list] ??= []).push(item);
  }
  return { ids: copies.map(({ item }) => item.id) };
}

/** Copies of the picked components and their groups, right behind the last one: {ids}. */
export function duplicateComps(project, refs) {
  const picked = compRefs(project, refs).map(({ id }) => id);
  const ends = picked
    .flatMap((id) => groupMembers(project, id))
    .map((id) => findItem(project, id).item)
    .filter((item) => Number.isFinite(item.start))
    .map((item) => item.start + item.duration);
  return { ids: picked.length ? copyItems(project, picked, roundMs(Math.max(...ends))) : [] };
}

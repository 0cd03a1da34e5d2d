// Operations on layers, on where items are, and on the part that is exported.
import * as M from '../model.js';
import { mainTrack } from '../model/layers.js';
import { isPlain } from '../model/numbers.js';
import {
  ANY,
  checkedFields,
  fail,
  fmt,
  fontArgs,
  isMissing,
  itemFor,
  num,
  numOr,
  op,
  r3,
  timeOf,
} from './args.js';
import { aside, EXACT, readFilter } from './clips.js';
import { USUAL } from './items.js';

const needId = (id) => (isMissing(id) ? fail('Say which layer ("id").') : id);
const needLayer = (project, id) => M.trackById(project, id) ?? fail(`There is no layer "${id}".`);

function addTrack(project, { kind, after, before, name }) {
  const track = M.addTrack(project, kind, { after, before, name });
  return { id: track.id, name: track.name, index: project.tracks.indexOf(track) };
}

function moveTrack(project, { id, to, above, below }) {
  needId(id);
  const places = [to, above, below].filter((v) => !isMissing(v));
  if (places.length > 1) fail('Give one of "to", "above" or "below".');
  if (!places.length)
    fail('Say where: "to" (index, 0 = top), "above": layerId or "below": layerId.');
  let index;
  if (isMissing(to)) {
    const beside = above ?? below;
    needLayer(project, beside);
    if (beside === id) fail('A layer can not move above or below itself.');
    const others = project.tracks.filter((track) => track.id !== id);
    index = others.findIndex((track) => track.id === beside) + (isMissing(above) ? 1 : 0);
  } else index = num(to, 'to', 0);
  const now = M.moveTrack(project, id, index);
  return { id, index: now, order: project.tracks.map((track) => track.id) };
}

// ---- where items are ------------------------------------------------------------------------

const exactly = (asked, start) => ({ start, ...aside(asked, start) });

function moveItem(project, a) {
  const id = a.item ?? a.id;
  if (isMissing(id)) fail('Say which item ("item").');
  const { type, item } = itemFor(project, id);
  const main = mainTrack(project, 'video').id;
  const from = M.itemTrack(project, id);
  const track = isMissing(a.track) ? from : needLayer(project, a.track).id;
  const was = M.itemStart(project, id);
  const start = isMissing(a.start) ? was : Math.max(0, num(a.start, 'start'));

  if (type === 'clip' && track === main)
    return { id, track, dropped: [], ...exactly(start, M.moveClip(project, id, start, EXACT)) };
  if (type === 'clip') {
    const moved = M.moveClipToTrack(project, id, track, start);
    return {
      id: moved.id,
      track: moved.track,
      start: moved.start,
      dropped: moved.dropped,
      captions: moved.captions,
    };
  }
  if (track === main) {
    const moved = M.moveItemToMain(project, id, start, EXACT);
    return { id: moved.id, track, dropped: moved.dropped, ...exactly(start, moved.start) };
  }
  const layer = needLayer(project, track);
  const kind = type === 'title' ? 'text' : type === 'sound' ? 'audio' : 'video';
  if (layer.kind !== kind || layer.main)
    fail(`"${M.trackLabel(layer)}" (${track}) is not a ${kind} layer for this item.`);
  const locked = M.trackLockReason(project, track);
  if (locked) fail(locked);
  M.moveItems(project, [id], start - was, track === from ? undefined : track);
  return { id, track: item.track, start: r3(item.start), dropped: [] };
}

function moveItems(project, a) {
  const items = a.items ?? a.ids;
  if (!Array.isArray(items) || !items.length) fail('Give "items": the ids of the items to move.');
  if (!isMissing(a.dt) && !isMissing(a.start))
    fail('Give "dt" (seconds to move) or "start" (new start of the first item), not both.');
  for (const id of items) itemFor(project, isPlain(id) ? id.id : id);
  if (!isMissing(a.layerDelta) && !Number.isInteger(a.layerDelta))
    fail('"layerDelta" is a whole number of layers (+ up, - down).');
  const first = isPlain(items[0]) ? items[0].id : items[0];
  const was = M.itemStart(project, first);
  const dt = isMissing(a.start) ? numOr(a.dt, 0, 'dt') : Math.max(0, num(a.start, 'start')) - was;
  const insertAt = isMissing(a.insertAt) ? undefined : num(a.insertAt, 'insertAt', 0);
  const done = M.moveItems(project, items, {
    dt,
    toTrack: a.track ?? undefined,
    layerDelta: a.layerDelta ?? undefined,
    insertAt,
    ...EXACT,
  });
  const went = done.start - was;
  if (insertAt === undefined && Math.abs(went - dt) > 0.002)
    done.notes.push(
      `Moved by ${fmt(went)} s, not by ${fmt(dt)} s: other clips are in the way. insert-items {track, at, items} puts them between two clips.`,
    );
  return done;
}

function insertItems(project, a) {
  if (isMissing(a.track)) fail('Say on which layer ("track").');
  needLayer(project, a.track);
  let at = timeOf(a, 'at');
  if (!isMissing(a.snap)) {
    const snap = num(a.snap, 'snap', 0);
    const cut = M.cutNear(project, a.track, at, snap);
    if (cut === null) fail(`There is no cut on that layer within ${snap} s of ${fmt(at)} s.`);
    at = cut;
  }
  if ([a.items, a.item, a.gap].filter((v) => !isMissing(v)).length !== 1)
    fail(
      'Give one of "items" (ids to move there), "item" (a new item {type, ...fields}) or "gap" (seconds of empty time).',
    );
  if (!isMissing(a.gap))
    return M.insertGap(project, a.track, at, num(a.gap, 'gap'), { allLayers: !!a.allLayers });
  if (!isMissing(a.item)) {
    if (!isPlain(a.item)) fail('"item" is an object {type, ...fields}.');
    const { type, ...given } = a.item;
    const named = type === 'title' ? fontArgs({ ...given, fontList: a.fontList }) : given;
    const item = { ...USUAL[type]?.(named), ...checkedFields(type, named) };
    if (item.filter !== undefined) item.filter = readFilter(item.filter);
    if (type === 'sound') item.kind = isMissing(item.sfx) ? 'music' : 'sfx';
    return M.insertItems(project, { type, item }, a.track, at);
  }
  if (!Array.isArray(a.items) || !a.items.length)
    fail('Give "items": the ids of the items to put there.');
  return M.insertItems(project, a.items, a.track, at);
}

function closeGaps(project, { track, spoken }) {
  const before = (project.audio ?? []).map(({ id, sfx, duration }) => ({ id, sfx, duration }));
  const done = M.closeAllGaps(project, track ?? undefined, spoken);
  if (!done.closed) return { ...done, message: 'There are no gaps.' };
  const lengths = new Map(project.audio?.map(({ id, duration }) => [id, duration]));
  const cut = before
    .filter(({ id, sfx, duration }) => !sfx && (lengths.get(id) ?? 0) < duration - 0.05)
    .map(({ id, duration }) =>
      lengths.has(id)
        ? `${id} (before: ${fmt(duration)} s)`
        : `${id} (${fmt(duration)} s, gone; the part before it can play them)`,
    );
  if (!cut.length) return done;
  const note = `Shorter now, to end with the film: ${cut.join(', ')}. If somebody speaks there, set its duration again.`;
  return { ...done, notes: [...(done.notes ?? []), note] };
}

function setGapTrack(project, { track }) {
  if (track === undefined) fail('Say which video layer ("track"), or null for the main one.');
  return { track: M.setGapTrack(project, track) };
}

function setRenderRange(project, a) {
  const sides = ['in', 'out'].filter((side) => !isMissing(a[side]));
  const clear = !isMissing(a.clear) && a.clear !== false;
  if (clear && sides.length) fail('Give "in" and / or "out" (seconds), or "clear", not both.');
  if (!clear && !sides.length)
    fail('Give "in" and / or "out" (seconds on this sequence), or "clear": true.');
  const side = (name) => (isMissing(a[name]) ? null : num(a[name], name, 0));
  if (clear) M.clearRenderRange(project, ['in', 'out'].includes(a.clear) ? a.clear : undefined);
  else M.setRenderRange(project, side('in'), side('out'));
  const range = M.getRenderRange(project);
  return range
    ? { renderRange: range, seconds: r3(range.out - range.in) }
    : { renderRange: null, message: 'No render range: the export makes the whole video.' };
}

export const layerOps = {
  'add-track': op('kind after before name', addTrack),
  'set-track': op(ANY, (project, { id, ...changes }) => ({
    track: M.setTrack(project, needId(id), changes),
  })),
  'remove-track': op('id withItems', (project, { id, withItems }) => ({
    removed: M.removeTrack(project, needId(id), { withItems: !!withItems }).id,
  })),
  'move-track': op('id to above below', moveTrack),
  'move-item': op('item id start track', moveItem),
  'move-items': op('items ids dt start track layerDelta insertAt', moveItems),
  'insert-items': op('track at time snap items item gap allLayers fontList', insertItems),
  'close-gaps': op('track spoken', closeGaps),
  'set-gap-track': op('track', setGapTrack),
  'set-render-range': op('in out clear', setRenderRange),
};

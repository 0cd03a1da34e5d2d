// Splitting and deleting.
import { isWithin } from '../../stage/model/frames.js';
import { refuse } from '../../stage/model/refuse.js';
import { TYPE_LIST, listFor, lookup } from '../adv/items.js';
import { lockedText, groupById, turnOff } from '../captions/caption-edit.js';
import { M } from '../stage-api.js';
import { removeCut } from '../transitions/transition-ops.js';
import { toast } from '../ui.js';
import { step } from './step.js';

const TOO_CLOSE = 'Click a little further from the edge to cut there.';

/** The stretch of a main clip on the timeline. */
export const clipSpan = (S, id) => S.layout.clips.find(({ clip }) => clip.id === id) ?? null;

/** The stretch of the main clip under `t`, else the last one. */
export const clipAt = (S, t) =>
  S.layout.clips.find(({ start, end }) => isWithin(t, start, end)) ?? S.layout.clips.at(-1) ?? null;

function covers(S, type, id, t) {
  if (type === 'clip') {
    const span = clipSpan(S, id);
    return !!span && t > span.start + 0.05 && t < span.end - 0.05;
  }
  const item = S.itemOf(type, id);
  return !!item && t > item.start + 0.1 && t < item.start + item.duration - 0.1;
}

const SPLITS = TYPE_LIST.filter((type) => type !== 'comp'); // components cannot be split

function everythingAt(S, t) {
  return SPLITS.flatMap((type) =>
    listFor(S.project, type)
      .filter((item) => covers(S, type, item.id, t) && !S.isLocked(type, item.id))
      .map((item) => ({ type, id: item.id })),
  );
}

/** The one item under `t` on the layer that was clicked last, when that is a free layer. */
function onActiveLayer(S, t) {
  const track = S.activeTrack && M.trackById(S.project, S.activeTrack);
  if (!track || track.main || track.locked || track.kind === 'captions') return [];
  const found = TYPE_LIST.filter((type) => type !== 'clip').flatMap((type) =>
    listFor(S.project, type)
      .filter((item) => item.track === track.id && covers(S, type, item.id, t))
      .map((item) => ({ type, id: item.id })),
  );
  return found.length === 1 ? found : [];
}

/** What a split means: {items}, or {why} it cannot be done. */
function splitTargets(S, t, { all, target }) {
  if (all) return { items: everythingAt(S, t), why: 'Move the playhead onto a clip to split it.' };
  if (target) {
    return covers(S, target.type, target.id, t) ? { items: [target] } : { why: TOO_CLOSE };
  }
  const picked = S.selection.filter(({ type, id }) => type !== 'caption' && covers(S, type, id, t));
  if (picked.length) return { items: picked };
  const active = S.sel ? [] : onActiveLayer(S, t);
  if (active.length) return { items: active };
  const main = S.layout.clips.find(({ clip }) => covers(S, 'clip', clip.id, t));
  if (main) return { items: [{ type: 'clip', id: main.clip.id }] };
  return { why: 'Move the playhead onto a clip to split it.' };
}

/**
 * Splits at the playhead (or `t`): the selection, `target`, or everything with `all`. `remove`
 * ("left" or "right") also takes that side away. `quiet` says nothing when there is nothing to split.
 */
export function splitAtPlayhead(S, { t = S.time, target, all, remove, quiet } = {}) {
  const { items, why } = splitTargets(S, t, { all, target });
  if (!items?.length) {
    if (!quiet) toast(why);
    return false;
  }
  const starts = new Map(S.layout.clips.map(({ clip, start }) => [clip.id, start]));
  let pieces = null;
  const label = remove ? `Cut and remove the ${remove} part` : 'Split';
  const done = step(S, label, (project) => {
    pieces = M.splitItems(project, items, t);
    if (!pieces.right.length) refuse(pieces.notes[0] ?? TOO_CLOSE);
    if (!remove) return;
    for (const id of pieces[remove]) delete M.findItem(project, id).item.group;
    M.deleteItems(project, pieces[remove]);
  });
  if (!done) return false;
  const left = remove === 'right' ? pieces.left : pieces.right;
  S.selectMany(left.map((id) => lookup(S.project, id)).filter(Boolean));
  for (const note of pieces.notes) toast(note);
  if (remove === 'left') {
    const joints = pieces.left.map((id) => starts.get(id)).filter((start) => start !== undefined);
    if (joints.length) S.seekStart(Math.min(...joints));
  }
  return true;
}

const DELETE = new Map([
  ['clip', 'Delete clip'],
  ['title', 'Delete text'],
  ['overlay', 'Delete overlay'],
  ['shape', 'Delete shape'],
  ['adjust', 'Delete adjustment layer'],
  ['comp', 'Delete component'],
  ['audio', 'Delete audio'],
  ['caption', 'Remove caption'],
]);

/** Deletes what is selected; captions are turned off, so their words can come back. */
export function deleteSelection(S) {
  if (S.sel?.type === 'transition') return removeCut(S, S.sel.id);
  const picked = S.selection;
  if (!picked.length) return false;
  const captions = picked
    .filter(({ type }) => type === 'caption')
    .map(({ id }) => groupById(S, id))
    .filter(Boolean);
  const locked = captions.length ? lockedText(S, captions) : '';
  if (locked) {
    toast(locked);
    return false;
  }
  const ids = picked.filter(({ type }) => type !== 'caption').map(({ id }) => id);
  const label =
    picked.length > 1 ? `Delete ${picked.length} items` : (DELETE.get(picked[0].type) ?? 'Delete');
  const done = step(S, label, (project) => {
    if (ids.length) M.deleteItems(project, ids);
    if (captions.length) turnOff(project, captions);
  });
  if (!done) return false;
  S.clearSelection();
  S.seek(S.time);
  return true;
}

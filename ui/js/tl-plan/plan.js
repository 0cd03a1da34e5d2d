// What a drag to a place would do: {mode, kind, …}.
//   reorder {k, at, noop}   the picked main clips go in at cut k of the others
//   insert {ins: {at, track, place?}}   they go in at a cut; `place`: into empty time
//   new {zone: {ref, side}, opts}   they get a new layer
//   move {opts: {dt, toTrack?}, toTrack}   they move as they are
import { roundMs } from '../../stage/model/numbers.js';
import { M } from '../stage-api.js';
import { insertAtPointer, joinsOn, mainCut, mainParts, nearestCut, spansOn } from './cuts.js';
import { blockLength, bounds, kindOf, places } from './places.js';

const TOUCH = 0.001;
const NOTHING = 0.0005;

const overlap = (a, b) => Math.min(a.end, b.end) - Math.max(a.start, b.start) > TOUCH;

/** The free stretches of a row between the items that stay. */
function gapsOf(spans) {
  const gaps = [];
  let end = 0;
  for (const span of spans) {
    if (span.start - end > TOUCH) gaps.push({ start: end, end: span.start });
    end = Math.max(end, span.end);
  }
  return [...gaps, { start: end, end: Infinity }];
}

/**
 * How far items can slide when those in `stay` keep their layers and stop at their neighbours:
 * {ok, dt}. Not ok when one of them has no room at all.
 */
export function slideDt(project, ids, dt, stay, all = places(project)) {
  const moving = new Set(ids);
  const items = ids.map((id) => all.get(id)).filter(Boolean);
  const wanted = Math.max(dt, -bounds(items).start);
  let [low, high] = [-Infinity, Infinity];
  const gaps = new Map();
  for (const id of stay) {
    const item = all.get(id);
    if (!item || item.type === 'clip') continue;
    if (!gaps.has(item.track)) {
      const others = spansOn(project, item.track, all).filter((span) => !moving.has(span.id));
      gaps.set(item.track, gapsOf(others));
    }
    const holds = (t) =>
      gaps
        .get(item.track)
        .find((g) => t >= g.start && t <= g.end && g.end - g.start >= item.duration - TOUCH);
    const centre = item.start + item.duration / 2;
    const gap = holds(centre + wanted) ?? holds(centre);
    if (!gap) return { ok: false, dt: roundMs(wanted) };
    low = Math.max(low, gap.start - item.start);
    high = Math.min(high, gap.end - item.end);
  }
  if (low > high + TOUCH) return { ok: false, dt: roundMs(wanted) };
  return { ok: true, dt: roundMs(Math.min(Math.max(wanted, low), high)) };
}

/** The main clip under `t` that is not among `ids`, or null. */
export const bodyHit = (parts, t) =>
  parts.rest.find(({ start, end }) => t >= start && t < end) ?? null;

/** The plan for picked main clips that are dragged along the main video layer. */
export function mainClipPlan(
  project,
  ids,
  { dt, tp, pps = 40, px = 8, gap = false, all = places(project) },
) {
  const parts = mainParts(project, ids, all);
  const { rest, block, place, neighbours, length, track } = parts;
  const loose = block.some(({ id }) => project.clips.find((clip) => clip.id === id)?.gap > NOTHING);
  const reorder = (k, noop) => ({
    mode: 'reorder',
    kind: 'video',
    k,
    cut: k ? rest[k - 1].end : 0,
    noop,
    track,
  });
  const stays = (k) => neighbours && k === place && !loose;

  const joint = insertAtPointer(project, track, tp, { pps, px, exclude: new Set(ids), all });
  if (joint) {
    const k = rest.filter(({ start }) => start < joint.at - TOUCH).length;
    return reorder(k, stays(k));
  }
  if (bodyHit(parts, tp)) {
    const { k, same } = mainCut(project, ids, tp, all);
    return reorder(k, same);
  }
  const before = rest.filter(({ end }) => end <= tp + TOUCH).length;
  const from = before ? rest[before - 1].end : 0;
  const to = rest[before]?.start ?? Infinity;
  const reach = bounds(block);
  const span = neighbours ? reach.end - reach.start : length;
  if (span > to - from + TOUCH) return reorder(before, stays(before));
  const wanted = Math.max(from, Math.min(reach.start + dt, to - span));
  const joins = !gap && before > 0 && to === Infinity;
  const start = roundMs(joins ? joinsOn(from, wanted, pps) : wanted);
  // What becomes the last clip leaves no black hole where it was.
  if (joins && start <= from + TOUCH) return reorder(before, stays(before));
  if (neighbours)
    return {
      mode: 'move',
      kind: 'video',
      opts: { dt: roundMs(start - reach.start) },
      toTrack: null,
    };
  return { mode: 'insert', kind: 'video', ins: { at: start, track, place: true } };
}

/**
 * The plan of a drag of `set` (from `dragSet`). `dt` is snapped already, `trackId` the row and `zone` the
 * "New layer" strip under the pointer, `tp` its time; `sound`: a video was grabbed by its sound.
 */
export function planMove(
  project,
  set,
  { dt, trackId, zone, tp, pps = 40, sound, gap, all = places(project) },
) {
  const { anchor, ids } = set;
  const kind = kindOf(anchor.type);
  if (zone && !sound) return { mode: 'new', kind, zone, opts: { dt } };

  const row = sound ? null : M.trackById(project, trackId);
  const usable = row?.kind === kind && (!row.main || kind === 'video');
  const target = usable ? row : M.trackById(project, anchor.track);
  if (anchor.type === 'clip' && target.main)
    return mainClipPlan(project, ids, { dt, tp, pps, gap, all });

  const exclude = new Set(ids);
  if (usable) {
    const ins = insertAtPointer(project, target.id, tp, { pps, exclude, all });
    if (ins) return { mode: 'insert', kind, ins };
    if (target.main) {
      const length = blockLength(project, ids, all);
      const start = Math.max(0, anchor.start + dt);
      const at = roundMs(nearestCut(project, target.id, tp, exclude, length, start, all));
      const block = { start: at, end: at + length };
      const free = !spansOn(project, target.id, all).some(
        (span) => !exclude.has(span.id) && overlap(span, block),
      );
      return { mode: 'insert', kind, ins: { at, track: target.id, ...(free && { place: true }) } };
    }
  }
  const leaves = target.id !== anchor.track;
  const stay = leaves ? ids.filter((id) => kindOf(all.get(id).type) !== kind) : ids;
  const slide = slideDt(project, ids, dt, stay, all);
  return {
    mode: 'move',
    kind,
    opts: { dt: slide.dt, ...(leaves && { toTrack: target.id }) },
    toTrack: leaves ? target.id : null,
  };
}

/** Whether a plan changes nothing. */
export const planIsNoop = (plan) =>
  plan.mode === 'reorder'
    ? !!plan.noop
    : plan.mode === 'move' && !plan.toTrack && Math.abs(plan.opts.dt) < NOTHING;

// The cuts of a layer, where a drag can put items in.
import { M } from '../stage-api.js';
import { mainTrackOf } from '../tracks.js';
import { places } from './places.js';

const TOUCH = 0.001;
const NONE = new Set();

const rowOf = (project, track) => M.trackById(project, track);
export const isMainVideo = (row) => row?.kind === 'video' && !!row.main;

/** The stretches {id, start, end} that lie on a row, in order; none where nothing can be put. */
export function spansOn(project, track, all = places(project)) {
  const row = rowOf(project, track);
  if (!row || row.kind === 'captions' || (row.kind === 'audio' && row.main)) return [];
  return [...all.values()]
    .filter((place) => place.track === track)
    .sort((a, b) => a.start - b.start);
}

/** Where items of a row meet, without those in `exclude` (a set of ids). */
export function jointsOn(project, track, exclude = NONE, all) {
  const spans = spansOn(project, track, all).filter(({ id }) => !exclude.has(id));
  const joints = new Set();
  if (spans[0]?.start <= TOUCH) joints.add(0);
  const ends = spans.map(({ end }) => end).sort((a, b) => a - b);
  for (const { start } of spans) {
    // The end nearest to this start, by bisection: a row may hold thousands.
    let [low, high] = [0, ends.length];
    while (low < high) {
      const mid = (low + high) >> 1;
      if (ends[mid] < start - TOUCH) low = mid + 1;
      else high = mid;
    }
    if (low < ends.length && ends[low] <= start + TOUCH) joints.add(start);
  }
  return [...joints].sort((a, b) => a - b);
}

const nearest = (times, t) =>
  times.reduce((best, time) => (Math.abs(time - t) < Math.abs(best - t) ? time : best), Infinity);

/** The cut {at, track} that the pointer is at, or null. */
export function insertAtPointer(project, track, t, { pps = 40, px = 8, exclude, all } = {}) {
  const joint = nearest(jointsOn(project, track, exclude, all), t);
  if (!(Math.abs(joint - t) <= px / pps + 1e-9)) return null;
  const at = M.cutNear(project, track, joint, 0.002);
  return at === null ? null : { at, track };
}

const FINGER = 48; // pixels

/** What is dropped a finger's breadth behind the last main clip, which ends at `end`, joins on. */
export const joinsOn = (end, start, pps = 40) =>
  start - end < Math.min(FINGER / pps, 2) ? Math.min(end, start) : start;

/**
 * Where something goes in on a row near `t`. On the main video layer a thing of `len` seconds that
 * wants to begin at `start` stays in the empty time under the pointer.
 */
export function nearestCut(project, track, t, exclude = NONE, len = 0, start = null, all) {
  const row = rowOf(project, track);
  const spans = spansOn(project, track, all).filter(({ id }) => !exclude.has(id));
  if (isMainVideo(row) && len > 0) {
    const next = spans.find((span) => span.start > t);
    const before = spans.findLast((span) => span.start <= t);
    const from = before?.end ?? 0;
    if (next && t >= from && next.start - from > TOUCH)
      return M.mainInsertStart(from, next.start, start ?? t, len);
    if (!next && start !== null && t >= from) return Math.max(from, start);
  }
  const edges = isMainVideo(row)
    ? spans.map(({ end }) => end)
    : spans.flatMap((span) => [span.start, span.end]);
  return nearest([0, ...edges], t);
}

// ------------------------------------------------------------ the order of the main clips

/** The main clips, parted into those that are picked and the rest, and where the picked ones are. */
export function mainParts(project, ids, all = places(project)) {
  const main = mainTrackOf(project, 'video')?.id;
  const picked = new Set(ids);
  const clips = spansOn(project, main, all);
  const block = clips.filter(({ id }) => picked.has(id));
  const rest = clips.filter(({ id }) => !picked.has(id));
  const first = clips.indexOf(block[0]);
  return {
    track: main,
    block,
    rest,
    /** Before which of the remaining clips the picked ones begin now. */
    place: first,
    neighbours: block.every((clip, i) => clips.indexOf(clip) === first + i),
    length: block.reduce((sum, { duration }) => sum + duration, 0),
  };
}

/** The cut of the remaining main clips nearest to `tp`: {k, at, same}; `same` where they are now. */
export function mainCut(project, ids, tp, all) {
  const { block, rest, place, neighbours } = mainParts(project, ids, all);
  const distance = (from, to) => Math.max(0, from - tp, tp - to);
  let best = null;
  for (let k = 0; k <= rest.length; k++) {
    const at = k ? rest[k - 1].end : 0;
    const same = neighbours && k === place;
    const far = same ? distance(block[0].start, block.at(-1).end) : distance(at, at);
    if (!best || far < best.far) best = { k, at, same, far };
  }
  return { k: best.k, at: best.at, same: best.same };
}

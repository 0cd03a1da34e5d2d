// The main clips: putting them at a time, taking them away, and what goes with them.
import { LAYER_TYPES, eachItem, itemsOf } from './items.js';
import { checkOpen, itemLockReason, openMain } from './open-item.js';
import { put } from './clean-items.js';
import { onFrame } from './frames.js';
import { roundMs } from './numbers.js';
import { refuse } from './refuse.js';
import { EDGE_TOL } from './limits.js';
import { overlaps } from './sounds.js';
import { spotFinder } from './places.js';
import { dropLoneTies } from './ties.js';
import { clipAfter, clipDuration, clipEnd, frameTime, mainLayout } from './time.js';
import { attempt } from './trial.js';

const MOVED = 0.0005;

/** Sets the empty time before a clip, in seconds. Less than two milliseconds is what rounding left. */
export const setGap = (clip, gap) => put(clip, 'gap', gap > 2 * EDGE_TOL ? roundMs(gap) : null);

/**
 * The same so that the clip starts at `start` after one that ends at `end`. Rounded more than once, it would leave
 * its frame.
 */
export const startAt = (project, clip, start, end) =>
  setGap(clip, onFrame(start, 1 / frameTime(project)) - end);

/** The start of every main clip by its id. */
export const clipStarts = (laid) => new Map(laid.clips.map(({ clip, start }) => [clip.id, start]));

/** Stores the main clips in the given order, each `{clip, start}` with the empty time it needs. */
export function arrange(project, placed) {
  let end = 0;
  for (const { clip, start } of placed) {
    startAt(project, clip, start, end);
    end = clipAfter(project, clip, end).end;
  }
  project.clips = placed.map(({ clip }) => clip);
}

/**
 * Moves what is linked to main clips by as much as they moved since `before`, their old starts by id.
 * `skip` holds the ids of items that were moved already. Where the place is taken, an item goes to a
 * free layer of its kind. With `gentle`, items on locked layers stay; otherwise they refuse.
 */
export function followClips(project, before, { skip = new Set(), gentle = false } = {}) {
  const moves = new Map();
  for (const { clip, start } of mainLayout(project).clips) {
    const dt = start - (before.get(clip.id) ?? start);
    if (clip.link && Math.abs(dt) >= MOVED) moves.set(clip.link, dt);
  }
  if (!moves.size) return;
  const followers = [...eachItem(project, LAYER_TYPES)].filter(
    ({ item }) => item.link && moves.has(item.link) && !skip.has(item.id),
  );
  const moving = gentle
    ? followers.filter((found) => !itemLockReason(project, found))
    : followers.map((found) => checkOpen(project, found));
  for (const { item } of moving)
    item.start = roundMs(Math.max(0, item.start + moves.get(item.link)));
  giveWay(project, moving);
}

/** Gives every item whose place is taken a free layer of its kind. */
export function giveWay(project, found) {
  if (!found.length) return;
  const spots = spotFinder(project);
  for (const { type, item } of found)
    if (spots.taken(item.track, item.start, item.duration, new Set([item.id])))
      spots.place(type, item);
}

const length = (clips) => clips.reduce((sum, clip) => sum + clipDuration(clip), 0);

/**
 * Puts main clips one after the other at `start`. In empty time nothing else moves; onto another clip
 * they take its place or the one after it, and later clips move only as much as needed. With `exact`
 * they go beside a clip only when it plays across `start`. Answers where the block starts; linked items
 * do not follow yet.
 */
export function placeBlock(project, block, start, { exact = false } = {}) {
  const wanted = roundMs(Math.max(0, start));
  const moving = new Set(block);
  const others = mainLayout(project).clips.filter(({ clip }) => !moving.has(clip));
  const size = length(block);
  const shared = (o) => Math.min(o.end, wanted + size) - Math.max(o.start, wanted);
  const hits = others.filter((o) => overlaps(o.start, o.end, wanted, wanted + size));
  let at = wanted;
  let index = others.filter((o) => o.start < wanted).length;
  if (exact && !others.some((o) => o.start < wanted - EDGE_TOL && o.end > wanted + EDGE_TOL)) {
    index = others.filter((o) => o.start < wanted - EDGE_TOL).length;
    at = Math.max(wanted, others[index - 1]?.end ?? 0);
  } else if (hits.length) {
    const hit = hits.reduce((most, o) => (shared(o) > shared(most) ? o : most));
    index = others.indexOf(hit);
    if (wanted + size / 2 < (hit.start + hit.end) / 2)
      at = Math.max(others[index - 1]?.end ?? 0, Math.min(wanted, hit.start));
    else {
      index++;
      at = Math.max(wanted, hit.end);
    }
  }
  let end = at;
  const placed = others.slice(0, index);
  for (const clip of block) {
    placed.push({ clip, start: end });
    end = clipEnd(project, clip, end);
  }
  for (const { clip, start: old } of others.slice(index)) {
    const from = Math.max(old, end);
    placed.push({ clip, start: from });
    end = clipEnd(project, clip, from);
  }
  arrange(project, placed);
  return at;
}

/**
 * The main clips without some of them, as a new list. What followed a removed clip directly closes
 * up; what stood after empty time keeps its place, or with `closeUp` the empty time its length.
 */
export function clipsWithout(project, ids, { closeUp = false } = {}) {
  const gone = new Set(ids);
  const kept = [];
  let run = null;
  let before = 0;
  for (const { clip, start, end } of mainLayout(project).clips) {
    const gap = start - before;
    if (gone.has(clip.id)) {
      run ??= { gap, from: before, empty: 0 };
      run.empty += gap;
    } else if (run) {
      const copy = { ...clip };
      if (closeUp) setGap(copy, run.empty + gap);
      else setGap(copy, gap > 0 ? start - run.from : run.gap);
      kept.push((copy.gap ?? 0) === (clip.gap ?? 0) ? clip : copy);
      run = null;
    } else kept.push(clip);
    before = end;
  }
  return kept;
}

/**
 * Stores a new list of main clips, as the functions that answer one give it. What is linked to clips
 * that moved goes with them, but with `closeUp`: then whoever asks brings along all that lies on layers.
 */
export function storeClips(project, clips, { closeUp = false } = {}) {
  const before = clipStarts(mainLayout(project));
  // The clips that are kept stay the same objects, so that a selection keeps pointing at them.
  const known = new Map(itemsOf(project, 'clip').map((clip) => [clip.id, clip]));
  project.clips = clips.map((clip) => {
    const old = known.get(clip.id);
    if (!old || old === clip) return clip;
    for (const name of Object.keys(old)) if (!Object.hasOwn(clip, name)) delete old[name];
    return Object.assign(old, clip);
  });
  dropLoneTies(project);
  if (!closeUp) followClips(project, before, { gentle: true });
}

/** Takes a clip off the main layer; the next one keeps its place. */
export function leaveMain(project, clip) {
  const { clips } = mainLayout(project);
  const index = project.clips.indexOf(clip);
  const next = clips[index + 1];
  if (next) setGap(next.clip, next.start - (clips[index - 1]?.end ?? 0));
  project.clips.splice(index, 1);
}

/** The next clip, an entry of the layout before, keeps its place after empty time when a clip now ends at `end`. */
export function keepNext(next, end) {
  if (next?.gap) setGap(next.clip, next.start - end);
}

/** Moves a main clip to another time, as `placeBlock` does; answers the start that it got. */
export function moveClip(project, clipId, start, how) {
  if (!itemsOf(project, 'clip').some((clip) => clip.id === clipId))
    refuse('Only a main clip can be moved this way.');
  openMain(project);
  if (!Number.isFinite(start)) refuse('Give the new start in seconds.');
  return attempt(project, (p) => {
    const before = clipStarts(mainLayout(p));
    const at = placeBlock(p, [p.clips.find((clip) => clip.id === clipId)], start, how);
    followClips(p, before);
    return roundMs(at);
  });
}

// ------------------------------------------------------------ moving without changing the order

/** How far some main clips can go together when they want to move by `dt`. */
export function mainFreeDt(project, ids, dt) {
  const laid = mainLayout(project).clips;
  const picked = laid.filter(({ clip }) => ids.has(clip.id));
  const others = laid.filter(({ clip }) => !ids.has(clip.id));
  const fits = picked.every(
    ({ start, end }) =>
      start + dt >= -0.001 && !others.some((o) => overlaps(o.start, o.end, start + dt, end + dt)),
  );
  if (fits) return dt;
  let low = -Infinity;
  let high = Infinity;
  for (const { start, end } of picked) {
    const before = others.filter((o) => o.end <= start + 0.001).map((o) => o.end);
    const after = others.filter((o) => o.start >= end - 0.001).map((o) => o.start);
    low = Math.max(low, Math.max(0, ...before) - start);
    high = Math.min(high, Math.min(Infinity, ...after) - end);
  }
  return roundMs(Math.min(Math.max(dt, Math.min(0, low)), Math.max(0, high)));
}

/** Moves main clips by `dt`; the others keep their starts. */
export function placeMainFree(project, ids, dt) {
  const placed = mainLayout(project).clips.map(({ clip, start }) => ({
    clip,
    start: ids.has(clip.id) ? start + dt : start,
  }));
  arrange(
    project,
    placed.sort((a, b) => a.start - b.start),
  );
}

// Cuts of a layer: opening empty time at one, and putting items there.
import { checkCanBeMain, clipToLayer, layerToClip, showsCaptions } from './convert.js';
import { besideCutSounds, withoutCutSounds } from '../transition-sound.js';
import { notByHand } from './cut-sounds.js';
import { uid } from './ids.js';
import { CLIP_DEFAULTS, ITEM, ITEM_TYPES, findItem, itemIndex } from './items.js';
import { needTrack, trackById, trackLabel } from './layers.js';
import {
  clipStarts,
  followClips,
  leaveMain,
  placeBlock,
  setGap,
  giveWay,
  startAt,
} from './main-clips.js';
import { clampNum, isPlain, roundMs } from './numbers.js';
import { checkOpen, openMain, openTrack } from './open-item.js';
import { refuse } from './refuse.js';
import { canPlaceSequence } from './sequences.js';
import { settleSounds } from './sounds.js';
import { spansOn } from './places.js';
import { expanded } from './ties.js';
import { clipDuration, mainLayout, shownLength } from './time.js';
import { EDGE_TOL } from './limits.js';
import { attempt, refusalOf } from './trial.js';

export const NOT_A_CUT =
  'Put it where two items meet or where an item starts, not in the middle of an item.';
const CAPTIONS_STAY =
  'Captions follow the main video layer. Move the clip back to show them again.';
const MOVED = 0.0005;

/** The cut nearest to `t` on a layer within `tolerance` seconds, or null. */
export function cutNear(project, trackId, t, tolerance = 0.1) {
  const track = trackById(project, trackId);
  if (!track || track.kind === 'captions' || !Number.isFinite(t)) return null;
  const edges = spansOn(project, trackId).flatMap(({ start, end }) => [start, end]);
  // 0 comes last, so that it only wins when it is strictly nearer than every edge.
  const best = [...edges, 0].reduce((a, b) => (Math.abs(b - t) < Math.abs(a - t) ? b : a));
  const reach = Number.isFinite(tolerance) ? Math.max(0, tolerance) : 0;
  return Math.abs(best - t) <= reach + 1e-9 ? roundMs(best) : null;
}

/**
 * Where clips of a total length start when they are put on the main layer at `at`, between a clip that
 * ends at `prevEnd` and the next one (null: none).
 */
export function mainInsertStart(prevEnd, nextStart, at, length) {
  if (nextStart === null || nextStart === undefined || nextStart - prevEnd <= EDGE_TOL) return at;
  if (nextStart - prevEnd <= length + EDGE_TOL) return prevEnd;
  return Math.min(Math.max(at, prevEnd), nextStart - length);
}

const needTime = (t) =>
  Number.isFinite(t) && t >= 0 ? roundMs(t) : refuse('Give the time in seconds (0 or more).');

const across = (spans, t) => spans.some((s) => s.start < t - EDGE_TOL && s.end > t + EDGE_TOL);
const from = (spans, t) => spans.filter((s) => s.start >= t - EDGE_TOL);

const openLayer = (project, track) =>
  track.main ? openMain(project) : openTrack(project, track.id);

// Moves the items of a free layer later, and unless told otherwise what is linked to them.
function pushLater(project, spans, length, alone) {
  const links = new Set(spans.map(({ item }) => item.link).filter(Boolean));
  const pushed = new Set(spans.map(({ item }) => item.id));
  for (const { item } of spans) item.start = roundMs(item.start + length);
  if (alone || !links.size) return;
  const followers = [...itemIndex(project).values()].filter(
    ({ type, item }) => type !== 'clip' && links.has(item.link) && !pushed.has(item.id),
  );
  for (const found of followers) checkOpen(project, found);
  for (const { item } of followers) item.start = roundMs(item.start + length);
  giveWay(project, followers);
}

function openGap(project, trackId, t, length, { allLayers = false } = {}) {
  const size = roundMs(clampNum(length, 0, Infinity, 0));
  if (!size) refuse('Give a length in seconds, more than 0.');
  const at = needTime(t);
  const named = needTrack(project, trackId);
  if (named.kind === 'captions')
    refuse('Captions follow the main clips. Insert on a video, text or audio layer.');
  const layers = allLayers
    ? project.tracks.filter((l) => l.kind !== 'captions' && !(l.kind === 'audio' && l.main))
    : [named];
  const laid = mainLayout(project);
  const plans = layers.map((track) => ({ track, spans: spansOn(project, track.id, laid) }));
  for (const { track, spans } of plans) {
    if (across(spans, at))
      refuse(
        allLayers ? `"${trackLabel(track)}" has an item across that time. ${NOT_A_CUT}` : NOT_A_CUT,
      );
    if (from(spans, at).length) openLayer(project, track);
  }
  const shifted = [];
  const tracks = [];
  for (const { track, spans } of plans) {
    const later = from(spans, at);
    if (!later.length) continue;
    tracks.push(track.id);
    shifted.push(...later.map(({ item }) => item.id));
    if (!track.main) {
      pushLater(project, later, size, allLayers);
      continue;
    }
    const [{ item: first, start }] = later;
    startAt(project, first, start + size, laid.clips[project.clips.indexOf(first) - 1]?.end ?? 0);
    if (!allLayers) followClips(project, clipStarts(laid));
  }
  const { notes } = settleSounds(project, { strict: true });
  return { at, length: size, tracks, shifted, notes };
}

/** Opens empty time at a cut; what comes after it moves later. */
export function insertGap(project, trackId, t, length, opts) {
  const open = (p) => openGap(p, trackId, t, length, opts);
  return attempt(project, (p) => besideCutSounds(p, () => notByHand(p, () => open(p))));
}

// ------------------------------------------------------------ putting items at a cut

const WHAT = {
  audio: 'a sound',
  text: 'a text item',
  video: 'a video, picture or shape',
};

function checkKind(track, type) {
  if (ITEM[type].kind !== track.kind)
    refuse(`"${trackLabel(track)}" is not a ${ITEM[type].kind} layer for this item.`);
}

// A new item that is not in the project yet, complete enough to lie on the layer.
function newItem(project, { type, item }, track) {
  if (!ITEM_TYPES.includes(type))
    refuse('An item is one of: clip, overlay, shape, adjust, comp, title, sound.');
  checkKind(track, type);
  const made = { ...structuredClone(item), id: item.id || uid(ITEM[type].prefix) };
  if (type === 'clip') {
    if (!made.media && !made.nest) refuse('A clip needs a video or picture (media).');
    if (!(made.out > (made.in ?? 0)))
      refuse('A clip needs "in" and "out" (source seconds, out after in).');
    for (const name of ['track', 'start', 'duration', 'gap']) delete made[name];
  } else if (!(made.duration > 0)) refuse('Give the item a "duration" in seconds.');
  if (made.nest && (type === 'clip' || type === 'overlay')) canPlaceSequence(project, made.nest);
  if (type === 'overlay') made.volume ??= 0;
  if (track.main) checkCanBeMain(project, type, made);
  return { type, item: type === 'clip' ? { in: 0, ...CLIP_DEFAULTS, ...made } : made, start: 0 };
}

function pickedBlock(project, ids, track, laid) {
  const index = itemIndex(project);
  const starts = clipStarts(laid);
  const picked = ids.map((id) => {
    const { type, item } = checkOpen(project, index.get(id));
    return { type, item, start: type === 'clip' ? starts.get(id) : item.start };
  });
  const block = picked.filter((m) => ITEM[m.type].kind === track.kind);
  if (!block.length) refuse(`Pick ${WHAT[track.kind]} to put on "${trackLabel(track)}".`);
  if (track.main) for (const m of block) checkCanBeMain(project, m.type, m.item);
  return { picked, block };
}

function putOnMainAt(project, block, at, { dropped, map }) {
  const { clips } = mainLayout(project);
  const before = clipStarts({ clips });
  const made = block.map(({ type, item, start }) => {
    if (type === 'clip') {
      delete item.gap;
      return { clip: item, link: item.link, start };
    }
    const { clip, link, dropped: lost } = layerToClip(project, item);
    lost.forEach((name) => dropped.add(name));
    map[item.id] = clip.id;
    return { clip, link, start };
  });
  const index = clips.filter((c) => c.start < at - EDGE_TOL).length;
  const next = clips[index];
  const prevEnd = clips[index - 1]?.end ?? 0;
  const length = made.reduce((sum, { clip }) => sum + shownLength(project, clip, 0), 0);
  const start = mainInsertStart(prevEnd, next?.start ?? null, at, length);
  startAt(project, made[0].clip, start, prevEnd);
  project.clips.splice(index, 0, ...made.map(({ clip }) => clip));
  const { end } = mainLayout(project).clips[index + made.length - 1];
  if (next) setGap(next.clip, next.start - end);
  const now = clipStarts(mainLayout(project));
  const shifted = clips
    .filter((c) => Math.abs(now.get(c.clip.id) - c.start) > MOVED)
    .map((c) => c.clip.id);
  for (const { clip, link, start: old } of made) {
    if (link) clip.link = link;
    before.set(clip.id, old);
  }
  return { start, length, shifted, before };
}

function putOnLayerAt(project, block, track, at, { dropped, map, notes }) {
  const first = Math.min(...block.map((m) => m.start));
  const last = Math.max(
    ...block.map((m) => m.start + (m.type === 'clip' ? clipDuration(m.item) : m.item.duration)),
  );
  const length = roundMs(last - first);
  const later = from(spansOn(project, track.id), at);
  notByHand(project, () => pushLater(project, later, length));
  const placed = [];
  for (const { type, item, start } of block) {
    const to = roundMs(at + start - first);
    if (type !== 'clip') {
      Object.assign(item, { start: to, track: track.id });
      (project[ITEM[type].list] ??= []).push(item);
      placed.unshift({ type, item });
      continue;
    }
    const made = clipToLayer(project, item, track.id, to);
    if (showsCaptions(project, item)) notes.add(CAPTIONS_STAY);
    made.dropped.forEach((name) => dropped.add(name));
    map[item.id] = made.item.id;
    (project.overlays ??= []).push(made.item);
    placed.unshift({ type: 'overlay', item: made.item });
  }
  // Items that played together on several layers can not share one: the later ones give way.
  giveWay(project, placed);
  return { start: at, length, shifted: later.map(({ item }) => item.id) };
}

/** Puts a new item `{type, item}` or a selection at a cut; runs inside the caller's trial. */
export function insertInto(project, what, trackId, t) {
  const isNew = isPlain(what?.item) && !(what.item.id && findItem(project, what.item.id));
  const put = (one) => insertAll(project, one, isNew, trackId, t);
  if (isNew) return put(what);
  const ids = expanded(project, isPlain(what?.item) ? what.item.id : what);
  return withoutCutSounds(project, ids, put);
}

function insertAll(project, what, isNew, trackId, t) {
  const track = needTrack(project, trackId);
  if (track.kind === 'captions')
    refuse('Captions follow the main clips. Insert on a video, text or audio layer.');
  if (track.kind === 'audio' && track.main)
    refuse(
      `"${trackLabel(track)}" carries the sound of the main clips. Put sounds on another audio layer.`,
    );
  const at = needTime(t);
  openLayer(project, track);

  const laid = mainLayout(project);
  const { picked, block } = isNew
    ? { picked: [], block: [newItem(project, what, track)] }
    : pickedBlock(project, what, track, laid);
  const [anchor] = isNew ? block : picked;
  const ids = isNew ? [anchor.item.id] : picked.map((m) => m.item.id);

  if (!isNew)
    for (const { type, item } of block) {
      if (type === 'clip') leaveMain(project, item);
      else {
        const list = project[ITEM[type].list];
        list.splice(list.indexOf(item), 1);
      }
    }
  if (across(spansOn(project, track.id), at)) refuse(NOT_A_CUT);
  block.sort((a, b) => a.start - b.start);

  const told = { dropped: new Set(), notes: new Set(), map: {} };
  const now = (id) => told.map[id] ?? id;
  const put = track.main
    ? putOnMainAt(project, block, at, told)
    : putOnLayerAt(project, block, track, at, told);

  // The rest of the selection goes along with what it is linked to, else with the item picked first.
  const index = itemIndex(project);
  const starts = clipStarts(mainLayout(project));
  const startNow = (id) => starts.get(id) ?? index.get(id).item.start;
  const change = new Map(block.map((m) => [m.item.id, startNow(now(m.item.id)) - m.start]));
  const rest = picked.filter((m) => !block.includes(m));
  const along = change.get(anchor.item.id) ?? [...change.values()][0];
  const blockLinks = new Map(
    block.filter((m) => m.item.link).map((m) => [m.item.link, change.get(m.item.id)]),
  );
  const items = rest.filter((m) => m.type !== 'clip');
  for (const m of items)
    m.item.start = roundMs(Math.max(0, m.start + (blockLinks.get(m.item.link) ?? along)));
  giveWay(project, items);
  const clips = rest.filter((m) => m.type === 'clip').sort((a, b) => a.start - b.start);
  if (clips.length)
    placeBlock(
      project,
      clips.map((m) => m.item),
      clips[0].start + along,
    );
  followClips(project, put.before ?? clipStarts(laid), {
    skip: new Set(picked.map((m) => now(m.item.id))),
  });
  for (const note of settleSounds(project, { strict: true }).notes) told.notes.add(note);

  return {
    id: now(anchor.item.id),
    ids: ids.map(now),
    map: told.map,
    track: track.id,
    at: roundMs(put.start),
    length: roundMs(put.length),
    shifted: put.shifted,
    dropped: [...told.dropped],
    notes: [...told.notes],
  };
}

/** Puts a new item or a selection at a cut of a layer; what comes after it moves later. */
export function insertItems(project, what, trackId, t) {
  return attempt(project, (p) => insertInto(p, what, trackId, t));
}

/** Null, or the sentence with which it would be refused. */
export const canInsertItems = (project, what, trackId, t) =>
  refusalOf(project, (p) => insertInto(p, what, trackId, t));

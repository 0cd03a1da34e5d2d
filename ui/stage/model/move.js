// Moving items in time and between layers.
import { withoutCutSounds } from '../transition-sound.js';
import { withTracks } from './clean.js';
import { checkCanBeMain, clipToLayer, layerToClip, showsCaptions } from './convert.js';
import { insertInto } from './insert.js';
import { ITEM, findItem, itemIndex, itemsOf } from './items.js';
import { mainTrack, needTrack, trackLabel, tracksOfKind } from './layers.js';
import {
  clipStarts,
  followClips,
  leaveMain,
  mainFreeDt,
  placeBlock,
  placeMainFree,
  giveWay,
} from './main-clips.js';
import { roundMs } from './numbers.js';
import { checkOpen, needItem, openItem, openMain, openTrack } from './open-item.js';
import { refuse } from './refuse.js';
import { overlaps, settleSounds } from './sounds.js';
import { spotFinder } from './places.js';
import { expanded, withMembers } from './ties.js';
import { mainLayout, shownLength } from './time.js';
import { addTrackTo } from './tracks.js';
import { attempt, refusalOf } from './trial.js';

export const LAYER_ADDED = 'A new layer was added because that spot was taken.';
const TAKEN = (track) => `That spot on "${trackLabel(track)}" is taken.`;

/** The layer of an item: the main video layer for a main clip; null when there is no such item. */
export function itemTrack(project, id) {
  const found = findItem(project, id);
  if (!found) return null;
  return found.type === 'clip' ? (mainTrack(project, 'video')?.id ?? null) : found.item.track;
}

/** When an item starts on the timeline; null when there is no such item. */
export function itemStart(project, id) {
  const found = findItem(project, id);
  if (!found) return null;
  if (found.type !== 'clip') return found.item.start;
  return mainLayout(project).clips.find(({ clip }) => clip === found.item).start;
}

// The layers that items of a kind can lie on, top to bottom; no sound lies on the main audio layer.
const rowsOf = (project, kind) =>
  tracksOfKind(project, kind).filter((t) => kind !== 'audio' || !t.main);

// How many rows of its kind the picked item goes down.
function rowChange(project, anchor, { toTrack, layerDelta }) {
  const { kind } = ITEM[anchor.type];
  const rows = rowsOf(project, kind).map((t) => t.id);
  if (toTrack !== null && toTrack !== undefined) {
    const track = needTrack(project, toTrack);
    if (!rows.includes(track.id))
      refuse(`"${trackLabel(track)}" is not a ${kind} layer for this item.`);
    return rows.indexOf(track.id) - rows.indexOf(anchor.track);
  }
  if (layerDelta === null || layerDelta === undefined) return 0;
  if (!Number.isInteger(layerDelta))
    refuse('"layerDelta" is a whole number of layers (+ up, - down).');
  return -layerDelta || 0;
}

// Gives every moving item of the kind its new layer, adding the rows that are missing at the ends.
function changeRows(project, moving, kind, change) {
  if (!change) return;
  const own = moving.filter((m) => ITEM[m.type].kind === kind);
  const rows = rowsOf(project, kind).map((t) => t.id);
  const wanted = own.map((m) => rows.indexOf(m.track) + change);
  const above = Math.max(0, -Math.min(...wanted));
  for (let n = 0; n < above; n++)
    rows.unshift(addTrackTo(project.tracks, kind, { before: rows[0] }).id);
  while (rows.length <= Math.max(...wanted) + above)
    rows.push(addTrackTo(project.tracks, kind, { after: rows.at(-1) }).id);
  own.forEach((m, i) => (m.target = rows[wanted[i] + above]));
}

// Looks for room on the new layers; where it is taken, all that goes to that layer gets a new one.
function makeRoom(project, movers, movingIds, anchorKind, notes) {
  const spots = spotFinder(project, movingIds);
  for (const target of new Set(movers.map((m) => m.target))) {
    const items = movers.filter((m) => m.target === target);
    const sorted = items.toSorted((a, b) => a.to - b.to);
    const track = needTrack(project, target);
    for (let i = 1; i < sorted.length; i++) {
      const [a, b] = [sorted[i - 1], sorted[i]];
      if (overlaps(a.to, a.to + a.length, b.to, b.to + b.length))
        refuse(`Those items would overlap on "${trackLabel(track)}".`);
    }
    if (!items.some((m) => spots.taken(target, m.to, m.length))) continue;
    const stays = items.every((m) => m.target === m.track);
    if (stays && items.some((m) => ITEM[m.type].kind === anchorKind)) refuse(TAKEN(track));
    const beside = track.kind === 'audio' ? { after: target } : { before: target };
    const added = addTrackTo(project.tracks, track.kind, { ...beside, like: stays ? track : null });
    for (const m of items) m.target = added.id;
    notes.add(LAYER_ADDED);
  }
}

function moveSelection(project, selection, opts) {
  const ids = expanded(project, selection);
  if (opts.insertAt !== null && opts.insertAt !== undefined) {
    const track = opts.toTrack ?? itemTrack(project, ids[0]);
    const { at, ...result } = insertInto(project, selection, track, opts.insertAt);
    return { captions: false, ...result, start: at };
  }
  return withoutCutSounds(project, ids, (picked) => moveTogether(project, picked, opts));
}

function moveTogether(project, ids, opts) {
  const { dt = 0 } = opts;
  if (!Number.isFinite(dt)) refuse('Give the time change in seconds.');

  const laid = mainLayout(project);
  const before = clipStarts(laid);
  const index = itemIndex(project);
  const main = mainTrack(project, 'video').id;
  const open = new Set(); // layers that were found open
  const moving = ids.map((id) => {
    const found = index.get(id);
    const { type, item } = found;
    const isClip = type === 'clip';
    const track = isClip ? main : item.track;
    if (!open.has(track)) checkOpen(project, found);
    open.add(track);
    return {
      type,
      item,
      track,
      target: track,
      start: isClip ? before.get(id) : item.start,
      length: isClip ? shownLength(project, item, before.get(id)) : item.duration,
    };
  });
  const [anchor] = moving;
  const anchorKind = ITEM[anchor.type].kind;
  changeRows(project, moving, anchorKind, rowChange(project, anchor, opts));
  const earliest = Math.min(...moving.map((m) => m.start));
  let shift = roundMs(Math.max(dt, -earliest));

  // Main clips change rows together with all of their kind, so they all stay or all leave.
  const staying = moving.filter((m) => m.type === 'clip' && m.target === main);
  const leaving = moving.filter((m) => m.type === 'clip' && m.target !== main);
  const arriving = moving.filter((m) => m.type !== 'clip' && m.target === main);
  for (const { type, item } of arriving) checkCanBeMain(project, type, item);
  if (arriving.length) openMain(project);
  for (const target of new Set(moving.map((m) => m.target)))
    if (target !== main) openTrack(project, target);

  const stayingIds = new Set(staying.map((m) => m.item.id));
  if (staying.length) shift = mainFreeDt(project, stayingIds, shift);

  // What is linked to a clip that is on the main layer afterwards goes where that clip goes.
  const links = new Set([...staying, ...arriving].map((m) => m.item.link).filter(Boolean));
  const onMain = new Set([...staying, ...arriving]);
  const rest = moving.filter((m) => !onMain.has(m));
  const follows = (m) => m.type !== 'clip' && links.has(m.item.link);
  const followers = rest.filter(follows);
  const movers = rest.filter((m) => !follows(m));
  for (const m of movers) m.to = roundMs(Math.max(0, m.start + shift));

  const notes = new Set();
  const dropped = new Set();
  const map = {};
  makeRoom(project, movers, new Set(ids), anchorKind, notes);

  const captions = leaving.some((m) => showsCaptions(project, m.item));
  for (const m of movers) {
    if (m.type !== 'clip') {
      m.item.start = m.to;
      m.item.track = m.target;
      continue;
    }
    const made = clipToLayer(project, m.item, m.target, m.to);
    made.dropped.forEach((name) => dropped.add(name));
    leaveMain(project, m.item);
    (project.overlays ??= []).push(made.item);
    map[m.item.id] = made.item.id;
  }

  const block = arriving
    .toSorted((a, b) => a.start - b.start)
    .map((m) => {
      const made = layerToClip(project, m.item);
      made.dropped.forEach((name) => dropped.add(name));
      project.overlays.splice(project.overlays.indexOf(m.item), 1);
      map[m.item.id] = made.clip.id;
      before.set(made.clip.id, m.start);
      return made;
    });
  if (staying.length) placeMainFree(project, stayingIds, shift);
  if (block.length) {
    const first = Math.min(...arriving.map((m) => m.start));
    placeBlock(
      project,
      block.map(({ clip }) => clip),
      first + shift,
      opts,
    );
  }
  for (const { clip, link } of block) if (link) clip.link = link;
  followClips(project, before, { skip: new Set(movers.map((m) => m.item.id)) });

  const spots = spotFinder(project);
  for (const { item, target } of followers)
    if (target !== item.track && spots.free(target, item.start, item.duration, new Set([item.id])))
      spots.put(item, target);
  for (const note of settleSounds(project, { strict: true }).notes) notes.add(note);

  const now = (id) => map[id] ?? id;
  const id = now(anchor.item.id);
  return {
    id,
    ids: ids.map(now),
    map,
    track: itemTrack(project, id),
    start: roundMs(itemStart(project, id)),
    dropped: [...dropped],
    captions,
    notes: [...notes],
  };
}

// The older form: items other than main clips move by `dt`, the first one to another layer.
function moveBy(project, ids, dt, track) {
  const found = withMembers(
    project,
    [ids].flat().filter((id) => needItem(project, id)),
  )
    .map((id) => openItem(project, id))
    .filter(({ type }) => type !== 'clip');
  if (!found.length) return [];
  if (!Number.isFinite(dt)) refuse('Give the time change in seconds.');
  const target = track ? openTrack(project, track) : null;
  const { kind } = ITEM[found[0].type];
  if (target && (target.kind !== kind || target.main))
    refuse(`"${trackLabel(target)}" is not a ${kind} layer for this item.`);
  const shift = roundMs(Math.max(dt, -Math.min(...found.map(({ item }) => item.start))));
  const spots = spotFinder(project);
  const moving = new Set(found.map(({ item }) => item.id));
  const places = found.map(({ item }, i) => ({
    item,
    start: roundMs(item.start + shift),
    track: i === 0 && target ? target.id : item.track,
  }));
  for (const place of places)
    if (spots.taken(place.track, place.start, place.item.duration, moving))
      refuse(TAKEN(needTrack(project, place.track)));
  for (const place of places) {
    place.item.start = place.start;
    place.item.track = place.track;
  }
  settleSounds(project);
  return [...moving];
}

/** Moves a selection as one, all or nothing; with `dt` a number in the older form. */
export function moveItems(project, selection, opts, track) {
  if (opts === null || typeof opts !== 'object')
    return moveBy(withTracks(project), selection, opts, track);
  return attempt(project, (p) => moveSelection(p, selection, opts));
}

/** Null, or the sentence with which the move would be refused. */
export const canMoveItems = (project, selection, opts) =>
  refusalOf(project, (p) => moveSelection(p, selection, opts));

// ------------------------------------------------------------ one item between the kinds of layers

const startOr = (start, usual) => {
  const wanted = start ?? usual;
  if (!Number.isFinite(wanted)) refuse('Give the new start in seconds.');
  return roundMs(Math.max(0, wanted));
};

function takeOffMain(project, clipId, trackId, start) {
  const clip =
    itemsOf(project, 'clip').find((c) => c.id === clipId) ??
    refuse('Only a main clip can be moved this way.');
  openMain(project);
  const track = needTrack(project, trackId);
  if (track.kind !== 'video') refuse(`"${trackLabel(track)}" is not a video layer.`);
  if (track.main) refuse('The clip is already on the main video layer.');
  openTrack(project, trackId);
  const old = itemStart(project, clipId);
  const at = startOr(start, old);
  const spots = spotFinder(project);
  if (!spots.free(trackId, at, shownLength(project, clip, at)))
    refuse(`"${trackLabel(track)}" already has something at that time.`);
  const captions = showsCaptions(project, clip);
  const { item, dropped } = clipToLayer(project, clip, trackId, at);
  leaveMain(project, clip);
  (project.overlays ??= []).push(item);
  moveLinked(project, item, at - old);
  const { notes } = settleSounds(project);
  return { id: item.id, start: at, track: trackId, dropped, captions, notes };
}

// Moves what is linked to one item, main clips aside, by the same time.
function moveLinked(project, { id, link }, dt) {
  if (!link || Math.abs(dt) < 0.0005) return;
  const found = withMembers(project, [id])
    .map((other) => findItem(project, other))
    .filter(({ type, item }) => type !== 'clip' && item.id !== id && item.link === link)
    .map((other) => checkOpen(project, other));
  for (const { item } of found) item.start = roundMs(Math.max(0, item.start + dt));
  giveWay(project, found);
}

/** Moves a main clip to a free video layer; the later main clips stay where they are. */
export function moveClipToTrack(project, clipId, trackId, start) {
  return attempt(project, (p) => takeOffMain(p, clipId, trackId, start));
}

function putOnMain(project, itemId, start, how) {
  const found = needItem(project, itemId);
  if (found.type === 'clip') refuse('The clip is already on the main video layer.');
  checkCanBeMain(project, found.type, found.item);
  checkOpen(project, found);
  openMain(project);
  const at = startOr(start, found.item.start);
  const before = clipStarts(mainLayout(project));
  const { clip, link, dropped } = layerToClip(project, found.item);
  before.set(clip.id, found.item.start);
  found.list.splice(found.list.indexOf(found.item), 1);
  const placed = placeBlock(project, [clip], at, how);
  if (link) clip.link = link;
  followClips(project, before);
  const { notes } = settleSounds(project);
  return { id: clip.id, start: roundMs(placed), dropped, notes };
}

/** Moves a video-layer item onto the main layer, where it takes the place at `start`. */
export function moveItemToMain(project, itemId, start, how) {
  return attempt(project, (p) => putOnMain(p, itemId, start, how));
}

// The list of layers: which there are, their order, and on which one an item without a place lies.
import { TRACK, TRACK_KINDS } from './catalog.js';
import { ITEM, LAYER_TYPES, itemsOf } from './items.js';
import { EDGE_TOL, TRACK_HEIGHT_MAX, TRACK_HEIGHT_MIN } from './limits.js';
import { clampNum, isPlain } from './numbers.js';

/** The seven layers of a new project, top to bottom. */
export const defaultTracks = () => [
  { id: 'T1', kind: 'text', name: 'Titles' },
  { id: 'C', kind: 'captions', name: 'Captions' },
  { id: 'V2', kind: 'video', name: 'Video 2' },
  { id: 'V1', kind: 'video', name: 'Video 1', main: true },
  { id: 'A1', kind: 'audio', name: 'Audio 1', main: true },
  { id: 'A2', kind: 'audio', name: 'Audio 2' },
  { id: 'A3', kind: 'audio', name: 'Audio 3' },
];

const band = (track) => TRACK[track.kind].band;
const numberOf = (id) => Number(/^[A-Z](\d+)$/.exec(id)?.[1] ?? 0);

function nextId(tracks, kind) {
  const { prefix } = TRACK[kind];
  if (kind === 'captions' && !tracks.some((t) => t.id === 'C')) return 'C';
  const taken = tracks
    .filter((t) => t.id.startsWith(prefix))
    .map((t) => (t.id === 'C' ? 1 : numberOf(t.id)));
  return prefix + (Math.max(0, ...taken) + 1);
}

/** Where a layer of that kind may stand: not above a lower band, not below a higher one. */
export function placesFor(tracks, kind) {
  const own = TRACK[kind].band;
  const higher = tracks.findIndex((t) => band(t) > own);
  return {
    first: tracks.findLastIndex((t) => band(t) < own) + 1,
    last: higher < 0 ? tracks.length : higher,
  };
}

/**
 * Adds a layer to the list, next to a named one or at the usual place of its kind, muted or hidden `like` another one;
 * answers it.
 */
export function addTrackTo(tracks, kind, { after, before, like } = {}) {
  const id = nextId(tracks, kind);
  const name = id === 'C' ? 'Captions' : `${TRACK[kind].name} ${numberOf(id)}`;
  const track = { id, kind, name };
  for (const off of ['muted', 'hidden'])
    if (like?.[off] && TRACK[kind].switches.includes(off)) track[off] = true;
  const { first, last } = placesFor(tracks, kind);
  let at = kind === 'audio' ? last : first;
  const beside = tracks.findIndex((t) => t.id === (after ?? before));
  if (beside >= 0) at = after ? beside + 1 : beside;
  else if (kind === 'captions') {
    const highest = tracks.findIndex((t) => t.kind === 'captions');
    if (highest >= 0) at = highest;
  }
  tracks.splice(Math.min(last, Math.max(first, at)), 0, track);
  return track;
}

/** A row's height in pixels. */
export const cleanHeight = (v) =>
  Math.round(clampNum(v, TRACK_HEIGHT_MIN, TRACK_HEIGHT_MAX, TRACK_HEIGHT_MIN));

function cleanTrack(stored) {
  const { kind } = stored;
  const id = String(stored.id);
  const track = { id, kind, name: stored.name ? String(stored.name).toWellFormed() : id };
  if (stored.main) track.main = true;
  for (const name of TRACK[kind].switches) if (stored[name]) track[name] = true;
  if (Number.isFinite(stored.height)) track.height = cleanHeight(stored.height);
  if (kind === 'captions')
    for (const side of ['x', 'y'])
      if (Number.isFinite(stored[side])) track[side] = clampNum(stored[side], 0, 1);
  return track;
}

function addMain(tracks, kind) {
  const wanted = `${TRACK[kind].prefix}1`;
  const id = tracks.some((t) => t.id === wanted) ? nextId(tracks, kind) : wanted;
  const name = kind === 'video' ? 'Video 1' : `Audio ${numberOf(id) || 1}`;
  const lowest = kind === 'video' ? tracks.findLastIndex((t) => t.kind === 'video') : -1;
  const audio = tracks.findIndex((t) => t.kind === 'audio');
  const at = lowest >= 0 ? lowest + 1 : audio >= 0 ? audio : tracks.length;
  tracks.splice(at, 0, { id, kind, name, main: true });
}

function oneMain(tracks, kind) {
  const own = tracks.filter((t) => t.kind === kind);
  const main =
    own.find((t) => t.main) ?? own.find((t) => t.id === `${TRACK[kind].prefix}1`) ?? null;
  if (!main) return addMain(tracks, kind);
  for (const track of own) delete track.main;
  main.main = true;
}

const OLD_NAMES = { A1: 'Voice', A2: 'Music', A3: 'Sound FX' };

/** A clean list of layers: every one usable, one main layer of each kind, a home for captions. */
export function cleanTracks(stored) {
  if (!Array.isArray(stored)) return defaultTracks();
  const seen = new Set();
  const tracks = [];
  for (const entry of stored) {
    if (!isPlain(entry) || !TRACK_KINDS.includes(entry.kind) || !entry.id) continue;
    const track = cleanTrack(entry);
    if (seen.has(track.id)) continue;
    seen.add(track.id);
    tracks.push(track);
  }
  oneMain(tracks, 'video');
  oneMain(tracks, 'audio');
  // The home layer of captions has a fixed id, which no other layer may hold.
  const taken = tracks.find((t) => t.id === 'C' && t.kind !== 'captions');
  if (taken) taken.id = nextId(tracks, taken.kind);
  const captions = tracks.find((t) => t.kind === 'captions');
  if (!captions) {
    const below = tracks.findIndex((t) => t.kind === 'video' || t.kind === 'audio');
    tracks.splice(Math.max(0, below), 0, { id: 'C', kind: 'captions', name: 'Captions' });
  } else if (!tracks.some((t) => t.id === 'C')) captions.id = 'C';
  for (const track of tracks)
    if (track.kind === 'audio' && OLD_NAMES[track.id] === track.name)
      track.name = `Audio ${numberOf(track.id)}`;
  return tracks.sort((a, b) => band(a) - band(b));
}

function wantedTrack(tracks, type, item) {
  if (type === 'title') return tracks.find((t) => t.kind === 'text')?.id;
  if (type === 'sound') return item.kind === 'sfx' ? 'A3' : 'A2';
  return 'V2';
}

function trackFor(tracks, type, item) {
  const { kind } = ITEM[type];
  const free = (id) => tracks.find((t) => t.id === id && t.kind === kind && !t.main);
  return (
    free(item.track) ??
    free(wantedTrack(tracks, type, item)) ??
    tracks.find((t) => t.kind === kind && !t.main) ??
    addTrackTo(tracks, kind)
  ).id;
}

/**
 * Puts every item on a layer of its kind, none over another; changes `track` of the items that it is
 * given and adds the layers that are missing.
 */
export function layItems(project, tracks) {
  const byKind = { text: [], video: [], audio: [] };
  for (const type of LAYER_TYPES)
    for (const item of itemsOf(project, type)) {
      item.track = trackFor(tracks, type, item);
      byKind[ITEM[type].kind].push(item);
    }
  for (const [kind, items] of Object.entries(byKind)) {
    const ends = new Map();
    const fits = (id, item) =>
      Math.min(ends.get(id) ?? -Infinity, item.start + item.duration) - item.start <= EDGE_TOL;
    for (const item of items.sort((a, b) => a.start - b.start)) {
      if (!fits(item.track, item)) {
        const free = tracks.find((t) => t.kind === kind && !t.main && fits(t.id, item));
        const beside = kind === 'audio' ? { after: item.track } : { before: item.track };
        item.track = (free ?? addTrackTo(tracks, kind, beside)).id;
      }
      const end = item.start + item.duration;
      ends.set(item.track, Math.max(ends.get(item.track) ?? -Infinity, end));
    }
  }
}

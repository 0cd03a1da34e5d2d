// The layers of the timeline as the editor asks about them. Their rules are the model's.
import { byType, listFor } from './adv/items.js';
import { spansOn, spotFinder } from '../stage/model/places.js';
import { overlaps } from '../stage/model/sounds.js';
import { M } from './stage-api.js';

const NAMES = [
  'defaultTracks',
  'trackById',
  'tracksOfKind',
  'addTrack',
  'removeTrack',
  'moveTrack',
  'setTrack',
  'itemsOnTrack',
  'freeSpot',
  'audible',
  'visible',
  'moveCaptions',
  'captionsAt',
];

/** The model's layer functions under their own names. */
export const T = {};
for (const name of NAMES) {
  Object.defineProperty(T, name, { enumerable: true, get: () => M[name] });
}

export const MIN_H = 22;
export const MAX_H = 200;

/** What is being dragged from a panel. */
export const dragging = {
  media: null,
  seq: null,
  comp: null,
  range: null,
  take: null,
  files: null, // the ids of several, in their order
};

export const KIND_LABEL = Object.freeze({
  __proto__: null,
  text: 'Text',
  captions: 'Captions',
  video: 'Video',
  audio: 'Audio',
});

const KIND_OF = Object.freeze({
  __proto__: null,
  ...byType('kind'),
  transition: 'video',
  caption: 'captions',
});

export const itemType = (kind) => ({ text: 'title', video: 'overlay', audio: 'audio' })[kind] ?? '';
export const listOf = (project, type) => listFor(project, type);
export const trackKindOf = (type) => KIND_OF[type] ?? '';
export const mainTrackOf = (project, kind) =>
  (project.tracks ?? []).find((track) => track.kind === kind && track.main) ?? null;

const isSfx = (item) => item?.kind === 'sfx' || item?.pack;

/** The layer an item is on; for items of older projects without one, where they belong. */
export function trackIdOf(project, type, item) {
  const tracks = project.tracks ?? [];
  const has = (id) => !!id && tracks.some((track) => track.id === id);
  if (type === 'clip' || type === 'transition') return mainTrackOf(project, 'video')?.id ?? 'V1';
  if (type === 'caption') {
    const own = item?.track ?? item?.line?.track;
    return has(own) ? own : 'C';
  }
  if (has(item?.track)) return item.track;
  const kind = trackKindOf(type);
  const free = tracks.find((track) => track.kind === kind && !track.main);
  if (kind === 'text') return free?.id ?? 'T1';
  const usual = kind === 'video' ? 'V2' : isSfx(item) ? 'A3' : 'A2';
  const there = tracks.some((track) => track.id === usual && track.kind === kind && !track.main);
  return there ? usual : (free?.id ?? usual);
}

/** The layer for a new item: the active one, then fitting ones; "" when none has room. */
export function pickTrack(S, type, start, duration, { id, fx } = {}) {
  const kind = trackKindOf(type);
  const layers = M.tracksOfKind(S.project, kind).filter((track) => !track.muted && !track.hidden);
  const active = layers.filter((track) => track.id === S.activeTrack);
  const forEffects = ({ name }) => fx && /\beffects\b|sound\s*fx/i.test(name ?? '');
  const prefer = [...active, ...layers.filter(forEffects)].map((track) => track.id);
  const ignore = new Set([id]);
  return spotFinder(S.project).find(kind, start, duration, { prefer, ignore, add: false }) ?? '';
}

/** Whether something over a video layer would hide what is put there. */
export function isBelow(project, id, start, duration) {
  const rows = M.tracksOfKind(project, 'video');
  const above = rows.slice(
    0,
    Math.max(
      0,
      rows.findIndex((row) => row.id === id),
    ),
  );
  const meets = (span) => overlaps(start, start + duration, span.start, span.end);
  return above.some((row) => !row.hidden && spansOn(project, row.id).some(meets));
}

/** The video layer on which something new is seen: a free one with nothing over it, else a new one. */
export function topLayer(project, start, duration) {
  const free = spotFinder(project).find('video', start, duration, { add: false });
  return free && !isBelow(project, free, start, duration)
    ? free
    : M.addTrack(project, 'video', {}).id;
}

/** Layers whose sound is left out: {count, solo, names}. */
export function silencedLayers(project) {
  const tracks = project.tracks ?? [];
  const solo = tracks.some((track) => track.kind === 'audio' && track.solo);
  const silent = tracks.filter(
    (track) => track.hidden || track.muted || (solo && track.kind === 'audio' && !track.solo),
  );
  return { count: silent.length, solo, names: silent.map((track) => M.trackLabel(track)) };
}

const HEIGHTS = {
  'main video': [54, 46],
  video: [30, 26],
  'main audio': [34, 30],
  audio: [32, 28],
};

export function defaultRowHeight(layer, compact) {
  const row = HEIGHTS[`${layer.main ? 'main ' : ''}${layer.kind}`] ?? [30, 26];
  return row[compact ? 1 : 0];
}

/** Sets the height of one layer or several; none gives them their usual height back. */
export function setRowHeight(project, ids, h) {
  for (const id of [ids].flat()) M.setTrack(project, id, { height: h ?? null });
}

export const badgeOf = (layer) => layer.id;

export const lockMessage = (project, id) =>
  M.trackLockReason(project, id) || 'This layer is locked.';
export const mainLock = (project) => M.mainLockReason(project);

const isMistake = (error) =>
  !(error instanceof Error) ||
  error instanceof TypeError ||
  error instanceof ReferenceError ||
  error instanceof RangeError ||
  error instanceof SyntaxError;

/** What went wrong in an edit: a refusal goes to `toast` as its sentence and answers false; mistakes are thrown on. */
export function refused(error, toast) {
  if (isMistake(error)) throw error;
  toast?.(error.message);
  return false;
}

/** One edit; answers whether it was made, as `refused` does. */
export function editTracks(S, label, fn, opts, toast) {
  try {
    S.edit(label, fn, opts);
    return true;
  } catch (error) {
    return refused(error, toast);
  }
}

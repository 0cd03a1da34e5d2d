// Where something lies on the layers, and where there is room.
import { ITEM, LAYER_TYPES, eachItem, itemsOf } from './items.js';
import {
  audioPartner,
  needTrack,
  trackById,
  trackLabel,
  tracksOfKind,
  TYPES_ON,
} from './layers.js';
import { openTrack } from './open-item.js';
import { refuse } from './refuse.js';
import { canBeHeard, hasOwnSound, linkedSounds, overlaps } from './sounds.js';
import { mainLayout } from './time.js';
import { addTrackTo } from './tracks.js';

const NEW_LAYERS_MAX = 4;

/** What lies on a layer, as `{item, start, end}`; main clips on both main layers. */
export function spansOn(project, trackId, laid) {
  const track = needTrack(project, trackId);
  if (track.main)
    return (laid ?? mainLayout(project)).clips.map(({ clip, start, end }) => ({
      item: clip,
      start,
      end,
    }));
  return TYPES_ON[track.kind].flatMap((type) =>
    itemsOf(project, type)
      .filter((item) => item.track === trackId)
      .map((item) => ({ item, start: item.start, end: item.start + item.duration })),
  );
}

/**
 * Answers where there is room, for many questions in a row. It reads the starts and lengths of items
 * as they are at that moment; who changes an item's layer does it with `place` or `put`. Items of which
 * `without` has the ids never count.
 */
export function spotFinder(project, without) {
  const lying = new Map();
  const on = (map, track) => map.get(track) ?? map.set(track, []).get(track);
  for (const { item } of eachItem(project, LAYER_TYPES))
    if (!without?.has(item.id)) on(lying, item.track).push(item);

  let rooms = null;
  const roomsOn = (track) => {
    if (!rooms) {
      rooms = new Map();
      for (const room of linkedSounds(project)) on(rooms, room.track).push(room);
    }
    return rooms.get(track) ?? [];
  };

  /** Whether other items lie there; `ignore` holds the ids that do not count. */
  const taken = (track, start, duration, ignore) =>
    (lying.get(track) ?? []).some(
      (item) =>
        !ignore?.has(item.id) &&
        overlaps(start, start + duration, item.start, item.start + item.duration),
    );

  const free = (id, start, duration, ignore) => {
    const track = trackById(project, id);
    if (!track || track.main || track.locked || track.kind === 'captions') return false;
    if (!(duration > 0) || !(start >= 0) || taken(id, start, duration, ignore)) return false;
    return (
      track.kind !== 'audio' ||
      !roomsOn(id).some(
        (room) =>
          !ignore?.has(room.id) &&
          overlaps(start, start + duration, room.start, room.start + room.duration),
      )
    );
  };

  const isMuted = (id) => !!trackById(project, audioPartner(project, id) ?? id)?.muted;
  const isHidden = (id) => !!trackById(project, id)?.hidden;

  /**
   * A free layer of a kind: an item's `own`, one of the preferred, else the first from the top, else a new one beside the
   * first of these; null instead of that with `add: false`. Others than its own are `hidden` or seen, `muted` or heard as
   * that one, which is all the same where `muted` is null.
   */
  const find = (kind, start, duration, opts = {}) => {
    const { own, prefer = [], ignore, add = true } = opts;
    const { hidden = isHidden(own), muted = kind === 'audio' ? isMuted(own) : null } = opts;
    const layers = tracksOfKind(project, kind);
    const known = [own, ...prefer].filter((id) => layers.some((layer) => layer.id === id));
    const fits = (id) =>
      id === own || (isHidden(id) === hidden && (muted === null || isMuted(id) === muted));
    const spot = [...known, ...layers.map(({ id }) => id)].find(
      (id) => fits(id) && free(id, start, duration, ignore),
    );
    if (spot || !add) return spot ?? null;
    const place = { [kind === 'audio' ? 'after' : 'before']: known[0], like: { muted, hidden } };
    for (let tries = 1; ; tries++) {
      const { id } = addTrackTo(project.tracks, kind, place);
      rooms = null;
      // A new audio layer can turn out to carry the sound of a video layer.
      if (tries === NEW_LAYERS_MAX || free(id, start, duration, ignore)) return id;
    }
  };

  const put = (item, track) => {
    const old = lying.get(item.track)?.indexOf(item) ?? -1;
    if (old >= 0) lying.get(item.track).splice(old, 1);
    item.track = track;
    on(lying, track).push(item);
    return track;
  };

  /** Puts an item on its own layer when it is free there, else on another of its kind, seen and heard as before. */
  const place = (type, item, { prefer, hidden, muted = isMuted(item.track) } = {}) => {
    const isLoud = () => hasOwnSound(project, item) && canBeHeard(item, 0);
    return put(
      item,
      find(ITEM[type].kind, item.start, item.duration, {
        own: item.track,
        prefer,
        ignore: new Set([item.id]),
        hidden,
        muted: type === 'sound' || (!muted && isLoud()) ? muted : null,
      }),
    );
  };

  return { taken, free, find, put, place };
}

/** Whether a stretch of time is free on a layer that can take items. */
export const freeSpot = (project, trackId, start, duration, ignoreId) =>
  spotFinder(project).free(trackId, start, duration, new Set([ignoreId]));

/** Refuses a layer that is not of the kind or that carries the main clips. */
export function checkLayerKind(project, trackId, kind) {
  const track = trackById(project, trackId);
  if (!track || track.kind !== kind || track.main)
    refuse(`"${trackId}" is not a ${kind} layer for this item.`);
  return openTrack(project, trackId);
}

/** The video layer for a new item: the wanted one, which must be free, else the first free one. */
export function videoTrackFor(project, wanted, start, duration) {
  const spots = spotFinder(project);
  if (!wanted) return spots.find('video', start, duration);
  const track = checkLayerKind(project, wanted, 'video');
  if (!spots.free(wanted, start, duration))
    refuse(`"${trackLabel(track)}" already has something at that time.`);
  return wanted;
}

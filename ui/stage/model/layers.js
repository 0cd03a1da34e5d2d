// Reading the layers of a sequence: what lies on them, who is locked, seen and heard.
import { itemsOf } from './items.js';
import { refuse } from './refuse.js';
import { cleanTracks } from './tracks.js';

/** The layers, top to bottom; the usual seven for a project that has none yet. */
export const layersOf = (project) =>
  Array.isArray(project.tracks) ? project.tracks : cleanTracks(null);

export const trackById = (project, id) => layersOf(project).find((t) => t.id === id) ?? null;
export const tracksOfKind = (project, kind) => layersOf(project).filter((t) => t.kind === kind);

/** The main video or audio layer. */
export const mainTrack = (project, kind) =>
  layersOf(project).find((t) => t.kind === kind && t.main) ?? null;

/** A layer that must exist. */
export const needTrack = (project, id) =>
  trackById(project, id) ?? refuse(`There is no layer "${id}".`);

/** The name that a person sees. */
export function trackLabel(track) {
  if (!track) return '';
  return track.kind === 'text' && track.name === 'Titles' ? 'Text' : track.name;
}

/** The types of items on a free layer of each kind. */
export const TYPES_ON = {
  text: ['title'],
  captions: [],
  video: ['overlay', 'shape', 'adjust', 'comp'],
  audio: ['sound'],
};

export function itemsOnTrack(project, id) {
  const track = needTrack(project, id);
  if (track.main) return [...itemsOf(project, 'clip')];
  return TYPES_ON[track.kind].flatMap((type) =>
    itemsOf(project, type).filter((item) => item.track === id),
  );
}

// ------------------------------------------------------------ locks

const lockReason = (track) =>
  track?.locked ? `The layer "${trackLabel(track)}" is locked. Unlock it first.` : null;

export const trackLockReason = (project, id) => lockReason(trackById(project, id));

/** Main clips need both main layers open. */
export const mainLockReason = (project) =>
  lockReason(mainTrack(project, 'video')) ?? lockReason(mainTrack(project, 'audio'));

export const homeCaptionTrack = (project) => {
  const captions = tracksOfKind(project, 'captions');
  return captions.find((t) => t.id === 'C') ?? captions[0] ?? null;
};

// ------------------------------------------------------------ which layer carries whose sound

/** The video layers in the order in which audio layers carry their sound: the main one, those above it, those below. */
export function partnerOrder(project) {
  const video = tracksOfKind(project, 'video');
  const main = Math.max(
    0,
    video.findIndex((t) => t.main),
  );
  return [
    ...video.slice(main, main + 1),
    ...video.slice(0, main).reverse(),
    ...video.slice(main + 1),
  ];
}

/** Video layers by the id of the audio layer that carries their sound, and the other way round. */
export function partnerMaps(project) {
  const audio = tracksOfKind(project, 'audio');
  const heard = [...audio.filter((t) => t.main), ...audio.filter((t) => !t.main)];
  const pairs = partnerOrder(project)
    .slice(0, heard.length)
    .map((t, k) => [t.id, heard[k].id]);
  return { audio: new Map(pairs), video: new Map(pairs.map(([v, a]) => [a, v])) };
}

/** The audio layer that carries a video layer's sound, or null. */
export const audioPartner = (project, videoTrackId) =>
  partnerMaps(project).audio.get(videoTrackId) ?? null;

/** The video layer whose sound an audio layer carries, or null. */
export const videoPartner = (project, audioTrackId) =>
  partnerMaps(project).video.get(audioTrackId) ?? null;

/** Whether a layer is heard. */
export function audible(project, trackId) {
  const track = trackById(project, trackId);
  if (!track) return false;
  const solo = tracksOfKind(project, 'audio').some((t) => t.solo);
  if (track.kind === 'audio') return !track.muted && (!solo || !!track.solo);
  if (track.kind !== 'video' || (track.hidden && !track.main)) return false;
  const partner = audioPartner(project, trackId);
  return partner ? audible(project, partner) : !!track.main || !solo;
}

/** Tells of the items of a project, as long as its layers stay as they are, whether their sound is heard. */
export function soundsOn(project) {
  const heard = new Map();
  return (item) => {
    if (item.disabled || item.detached) return false;
    const id = item.track ?? mainTrack(project, 'video')?.id;
    if (!heard.has(id)) heard.set(id, audible(project, id));
    return heard.get(id);
  };
}

/** Whether an item's sound is heard: the one rule for the preview and the export. */
export const itemSoundOn = (project, item) => soundsOn(project)(item);

export function visible(project, trackId) {
  const track = trackById(project, trackId);
  return !!track && track.kind !== 'audio' && !track.hidden;
}

/** Whether the soft ticks of captions are heard. */
export function ticksAudible(project) {
  const captions = tracksOfKind(project, 'captions');
  const shown = !captions.length || captions.some((t) => !t.hidden);
  return shown && !tracksOfKind(project, 'audio').some((t) => t.solo);
}

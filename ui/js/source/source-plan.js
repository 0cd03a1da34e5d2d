// Where "Insert" and "Put on top" put the marked part of a file.
import { roundMs } from '../../stage/model/numbers.js';
import { M } from '../stage-api.js';
import { nearestCut, newMediaItem } from '../tl-plan.js';
import { mainTrackOf } from '../tracks.js';
import { effective, rangeLength } from './media-range.js';

export const WORDS = {
  noMain: 'There is no main video layer.',
  soundInsert: 'A sound has no picture. Use "Put on top" to put it on an audio layer.',
  noMedia: 'Open a file in Source first.',
  taken: 'A new layer was added because that spot was taken.',
};

const no = (why) => ({ ok: false, why });

export const mainVideo = (project) => mainTrackOf(project, 'video');

/** The video layers above the main one, the nearest first. */
export function layersAbove(project) {
  const videos = project.tracks.filter(({ kind }) => kind === 'video');
  const at = videos.findIndex(({ main }) => main);
  return at < 0 ? [] : videos.slice(0, at).reverse();
}

const partOf = (media, range) => {
  const part = effective(media, range);
  return { length: rangeLength(part), range: media.kind === 'image' ? null : part };
};

/** Into the main video layer, at the cut nearest to `t`: {ok, trackId, at, length, what, range}. */
export function planInsert(project, media, range, t) {
  if (!media) return no(WORDS.noMedia);
  if (media.kind === 'audio') return no(WORDS.soundInsert);
  const row = mainVideo(project);
  if (!row) return no(WORDS.noMain);
  const part = partOf(media, range);
  const what = newMediaItem(media, row, part.range);
  const at = roundMs(nearestCut(project, row.id, t, undefined, part.length, t));
  return { ok: true, trackId: row.id, at, what, ...part };
}

/**
 * Onto the nearest free layer at `t`: {ok, at, length, range, sound, taken} with `track`, or with
 * `newLayer` {before | after}.
 */
export function planOnTop(project, media, range, t) {
  if (!media) return no(WORDS.noMedia);
  const sound = media.kind === 'audio';
  const main = mainTrackOf(project, sound ? 'audio' : 'video');
  if (!main && !sound) return no(WORDS.noMain);
  const audio = project.tracks.filter(({ kind }) => kind === 'audio');
  const layers = sound
    ? audio.slice(audio.indexOf(main) + 1).filter((track) => !track.main)
    : layersAbove(project);
  const at = roundMs(Math.max(0, t));
  const plan = { ok: true, at, sound, taken: false, ...partOf(media, range) };
  const free = layers.find(
    (track) => !track.locked && M.freeSpot(project, track.id, at, plan.length),
  );
  if (free) return { ...plan, track: free.id };
  const beside = (layers.at(-1) ?? main)?.id;
  const newLayer = beside ? { [sound ? 'after' : 'before']: beside } : true;
  return { ...plan, newLayer, taken: layers.length > 0 };
}

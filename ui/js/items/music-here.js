// "Add as music": the song plays under the film.
import { addMusic } from '../ops.js';
import { groundEnd } from './ground.js';

const ROOM = 1; // seconds; shorter, music is not meant to begin there

/**
 * Adds music at the playhead. At the end of the footage, where the playhead stands after a clip was added, it would
 * play over black: there it begins with the film, or behind the songs that are in it.
 */
export function addMusicHere(S, media) {
  const end = groundEnd(S.project);
  const songs = S.project.audio.filter(({ kind, link }) => kind === 'music' && !link);
  const from = Math.max(0, ...songs.map(({ start, duration }) => start + duration));
  const isLate = S.time > end - ROOM && S.time <= end && from < end - ROOM;
  return addMusic(S, media, isLate ? from : S.time);
}

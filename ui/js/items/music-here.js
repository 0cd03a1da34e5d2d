// "Add as music": the song plays under the film.
import { addMusic } from '../ops.js';
import { isSpoken } from '../sounds/spoken.js';
import { groundEnd } from './ground.js';

const ROOM = 1; // seconds; shorter, music is not meant to begin there

/**
 * Adds music at the playhead. At the end of the footage, where the playhead stands after a clip was added, it would
 * play over black: there it begins with the film, or behind the songs that are in it; what is spoken, behind other
 * speech.
 */
export function addMusicHere(S, media) {
  const end = groundEnd(S.project);
  const isSame = ({ kind, link, media: id }) =>
    kind === 'music' && !link && isSpoken({ id }) === isSpoken(media);
  const ends = S.project.audio.filter(isSame).map(({ start, duration }) => start + duration);
  const from = Math.max(0, ...ends);
  const isLate = S.time > end - ROOM && S.time <= end && from < end - ROOM;
  return addMusic(S, media, isLate ? from : S.time);
}

// Putting files of the project into the film with a button.
import { groundEnd } from '../items/ground.js';
import { addFiles, addMusic, addOverlay, appendClip } from '../ops.js';
import { isSpoken } from '../sounds/spoken.js';
import { M } from '../stage-api.js';

const ROOM = 1; // seconds; shorter, music is not meant to begin there
const ends = new WeakMap(); // sessions to the end that the playhead was sent to, to show an added video

/**
 * Music begins at the playhead. Where that only shows the video that was added last, the song would play over
 * black: it begins with the film, or behind the songs that are in it; what is spoken, behind other speech.
 */
function musicStart(S, media) {
  const end = groundEnd(S.project);
  if (S.time !== ends.get(S) || S.time < end - ROOM || S.time > end) return S.time;
  const isSame = ({ kind, link, media: id }) =>
    kind === 'music' && !link && isSpoken({ id }) === isSpoken(media);
  const played = S.project.audio.filter(isSame).map(({ start, duration }) => start + duration);
  const from = Math.max(0, ...played);
  return from < end - ROOM ? from : S.time;
}

/** A video goes to the end, or with `overlay` on top at the playhead, as pictures do; music plays under the film. */
export function addToFilm(S, media, overlay) {
  if (media.kind === 'audio') return addMusic(S, media, musicStart(S, media));
  if (media.kind === 'image' || overlay) return addOverlay(S, media, S.time);
  const added = appendClip(S, media);
  if (added) {
    S.seek(Math.max(0, S.duration - 0.01));
    ends.set(S, S.time);
  }
  return added;
}

export function addSeveral(S, files) {
  const at = M.mainLayout(S.project).mainEnd;
  const added = addFiles(S, files);
  if (added) S.seek(at);
  return added;
}

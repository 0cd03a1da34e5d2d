// Putting files of the Project tab into the film.
import { addMusicHere } from '../items/music-here.js';
import { addFiles, addOverlay, appendClip } from '../ops.js';
import { M } from '../stage-api.js';

/** A video goes to the end, or with `overlay` on top at the playhead, as pictures do; music plays under the film. */
export function addToFilm(S, media, overlay) {
  if (media.kind === 'audio') return addMusicHere(S, media);
  if (media.kind === 'image' || overlay) return addOverlay(S, media, S.time);
  const added = appendClip(S, media);
  if (added) S.seek(Math.max(0, S.duration - 0.01));
  return added;
}

export function addSeveral(S, files) {
  const at = M.mainLayout(S.project).mainEnd;
  const added = addFiles(S, files);
  if (added) S.seek(at);
  return added;
}

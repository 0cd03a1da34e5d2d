// What every finished edit leaves behind, whoever made it: a person, an assistant or the program.
import { noteCaptions } from '../captions-used.js';
import { bringSoundsBack, dropGoneSounds, followTheirCuts } from '../transition-sound.js';
import { noteMovedSounds } from './cut-sounds.js';
import { ITEM, LAYER_TYPES, eachItem, itemsOf } from './items.js';
import { nameReversed } from './reversed.js';
import { openNest, refreshNest } from './sequences.js';
import { noteCarriers, settleSounds } from './sounds.js';
import { dropLoneTies } from './ties.js';
import { cleanTracks, layItems } from './tracks.js';

const hasMainAndHome = (tracks) =>
  Array.isArray(tracks) &&
  tracks.some((t) => t.kind === 'video' && t.main) &&
  tracks.some((t) => t.kind === 'audio' && t.main) &&
  tracks.some((t) => t.id === 'C' && t.kind === 'captions');

/** Every layer that is needed, and every item on a layer of its kind. */
function completeLayers(project) {
  if (!hasMainAndHome(project.tracks)) project.tracks = cleanTracks(project.tracks);
  const kinds = new Map(project.tracks.filter((t) => !t.main).map((t) => [t.id, t.kind]));
  const lies = (type) => (item) => kinds.get(item.track) === ITEM[type].kind;
  if (!LAYER_TYPES.every((type) => itemsOf(project, type).every(lies(type))))
    layItems(project, project.tracks);
}

/** Notes before an edit what the edit may take away. */
export function noteBefore(project) {
  noteCaptions(project);
  noteMovedSounds(project);
  noteCarriers(project);
}

/**
 * Brings the edited sequence in order, in place; `project` is the whole project or one of its
 * sequences opened with `openNest`. Answers the sentences that a person should read.
 */
export function settle(project) {
  completeLayers(project);
  dropLoneTies(project);
  bringSoundsBack(project);
  dropGoneSounds(project);
  followTheirCuts(project);
  for (const { item } of eachItem(project)) nameReversed(project, item);
  const { notes } = settleSounds(project);
  noteCaptions(project);
  if (project.seqId) refreshNest(project, project.seqId);
  return notes;
}

/** The same for every sequence of a project, after a change that may have reached them all. */
export function settleAll(project) {
  for (const id of Object.keys(project.nests ?? {})) settle(openNest(project, [id]));
  return settle(project);
}

// Changing the list of layers.
import { wordsHere } from './captions-stored.js';
import { TRACK, TRACK_KINDS } from './catalog.js';
import { withTracks } from './clean.js';
import { cleanName } from './folders.js';
import { dropItems } from './items.js';
import {
  homeCaptionTrack,
  itemsOnTrack,
  needTrack,
  trackLabel,
  trackLockReason,
} from './layers.js';
import { clampNum } from './numbers.js';
import { refuse } from './refuse.js';
import { dropLoneTies } from './ties.js';
import { addTrackTo, cleanHeight, placesFor } from './tracks.js';

/** Adds a layer, next to a named one or at the usual place of its kind; answers it. */
export function addTrack(project, kind, opts = {}) {
  withTracks(project);
  if (!TRACK_KINDS.includes(kind))
    refuse(`A layer is "video", "text", "captions" or "audio", not "${kind}".`);
  for (const beside of [opts.after, opts.before]) if (beside) needTrack(project, beside);
  const track = addTrackTo(project.tracks, kind, opts);
  track.name = cleanName(opts.name) || track.name;
  return track;
}

// The captions of a layer that goes away are on the home layer again.
function sendHome(project, trackId) {
  for (const word of wordsHere(project)) {
    if (word.line?.track !== trackId) continue;
    const { track, ...line } = word.line;
    if (Object.keys(line).length) word.line = line;
    else delete word.line;
  }
}

export function removeTrack(project, id, { withItems = false } = {}) {
  withTracks(project);
  const track = needTrack(project, id);
  const label = trackLabel(track);
  if (track.main) refuse(`"${label}" holds the main video and can not be removed.`);
  const captions = track.kind === 'captions';
  const home = homeCaptionTrack(project);
  if (captions && track === home)
    refuse('The first captions layer can not be removed; turn captions off instead.');
  const moves = captions && wordsHere(project).some((w) => w.line?.track === id);
  const locked = trackLockReason(project, id) ?? (moves ? trackLockReason(project, home.id) : null);
  if (locked) refuse(locked);
  const n = itemsOnTrack(project, id).length;
  if (n && !withItems)
    refuse(
      `"${label}" is not empty (${n} ${n === 1 ? 'item' : 'items'}). ` +
        'Remove them first, or remove the layer with its items.',
    );
  if (captions) sendHome(project, id);
  dropItems(project, (item) => item.track === id);
  project.tracks.splice(project.tracks.indexOf(track), 1);
  if (project.gapTrack === id) delete project.gapTrack;
  dropLoneTies(project);
  return track;
}

const OUT_OF_BAND = {
  audio: 'An audio layer can not go above a video or text layer.',
  video: 'A video layer stays below the text layers and above the audio layers.',
  text: 'A text layer can not go below a video layer.',
  captions: 'A text layer can not go below a video layer.',
};

/** Moves a layer to a place in the list; answers its new index. */
export function moveTrack(project, id, toIndex) {
  withTracks(project);
  const track = needTrack(project, id);
  const others = project.tracks.filter((t) => t !== track);
  const to = Math.round(clampNum(toIndex, 0, others.length, 0));
  const { first, last } = placesFor(others, track.kind);
  if (to < first || to > last) refuse(OUT_OF_BAND[track.kind]);
  others.splice(to, 0, track);
  project.tracks.splice(0, project.tracks.length, ...others);
  return to;
}

function checkSetting(track, name, value) {
  const { switches } = TRACK[track.kind];
  if (name === 'name') {
    if (!cleanName(value)) refuse('A layer needs a name.');
  } else if (name === 'height') {
    if (value !== null && !Number.isFinite(value))
      refuse('"height" must be a number of pixels (22 to 200).');
  } else if (track.kind === 'captions' && (name === 'x' || name === 'y')) {
    const number = typeof value !== 'boolean' && value !== '' && Number.isFinite(Number(value));
    if (value !== null && !number) refuse(`"${name}" must be a number from 0 to 1.`);
  } else if (!switches.includes(name)) {
    const known = Object.values(TRACK).some((kind) => kind.switches.includes(name));
    refuse(
      known
        ? `A ${track.kind} layer has no "${name}" switch.`
        : `A layer has no setting "${name}".`,
    );
  }
}

/** Changes a layer's name, height, switches or place of captions; a lock does not stop it. */
export function setTrack(project, id, changes) {
  withTracks(project);
  const track = needTrack(project, id);
  const wanted = Object.entries(changes ?? {});
  for (const [name, value] of wanted) checkSetting(track, name, value);
  for (const [name, value] of wanted) {
    if (name === 'name') track.name = cleanName(value);
    else if (value === null) delete track[name];
    else if (name === 'height') track.height = cleanHeight(value);
    else if (name === 'x' || name === 'y') track[name] = clampNum(value, 0, 1, 0.5);
    else if (value) track[name] = true;
    else delete track[name];
  }
  return track;
}

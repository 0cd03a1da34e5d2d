// The sequences of a project: making, changing, removing and placing them, and opening one to edit it.
import { TRACK } from './catalog.js';
import { cleanSequenceCanvas, withTracks } from './clean.js';
import { cleanName } from './folders.js';
import { uid } from './ids.js';
import { CLIP_DEFAULTS, VISUAL_DEFAULTS, findNest, itemsOf } from './items.js';
import { layersOf, mainTrack, trackById, trackLabel } from './layers.js';
import { NEST_DEPTH_MAX, SEQUENCE_SIZE_MAX, SEQUENCE_SIZE_MIN } from './limits.js';
import { clipStarts, followClips, placeBlock } from './main-clips.js';
import { nestDepth, sequenceCanvas, sequenceUses, shownIn } from './nests.js';
import { clampNum, roundMs } from './numbers.js';
import { openMain, openTrack } from './open-item.js';
import { reframe, reframeFilm } from './reframe.js';
import { refuse } from './refuse.js';
import { spotFinder } from './places.js';
import { layout, mainLayout } from './time.js';
import { attempt } from './trial.js';

export const SEQUENCE_DEPTH = 'Sequences can hold sequences 4 levels deep at most.';
export const SEQUENCE_CYCLE = 'A sequence can not hold itself.';

/** The main project of a project or an opened sequence. */
export const mainOf = (project) => project.root ?? project;

/** "main", or the id of the sequence that is open. */
export const hostId = (project) => project.seqId ?? 'main';

// ------------------------------------------------------------ opening a sequence

const LENT = ['media', 'nests', 'luts', 'compDefs'];

// A member that the sequence does not hold itself: it reads and writes the main project, and neither
// a copy nor a saved file takes it along.
function lend(sequence, name, get, set) {
  Object.defineProperty(sequence, name, { get, set, enumerable: false, configurable: true });
}

/**
 * The sequence at the end of a path of ids, as a project that every edit works on; the project itself
 * for an empty path. It is the stored record, so edits need not be written back.
 */
export function openNest(project, path) {
  const root = mainOf(project);
  const ids = [path ?? []].flat();
  if (!ids.length) return root;
  for (const id of ids) if (!findNest(root, id)) refuse(`There is no nest "${id}".`);
  const seqId = ids.at(-1);
  const sequence = findNest(root, seqId);
  for (const name of LENT)
    lend(
      sequence,
      name,
      () => root[name],
      (value) => (root[name] = value),
    );
  lend(
    sequence,
    'captions',
    () => root.captions ?? { words: [] },
    (value) => (root.captions = value),
  );
  // A frame of its own is an ordinary member again as soon as it is set.
  if (!cleanSequenceCanvas(sequence.canvas))
    lend(
      sequence,
      'canvas',
      () => root.canvas,
      (value) =>
        Object.defineProperty(sequence, 'canvas', {
          value,
          writable: true,
          enumerable: true,
          configurable: true,
        }),
    );
  const fixed = { enumerable: false, configurable: true, writable: true };
  Object.defineProperty(sequence, 'seqId', { ...fixed, value: seqId });
  Object.defineProperty(sequence, 'root', { ...fixed, value: root });
  return sequence;
}

/** The names along a path of sequences, the project first. */
export function nestTrail(project, path) {
  const root = mainOf(project);
  const trail = [{ id: null, name: root.name || 'Project' }];
  for (const id of path ?? []) {
    const nest = findNest(root, id);
    if (!nest) break;
    trail.push({ id, name: nest.name });
  }
  return trail;
}

/** Makes a sequence as long as its content again; answers its length. */
export function refreshNest(project, nestId) {
  const nest = findNest(mainOf(project), nestId);
  if (!nest) return 0;
  // A copy lacks what an opened sequence is lent: captions typed in the main one are not its own.
  nest.duration = roundMs(layout({ ...nest }).duration);
  return nest.duration;
}

// ------------------------------------------------------------ frames, names and levels

/** A frame with its missing parts from `usual`; refuses one that no film can have. */
export function needFrame(frame, usual) {
  // A file may hold an odd frame of its own, which must not stop what nobody asked to change.
  const even = (v) => 2 * Math.round(v / 2);
  const out = { width: even(usual.width), height: even(usual.height), fps: usual.fps };
  for (const name of Object.keys(out))
    if ((frame?.[name] ?? null) !== null) out[name] = Number(frame[name]);
  const fits = (v) =>
    Number.isInteger(v) && v % 2 === 0 && v >= SEQUENCE_SIZE_MIN && v <= SEQUENCE_SIZE_MAX;
  if (!fits(out.width) || !fits(out.height))
    refuse('A frame size is 16 to 8192 pixels each way, in even numbers.');
  if (!(out.fps >= 1 && out.fps <= 120)) refuse('Frames per second must be 1 to 120.');
  return out;
}

/** "Sequence 3": the next name that no sequence has. */
function freeSequenceName(project) {
  const nests = Object.values(mainOf(project).nests ?? {});
  const names = new Set(nests.map((nest) => nest.name));
  let i = nests.length + 1;
  while (names.has(`Sequence ${i}`)) i++;
  return `Sequence ${i}`;
}

/** Copies of layers with every switch off. */
const plainTracks = (tracks) =>
  structuredClone(tracks).map((track) => {
    for (const name of TRACK[track.kind].switches) delete track[name];
    return track;
  });

/** The level of the sequence being edited: 0 for the main one. */
export function hostLevel(project) {
  const root = mainOf(project);
  const hosts = [['main', root], ...Object.entries(root.nests ?? {})].map(([id, timeline]) => ({
    id,
    shows: shownIn(timeline),
  }));
  const level = (id, way) =>
    id === 'main'
      ? 0
      : Math.max(
          -Infinity,
          ...hosts
            .filter((host) => host.shows.has(id) && !way.includes(host.id))
            .map((host) => 1 + level(host.id, [...way, host.id])),
        );
  const id = hostId(project);
  return id === 'main' ? 0 : Math.max(1, level(id, [id]));
}

const needSequence = (project, id) =>
  findNest(mainOf(project), id) ?? refuse(`There is no sequence "${id}".`);

// ------------------------------------------------------------ making, changing, removing

/** Stores an empty sequence with the layers of the one that `project` is; answers its id. */
export function makeSequence(project, name, canvas) {
  const root = mainOf(project);
  const id = uid('n');
  root.nests ??= {};
  root.nests[id] = {
    name: cleanName(name) || freeSequenceName(root),
    duration: 0,
    canvas,
    tracks: plainTracks(layersOf(project)),
    clips: [],
    titles: [],
    overlays: [],
    shapes: [],
    audio: [],
    captionsOff: true,
  };
  return id;
}

/** Makes an empty sequence and answers its id. */
export function addSequence(project, opts = {}) {
  const root = mainOf(project);
  return makeSequence(root, opts.name, needFrame(opts, sequenceCanvas(root, 'main')));
}

/** Gives the film another frame, and what lies in it a place there. */
export function setFilmFrame(root, canvas) {
  const before = sequenceCanvas(root, 'main');
  root.canvas = { ...root.canvas, ...canvas };
  reframeFilm(root, before);
}

/** Changes the name and frame of a sequence, or the frame of the main one. */
export function setSequence(project, id, opts = {}) {
  const root = mainOf(project);
  const framed = ['width', 'height', 'fps'].some((name) => (opts[name] ?? null) !== null);
  const isMain = !id || id === 'main';
  if (isMain && (opts.name ?? null) !== null)
    refuse("The main sequence has the project's name. Rename the project instead.");
  const target = isMain ? root : needSequence(root, id);
  const name = (opts.name ?? null) === null ? null : cleanName(opts.name);
  if (name === '') refuse('A sequence needs a name.');
  const canvas = framed ? needFrame(opts, sequenceCanvas(root, isMain ? 'main' : id)) : null;
  if (name) target.name = name;
  if (canvas && isMain) setFilmFrame(root, canvas);
  else if (canvas) {
    const before = sequenceCanvas(root, id);
    target.canvas = canvas;
    reframe(root, target, before, canvas);
  }
  // The first video, which may be on its way, takes the frame that was chosen.
  if (isMain && (opts.width || opts.height) && !root.clips?.length) root.canvasFixed = true;
  return isMain ? sequenceCanvas(root, 'main') : target;
}

/** The names of the sequences that show one directly, the main one first. */
export function sequenceUsedBy(project, id) {
  const root = mainOf(project);
  const others = Object.entries(root.nests ?? {})
    .filter(([, nest]) => shownIn(nest).has(id))
    .map(([host, nest]) => nest.name || host);
  return [...(shownIn(root).has(id) ? ['Main'] : []), ...others];
}

/** Deletes a sequence that nothing shows. */
export function removeSequence(project, id) {
  if (id === 'main') refuse('The main sequence can not be deleted.');
  needSequence(project, id);
  const used = sequenceUsedBy(project, id);
  if (used.length)
    refuse(
      `This sequence is used in ${used.join(', ')}. Take it apart or delete those items first.`,
    );
  const main = mainOf(project);
  delete main.nests[id];
  if (main.captions?.words?.some((word) => word.seq === id))
    main.captions.words = main.captions.words.filter((word) => word.seq !== id);
  return id;
}

// ------------------------------------------------------------ placing

/** The sequence, when it can be shown in the one being edited. */
export function canPlaceSequence(project, id) {
  const nest = needSequence(project, id);
  const host = hostId(project);
  const uses = sequenceUses(mainOf(project), id);
  if (id === host || uses.includes(host) || uses.includes(id)) refuse(SEQUENCE_CYCLE);
  if (nestDepth(mainOf(project), id) + hostLevel(project) > NEST_DEPTH_MAX) refuse(SEQUENCE_DEPTH);
  return nest;
}

/** A new main clip that shows a sequence. */
export const nestClip = (nest, length) => ({
  ...CLIP_DEFAULTS,
  id: uid('c'),
  nest,
  media: null,
  in: 0,
  out: length,
});

/** A new video-layer item that shows a sequence. */
export const nestOverlay = (nest, start, duration, track) => ({
  id: uid('o'),
  nest,
  mode: 'full',
  start,
  duration,
  in: 0,
  volume: 1,
  speed: 1,
  ...VISUAL_DEFAULTS,
  track,
});

/** Shows a sequence in the one being edited; answers the new item. */
export function placeSequence(project, id, opts = {}) {
  withTracks(project);
  const length = roundMs(canPlaceSequence(project, id).duration || 0);
  if (!(length > 0)) refuse('This sequence is empty. Put something in it first.');
  const start = roundMs(clampNum(opts.start, 0, Infinity, 0));
  const track = opts.track ? trackById(project, opts.track) : null;
  if (opts.track && track?.kind !== 'video') refuse(`"${opts.track}" is not a video layer.`);

  if (track && track.id === mainTrack(project, 'video').id) {
    openMain(project);
    return attempt(project, (p) => {
      const before = clipStarts(mainLayout(p));
      const clip = nestClip(id, length);
      placeBlock(p, [clip], start, opts);
      followClips(p, before);
      return clip;
    });
  }
  const spots = spotFinder(project);
  if (track) {
    openTrack(project, track.id);
    if (!spots.free(track.id, start, length))
      refuse(`"${trackLabel(track)}" already has something at that time.`);
  }
  const item = nestOverlay(id, start, length, track?.id);
  if (!track) spots.place('overlay', item);
  project.overlays = [...itemsOf(project, 'overlay'), item];
  return item;
}

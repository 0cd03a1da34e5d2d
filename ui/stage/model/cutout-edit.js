// The editor's side of Remove background, and "Pop out of the card".
import { CUTOUT_KINDS } from './catalog.js';
import { withTracks } from './clean.js';
import { cleanInPlace, put } from './clean-items.js';
import { normalizeCutout } from './clean-members.js';
import { isCutoutFile } from './cutout.js';
import { drawnItem, keysWithout, offKeys, openedMask } from './drawn.js';
import { uid } from './ids.js';
import { findMedia } from './items.js';
import { mainTrack, tracksOfKind } from './layers.js';
import { clampNum, roundMs } from './numbers.js';
import { openItem } from './open-item.js';
import { freeSpot } from './places.js';
import { refuse } from './refuse.js';
import { clipDuration, layout, speedOf } from './time.js';
import { addTrackTo } from './tracks.js';

export const CUTOUT_HELP = 'Remove background works on video clips and pictures only.';
export const POP_OUT_HELP =
  'Pop out needs a video clip or picture with a mask. Give it a mask first (for example a rounded one for a card).';

const hasPicture = (project, { type, item }) =>
  (type === 'clip' || type === 'overlay') &&
  ['video', 'image'].includes(findMedia(project, item.media)?.kind);

/** Changes Remove background of an item; members left out keep their value. */
export function setCutout(project, itemId, spec = {}) {
  const found = openItem(project, itemId);
  const { item } = found;
  if (item.nest)
    refuse(
      'Remove background does not work on a sequence. Use it on the clips inside the sequence.',
    );
  if (!hasPicture(project, found)) refuse(CUTOUT_HELP);
  const next = { on: true, kind: 'person', ...normalizeCutout(item.cutout) };
  if (typeof spec?.on === 'boolean') next.on = spec.on;
  if (spec?.kind !== undefined && spec.kind !== null) {
    if (!CUTOUT_KINDS.includes(spec.kind))
      refuse('"kind" is "person" (people) or "subject" (the main thing in the picture).');
    next.kind = spec.kind;
  }
  for (const name of ['edge', 'feather']) {
    if (spec?.[name] === undefined) continue;
    if (spec[name] !== null && !Number.isFinite(spec[name])) refuse(`"${name}" must be a number.`);
    next[name] = spec[name] ?? 0;
  }
  item.cutout = normalizeCutout(next);
  return item.cutout;
}

/** Notes on a file which see-through copies of that kind are made; answers the stored list. */
export function setCutoutCopies(project, mediaId, kind, copies) {
  const media = findMedia(project, mediaId);
  if (!media || !CUTOUT_KINDS.includes(kind)) return null;
  const list = (Array.isArray(copies) ? copies : [])
    .filter((copy) => isCutoutFile(copy?.file, media.kind) && copy.look)
    .map(({ file, from, to, look }) => {
      if (media.kind === 'image') return { file, look };
      const second = (v) => clampNum(v, -Infinity, Infinity, 0);
      return { file, from: second(from), to: second(to), look };
    });
  const cutouts = { ...media.cutouts };
  put(cutouts, kind, list.length ? list : null);
  put(media, 'cutouts', Object.keys(cutouts).length ? cutouts : null);
  return list.length ? list : null;
}

function checkPopOut(project, found) {
  const { item } = found;
  if (item.nest)
    refuse('Pop out does not work on a sequence. Use it on a clip inside the sequence.');
  const card = drawnItem(item);
  if (!hasPicture(project, found) || !card.mask) refuse(POP_OUT_HELP);
  if (card.mask.invert)
    refuse('Pop out needs a mask that shows the inside. Turn off Invert on the mask first.');
  if (item.mode && item.mode !== 'full')
    refuse(
      'Pop out works on a clip or picture that fills the frame. Set its shape to Full and give it a mask for the card.',
    );
  if (item.reverse) refuse('Pop out does not work on a clip that plays backwards.');
  return card;
}

// The video layer right above a layer when it is free then, else a new one there.
function layerAbove(project, trackId, start, duration) {
  const video = tracksOfKind(project, 'video');
  const above = video[video.findIndex((track) => track.id === trackId) - 1];
  if (above && !above.main && freeSpot(project, above.id, start, duration)) return above.id;
  return addTrackTo(project.tracks, 'video', { before: trackId }).id;
}

const NOT_POPPED = [
  'transition',
  'effect',
  'gap',
  'out',
  'denoise',
  'detached',
  'reversed',
  'reverse',
  'group',
];

/**
 * Lets the person in a masked picture come out at the top of it: a linked copy on the layer above,
 * without its background and with the mask opened upwards. Answers the copy.
 */
export function popOut(project, itemId) {
  withTracks(project);
  const found = openItem(project, itemId);
  const card = checkPopOut(project, found);
  const { type, item } = found;
  const isClip = type === 'clip';
  const start = roundMs(
    isClip ? layout(project).clips.find((entry) => entry.clip === item).start : item.start,
  );
  const duration = roundMs(isClip ? clipDuration(item) : item.duration);
  const copy = structuredClone(item);
  for (const name of NOT_POPPED) delete copy[name];
  const fxOff = offKeys(item).filter((key) => key !== 'cutout' && key !== 'denoise');
  put(copy, 'fxOff', fxOff.length ? fxOff : null);
  const opened = openedMask(project, card);
  const keys = { ...keysWithout(copy.keys, ['volume']), ...opened.keys };
  put(copy, 'keys', Object.keys(keys).length ? keys : null);
  item.link ??= uid('l');
  const { kind = 'person', edge, feather } = normalizeCutout(item.cutout) ?? {};
  Object.assign(copy, {
    id: uid('o'),
    track: layerAbove(
      project,
      isClip ? mainTrack(project, 'video').id : item.track,
      start,
      duration,
    ),
    start,
    duration,
    in: item.in || 0,
    mode: 'full',
    cut: true,
    volume: 0,
    speed: speedOf(item),
    link: item.link,
    cutout: normalizeCutout({ on: true, kind, edge, feather, pop: true }),
    mask: opened.mask,
  });
  (project.overlays ??= []).push(cleanInPlace('overlay', copy));
  return copy;
}

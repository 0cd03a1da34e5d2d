// Main clips and video-layer items turning into each other when they change layers.
import { COMP_TEXT } from '../components/basics.js';
import { awaitCut, dropCutSounds, soundNoted } from './cut-sounds.js';
import { onFrame } from './frames.js';
import { uid } from './ids.js';
import { CLIP_DEFAULTS, findMedia } from './items.js';
import { roundMs } from './numbers.js';
import { holdPan } from './pan.js';
import { refuse } from './refuse.js';
import { frameTime, shownLength, speedOf } from './time.js';

const KEPT_ASIDE = ['transition', 'effect'];

/**
 * A main clip as a video-layer item: `{item, dropped}`. What only main clips have is kept aside, and the sound of
 * its transition goes.
 */
export function clipToLayer(project, clip, track, start) {
  dropCutSounds(project, [clip]);
  const { mainOnly, layerOnly, gap, out, ...item } = holdPan(project, structuredClone(clip));
  const aside = KEPT_ASIDE.filter((name) => clip[name]?.type && clip[name].type !== 'none');
  if (aside.length) item.mainOnly = Object.fromEntries(aside.map((name) => [name, item[name]]));
  for (const name of KEPT_ASIDE) delete item[name];
  if (item.nest) delete item.media;
  return {
    item: {
      ...item,
      ...layerOnly,
      id: uid('o'),
      track,
      start: roundMs(start),
      duration: roundMs(shownLength(project, clip, start)),
      in: item.in ?? 0,
      mode: 'full',
      cut: true,
      volume: item.volume ?? 1,
    },
    dropped: aside,
  };
}

const NOT_MAIN = ['track', 'start', 'duration', 'mode', 'blend', 'cut', 'gap', 'link', 'mainOnly'];

/** A video-layer item as a main clip: `{clip, link, dropped}`; its link comes back once it is placed. */
export function layerToClip(project, overlay) {
  const clip = { ...CLIP_DEFAULTS, ...structuredClone(overlay) };
  const dropped = [];
  if (clip.mode && clip.mode !== 'full') dropped.push('mode');
  if (clip.blend && clip.blend !== 'normal') dropped.push('blend');
  for (const name of NOT_MAIN) delete clip[name];
  clip.id = uid('c');
  if (clip.nest) clip.media = null;
  clip.in = clip.in ?? 0;
  const length = onFrame(overlay.duration, 1 / frameTime(project));
  clip.out = roundMs(clip.in + length * speedOf(overlay));
  clip.volume = overlay.volume ?? 0;
  // A main clip does not move in and out by itself; back on a video layer it does again.
  if (clip.motion) clip.layerOnly = { motion: clip.motion };
  delete clip.motion;
  Object.assign(clip, structuredClone(overlay.mainOnly));
  // The sound of its transition, which went with it, comes back once the clip has a cut.
  const sound = soundNoted(clip.transition?.sound);
  if (sound) awaitCut(clip, sound);
  return { clip, link: overlay.link, dropped };
}

/** Refuses what can not go onto the main video layer. */
export function checkCanBeMain(project, type, item) {
  if (type === 'shape') refuse('A shape can not go onto the main video layer.');
  if (type === 'comp') refuse(COMP_TEXT.main);
  if (type === 'adjust') refuse('An adjustment item can not go onto the main video layer.');
  if (type !== 'overlay' && type !== 'clip')
    refuse('Only video clips and pictures can go onto the main video layer.');
  const kind = findMedia(project, item.media)?.kind;
  if (!item.nest && kind !== 'video' && kind !== 'image')
    refuse('This item has no video or picture.');
}

/** Whether a main clip shows captions: a word of its file that is not off starts inside it. */
export const showsCaptions = (project, clip) =>
  (project.captions?.words ?? []).some(
    (word) =>
      word.media === clip.media && !word.off && word.start >= clip.in && word.start < clip.out,
  );

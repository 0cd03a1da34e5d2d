// What of a film ffmpeg can lay down by itself: footage that the stage would show as it is. The stage
// then draws only what lies over it.
import { hasKeys } from '../keyframes.js';
import { resolveFilter } from '../filters.js';
import { gradeIsEmpty, resolveGrade } from '../grade.js';
import { captionGroups } from '../model/captions.js';
import { captionSettings } from '../model/captions-settings.js';
import { clipEffect, clipTransition } from '../model/clips.js';
import { pictureBox } from '../model/fit.js';
import { ON_FRAME, onFrame } from '../model/frames.js';
import { findMedia } from '../model/items.js';
import { layersOf, visible } from '../model/layers.js';
import { layout } from '../model/time.js';
import { isBlurred, isCropped } from '../draw/css.js';

/** The first frame at or after `t`. */
export const firstFrame = (t, fps) => Math.ceil((t - ON_FRAME) * fps);

/** Why a main clip needs the stage; "" when it does not. */
function clipNeeds(P, clip) {
  const media = findMedia(P, clip.media);
  const reasons = [
    ['a sequence', clip.nest],
    ['a still picture', media?.kind !== 'video'],
    ['a transition', clipTransition(P, P.clips.indexOf(clip))],
    ['a motion effect', clipEffect(clip)],
    ['a filter', resolveFilter(P, clip) || !gradeIsEmpty(resolveGrade(P, clip))],
    ['a look', clip.vlook || clip.vover],
    ['blur', isBlurred(clip)],
    ['a removed background', clip.cutout],
    ['a crop or mask', isCropped(clip) || clip.mask],
    [
      'keyframes',
      Object.keys(clip.keys ?? {}).some((prop) => prop !== 'volume' && hasKeys(clip, prop)),
    ],
    ['a turned or see-through picture', clip.rotation || (clip.opacity ?? 1) < 1],
    ['a place between pixels', media?.kind === 'video' && isBetween(P, clip)],
  ];
  return reasons.find(([, found]) => found)?.[0] ?? '';
}

/** Whether a sharp picture lies between the pixels of the frame, where only the stage can put it. */
function isBetween(P, clip) {
  const { picture, cover } = placeOf(P, clip);
  const off = (v) => Math.abs(v - Math.round(v));
  return cover > 0.9 && Math.max(...[picture.x, picture.y].map(off)) > 0.3;
}

const isBlended = (item) => !!item.blend && item.blend !== 'normal';

/** Why what lies over the main clips can not be drawn apart from them; "" when it can. */
function layersNeed(P) {
  const shown = (item) => !item.disabled && visible(P, item.track);
  const items = (name) => (P[name] ?? []).filter(shown);
  const over = ['overlays', 'shapes', 'comps', 'titles'].flatMap(items);
  const isMoving = (item) => item.nest || findMedia(P, item.media)?.kind === 'video';
  if (!layersOf(P).some((track) => track.kind === 'video' && track.main && !track.hidden))
    return 'a hidden main layer';
  if (items('adjust').length) return 'an adjustment layer';
  if (P.look?.grade?.vignette) return 'dark corners';
  if (over.some(isBlended)) return 'a blend mode';
  if (items('overlays').some(isMoving)) return 'a video on another layer';
  return '';
}

/** Whether anything at all lies over the main clips. */
const hasOver = (P) =>
  ['overlays', 'shapes', 'comps', 'titles'].some((name) => P[name]?.length) ||
  P.look?.shade > 0 ||
  (captionSettings(P).enabled && captionGroups(P).length > 0);

/** Where a clip's whole picture lies in px of the frame, and the window that it shows through. */
function placeOf(P, clip) {
  const media = findMedia(P, clip.media);
  const { width: W, height: H } = P.canvas;
  const box = pictureBox(P, clip, 0);
  const scale = Math.abs(clip.scale ?? 1);
  const cover = scale * Math.max(box.w / media.width, box.h / media.height);
  const centre = [box.x + box.w / 2 + (clip.x ?? 0) * W, box.y + box.h / 2 + (clip.y ?? 0) * H];
  const around = (w, h) => ({ x: centre[0] - w / 2, y: centre[1] - h / 2, w, h });
  return {
    cover,
    picture: around(media.width * cover, media.height * cover),
    window: around(box.w * scale, box.h * scale),
  };
}

/**
 * The ground of a drawn project: {pieces, over}, one after the other from frame `from` up to `to`, and
 * whether something lies over them; or {why} not. Each piece is {frames} of black, or also {file, at (second of the file), speed, picture, window}.
 * `footage` gives {file, at, speed} of a main clip by the id of its tag.
 */
export function groundOf(P, footage, { from, to }) {
  const { fps } = P.canvas;
  const { clips } = layout(P);
  const playing = clips.filter(
    ({ clip, start, end }) =>
      !clip.disabled && firstFrame(start, fps) < to && firstFrame(end, fps) > from,
  );
  const why = layersNeed(P) || playing.map(({ clip }) => clipNeeds(P, clip)).find(Boolean);
  if (why) return { why };
  const pieces = [];
  let frame = from;
  const fill = (until) => {
    if (until > frame) pieces.push({ frames: until - frame });
    frame = Math.max(frame, until);
  };
  for (const { clip, start, end } of playing) {
    fill(firstFrame(start, fps));
    const frames = Math.min(to, firstFrame(end, fps)) - frame;
    if (frames <= 0) continue;
    const { file, at, speed } = footage.get(`v-${clip.id}`);
    const passed = frame / fps - onFrame(start, fps);
    pieces.push({ frames, file, at: at + passed * speed, speed, ...placeOf(P, clip) });
    frame += frames;
  }
  fill(to);
  return { pieces, over: hasOver(P) };
}

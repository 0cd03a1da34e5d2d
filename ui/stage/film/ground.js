// What of a film ffmpeg can lay down by itself: footage that the stage would show as it is. There the
// stage draws only what lies over it, and the stretches between whole.
import { hasKeys } from '../keyframes.js';
import { resolveFilter } from '../filters.js';
import { gradeIsEmpty, resolveGrade } from '../grade.js';
import { captionGroups } from '../model/captions.js';
import { captionSettings } from '../model/captions-settings.js';
import { clipEffect } from '../model/clips.js';
import { EFFECT_KEYS, hasEffect } from '../model/effect-kinds.js';
import { pictureBox } from '../model/fit.js';
import { ON_FRAME, onFrame } from '../model/frames.js';
import { findMedia } from '../model/items.js';
import { layersOf, visible } from '../model/layers.js';
import { layout } from '../model/time.js';
import { isBlurred, isCropped } from '../draw/css.js';
import { transitionTimes } from '../draw/transition.js';

const NEAR = 45; // frames: drawing fewer takes no longer than to part a film there
const WORTH = 300; // frames that must be left to ffmpeg, or preparing two ways takes longer than one

/** The first frame at or after `t`. */
export const firstFrame = (t, fps) => Math.ceil((t - ON_FRAME) * fps);

// Effects that the file of a clip holds already, that are heard only, or that are looked at below.
const SETTLED = new Set(['lut', 'denoise', 'effect', 'transition', 'filter', 'grade']);

/** Why a main clip needs the stage; "" when it does not. */
function clipNeeds(P, clip) {
  const media = findMedia(P, clip.media);
  const reasons = [
    ['a sequence', clip.nest],
    ['a still picture', media?.kind !== 'video'],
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
    ['a turned or see-through picture', clip.rotation || clip.scale <= 0 || clip.opacity < 1],
    ['a place between pixels', media?.kind === 'video' && isBetween(P, clip)],
    ['an effect', EFFECT_KEYS.some((key) => !SETTLED.has(key) && hasEffect(key, clip))],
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

const shownIn = (P, names) =>
  names.flatMap((name) => P[name] ?? []).filter((item) => !item.disabled && visible(P, item.track));

/** Why no frame can be drawn apart from what lies over it; "" when some can. */
function allNeed(P) {
  if (!layersOf(P).some((track) => track.kind === 'video' && track.main && !track.hidden))
    return 'a hidden main layer';
  return P.look?.grade?.vignette ? 'dark corners' : '';
}

/** When the stage is needed for the whole picture, as [{start, end, why}]. */
function wholeTimes(P, L) {
  const isMoving = (item) => item.nest || findMedia(P, item.media)?.kind === 'video';
  const over = shownIn(P, ['overlays', 'shapes', 'comps', 'titles']);
  const during = (why, items) =>
    items.map(({ start, duration }) => ({ start, end: start + duration, why }));
  const clips = L.clips.filter(({ clip }) => !clip.disabled);
  return [
    ...clips.map(({ clip, start, end }) => ({ start, end, why: clipNeeds(P, clip) })),
    ...transitionTimes(P, L).map((time) => ({ ...time, why: 'a transition' })),
    ...during('an adjustment layer', shownIn(P, ['adjust'])),
    ...during('a blend mode', over.filter(isBlended)),
    ...during('a video on another layer', shownIn(P, ['overlays']).filter(isMoving)),
  ].filter(({ why }) => why);
}

/** Those times as frames within a film, joined where they nearly touch: [{from, to, why}]. */
function wholeStretches(P, L, film) {
  const { fps } = P.canvas;
  const found = wholeTimes(P, L)
    .map(({ start, end, why }) => ({
      from: Math.max(film.from, firstFrame(start, fps) - 1),
      to: Math.min(film.to, firstFrame(end, fps) + 1),
      why,
    }))
    .filter(({ from, to }) => to > from)
    .sort((a, b) => a.from - b.from);
  const joined = [];
  for (const one of found) {
    const last = joined.at(-1);
    if (last && one.from - last.to < NEAR) last.to = Math.max(last.to, one.to);
    else joined.push({ ...one });
  }
  return joined;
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
 * The ground of a drawn project from frame `from` to `to`: {pieces, over, stretches}, or {why} not. Each
 * of the pieces, one after the other, has {frames} of black, or also {file, at (second of the file),
 * speed, picture, window}, or {frames, drawn} when it is the stage's, with its second on a page of the
 * `stretches`. `over` tells whether something lies over the others. `footage` gives {file, at, speed} of
 * a main clip by the id of its tag.
 */
export function groundOf(P, footage, { from, to }) {
  const { fps } = P.canvas;
  const L = layout(P);
  const whole = wholeStretches(P, L, { from, to });
  const drawn = whole.reduce((sum, one) => sum + one.to - one.from, 0);
  const isWorthIt = !drawn || to - from - drawn >= WORTH + drawn / 4; // they are saved twice
  const why = allNeed(P) || (isWorthIt ? '' : whole[0].why);
  if (why) return { why };

  const pieces = [];
  let frame = from;
  const fill = (until) => {
    if (until > frame) pieces.push({ frames: until - frame });
    frame = Math.max(frame, until);
  };
  const layDown = (end) => {
    for (const { clip, start, end: stop } of L.clips) {
      const until = Math.min(end, firstFrame(stop, fps));
      if (clip.disabled || until <= frame || firstFrame(start, fps) >= end) continue;
      fill(firstFrame(start, fps));
      const { file, at, speed } = footage.get(`v-${clip.id}`);
      const passed = frame / fps - onFrame(start, fps);
      const place = { file, at: at + passed * speed, speed, ...placeOf(P, clip) };
      pieces.push({ frames: until - frame, ...place });
      frame = until;
    }
    fill(end);
  };
  const stretches = [];
  let at = 0;
  for (const one of whole) {
    layDown(one.from);
    stretches.push({ from: one.from / fps, to: one.to / fps, at: at / fps });
    pieces.push({ frames: one.to - one.from, drawn: true, at: at / fps + ON_FRAME });
    at += one.to - one.from;
    frame = one.to;
  }
  layDown(to);
  return { pieces, over: hasOver(P), stretches };
}

// What of a film ffmpeg can lay down by itself: footage that the stage would show as it is. There the
// stage draws only what lies over it, and the stretches between whole.
import { captionGroups } from '../model/captions.js';
import { captionSettings } from '../model/captions-settings.js';
import { ON_FRAME, onFrame } from '../model/frames.js';
import { findMedia, itemsOf, LAYER_TYPES } from '../model/items.js';
import { layersOf, visible } from '../model/layers.js';
import { layout } from '../model/time.js';
import { transitionTimes } from '../draw/transition.js';
import { plainPlace } from './plain.js';

const NEAR = 12; // frames: drawing fewer takes no longer than to part a film there

/** The first frame at or after `t`. */
export const firstFrame = (t, fps) => Math.ceil((t - ON_FRAME) * fps);

const isBlended = (item) => !!item.blend && item.blend !== 'normal';

/** Every kind of item that lies on other layers than the main one. */
const LAID = LAYER_TYPES.filter((type) => type !== 'sound');

const shownIn = (P, types) =>
  types
    .flatMap((type) => itemsOf(P, type))
    .filter((item) => !item.disabled && visible(P, item.track));

/** Why no frame can be drawn apart from what lies over it; "" when some can. */
function allNeed(P) {
  if (!layersOf(P).some((track) => track.kind === 'video' && track.main && !track.hidden))
    return 'a hidden main layer';
  return P.look?.grade?.vignette ? 'dark corners' : '';
}

/** When the main layer leaves a part of the frame open, as [{start, end}]. */
function openTimes(P, clips) {
  const { width: W, height: H } = P.canvas;
  const fills = ({ x, y, w, h }) => x <= 0 && y <= 0 && x + w >= W && y + h >= H;
  const full = clips.filter(({ window }) => window && fills(window));
  const ends = [0, ...full.map(({ end }) => end)];
  return ends.map((start, i) => ({ start, end: full[i]?.start ?? Infinity }));
}

/**
 * When the stage is needed for the whole picture, as [{start, end, why}]. `clips` are the main ones that
 * are seen, with their `plainPlace`.
 */
function wholeTimes(P, L, clips) {
  const isMoving = (item) => item.nest || findMedia(P, item.media)?.kind === 'video';
  const during = (why, items) =>
    items.map(({ start, duration }) => ({ start, end: start + duration, why }));
  const video = layersOf(P).filter(({ kind }) => kind === 'video');
  const lower = video.slice(video.findIndex(({ main }) => main) + 1).map(({ id }) => id);
  const isBelow = (item) => lower.includes(item.track);
  const laid = shownIn(P, LAID);
  const over = laid.filter((item) => !isBelow(item));
  const below = during('an item below the main layer', laid.filter(isBelow));
  const seen = openTimes(P, clips).flatMap(({ start, end }) =>
    below.map((one) => ({
      ...one,
      start: Math.max(start, one.start),
      end: Math.min(end, one.end),
    })),
  );
  return [
    ...clips,
    ...transitionTimes(P, L).map((time) => ({ ...time, why: 'a transition' })),
    ...during('an adjustment layer', shownIn(P, ['adjust'])),
    ...during('a blend mode', over.filter(isBlended)),
    ...during('a video on another layer', over.filter(isMoving)),
    ...seen.filter(({ start, end }) => end - start > ON_FRAME),
  ].filter(({ why }) => why);
}

/** Those times as frames within a film, joined where they nearly touch: [{from, to, why}]. */
function wholeStretches(times, film, fps) {
  const found = times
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

// What the whole project has that is in its clips' colours, files and places.
const IN_CLIPS = ['fit', 'filter', 'grade', 'lut'];

/** Whether anything at all may lie over the main clips. */
const hasOver = (P, clips) =>
  clips.some(({ layer }) => layer) ||
  LAID.some((type) => itemsOf(P, type).length) ||
  Object.entries(P.look ?? {}).some(([name, value]) => value && !IN_CLIPS.includes(name)) ||
  (captionSettings(P).enabled && captionGroups(P).length > 0);

/**
 * The ground of a drawn project from frame `from` to `to`: {pieces, over, colours, drawn}, or {why} not. Each of
 * the pieces, one after the other, has {frames} of black, or also {file, at (second of the file), speed,
 * picture, window, colour (an id)}, or {frames, drawn} when it is the stage's. `over` tells whether
 * something lies over the others, `colours` what each id does to a colour, and `drawn` when the stage draws whole pictures. `footage` gives {file, at,
 * speed} of a main clip by the id of its tag.
 */
export function groundOf(P, footage, { from, to }) {
  const { fps } = P.canvas;
  const L = layout(P);
  const clips = L.clips
    .filter(({ clip }) => !clip.disabled)
    .map((seg) => ({ ...seg, ...plainPlace(P, seg.clip) }));
  const whole = wholeStretches(wholeTimes(P, L, clips), { from, to }, fps);
  const isAll = whole[0]?.from === from && whole[0].to === to;
  const why = allNeed(P) || (isAll ? whole[0].why : '');
  if (why) return { why };

  const pieces = [];
  const colours = new Map();
  let frame = from;
  const fill = (until) => {
    if (until > frame) pieces.push({ frames: until - frame });
    frame = Math.max(frame, until);
  };
  const layDown = (end) => {
    for (const { clip, start, end: stop, picture, window, colour } of clips) {
      const until = Math.min(end, firstFrame(stop, fps));
      if (until <= frame || firstFrame(start, fps) >= end) continue;
      fill(firstFrame(start, fps));
      const { file, at, speed } = footage.get(`v-${clip.id}`);
      const passed = frame / fps - onFrame(start, fps);
      const place = { file, at: at + passed * speed, speed, picture, window, colour: colour.id };
      if (colour.id) colours.set(colour.id, colour.change);
      pieces.push({ frames: until - frame, ...place });
      frame = until;
    }
    fill(end);
  };
  for (const one of whole) {
    layDown(one.from);
    pieces.push({ frames: one.to - one.from, drawn: true });
    frame = one.to;
  }
  layDown(to);
  const times = whole.map((one) => ({ in: one.from / fps, out: one.to / fps }));
  return { pieces, over: hasOver(P, clips), colours, drawn: times };
}

// Where things are in time: the main clips one after the other, and the length of a sequence.
import { captionsOf, isShownWord, typedWords } from './captions-stored.js';
import { isWithin, ON_FRAME, onFrame } from './frames.js';
import { eachItem, itemsOf } from './items.js';
import { EDGE_TOL } from './limits.js';
import { isPlain, roundMs } from './numbers.js';

const fpsOf = (project) => (project.canvas?.fps > 0 ? project.canvas.fps : 30);

/** How fast an item plays; 1 for what has no speed. */
export const speedOf = (item) => (item?.speed > 0 ? item.speed : 1);

/** How long a main clip lasts on the timeline. */
export const clipDuration = (clip) =>
  Math.max(0, ((clip.out ?? 0) - (clip.in ?? 0)) / speedOf(clip)) || 0;

/** The empty time before a main clip. */
export const clipGap = (clip) => (Number.isFinite(clip.gap) && clip.gap > 0 ? clip.gap : 0);

/**
 * Where a main clip that starts at `start` ends. Its in and out are whole milliseconds: what they take
 * from a length of whole frames is given back, or a row of clips would drift away from its frames.
 */
export function clipEnd(project, clip, start) {
  const fps = fpsOf(project);
  const rounding = Math.min((2 * ON_FRAME) / speedOf(clip), 0.25 / fps);
  return onFrame(start + clipDuration(clip), fps, rounding);
}

/** How long a main clip is shown from `start` on, which means a frame when it lies near one. */
export function shownLength(project, clip, start) {
  const from = onFrame(start, fpsOf(project));
  return clipEnd(project, clip, from) - from;
}

/** Where a main clip is that follows one which ends at `before`: {start, end, gap}. */
export function clipAfter(project, clip, before) {
  const gap = clipGap(clip);
  const start = gap ? onFrame(before + gap, fpsOf(project)) : before;
  return { start, end: clipEnd(project, clip, start), gap };
}

/** Where every main clip is, and where the last one ends. */
export function mainLayout(project) {
  let end = 0;
  const clips = itemsOf(project, 'clip').map((clip, index) => {
    const place = clipAfter(project, clip, end);
    end = place.end;
    return { clip, index, ...place };
  });
  return { mainEnd: end, clips };
}

/** The same and how long the sequence is: the one place that decides it. */
export function layout(project) {
  const { mainEnd, clips } = mainLayout(project);
  return { duration: Math.max(mainEnd, itemsEnd(project)), mainEnd, clips };
}

/** The end of the last caption that was typed by hand, where it was moved or stretched to. */
function typedEnd(project) {
  let end = 0;
  for (const { words, line } of captionsOf(typedWords(project)))
    for (const word of words.filter(isShownWord))
      end = Math.max(end, word.end + (line?.shift ?? 0) + (line?.endBy ?? 0));
  return end;
}

const LONGEST = ['overlay', 'shape', 'adjust', 'comp', 'title', 'sound'];

/** The latest end of all that can be seen or heard beside the main clips. */
const itemsEnd = (project) => Math.max(typedEnd(project), laidEnd(project));

/** The same without captions. */
export function laidEnd(project) {
  const hidden = new Set((project.tracks ?? []).filter((t) => t.hidden).map((t) => t.id));
  let end = 0;
  for (const { item } of eachItem(project, LONGEST))
    if (!item.disabled && !hidden.has(item.track))
      end = Math.max(end, (item.start || 0) + (item.duration || 0));
  return end;
}

/** The main clip under `t` and the second of its file that plays then; null in empty time. */
export function timelineToSource(project, t) {
  const { clips } = mainLayout(project);
  const at = clips.find(({ start, end }) => isWithin(t, start, end));
  if (at) {
    const { clip, index, start } = at;
    return { clip, index, mediaTime: clip.in + Math.max(0, t - start) * speedOf(clip) };
  }
  const last = clips.at(-1);
  return last && Math.abs(t - last.end) <= EDGE_TOL
    ? { clip: last.clip, index: last.index, mediaTime: last.clip.out }
    : null;
}

/** When second `s` of a file plays first, or null. */
export function sourceToTimeline(project, mediaId, s) {
  const at = mainLayout(project).clips.find(
    ({ clip }) => clip.media === mediaId && isWithin(s, clip.in, clip.out),
  );
  return at ? at.start + Math.max(0, s - at.clip.in) / speedOf(at.clip) : null;
}

// ------------------------------------------------------------ the part that is exported

const openSide = (v) =>
  v === null || v === '' || typeof v === 'boolean' || !Number.isFinite(Number(v ?? NaN));

/** `{in?, out?}` with a missing side open; null when both are. */
export function cleanRenderRange(v) {
  if (!isPlain(v)) return null;
  const side = (t) => (openSide(t) ? null : roundMs(Math.max(0, Number(t))));
  let [from, to] = [side(v.in), side(v.out)];
  if (from !== null && to !== null && from > to) [from, to] = [to, from];
  if (from === null && to === null) return null;
  return { ...(from === null ? {} : { in: from }), ...(to === null ? {} : { out: to }) };
}

/** One frame of a sequence in seconds. */
export const frameTime = (project) => 1 / fpsOf(project);

/** The marked part in full, `{in, out}`; null when none is marked or it is shorter than a frame. */
export function getRenderRange(project) {
  const range = cleanRenderRange(project.renderRange);
  if (!range) return null;
  const length = layout(project).duration;
  const from = roundMs(Math.min(range.in ?? 0, length));
  const to = roundMs(Math.min(range.out ?? length, length));
  // Both ends are rounded to milliseconds, so one frame can come out up to 1 ms short.
  return to - from < frameTime(project) - EDGE_TOL ? null : { in: from, out: to };
}

// Times as the film's page writes them.
import { ON_FRAME, onFrame } from '../model/frames.js';
import { num } from './markup.js';

/**
 * Whether a drawn project shows what is there from `start` to `end`. The player sets `near`, {from, to} in
 * seconds, on its own: only that part of a long film is on its canvas.
 */
export const isNear = ({ near }, start, end) => !near || (start < near.to && end > near.from);

/** The same as a test of items that have their own start. */
export const isItemNear = (P) => (item) => isNear(P, item.start, item.start + item.duration);

/**
 * A time in whole millionths that lands on the same frame in film and preview. `whole` is for the
 * length of the whole video, which must not gain a frame for a hair.
 */
export function cutTime(t, fps, whole) {
  const exact = onFrame(t, fps);
  const cut = Math.floor(exact * 1e6 + 1e-3) / 1e6;
  const frames = Math.round(exact * fps);
  // 0.28 s at 25 fps is 7.000000000000001 frames for a computer.
  const over = Math.abs(exact * fps - frames) < 1e-6 && cut * fps > frames;
  return whole && over ? (Math.round(cut * 1e6) - 1) / 1e6 : cut;
}

/** The start and length of a picture, as texts; neighbours meet exactly. */
export function pictureTimes(start, end, fps) {
  const from = cutTime(start, fps);
  return { start: num(from, 6), duration: num(cutTime(end, fps) - from, 6) };
}

/**
 * A test whether something that the page shows from `start` to `end` is seen or heard in some parts
 * of the film, a list of {in, out} in seconds, of which each has at least a frame. Without a list
 * everything is.
 */
export function playsIn(parts, fps) {
  if (!parts) return () => true;
  const frames = parts.map((part) => {
    const first = Math.floor((part.in + ON_FRAME) * fps);
    return [first, Math.max(first + 1, Math.ceil((part.out - ON_FRAME) * fps))];
  });
  const firstFrom = (t) => Math.ceil((t - ON_FRAME) * fps);
  return (start, end) =>
    frames.some(([first, next]) => firstFrom(start) < next && firstFrom(end) > first);
}

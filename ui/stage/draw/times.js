// Times as the film's page writes them.
import { num } from './markup.js';

/**
 * A time that lands on the same frame in film and preview. The renderer pulls a time within a
 * thousandth of a frame onto that frame: one just after a frame is moved clear of that zone, one
 * on it is written exactly. `whole` is for the length of the whole video, which must not gain a
 * frame for a hair.
 */
export function cutTime(t, fps, whole) {
  const f = t * fps;
  const n = Math.round(f);
  const d = f - n;
  let exact = t;
  if (!whole && d > 1e-6 * fps && d <= 1.1e-3) exact = (n + 0.002) / fps;
  else if (Math.abs(d) <= 1e-3) exact = n / fps;
  const cut = Math.floor(exact * 1e6 + 1e-3) / 1e6;
  if (whole && Math.abs(d) <= 1e-3 && cut * fps > n) return (Math.round(cut * 1e6) - 1) / 1e6;
  return cut;
}

/** The start and length of a picture, as texts; neighbours meet exactly. */
export function pictureTimes(start, end, fps) {
  const from = cutTime(start, fps);
  return { start: num(from, 6), duration: num(cutTime(end, fps) - from, 6) };
}

const HAIR = 1.1e-3; // of a frame; see above
const ROUNDED = 6e-4; // seconds; the ends of a part are kept in milliseconds

/**
 * A test whether something that the page shows from `start` to `end` is seen or heard in some parts
 * of the film, a list of {in, out} in seconds, of which each has at least a frame. Without a list
 * everything is.
 */
export function playsIn(parts, fps) {
  if (!parts) return () => true;
  const frames = parts.map((part) => {
    const first = Math.floor((part.in + ROUNDED) * fps);
    return [first, Math.max(first + 1, Math.ceil((part.out - ROUNDED) * fps))];
  });
  const firstFrom = (t) => Math.ceil(t * fps - HAIR);
  return (start, end) =>
    frames.some(([first, next]) => firstFrom(start) < next && firstFrom(end) > first);
}

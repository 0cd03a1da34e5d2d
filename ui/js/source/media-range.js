// A marked part {in, out} of something that has a length, in seconds. null means all of it.
import { roundMs } from '../../stage/model/numbers.js';
import { speedOf } from '../../stage/model/time.js';
import { clamp } from '../dom.js';

/** The shortest part, about one frame. */
export const MIN_RANGE = 0.04;
const EDGE = 0.0005; // closer to a border counts as on it
const PICTURE = 3; // seconds that a picture is shown

export const lengthOf = (media) => (media?.kind !== 'image' && media?.duration) || 0;
export const canMark = (media) => lengthOf(media) > MIN_RANGE;
export const clampTime = (t, len) => clamp(t, 0, len);
export const isWhole = (range, len) => !range || (range.in <= EDGE && range.out >= len - EDGE);

/** The range within 0..len; null for none, a sliver, or everything. */
export function cleanRange(range, len, min = MIN_RANGE) {
  if (!range || len <= min || !Number.isFinite(range.in) || !Number.isFinite(range.out))
    return null;
  const [from, to] = [clampTime(range.in, len), clampTime(range.out, len)];
  if (to - from < min - 1e-6) return null;
  const clean = { in: roundMs(from), out: roundMs(to) };
  return isWhole(clean, len) ? null : clean;
}

/** What is used of a file: the range, else all of it. */
export const effective = (media, range) =>
  cleanRange(range, lengthOf(media)) ?? {
    in: 0,
    out: media?.kind === 'image' ? PICTURE : lengthOf(media),
  };

export const rangeLength = (range) => (range ? roundMs(Math.max(0, range.out - range.in)) : 0);

/** "Start here": the end stays, or goes to the very end when the start passes it. */
export function setIn(range, t, len, min = MIN_RANGE) {
  if (len <= min) return null;
  const from = Math.min(clampTime(t, len), len - min);
  const end = range?.out ?? len;
  return cleanRange({ in: from, out: from + min > end + 1e-9 ? len : end }, len, min);
}

/** "End here": the start stays, or goes to 0 when the end passes it. */
export function setOut(range, t, len, min = MIN_RANGE) {
  if (len <= min) return null;
  const to = Math.max(clampTime(t, len), min);
  const start = range?.in ?? 0;
  return cleanRange({ in: to - min < start - 1e-9 ? 0 : start, out: to }, len, min);
}

/** Moves one end, "in" or "out", which stops short of the other. */
export function dragEnd(range, which, t, len, min = MIN_RANGE) {
  const { in: from, out: to } = range ?? { in: 0, out: len };
  const at = clampTime(t, len);
  const next =
    which === 'in'
      ? { in: Math.max(0, Math.min(at, to - min)), out: to }
      : { in: from, out: Math.min(len, Math.max(at, from + min)) };
  return cleanRange(next, len, min);
}

/** The part of its file that a timeline item uses. */
export function rangeOfItem(item, media) {
  if (!item || item.nest || !canMark(media)) return null;
  const from = item.in || 0;
  const clip = Number.isFinite(item.out) && !Number.isFinite(item.duration);
  const to = clip ? item.out : from + (item.duration || 0) * speedOf(item);
  return cleanRange({ in: from, out: to }, lengthOf(media));
}

export const fromRecord = (media) =>
  cleanRange({ in: media?.sourceIn, out: media?.sourceOut }, lengthOf(media));

/** Writes the range onto the file's record; answers whether that changed it. */
export function toRecord(media, range) {
  const clean = canMark(media) ? cleanRange(range, lengthOf(media)) : null;
  const before = [media.sourceIn, media.sourceOut];
  if (clean) Object.assign(media, { sourceIn: clean.in, sourceOut: clean.out });
  else {
    delete media.sourceIn;
    delete media.sourceOut;
  }
  return before[0] !== media.sourceIn || before[1] !== media.sourceOut;
}

/** 0:3.2, 1:05.5, 1:02:05.0 */
export function shortTime(t) {
  const tenths = Math.round(Math.max(0, t || 0) * 10);
  const minutes = Math.floor(tenths / 600);
  const seconds = ((tenths % 600) / 10).toFixed(1);
  if (!minutes) return `0:${seconds}`;
  const rest = `${seconds}`.padStart(4, '0');
  if (minutes < 60) return `${minutes}:${rest}`;
  return `${Math.floor(minutes / 60)}:${String(minutes % 60).padStart(2, '0')}:${rest}`;
}

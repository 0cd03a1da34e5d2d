// Playing backwards: an item plays a copy of a part of its file, made from the end to the beginning.
import { findMedia } from './items.js';
import { roundMs } from './numbers.js';
import { speedOf } from './time.js';

const NAME = /^rev-(\d{1,9})-(\d{1,9})(\.mp4|\.m4a)?$/;

/** The source seconds that a copy of that name holds: {from, to}; null for another name. */
export function reversedSpan(file) {
  const name = typeof file === 'string' && NAME.exec(file);
  return name ? { from: Number(name[1]) / 1000, to: Number(name[2]) / 1000 } : null;
}

/**
 * {file, from, to, start}: the copy's file, the source seconds that it holds, and the second of the
 * copy at which the item begins. Null when the item plays forwards or has no such copy yet.
 */
export function reversedPart(item) {
  const { reverse, reversed } = item;
  const span = reverse && reversedSpan(reversed?.file);
  if (!span) return null;
  const { from, to } = span;
  // `reversed.out` is the last source second that is still played, and comes first.
  return { file: reversed.file, from, to, start: Math.max(0, to - reversed.out) };
}

/** The seconds of its file that an item plays: {in, out}. */
export function playedPart(item) {
  const from = item.in || 0;
  return { in: roundMs(from), out: roundMs(item.out ?? from + item.duration * speedOf(item)) };
}

/**
 * Names the copy that an item needs when it was only told to play backwards. Whoever plays it makes
 * the copy: the editor for the preview, an export for the film.
 */
export function nameReversed(project, item) {
  if (!item.reverse || reversedPart(item)) return;
  const kind = findMedia(project, item.media)?.kind;
  if (kind !== 'video' && kind !== 'audio') return;
  const part = playedPart(item);
  const [from, to] = [part.in, part.out].map((seconds) => Math.round(seconds * 1000));
  item.reversed = { file: `rev-${from}-${to}.${kind === 'video' ? 'mp4' : 'm4a'}`, ...part };
}

/** After a trim: the part of the backwards copy that an item plays follows its edges. */
export function fixReversed(item, was) {
  if (!item.reversed || !was.reversed) return;
  item.reversed = {
    ...item.reversed,
    in: roundMs(Math.max(0, was.reversed.in + (playedPart(was).out - playedPart(item).out))),
    out: roundMs(was.reversed.out - ((item.in ?? 0) - (was.in ?? 0))),
  };
}

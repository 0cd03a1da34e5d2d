// What an item that plays backwards plays of its reversed copy.

const NAME = /^rev-(\d{1,9})-(\d{1,9})(\.mp4|\.m4a)?$/;

/**
 * {file, from, to, start}: the copy's file, the source seconds that it holds, and the second of the
 * copy at which the item begins. Null when the item plays forwards or has no such copy yet.
 */
export function reversedPart(item) {
  const { reverse, reversed } = item;
  const name = reverse && typeof reversed?.file === 'string' && NAME.exec(reversed.file);
  if (!name) return null;
  const [from, to] = [Number(name[1]) / 1000, Number(name[2]) / 1000];
  // `reversed.out` is the last source second that is still played, and comes first.
  return { file: reversed.file, from, to, start: Math.max(0, to - reversed.out) };
}

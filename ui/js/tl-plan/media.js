/** The part {in, out} of a file that is marked in the Source panel, or null; pictures have none. */
export function usableRange(media, range) {
  if (!media || media.kind === 'image') return null;
  const from = Math.max(0, Number(range?.in));
  const to = Math.min(media.duration || Infinity, Number(range?.out));
  return to - from > 0 ? { in: from, out: to } : null;
}

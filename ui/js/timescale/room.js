// How much of a timeline is drawn, and how it scrolls under a drag. The film's length is not touched.

const ROOM_FACTOR = 1.25;
const ROOM_MIN_SECONDS = 5;
const positive = (v) => (v > 0 ? v : 0);

/** How many seconds are drawn when the last thing ends at `contentEnd`. */
export const timelineRoom = (contentEnd, { viewSeconds = 0 } = {}) => {
  const end = positive(contentEnd);
  return Math.max(end * ROOM_FACTOR, end + ROOM_MIN_SECONDS, positive(viewSeconds));
};

/** How far a view from `left` to `right` scrolls in one step while the pointer is at `x`. */
export function edgeScrollStep(x, left, right, { zone = 48, max = 28, min = 2 } = {}) {
  const size = Math.min(zone, (right - left) / 3);
  const step = (depth) => Math.round(min + (max - min) * Math.min(1, depth / size));
  if (x > right - size) return step(x - (right - size));
  if (x < left + size) return -step(left + size - x);
  return 0;
}

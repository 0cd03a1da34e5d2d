// Times that pull what is dragged in when it comes close. No page needed.

const SNAP_PX = 8;

/** The time nearest to `t` in a sorted list. */
function nearestOf(times, t) {
  let [low, high] = [0, times.length];
  while (low < high) {
    const mid = (low + high) >> 1;
    if (times[mid] < t) low = mid + 1;
    else high = mid;
  }
  const [a, b] = [times[low - 1] ?? -Infinity, times[low] ?? Infinity];
  return t - a <= b - t ? a : b;
}

/** How much to add so that one of `edges` meets a time: {by, at}; `at` null when none is within `px`. */
export function snap(edges, times, pps, px = SNAP_PX) {
  let best = { by: 0, at: null };
  let least = px / pps;
  for (const edge of edges) {
    const at = nearestOf(times, edge);
    if (Math.abs(at - edge) > least) continue;
    least = Math.abs(at - edge);
    best = { by: at - edge, at };
  }
  return best;
}

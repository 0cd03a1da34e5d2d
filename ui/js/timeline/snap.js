// Edges that pull a dragged item in when it comes close. No page needed.
import { markersOf } from '../adv.js';
import { groups } from '../captions/caption-edit.js';
import { places } from '../tl-plan.js';

const SNAP_PX = 8;

/**
 * The times to snap to: 0, every edge and marker, and the playhead. `without` holds the ids of what is
 * dragged; with `captions` the edges of captions count as well.
 */
export function snapTimes(S, { without = new Set(), playhead = true, captions, all } = {}) {
  const times = new Set([0]);
  if (playhead) times.add(S.time);
  for (const place of (all ?? places(S.project)).values()) {
    if (without.has(place.id)) continue;
    times.add(place.start);
    times.add(place.end);
  }
  for (const marker of markersOf(S.project)) if (!without.has(marker.id)) times.add(marker.t);
  if (captions)
    for (const group of groups(S)) {
      if (without.has(group.id)) continue;
      times.add(group.start);
      times.add(group.end);
    }
  return [...times].sort((a, b) => a - b);
}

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

/** How much to add so that one of `edges` meets a time: {by, at}; `at` null when none is close. */
export function snap(edges, times, pps) {
  let best = { by: 0, at: null };
  let least = SNAP_PX / pps;
  for (const edge of edges) {
    const at = nearestOf(times, edge);
    if (Math.abs(at - edge) > least) continue;
    least = Math.abs(at - edge);
    best = { by: at - edge, at };
  }
  return best;
}

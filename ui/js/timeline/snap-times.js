// The edges of the film that pull a dragged item in when it comes close. No page needed.
import { markersOf } from '../adv.js';
import { groups } from '../captions/caption-edit.js';
import { places } from '../tl-plan.js';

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

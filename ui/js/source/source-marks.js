// The strip below the Source player: a press goes to a place, the ends of the band mark a part.
import { startDrag } from '../drag.js';
import { clampTime, dragEnd } from './media-range.js';
import { rangeOf, setRange } from './source-player.js';

/**
 * Follows a press on `track`. `env` gives the file as {media, length, fps}, its `element`
 * (source-element.js), play() and paintRange().
 */
export function pressMarks(event, track, { media, length, fps, element, play, paintRange }) {
  event.preventDefault();
  const box = track.getBoundingClientRect();
  const timeAt = (x) => clampTime(((x - box.left) / box.width) * length, length);
  const which = event.target.dataset.end;
  const was = element.playing;
  const before = rangeOf(media.id);
  element.pause();
  const move = ({ x }) => {
    if (which) {
      const next = dragEnd(rangeOf(media.id), which, timeAt(x), length, 1 / fps);
      setRange(media.id, next, { persist: false });
      paintRange();
    }
    element.show(timeAt(x));
  };
  if (!which) move({ x: event.clientX });
  startDrag(
    event,
    {
      move,
      cancel() {
        if (which) setRange(media.id, before);
        paintRange();
      },
      drop() {
        if (which) setRange(media.id, rangeOf(media.id));
      },
      finish: () => was && play(),
    },
    { threshold: which ? 1 : 0, cursor: which ? 'ew-resize' : '' },
  );
}

// The drags of the timeline: the page's pointer machine, scrolling at the sides of the view.
import { startDrag } from '../drag.js';

/**
 * `on` as in `startDrag`; its records also hold `t` (the pointer's time) and `dt` (seconds since the press,
 * with what the view scrolled meanwhile). `edge` may be a function that scrolls the view in its own way. `still`: nothing that the drag changes can move a caption, so
 * they need not be laid out anew at every step.
 */
export function dragOnTimeline(
  tl,
  press,
  on,
  { threshold = 3, edge = true, cursor, still = false } = {},
) {
  const { view } = tl;
  const from = view.timeAt(press.clientX);
  const limit = tl.inner.offsetWidth;
  const timed = (fn) =>
    fn && ((at) => fn({ ...at, t: view.timeAt(at.x), dt: view.timeAt(at.x) - from }));
  // A drag sideways begins earlier than one up or down, where a click often slips.
  const start = on.start;
  return startDrag(
    press,
    {
      start: (at) => {
        tl.dragging = true;
        tl.moved();
        tl.captionsStill = still;
        return start?.(at);
      },
      move: timed(on.move),
      drop: timed(on.drop),
      click: timed(on.click),
      cancel: on.cancel,
      finish() {
        const moved = tl.dragging;
        tl.dragging = tl.captionsStill = false;
        on.finish?.();
        tl.lines.clear();
        if (moved) view.keepWidth();
        tl.redraw();
      },
    },
    {
      threshold,
      cursor,
      scroll: edge && {
        step:
          edge === true
            ? ({ x }) => tl.inner.offsetWidth <= limit + 1 && view.edgeStep(x, press.clientX)
            : edge,
      },
    },
  );
}

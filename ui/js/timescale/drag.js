// The drags of a timeline: the page's pointer machine, scrolling at the sides of the view.
import { startDrag } from '../drag.js';

/**
 * `scale` is {view, lines, redraw()}; its `dragging` tells that something is being dragged. `on` as in
 * `startDrag`; its records also hold `t` (the pointer's time) and `dt` (seconds since the press, with
 * what the view scrolled meanwhile). `edge` may be a function that scrolls the view in its own way.
 */
export function dragInTime(scale, press, on, { threshold = 3, edge = true, cursor } = {}) {
  const { view } = scale;
  const from = view.timeAt(press.clientX);
  const limit = view.drawnWidth;
  const { end } = view; // what is pulled may become the last thing itself
  const timed = (fn) =>
    fn && ((at) => fn({ ...at, t: view.timeAt(at.x), dt: view.timeAt(at.x) - from }));
  return startDrag(
    press,
    {
      start(at) {
        scale.dragging = true;
        return on.start?.(at);
      },
      move: timed(on.move),
      drop: timed(on.drop),
      click: timed(on.click),
      cancel: on.cancel,
      finish() {
        const moved = scale.dragging;
        scale.dragging = false;
        on.finish?.();
        scale.lines.clear();
        if (moved) view.keepWidth();
        scale.redraw();
      },
    },
    {
      threshold,
      cursor,
      scroll: edge && {
        step:
          edge === true
            ? ({ x }) => view.drawnWidth <= limit + 1 && view.edgeStep(x, press.clientX, end)
            : edge,
      },
    },
  );
}

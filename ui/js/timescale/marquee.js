// Picking with a rectangle.
import { dragInTime } from './drag.js';

const SIDE = 30;

/**
 * Follows a press on empty space. `on` has `touch({from, to, top, bottom})` with the rectangle in seconds
 * and px of the rows, `click({t})` when there was none, `drop()` and `cancel()`; `height()` is that of all
 * rows.
 */
export function dragMarquee(scale, press, { touch, height, ...on }) {
  const { view, lines } = scale;
  const clampY = (y) => Math.min(height(), Math.max(0, y));
  const origin = { t: view.timeAt(press.clientX), y: clampY(view.rowsY(press.clientY)) };

  /** Scrolls while the pointer rests near a side that it was pulled to; once a frame. */
  function scroll({ x, y }) {
    const aside = view.sideStep(x, press.clientX, SIDE);
    return view.edgeRows(y) || aside;
  }

  dragInTime(
    scale,
    press,
    {
      ...on,
      move({ y, t }) {
        const now = { t: Math.max(0, t), y: clampY(view.rowsY(y)) };
        const [from, to] = [Math.min(origin.t, now.t), Math.max(origin.t, now.t)];
        const [top, bottom] = [Math.min(origin.y, now.y), Math.max(origin.y, now.y)];
        lines.marquee({ x: from * view.pps, y: top, w: (to - from) * view.pps, h: bottom - top });
        touch({ from, to, top, bottom });
      },
    },
    { threshold: 4, edge: scroll },
  );
}

// Picking items with a rectangle.
import { closure } from '../adv.js';
import { dragOnTimeline } from './drag.js';

const SIDE = 30;

/** A press on empty row space; `add` keeps what is picked already. */
export function dragMarquee(tl, press, { add }) {
  const { S, view, lines, scroller, headWidth } = tl;
  const kept = add ? S.selection : [];
  const origin = { t: view.timeAt(press.clientX), y: view.rowsY(press.clientY) };
  const height = tl.rowsHeight();
  const clampY = (y) => Math.min(height, Math.max(0, y));
  let hits = new Map();

  /** Scrolls while the pointer rests near a side; once a frame. */
  function scroll({ x, y }) {
    const left = scroller.getBoundingClientRect().left + headWidth;
    const before = [scroller.scrollLeft, scroller.scrollTop];
    if (x > Math.max(left + view.width - SIDE, press.clientX)) scroller.scrollLeft += 7;
    else if (x < Math.min(left + SIDE, press.clientX)) scroller.scrollLeft -= 7;
    view.edgeRows(y);
    return before[0] !== scroller.scrollLeft || before[1] !== scroller.scrollTop;
  }

  function touch(from, to, top, bottom) {
    hits = new Map();
    const all = tl.lanes.boxes();
    for (const row of tl.rows) {
      if (row.track.locked || row.y + row.h <= top || row.y >= bottom) continue;
      for (const data of all.get(row.id) ?? []) {
        if (data.what !== 'item' || data.start >= to || data.end <= from) continue;
        const type = data.type === 'lsound' ? data.of : data.type;
        if (!S.isLocked(type, data.id)) hits.set(data.key, { type, id: data.id });
      }
    }
  }

  dragOnTimeline(
    tl,
    press,
    {
      move({ y, t }) {
        const now = { t: Math.max(0, t), y: clampY(view.rowsY(y)) };
        const [from, to] = [Math.min(origin.t, now.t), Math.max(origin.t, now.t)];
        const [top, bottom] = [
          Math.min(clampY(origin.y), now.y),
          Math.max(clampY(origin.y), now.y),
        ];
        lines.marquee({
          x: from * view.pps,
          y: top,
          w: (to - from) * view.pps,
          h: bottom - top,
        });
        touch(from, to, top, bottom);
        tl.lanes.select(new Set([...kept.map(({ type, id }) => `${type} ${id}`), ...hits.keys()]));
      },
      click({ t }) {
        if (!add) S.clearSelection();
        tl.seek(t);
      },
      drop() {
        const found = [...hits.values()].flatMap((hit) =>
          hit.type === 'caption' ? [hit] : closure(S.project, hit.type, hit.id),
        );
        S.selectMany([...kept, ...found]);
      },
      cancel: () => tl.lanes.select(),
    },
    { threshold: 4, edge: scroll },
  );
}

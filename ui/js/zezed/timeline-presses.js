// What a press on a composition's timeline does: going to a time, picking, moving and trimming.
import { clamp } from '../dom.js';
import { clock } from '../format.js';
import { dragInTime } from '../timescale/drag.js';
import { dragMarquee } from '../timescale/marquee.js';
import { snap } from '../timescale/snap.js';
import { ROW } from './timeline-blocks.js';
import { movedStart, neighbours, nextSelection, roomAround, trimmed } from './zezed-pick.js';

const PULL = 7; // px within which a time snaps
const SHORTEST = 0.05; // s

const adds = (event) => event.shiftKey || event.metaKey || event.ctrlKey;

/** `scale` is what timescale/drag.js follows, `blocks` comes from timeline-blocks.js. */
export function createPresses(comp, scale, blocks) {
  const { view, lines } = scale;
  const seek = (t) => comp.emit('seek', clamp(t, 0, comp.duration));
  const showPicked = () => blocks.mark((id) => comp.isSelected(id));

  function scrub(event) {
    const go = ({ t }) => seek(t);
    dragInTime(scale, event, { move: go, drop: go, click: go }, { threshold: 0 });
  }

  /** A box that picks what it meets. */
  function box(event) {
    const before = comp.sels;
    const more = adds(event);
    let hits = [];
    dragMarquee(scale, event, {
      height: () => blocks.rows.length * ROW,
      touch({ from, to, top, bottom }) {
        hits = blocks.rows
          .filter(({ y }) => y < bottom && y + ROW > top)
          .flatMap(({ items }) => items.map(({ id }) => comp.byId.get(id)))
          .filter((it) => it && it.start < to && it.start + it.duration > from)
          .map(({ id }) => id);
        blocks.mark((id) => hits.includes(id) || (more && before.includes(id)));
      },
      drop: () => comp.setSelection(nextSelection(before, hits, more ? 'add' : 'set')),
      click({ t }) {
        if (!more) comp.setSelection([]);
        seek(t);
      },
      finish: showPicked,
    });
  }

  /** A click shows an item: the playhead goes to it unless it is there. */
  function visit(it) {
    if (comp.time < it.start || comp.time > it.start + it.duration) seek(comp.showTime(it));
    comp.emit('picked', it.id);
  }

  /** Moves a block, or trims it at the `side` that was pressed. */
  function pull(event, it, side) {
    const beside = neighbours(comp.items, it);
    const room = roomAround(it, beside, comp.reach, side);
    const ends = beside.flatMap((o) => [o.start, o.start + o.duration]);
    const times = [0, comp.time, comp.duration, ...ends].sort((a, b) => a - b);
    const least = Math.max(SHORTEST, Math.ceil(1000 / comp.fps) / 1000);
    const end = it.start + it.duration;
    let now = it;

    /** Where the pointer takes an edge, or the whole block. */
    function follow({ dt, event: at }) {
      // Some desktops keep Alt for themselves, so Ctrl held during the drag does the same.
      const free = at.altKey || at.ctrlKey;
      const edges = side ? [(side === 'left' ? it.start : end) + dt] : [it.start + dt, end + dt];
      const near = free ? { by: 0, at: null } : snap(edges, times, view.pps, PULL);
      if (side) now = trimmed(it, side, edges[0] + near.by, room, least);
      else now = { start: movedStart(it, edges[0] + near.by, room), duration: it.duration };
      const met = [now.start, now.start + now.duration].some((t) => Math.abs(t - near.at) < 0.001);
      lines.snap(near.at !== null && met ? near.at : null);
      lines.tip(side ? `${now.duration.toFixed(2)} s` : clock(now.start, 2), {
        x: at.clientX,
        y: at.clientY,
      });
      blocks.put(it.id, now);
    }
    const back = () => blocks.paint(it.id);
    function drop() {
      const changed = ['start', 'duration'].filter((key) => Math.abs(now[key] - it[key]) >= 0.0005);
      const set = Object.fromEntries(changed.map((key) => [key, now[key]]));
      if (changed.length) {
        comp.edit([{ target: it.id, set }], side ? 'Trim' : 'Move').then(back);
      } else back();
      comp.emit('picked', it.id);
    }
    dragInTime(
      scale,
      event,
      { move: follow, drop, cancel: back, click: () => visit(it) },
      { cursor: side ? 'ew-resize' : 'grabbing' },
    );
  }

  function pressBlock(event, it) {
    if (adds(event)) return void comp.toggle(it.id);
    comp.setSelection([it.id]);
    const { side } = event.target.dataset;
    if (side || it.editable.includes('start')) pull(event, it, side);
    else dragInTime(scale, event, { click: () => visit(it) });
  }

  return function press(event) {
    if (event.button !== 0) return;
    scale.scroller.focus({ preventScroll: true });
    const { target } = event;
    const it = comp.byId.get(target.closest('.ti')?.dataset.id);
    if (target.closest('.tl-ruler')) scrub(event);
    else if (it) pressBlock(event, it);
    else if (view.holds(event.clientX, event.clientY)) box(event);
  };
}

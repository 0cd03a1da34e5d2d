// What a drag draws over the rows: ghosts, the snap line, "Insert here", "New layer", the marquee, and
// a tip at the pointer.
import { el } from '../dom.js';
import { INSERT_LABEL } from '../tl-plan.js';
import { putAt } from './view.js';

export function createLines(tl) {
  const root = el(`
    <div class="tl-over" aria-hidden="true">
      <i class="ov-layer" hidden><span>New layer</span></i>
      <i class="ov-marquee" hidden></i>
      <div class="time">
        <i class="ov-snap" hidden></i>
        <i class="ov-insert" hidden><span></span></i>
        <div class="ov-ghosts"></div>
      </div>
    </div>`);
  const part = (name) => root.querySelector(`.ov-${name}`);
  const [snap, insert, layer, marquee, ghosts] = [
    'snap',
    'insert',
    'layer',
    'marquee',
    'ghosts',
  ].map(part);
  tl.view.layer(root.querySelector('.time'));
  insert.firstElementChild.textContent = INSERT_LABEL;
  const tip = el('<div class="tl-tip" role="status" hidden></div>');
  tl.root.append(tip);
  const rowOf = (id) => tl.rows.find((row) => row.id === id);

  const lines = {
    el: root,
    /** A vertical line at a time; null hides it. */
    snap(t) {
      snap.hidden = t === null || t === undefined;
      if (!snap.hidden) putAt(snap, t);
    },
    /** The blue line where items go in between others. */
    insert(at) {
      insert.hidden = !at;
      if (!at) return;
      const row = rowOf(at.track);
      putAt(insert, at.at);
      insert.style.top = `${row?.y ?? 0}px`;
      insert.style.height = `${row?.h ?? 0}px`;
    },
    /** The line where a new layer would be, from a strip {y}. */
    layer(strip) {
      layer.hidden = !strip;
      if (strip) layer.style.top = `${strip.y}px`;
    },
    /**
     * Dashed boxes [{track, start, duration, sound, newTrack}]; those of a new layer stand at `strip`.
     */
    ghosts(list, { ok = true, strip } = {}) {
      while (ghosts.children.length > list.length) ghosts.lastElementChild.remove();
      while (ghosts.children.length < list.length) ghosts.append(el('<i class="ov-ghost"></i>'));
      list.forEach((ghost, i) => {
        const node = ghosts.children[i];
        const row = rowOf(ghost.track);
        const beside = strip ?? { y: row?.y ?? tl.rows[0]?.y ?? 0 };
        node.className = `ov-ghost${ok ? '' : ' no'}${ghost.sound ? ' sound' : ''}${ghost.newTrack ? ' new' : ''}`;
        node.hidden = !row && !ghost.newTrack;
        putAt(node, ghost.start, ghost.duration);
        node.style.top = `${row ? row.y : beside.y - 9}px`;
        node.style.height = `${row ? row.h : 18}px`;
      });
    },
    /** A rectangle in px of the rows; null hides it. */
    marquee(box) {
      marquee.hidden = !box;
      if (!box) return;
      Object.assign(marquee.style, {
        left: `${box.x}px`,
        top: `${box.y}px`,
        width: `${box.w}px`,
        height: `${box.h}px`,
      });
    },
    /** Words beside the pointer {x, y}; null hides them. */
    tip(text, at) {
      tip.hidden = text === null;
      if (tip.hidden) return;
      tip.textContent = text;
      const box = tl.root.getBoundingClientRect();
      const left = Math.min(at.x - box.left + 14, box.width - tip.offsetWidth - 6);
      tip.style.transform = `translate(${left}px, ${at.y - box.top - 34}px)`;
    },
    clear() {
      lines.tip(null);
      lines.snap(null);
      lines.insert(null);
      lines.layer(null);
      lines.marquee(null);
      lines.ghosts([]);
    },
  };
  return lines;
}

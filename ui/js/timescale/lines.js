// What a drag draws over the rows of any timeline: the line of snapping, a rectangle, a tip at the pointer.
import { el } from '../dom.js';
import { putAt } from './view.js';

/** `root` is the panel's element; `el` of the answer goes into the element that scrolls. */
export function createLines(root, view) {
  const over = el(`
    <div class="tl-over" aria-hidden="true">
      <i class="ov-marquee" hidden></i>
      <div class="time"><i class="ov-snap" hidden></i></div>
    </div>`);
  const [marquee, snap] = ['marquee', 'snap'].map((name) => over.querySelector(`.ov-${name}`));
  const time = over.querySelector('.time');
  const tip = el('<div class="tl-tip" role="status" hidden></div>');
  view.layer(time);
  root.append(tip);

  const lines = {
    el: over,
    /** Where more can be put at a time. */
    time,
    /** A vertical line at a time; null hides it. */
    snap(t) {
      snap.hidden = t === null || t === undefined;
      if (!snap.hidden) putAt(snap, t);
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
      const box = root.getBoundingClientRect();
      const left = Math.min(at.x - box.left + 14, box.width - tip.offsetWidth - 6);
      tip.style.transform = `translate(${left}px, ${at.y - box.top - 34}px)`;
    },
    clear() {
      lines.tip(null);
      lines.snap(null);
      lines.marquee(null);
    },
  };
  return lines;
}

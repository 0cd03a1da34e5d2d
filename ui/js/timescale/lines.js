// What a drag draws over the rows of any timeline: the line of snapping, a rectangle, a tip at the pointer.
import { el, putHidden, putText } from '../dom.js';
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
  let place = null; // of the panel in the window, while there is a tip
  view.layer(time);
  root.append(tip);

  const lines = {
    el: over,
    /** Where more can be put at a time. */
    time,
    /** A vertical line at a time; null hides it. */
    snap(t) {
      putHidden(snap, t === null || t === undefined);
      if (!snap.hidden) putAt(snap, t);
    },
    /** A rectangle in px of the rows; null hides it. */
    marquee(box) {
      putHidden(marquee, !box);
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
      if (text === null) place = null;
      putHidden(tip, text === null);
      if (text === null) return;
      putText(tip, text);
      // Asked for once: it has the page laid out, which a drag changes at every step.
      place ??= root.getBoundingClientRect();
      const left = `min(${at.x - place.left + 14}px, ${place.width - 6}px - 100%)`;
      tip.style.transform = `translate(${left}, ${at.y - place.top - 34}px)`;
    },
    clear() {
      lines.tip(null);
      lines.snap(null);
      lines.marquee(null);
    },
  };
  return lines;
}

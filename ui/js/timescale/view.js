// What part of a timeline is on show, and at which scale. Things stand in layers 1,000 seconds wide, at
// percentages of them: a zoom step gives the layers another width and touches nothing else.
import { clamp } from '../dom.js';
import { handHolds } from '../hand.js';
import { edgeScrollStep, timelineRoom } from './room.js';

export const MIN_PPS = 2;
export const MAX_PPS = 240;
const ZOOM_STEP = 1.35;
const ZOOM_TIME = 150; // ms
const SETTLE = 160; // ms after the last zoom step, when labels and strips are drawn anew

const LAYER = 1000; // seconds
const MANY = 150; // items

/** Puts an element of a time layer at a time; without a duration it keeps its own width. */
export function putAt(node, start, duration) {
  node.style.left = `${(start / LAYER) * 100}%`;
  if (duration !== undefined) node.style.width = `${(duration / LAYER) * 100}%`;
}

/** The place 0..1000 of a scale on the slider, and back. */
export const sliderOf = (pps) =>
  Math.round((Math.log(pps / MIN_PPS) / Math.log(MAX_PPS / MIN_PPS)) * 1000);
export const scaleOf = (place) => MIN_PPS * (MAX_PPS / MIN_PPS) ** (place / 1000);

/**
 * `host` is {scroller, inner, headWidth, rulerHeight}: the element that scrolls, the one in it that is as
 * wide as all that is drawn, and what the heads of the rows and the ruler cover, in px.
 *
 * `source` is {time(), end(), rows(), zoom}: the playhead and the end of the last thing in seconds, the
 * rows [{id, y, h, lines}] in px from the first one's top, and an object that remembers the scale as
 * `pps`, px a second. With `room`, the px drawn after the end, the length is fixed: nothing can be put
 * beyond it.
 *
 * `moved()` is called when something may have come into view, `settled()` when a zoom has come to rest.
 */
export function createView(host, source, { moved, settled }) {
  const { scroller, inner, headWidth } = host;
  const { zoom } = source;
  let pps = clamp(zoom.pps || 40, MIN_PPS, MAX_PPS);
  let keep = 0; // px that stay drawn after a drag beyond the end
  let width = 0;
  let size = { w: 0, h: 0 };
  // Reading these from the element would lay the page out at every step of a drag.
  let left = 0; // px scrolled
  let top = 0;
  let place = null; // where the scroller lies in the window
  let frame = 0;
  let goal = 0; // the scale that a short movement leads to
  let timer = 0;

  const layers = new Set();
  let fitPps = 0; // the scale of the last fit
  let laid = pps; // the scale that the layers are laid out at

  /**
   * With very many items on show a zoom only stretches the layers, which costs nothing however many there
   * are; they are laid out anew when it rests.
   */
  function scale(stretch = false) {
    inner.dataset.pps = pps;
    if (!stretch) laid = pps;
    for (const layer of layers) {
      layer.style.width = `${LAYER * laid}px`;
      layer.style.transform = stretch ? `scaleX(${pps / laid})` : '';
    }
  }

  /** Called when the page is laid out anyway: the size changed, or a pointer begins something. */
  const look = () => (place = scroller.getBoundingClientRect());
  const LOOKS = ['pointerdown', 'wheel', 'dragover', 'contextmenu'];
  for (const name of LOOKS) window.addEventListener(name, look, { capture: true, passive: true });

  /** Scrolls sideways, as far as there is something; answers whether it did. */
  function scrollTo(x) {
    const wanted = clamp(x, 0, Math.max(0, width - size.w));
    if (Math.abs(wanted - left) < 0.5) return false;
    scroller.scrollLeft = left = wanted;
    return true;
  }
  function scrollRows(by) {
    const before = top;
    scroller.scrollTop = top + by;
    top = scroller.scrollTop;
    return top !== before;
  }

  const things = () => [...layers].reduce((sum, layer) => sum + layer.childElementCount, 0);

  /** The scale at which everything just fills the view. */
  function whole() {
    const end = source.end();
    return clamp(end < 0.5 ? 40 : (size.w - (source.room ?? 28)) / end, MIN_PPS, MAX_PPS);
  }

  const view = {
    /** Makes an element a time layer; answers the function that ends it. */
    layer(node) {
      layers.add(node);
      node.style.width = `${LAYER * laid}px`;
      return () => layers.delete(node);
    },
    get pps() {
      return pps;
    },
    /** The width of all that is drawn, heads included. */
    get drawnWidth() {
      return headWidth + width;
    },
    /** How many seconds are drawn. */
    get shownSeconds() {
      return width / pps;
    },
    /** Seconds on show: {from, to}. */
    get span() {
      return { from: left / pps, to: (left + size.w) / pps };
    },
    get width() {
      return size.w;
    },
    get height() {
      return size.h;
    },

    /** Reads the size of the panel; answers whether it changed. */
    measure() {
      look();
      const now = { w: Math.max(0, scroller.clientWidth - headWidth), h: scroller.clientHeight };
      const changed = now.w !== size.w || now.h !== size.h;
      size = now;
      return changed;
    },

    /** The view was scrolled. */
    scrolled() {
      left = scroller.scrollLeft;
      top = scroller.scrollTop;
    },

    /** Gives the content the width that it needs. */
    fitWidth() {
      const open = () => timelineRoom(source.end(), { viewSeconds: size.w / pps }) * pps;
      const wide = source.room === undefined ? open() : source.end() * pps + source.room;
      const natural = Math.max(size.w, wide);
      const right = left + size.w;
      if (keep && right <= natural) keep = 0;
      // Under a hand nothing gets narrower, which could scroll it, or take the scroll bar away.
      const wanted = Math.ceil(Math.max(natural, keep, handHolds() ? width : 0));
      if (wanted === width) return;
      width = wanted;
      inner.style.width = `${headWidth + width}px`;
    },
    /** After a drag beyond the end: what is on show stays drawn. */
    keepWidth() {
      keep = left + size.w;
      view.fitWidth();
    },

    // --- places of the pointer ---------------------------------------------------------------------

    timeAt: (x) => (x - place.left - headWidth + left) / pps,
    /** px below the top of the first row. */
    rowsY: (y) => y - place.top - host.rulerHeight + top,
    /** The row at a place of the pointer, or null. */
    rowAt(y) {
      const at = view.rowsY(y);
      const below = (row) => row.y + row.h + (row.lines ?? 0);
      return source.rows().find((row) => at >= row.y && at < below(row)) ?? null;
    },
    /** Whether a point is over the rows themselves. */
    holds(x, y) {
      const inX = x >= place.left + headWidth && x < place.left + headWidth + size.w;
      return inX && y >= place.top + host.rulerHeight && y < place.top + size.h;
    },

    // --- zoom ----------------------------------------------------------------------------------------

    /** Sets the scale; the point `x` px from the left of the view stays where it is. */
    setPps(next, x) {
      const wanted = clamp(next, MIN_PPS, MAX_PPS);
      if (wanted === pps) return;
      const anchor = x ?? clamp(source.time() * pps - left, 0, size.w);
      const t = (left + anchor) / pps;
      pps = zoom.pps = wanted;
      scale(things() > MANY);
      view.fitWidth();
      left = clamp(t * pps - anchor, 0, Math.max(0, width - size.w));
      scroller.scrollLeft = left;
      moved();
      clearTimeout(timer);
      timer = setTimeout(() => {
        scale();
        settled();
      }, SETTLE);
    },
    /** Zooms by a factor in a short movement; a press in the middle of one adds to it. */
    zoomBy(factor) {
      cancelAnimationFrame(frame);
      const from = pps;
      const to = clamp((goal || pps) * factor, MIN_PPS, MAX_PPS);
      const began = performance.now();
      goal = to;
      const step = (now) => {
        const f = clamp((now - began) / ZOOM_TIME, 0, 1);
        view.setPps(from * (to / from) ** (1 - (1 - f) ** 3));
        if (f < 1) frame = requestAnimationFrame(step);
        else goal = 0;
      };
      step(began + 16);
    },
    zoomIn: () => view.zoomBy(ZOOM_STEP),
    zoomOut: () => view.zoomBy(1 / ZOOM_STEP),
    /** Where the last thing ends, in seconds. */
    get end() {
      return source.end();
    },
    get fitted() {
      return !left && Math.abs(pps - whole()) < 1e-6;
    },
    /** Whether it still stands as it was last fitted, whatever came to the film since. */
    get untouched() {
      return !left && pps === fitPps;
    },
    fit() {
      cancelAnimationFrame(frame);
      goal = 0;
      view.measure();
      keep = 0;
      view.setPps(whole(), 0);
      fitPps = pps;
      scroller.scrollLeft = left = 0;
      view.fitWidth();
    },
    wheel(event) {
      if (event.ctrlKey || event.metaKey) {
        event.preventDefault();
        cancelAnimationFrame(frame);
        goal = 0;
        const lines = event.deltaMode === 1 ? 16 : 1;
        const factor = clamp(Math.exp(-event.deltaY * lines * 0.006), 0.8, 1.25);
        const x = event.clientX - place.left - headWidth;
        view.setPps(pps * factor, clamp(x, 0, size.w));
      } else if (event.shiftKey && event.deltaY && !event.deltaX) {
        event.preventDefault();
        scroller.scrollLeft += event.deltaY;
      }
    },

    // --- scrolling --------------------------------------------------------------------------------------

    /**
     * One step of scrolling while a drag is at a side of the view; answers whether it moved. What was
     * pressed at `from` beside that side scrolls only once it is pulled towards it.
     */
    edgeStep(x, from, end = source.end()) {
      const start = place.left + headWidth;
      const by = edgeScrollStep(x, start, start + size.w);
      if (from !== undefined && by * (x - from) <= 0) return false;
      // Who pulls something to the end of the film stands near the border when all of it is on show.
      if (by > 0 && end * pps <= left + size.w && view.timeAt(x) <= end + 3 / pps) return false;
      // Beyond the end there is only emptiness, and who goes there with a clip wants the end.
      const most = Math.max(left, Math.min(width, source.end() * pps + 60) - size.w);
      return by !== 0 && scrollTo(Math.min(left + by, most));
    },
    /** Scrolls the rows when the pointer is at their top or bottom. */
    edgeRows(y) {
      if (y > place.top + size.h - 12) return scrollRows(10);
      return y < place.top + host.rulerHeight + 3 && scrollRows(-10);
    },
    /** Scrolls while the pointer `x` is within `side` px of a side that it was pulled to since `from`. */
    sideStep(x, from, side) {
      const start = place.left + headWidth;
      if (x > Math.max(start + size.w - side, from)) return scrollTo(left + 7);
      return x < Math.min(start + side, from) && scrollTo(left - 7);
    },
    /** Shows the playhead: `margin` px from the left when it is before the view, else from the right. */
    showTime(t, before = 40, after = 120) {
      const x = t * pps;
      if (x < left) scrollTo(x - before);
      else if (x > left + size.w) scrollTo(x - size.w + after);
    },
    /** Keeps the playhead in view while playing, as long as there is film beyond the edge. */
    follow(t) {
      const x = t * pps;
      const right = left + size.w;
      const more = source.end() * pps > right;
      if (x < left || (more && x > right - 60)) scrollTo(x - 60);
    },
    showSpan({ start, end }) {
      const { from, to } = view.span;
      if (start >= from && end <= to) return;
      if (start < from || end - start > to - from) scrollTo(start * pps - 40);
      else scrollTo(end * pps - size.w + 40);
    },
    /** Whether enough of a row is in sight to press on it. */
    seesRow(id) {
      const row = source.rows().find((one) => one.id === id);
      const room = size.h - host.rulerHeight;
      return !row || (row.y + row.h > top + 6 && row.y < top + room - 6);
    },
    showRow(id) {
      const row = source.rows().find((one) => one.id === id);
      if (!row) return;
      const room = size.h - host.rulerHeight;
      if (row.y < top) scrollRows(row.y - top);
      else if (row.y + row.h > top + room) scrollRows(row.y + row.h - room - top);
    },
    destroy() {
      for (const name of LOOKS) window.removeEventListener(name, look, true);
      cancelAnimationFrame(frame);
      clearTimeout(timer);
    },
  };
  scale();
  look();
  return view;
}

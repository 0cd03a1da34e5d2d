// The one way to follow a pressed pointer: timeline items, guides, dividers, cards.
import { clamp } from './dom.js';
import { takeHold } from './hand.js';

const EDGE = 28; // px from the border where a drag scrolls
const SPEED = 0.45; // px per frame for each px beyond that line

let current = null;

/** Ends the drag under way as if the pointer had been let go. */
export const dropDrag = () => (current?.moved ? current.drop() : current?.finish(''));

const cover = document.createElement('div');
cover.className = 'drag-cover';
cover.addEventListener('wheel', (event) => {
  // What lies below it scrolls as always; with these keys it does something else.
  if (event.ctrlKey || event.metaKey || event.shiftKey) return;
  const unit = event.deltaMode ? 16 : 1; // px of a line
  cover.parentNode.scrollBy(event.deltaX * unit, event.deltaY * unit);
});

/**
 * Shows one cursor everywhere, "" for each element's own. It is that of an element over the whole page: to
 * style all elements anew takes longer than a frame of a drag may. The marked room around what was pressed,
 * `from`, still hears the pointer and the wheel.
 */
function holdCursor(cursor, from) {
  if (!cursor) return cover.remove();
  cover.style.setProperty('cursor', cursor, 'important');
  (from?.closest('[data-drag-room]') ?? document.body).append(cover);
}

/** What lies at a place of the window, also during a drag. */
export const elementAt = (x, y) =>
  cover.isConnected
    ? (document.elementsFromPoint(x, y).find((node) => node !== cover) ?? null)
    : document.elementFromPoint(x, y);

/** How far a position lies beyond the inner edge of a stretch: negative before it, 0 within. */
export const edgePull = (at, from, to, edge = EDGE) =>
  Math.min(0, at - (from + edge)) + Math.max(0, at - (to - edge));

/**
 * Follows the pointer of a `pointerdown` until it is let go. All functions get one record {event, x,
 * y, dx, dy}: the last event, the place in the window and the way since the press.
 * - `start(at)` once it moved `threshold` px; answering false ends the drag without a word.
 * - `move(at)` at most once a frame, also while the view scrolls under a pointer that stands still.
 * - `drop(at)` when it is let go after moving, `click(at)` when it never moved.
 * - `cancel()` when it was given up after moving: Escape, a lost pointer, another press.
 * - `finish()` last, always.
 * `scroll` is {el, x, y, left, top}: an element that scrolls while the pointer is at its border, the
 * ways it scrolls, and how much of it is covered by headers; or {step(at)}, which scrolls by itself and
 * answers whether it did. `holds: false` is for what changes neither the film nor where it is put.
 */
export function startDrag(press, on, { threshold = 4, scroll, cursor = '', holds = true } = {}) {
  current?.finish('cancel');
  const letGo = holds ? takeHold() : () => {};
  const from = { x: press.clientX, y: press.clientY };
  let at = { event: press, ...from, dx: 0, dy: 0 };
  let frame = 0;
  const drag = { moved: threshold === 0, drop, finish };
  current = drag;

  function scrollStep() {
    const { el, left = 0, top = 0 } = scroll;
    const box = el.getBoundingClientRect();
    const before = [el.scrollLeft, el.scrollTop];
    if (scroll.x) el.scrollLeft += edgePull(at.x, box.left + left, box.right) * SPEED;
    if (scroll.y) el.scrollTop += edgePull(at.y, box.top + top, box.bottom) * SPEED;
    return before[0] !== el.scrollLeft || before[1] !== el.scrollTop;
  }

  function step() {
    frame = 0;
    const scrolled = scroll && (scroll.step ? scroll.step(at) : scrollStep());
    on.move?.(at);
    // A view that still moves asks for the next frame by itself.
    if (scrolled && current === drag) frame = requestAnimationFrame(step);
  }

  function move(event) {
    if (event.pointerId !== press.pointerId) return;
    // The release happened where nobody told us.
    if (event.pointerType === 'mouse' && !event.buttons) return finish('cancel');
    at = {
      event,
      x: event.clientX,
      y: event.clientY,
      dx: event.clientX - from.x,
      dy: event.clientY - from.y,
    };
    if (!drag.moved) {
      if (Math.hypot(at.dx, at.dy) < threshold) return;
      drag.moved = true;
      if (on.start?.(at) === false) return finish('');
      holdCursor(cursor, press.target);
    }
    event.preventDefault();
    frame ||= requestAnimationFrame(step);
  }

  function drop() {
    if (drag.moved && frame) {
      cancelAnimationFrame(frame);
      frame = 0;
      on.move?.(at);
    }
    finish(drag.moved ? 'drop' : 'click');
  }

  function release(event) {
    if (event.pointerId !== press.pointerId) return;
    at = { ...at, event };
    drop();
  }

  const lost = (event) => {
    // An element that loses the focus is heard here as well; only the window's own blur counts.
    const mine =
      event.type === 'blur' ? event.target === window : event.pointerId === press.pointerId;
    if (mine) finish('cancel');
  };
  function key(event) {
    if (event.key !== 'Escape') return;
    event.preventDefault();
    event.stopImmediatePropagation();
    finish('cancel');
  }
  const noSelection = (event) => event.preventDefault();

  // On the window: the pressed element may be drawn anew in the middle of the drag.
  const listeners = [
    ['pointermove', move],
    ['pointerup', release],
    ['pointercancel', lost],
    ['blur', lost],
    ['keydown', key],
    ['selectstart', noSelection],
    ['dragstart', noSelection],
  ];

  function finish(how) {
    if (current !== drag) return;
    current = null;
    queueMicrotask(letGo); // after what is done here
    cancelAnimationFrame(frame);
    for (const [name, fn] of listeners) window.removeEventListener(name, fn, true);
    holdCursor('');
    try {
      if (how === 'drop' || how === 'click') on[how]?.(at);
      else if (how === 'cancel' && drag.moved) on.cancel?.();
    } finally {
      on.finish?.();
    }
    if (drag.moved && how) swallowClick();
  }

  for (const [name, fn] of listeners) window.addEventListener(name, fn, true);
  return { cancel: () => finish('cancel') };
}

/** The click that the browser sends after a drag is not meant. */
function swallowClick() {
  const swallow = (event) => {
    event.preventDefault();
    event.stopPropagation();
  };
  window.addEventListener('click', swallow, { capture: true, once: true });
  setTimeout(() => window.removeEventListener('click', swallow, true));
}

/**
 * A divider that is dragged or moved with arrow keys. `axis` is "x" or "y"; `read()` answers {size,
 * min, max} of what it changes, `write(size)` applies one and `done()` follows a finished change.
 */
export function wireDivider(el, { axis, sign = 1, read, write, done }) {
  const along = axis === 'x' ? 'dx' : 'dy';
  const set = ({ size, min, max }, by) => write(clamp(size + sign * by, min, Math.max(min, max)));
  el.addEventListener('pointerdown', (event) => {
    if (event.button !== 0) return;
    const start = read();
    startDrag(
      event,
      {
        move: (at) => set(start, at[along]),
        drop: done,
        cancel: () => write(start.size),
      },
      { threshold: 2, cursor: axis === 'x' ? 'ew-resize' : 'ns-resize', holds: false },
    );
  });
  const keys = axis === 'x' ? ['ArrowLeft', 'ArrowRight'] : ['ArrowUp', 'ArrowDown'];
  el.addEventListener('keydown', (event) => {
    const way = keys.indexOf(event.key);
    if (way < 0 || event.metaKey || event.ctrlKey || event.altKey) return;
    event.preventDefault();
    event.stopPropagation();
    set(read(), (way ? 1 : -1) * (event.shiftKey ? 48 : 16));
    done();
  });
}

// The scene's clock: what is on screen at a time is drawn for that time alone, never from the
// frame before, so that a jump to any moment gives the same picture as playing to it.
import { isWithin, ON_FRAME } from '../model/frames.js';
import { clamp } from '../model/numbers.js';

const clocks = new WeakMap();

/** Gives a timeline its clock; everything that the stage moves by itself hangs on it. */
export function startClock(tl, gsap) {
  const entries = [];
  const clock = {
    gsap,

    /**
     * From `start` to `end`: `show(true)` once it comes, `draw(local)` at every moment within, and
     * `show(false)` once it goes. What is not within its time costs one comparison. `own` is {start,
     * length} of the item when it is seen for longer: before and after, it stands still.
     */
    during(start, end, { show, draw, own = { start, length: end - start } }) {
      if (end - start > ON_FRAME) entries.push({ start, end, show, draw, own, on: false });
    },

    /** Draws the moment `t`: first what goes, so that what comes has the last word. */
    tick(t) {
      const within = ({ start, end }) => isWithin(t, start, end);
      for (const entry of entries)
        if (entry.on && !within(entry)) {
          entry.on = false;
          entry.show?.(false);
        }
      for (const entry of entries)
        if (within(entry)) {
          if (!entry.on) {
            entry.on = true;
            entry.show?.(true);
          }
          entry.draw?.(clamp(t - entry.own.start, 0, entry.own.length));
        }
    },

    /** A GSAP ease by its name, as a function of 0..1. */
    ease: (name) => gsap.parseEase(name),

    /** Lets the timeline drive the clock for `duration` seconds and draws its first moment. */
    run(duration) {
      if (duration > 0) {
        // A seek runs setters, but not the callbacks of a tween.
        const hand = {
          get time() {
            return tl.time();
          },
          set time(_) {
            clock.tick(tl.time());
          },
        };
        const from = { time: 0 };
        const to = { time: duration, duration, ease: 'none', lazy: false, immediateRender: false };
        tl.fromTo(hand, from, to, 0);
      }
      clock.tick(tl.time());
    },
  };
  clocks.set(tl, clock);
  return clock;
}

/**
 * The clock for what lies inside [start, end] and stays on screen `before` and `after` that time: what
 * begins or ends there stands still meanwhile.
 */
export const heldClock = (clock, { start, end, before, after }) => ({
  ...clock,
  during(from, to, does) {
    const own = does.own ?? { start: from, length: to - from };
    const first = from - start <= ON_FRAME ? from - before : from;
    const last = end - to <= ON_FRAME ? to + after : to;
    clock.during(first, last, { ...does, own });
  },
});

/** The clock that `startClock` gave the timeline. */
export const clockOf = (tl) => clocks.get(tl);

const written = new WeakMap();

/** Writes CSS values ({name: text}, "" removes) on an element, each only when it changed. */
export function putStyle(el, values) {
  let last = written.get(el);
  if (!last) written.set(el, (last = {}));
  for (const name in values) {
    const value = values[name];
    if (last[name] === value) continue;
    last[name] = value;
    if (value === '') el.style.removeProperty(name);
    else el.style.setProperty(name, value);
  }
}

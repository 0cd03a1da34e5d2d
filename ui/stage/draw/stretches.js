// Pages that show only some stretches of a film, one after the other.
import { ON_FRAME } from '../model/frames.js';

/**
 * Where the time from `start` to `end` is seen on a page of `stretches`, {from, to, at} each, of which
 * `at` is the page's time: a list of {start, end, at}. Without stretches that is everywhere.
 */
export function placesOf(stretches, start, end) {
  if (!stretches) return [{ start, end, at: start }];
  return stretches
    .map(({ from, to, at }) => {
      const first = Math.max(start, from);
      return { start: first, end: Math.min(end, to), at: at + first - from };
    })
    .filter((place) => place.end - place.start > ON_FRAME);
}

/** A timeline that plays these stretches of `tl`. */
export function playStretches(gsap, tl, stretches) {
  const short = gsap.timeline({ paused: true });
  const last = stretches.at(-1);
  const duration = last.at + last.to - last.from;
  // A seek runs setters, but not the callbacks of a tween.
  const hand = {
    get time() {
      return short.time();
    },
    set time(_) {
      const t = short.time();
      const { from, at } = stretches.findLast((one) => t >= one.at - ON_FRAME) ?? stretches[0];
      tl.totalTime(from + Math.max(0, t - at));
    },
  };
  const to = { time: duration, duration, ease: 'none', lazy: false, immediateRender: false };
  short.fromTo(hand, { time: 0 }, to, 0);
  tl.totalTime(stretches[0].from);
  return short;
}

// How media elements start, are heard and keep up with the clock. An element plays or is paused; around its
// start it may also be
// - "resting": paused before it has ever played, it is primed in a moment;
// - "priming": it makes its first start unheard, then goes back to its place `at` and gets its `level`;
// - "starting": it plays, and stays silent until it moves; `at` is where it was seen last.
import { pastEnd } from '../draw/sources.js';
import { clamp } from '../model/numbers.js';
import { followRate, FOLLOW, isWebKitGtk } from './follow.js';
import {
  catchUp,
  isOpening,
  isSeeking,
  justSought,
  placeOf,
  readAnew,
  recordOf,
  seekTo,
} from './media.js';

const REST = 300; // ms after which an element that was stopped is left alone, and primed
const LOOK = 10; // ms between two looks at one that is primed
const STALE = 600; // ms after which a file that has not played yet is read anew before it does
const MOVED = 0.04; // seconds after which a start has succeeded

/** Whether an element has moved since it got its file. */
const hasMoved = ({ played }) => played.length > 0 && played.end(0) - played.start(0) >= MOVED / 2;

/**
 * Whether the first start of an element takes time. In WebKitGTK the clock of a sound output runs from the
 * moment that the file was read, also while it rests, and the file's sound is queued behind that time: an
 * element that plays for the first time stands still for as long as it has rested. Once it has played, it
 * may rest for ever, and a file without a sound track has no such clock.
 */
const standsFirst = (el) =>
  el.hasAttribute('src') && !hasMoved(el) && !(el.readyState > 0 && el.audioTracks?.length === 0);

/** Reads the file of a paused element anew when its first start would take as long as it has rested. */
export function freshen(el) {
  if (!isWebKitGtk(globalThis) || isOpening(el) || !standsFirst(el)) return;
  const place = placeOf(el);
  readAnew(el);
  seekTo(el, place);
}

/** Sets the speed of an element when it differs by more than `slack`. */
export function setRate(el, rate, slack = 1e-3) {
  if (Math.abs(el.playbackRate - rate) > slack) el.playbackRate = rate;
}

/** Begins a state of an element, null for none; `look(el)` is called every `ms` while it lasts. */
function enter(el, state, look, ms) {
  const record = recordOf(el);
  clearInterval(record.state?.timer);
  record.state = state && { ...state, timer: look && setInterval(look, ms, el) };
}

const isIn = (el, name) => recordOf(el).state?.name === name;

/** Whether an element is being primed and was neither stopped nor sent elsewhere since that began. */
function primesUndisturbed(el) {
  const { state, since } = recordOf(el);
  return state?.name === 'priming' && !el.paused && state.since === since;
}

/** Whether a started element moves by now. WebKitGTK may say all the time that it waits for data. */
function moves(el) {
  if (el.paused || el.seeking || el.readyState < 2) return false;
  const { state } = recordOf(el);
  const passed = el.currentTime - state.at;
  state.at = el.currentTime;
  return passed > 0 && passed < 0.5;
}

/**
 * Plays media elements, as the numbers of the web view say. An element that starts with its sound on
 * stalls, so it starts at volume 0 and gets its level once it moves.
 */
export function createDeck(engine, follow = FOLLOW) {
  /** The first start of a file with sound loses time, so it happens before anybody looks, unheard. */
  function prime(el) {
    const at = el.currentTime;
    if (!standsFirst(el)) enter(el, null);
    else if (el.paused && el.readyState >= 2 && !isSeeking(el) && !pastEnd(el, at + MOVED)) {
      const { since } = recordOf(el);
      enter(el, { name: 'priming', at, since, level: el.muted ? 0 : el.volume }, watch, LOOK);
      el.muted = true;
      el.play().catch(() => {});
    }
  }

  /** Takes a primed element back to its place once it has moved, unless it was sent elsewhere meanwhile. */
  function watch(el) {
    const { at } = recordOf(el).state;
    const returns = primesUndisturbed(el);
    if (returns && el.currentTime < at + MOVED) return;
    deck.stop(el);
    if (returns) seekTo(el, at);
  }

  /** Ends the first start of an element; false when there was none. */
  function endPriming(el) {
    if (!isIn(el, 'priming')) return false;
    const { level } = recordOf(el).state;
    enter(el, null);
    deck.set(el, level);
    return true;
  }

  const deck = {
    /** Whether an element has only just been started. */
    isWarming: (el) => isIn(el, 'starting') || isIn(el, 'priming'),

    /** Sets how loud an element is, or will be once it moves. */
    set(el, level) {
      if (isIn(el, 'priming')) {
        recordOf(el).state.level = level;
        return;
      }
      if (isIn(el, 'starting') && moves(el)) enter(el, null);
      const now = isIn(el, 'starting') ? 0 : level;
      const volume = clamp(now, 0, 1);
      const muted = !(level > 0);
      if (!engine?.elementLevel(el, now) && el.volume !== volume) el.volume = volume;
      if (el.muted !== muted) el.muted = muted;
    },

    /** Starts an element. */
    start(el) {
      if (!el.hasAttribute('src')) return;
      const first = follow.holds && standsFirst(el);
      if (first && el.paused && performance.now() - recordOf(el).read > STALE) freshen(el);
      // It begins late, and a seek in its first second would stop it again.
      if (endPriming(el) || first) recordOf(el).since = performance.now();
      if (!el.paused) return;
      if (!el.muted && el.volume > 0) {
        enter(el, { name: 'starting', at: el.currentTime });
        deck.set(el, el.volume);
      }
      el.play().catch(() => {});
    },

    stop(el) {
      if (!el.paused) el.pause();
      endPriming(el);
      const rests = follow.holds && standsFirst(el);
      enter(el, rests ? { name: 'resting' } : null, prime, REST);
    },

    /** Keeps an element where it is, ready to move at once; `briefly` when there is no time to prime it. */
    hold(el, briefly = false) {
      if (!follow.holds) {
        setRate(el, 0);
        deck.start(el);
      } else if (!primesUndisturbed(el)) {
        deck.stop(el);
        // Started on its way back from that, it would stand still for half a second.
        if (!briefly) prime(el);
      }
    },

    /** Lets an element play at `rate`; at 0 it is held. */
    run(el, rate, slack) {
      if (rate > 0) {
        setRate(el, rate, slack);
        deck.start(el);
      } else deck.hold(el);
    },

    rateOf: (el) => (follow.holds && el.paused ? 0 : el.playbackRate),

    /** Keeps a playing element at the place `want` of its file without a seek where that works. */
    follow(el, want, speed) {
      if (pastEnd(el, want)) {
        deck.stop(el);
        return;
      }
      if (el.readyState < 1) return;
      let rate = speed;
      if (!isSeeking(el) && el.readyState >= 2) {
        const off = (el.currentTime - want) / speed;
        rate = followRate(off, speed, deck.rateOf(el), follow);
        if (rate === null && (!justSought(el) || Math.abs(off) > 1)) {
          catchUp(el, want, speed, follow);
          rate = follow.holds ? 0 : speed;
        }
      } else if (follow.holds) rate = deck.rateOf(el);
      deck.run(el, rate ?? speed);
    },
  };
  return deck;
}

// Video and audio elements as the player handles them: one seek at a time, sound that never makes a
// picture stall, and no connection kept for what is not needed.
import { pastEnd } from '../draw/sources.js';
import { ON_FRAME } from '../model/frames.js';
import { clamp } from '../model/numbers.js';
import { followRate, FOLLOW, isWebKitGtk } from './follow.js';

const CALM = 1000; // ms between two seeks that only correct: a slow computer would do nothing else
const REST = 300; // ms after which an element that was stopped is left alone
const MOVED = 0.04; // seconds after which a start has succeeded
const NEAR = 0.0005; // seconds within which an element need not seek
const EVENTS = ['loadedmetadata', 'seeked', 'emptied', 'error'];

const seeks = new WeakMap(); // element -> {to, busy}: where it should go, and whether it is on its way

const asked = new WeakSet();
const primed = new WeakMap(); // element -> the file that it has played before

/**
 * Chromium sometimes goes on showing the picture from before a seek, unless somebody waits for the new
 * one: a paused video then shows another moment than its own.
 */
function askForPicture(el) {
  if (!el.requestVideoFrameCallback || asked.has(el)) return;
  asked.add(el);
  el.requestVideoFrameCallback((now, { mediaTime }) => {
    asked.delete(el);
    if (isSeeking(el) || Math.abs(mediaTime - el.currentTime) > 0.1) askForPicture(el);
  });
}

function send(el) {
  const seek = seeks.get(el);
  if (seek.to === null || seek.busy || el.readyState < 1) return;
  const { to } = seek;
  // Browsers cut the time short and would show the frame before.
  const exact = to + ON_FRAME;
  if (Math.abs(el.currentTime - exact) <= NEAR) {
    seek.to = null;
    return;
  }
  if (el.ended && el.nodeName === 'VIDEO' && isWebKitGtk(el.ownerDocument.defaultView)) {
    // It would go on showing the last picture of its file for good. Read anew, it comes back here.
    primed.delete(el);
    el.load();
    return;
  }
  askForPicture(el);
  seek.busy = true;
  seek.sent = to;
  seek.since = performance.now();
  el.currentTime = exact;
}

function onEvent({ type, target: el }) {
  const seek = seeks.get(el);
  if (type === 'seeked') {
    seek.took = (performance.now() - seek.since) / 1000;
    if (seek.to === seek.sent) seek.to = null;
  }
  seek.busy = false;
  send(el);
}

function stateOf(el) {
  if (!seeks.has(el)) {
    seeks.set(el, { to: null, busy: false, sent: null, since: -Infinity, took: 0 });
    for (const name of EVENTS) el.addEventListener(name, onEvent);
  }
  return seeks.get(el);
}

/**
 * Brings an element to second `to` of its file, now or as soon as it can. A seek under way is never
 * interrupted: only the newest place is gone to after it.
 */
export function seekTo(el, to) {
  stateOf(el).to = to;
  send(el);
}

/** Where an element is, or is on its way to. */
export const placeOf = (el) => seeks.get(el)?.to ?? el.currentTime;

/** Whether an element was sent to another place a moment ago. */
export const justSought = (el) => performance.now() - (seeks.get(el)?.since ?? -Infinity) < CALM;

/** Sends a playing element to where the clock will be when it arrives, going by its last seek. */
export function catchUp(el, want, speed, follow) {
  // Where a playing video takes long to go on after a seek, it is paused for it.
  if (follow.holds) el.pause();
  const took = follow.holds ? Math.min(1, seeks.get(el)?.took ?? 0) : 0;
  seekTo(el, want + Math.max(follow.lead, took) * speed);
}

export const isSeeking = (el) => el.seeking || (seeks.get(el)?.to ?? null) !== null;

/** Gives an element a file; "" takes it away, and with it the connection that the browser holds. */
export function setSource(el, url, alpha = false) {
  const seek = seeks.get(el);
  if (seek) Object.assign(seek, { to: null, busy: false });
  if (alpha) el.dataset.alpha = '1';
  else delete el.dataset.alpha;
  if (url) el.src = url;
  else el.removeAttribute('src');
  el.load();
}

/** Sets the speed of an element when it differs by more than `slack`. */
export function setRate(el, rate, slack = 1e-3) {
  if (Math.abs(el.playbackRate - rate) > slack) el.playbackRate = rate;
}

/**
 * Plays media elements, as the numbers of the web view say. An element that starts with its sound on
 * stalls, so it starts at volume 0 and gets its level once it moves.
 */
export function createDeck(engine, follow = FOLLOW) {
  const warming = new Map(); // element -> its place when it was started
  const priming = new Set();
  const resting = new Map(); // element -> the timer after which it is primed

  const moves = (el, from) =>
    !el.paused && !el.seeking && el.readyState >= 3 && el.currentTime !== from;

  function put(el, level) {
    const muted = !(level > 0);
    if (!engine?.elementLevel(el, level)) {
      const volume = clamp(level, 0, 1);
      if (el.volume !== volume) el.volume = volume;
    }
    if (el.muted !== muted) el.muted = muted;
  }

  /** The first start of a file loses time, so it happens before anybody looks. */
  function prime(el) {
    const src = el.getAttribute('src');
    if (!src || primed.get(el) === src || !el.muted || el.readyState < 2 || isSeeking(el)) return;
    primed.set(el, src);
    priming.add(el);
    const place = el.currentTime;
    el.play().catch(() => {});
    const look = setInterval(() => {
      if (priming.has(el) && el.currentTime < place + MOVED && !el.paused) return;
      clearInterval(look);
      if (!priming.delete(el)) return;
      el.pause();
      seekTo(el, place);
    }, 10);
  }

  const deck = {
    /** Whether an element has only just been started. */
    isWarming: (el) => warming.has(el) || priming.has(el),

    /** Sets how loud an element is, or will be once it moves. */
    set(el, level) {
      if (warming.has(el) && moves(el, warming.get(el))) warming.delete(el);
      if (!warming.has(el)) {
        put(el, level);
        return;
      }
      if (!engine?.elementLevel(el, 0)) el.volume = 0;
      el.muted = !(level > 0);
    },

    /** Starts an element. */
    start(el) {
      const src = el.getAttribute('src');
      if (!src) return;
      if (priming.delete(el) || (follow.holds && primed.get(el) !== src)) {
        // It begins late, and a seek in its first second would stop it again.
        primed.set(el, src);
        stateOf(el).since = performance.now();
      }
      if (!el.paused) return;
      if (!el.muted && el.volume > 0) {
        warming.set(el, el.currentTime);
        if (!engine?.elementLevel(el, 0)) el.volume = 0;
      }
      el.play().catch(() => {});
    },

    stop(el) {
      warming.delete(el);
      priming.delete(el);
      if (!el.paused) el.pause();
      if (!follow.holds || primed.get(el) === el.getAttribute('src')) return;
      clearTimeout(resting.get(el));
      resting.set(
        el,
        setTimeout(() => el.paused && prime(el), REST),
      );
    },

    /** Keeps an element where it is, ready to move at once; `briefly` when there is no time to prime it. */
    hold(el, briefly = false) {
      if (!follow.holds) {
        setRate(el, 0);
        deck.start(el);
      } else if (!priming.has(el)) {
        deck.stop(el);
        // Started on its way back from that, it would stand still for half a second.
        if (!briefly) prime(el);
      }
    },

    /** Lets an element play at `rate`; at 0 it is held. */
    run(el, rate, slack) {
      if (!(rate > 0)) {
        deck.hold(el);
        return;
      }
      setRate(el, rate, slack);
      deck.start(el);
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

    forget() {
      warming.clear();
      priming.clear();
      resting.forEach(clearTimeout);
      resting.clear();
    },
  };
  return deck;
}

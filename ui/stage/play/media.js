// Video and audio elements as the player handles them: one seek at a time, sound that never makes a
// picture stall, and no connection kept for what is not needed.
import { pastEnd } from '../draw/sources.js';
import { clamp } from '../model/numbers.js';
import { followRate, FOLLOW } from './follow.js';

const NEAR = 0.0005; // seconds within which an element need not seek
const EVENTS = ['loadedmetadata', 'seeked', 'emptied', 'error'];

const seeks = new WeakMap(); // element -> {to, busy}: where it should go, and whether it is on its way

function send(el) {
  const seek = seeks.get(el);
  if (seek.to === null || seek.busy || el.readyState < 1) return;
  const to = seek.to;
  if (Math.abs(el.currentTime - to) <= NEAR) {
    seek.to = null;
    return;
  }
  seek.busy = true;
  seek.sent = to;
  el.currentTime = to;
}

function onEvent({ type, target: el }) {
  const seek = seeks.get(el);
  if (type === 'seeked' && seek.to === seek.sent) seek.to = null;
  seek.busy = false;
  send(el);
}

/**
 * Brings an element to second `to` of its file, now or as soon as it can. A seek under way is never
 * interrupted: only the newest place is gone to after it.
 */
export function seekTo(el, to) {
  if (!seeks.has(el)) {
    seeks.set(el, { to: null, busy: false, sent: null });
    for (const name of EVENTS) el.addEventListener(name, onEvent);
  }
  seeks.get(el).to = to;
  send(el);
}

/** Where an element is, or is on its way to. */
export const placeOf = (el) => seeks.get(el)?.to ?? el.currentTime;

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
 * The sound of media elements. An element that starts with its sound on stalls, so it starts at
 * volume 0 and gets its level once it moves.
 */
export function createLevels(engine) {
  const warming = new Map(); // element -> its place when it was started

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

  const levels = {
    isWarming: (el) => warming.has(el),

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
      if (!el.paused) return;
      if (!el.muted && el.volume > 0) {
        warming.set(el, el.currentTime);
        if (!engine?.elementLevel(el, 0)) el.volume = 0;
      }
      el.play().catch(() => {});
    },

    stop(el) {
      warming.delete(el);
      if (!el.paused) el.pause();
    },

    /** Keeps a playing element at the place `want` of its file without a seek where that works. */
    follow(el, want, speed) {
      if (pastEnd(el, want)) {
        levels.stop(el);
        return;
      }
      if (!isSeeking(el) && el.readyState >= 2) {
        const rate = followRate((el.currentTime - want) / speed, speed, el.playbackRate);
        if (rate === null) seekTo(el, want + FOLLOW.lead * speed);
        setRate(el, rate ?? speed);
      }
      if (el.readyState >= 1) levels.start(el);
    },

    forget: () => warming.clear(),
  };
  return levels;
}

// Video and audio elements as the player handles them: one seek at a time, sound that never makes a
// picture stall, and no connection kept for what is not needed.
import { pastEnd } from '../draw/sources.js';
import { ON_FRAME } from '../model/frames.js';
import { clamp } from '../model/numbers.js';
import { followRate, FOLLOW, isWebKitGtk } from './follow.js';

const CALM = 1000; // ms between two seeks that only correct: a slow computer would do nothing else
const REST = 300; // ms after which an element that was stopped is left alone
const STALE = 600; // ms after which a file that has not played yet is read anew before it does
const RESTORED = 2000; // ms after a file was read within which the sound server may set its level
const MOVED = 0.04; // seconds after which a start has succeeded
const NEAR = 0.0005; // seconds within which an element need not seek
const OPENS = 4000; // ms after which a file is taken for one that does not open
const EVENTS = ['loadedmetadata', 'seeked', 'emptied', 'error'];

const seeks = new WeakMap(); // element -> {to, busy}: where it should go, and whether it is on its way

const asked = new WeakSet();
const waiting = new WeakMap(); // element -> the file that it gets once its last one is open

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
  if (seek.to === null || seek.busy || el.readyState < 1 || waiting.has(el)) return;
  const { to } = seek;
  // Browsers cut the time short and would show the frame before.
  const exact = to + ON_FRAME;
  if (Math.abs(el.currentTime - exact) <= NEAR) {
    seek.to = null;
    return;
  }
  if (el.ended && el.nodeName === 'VIDEO' && isWebKitGtk(el.ownerDocument.defaultView)) {
    // It would go on showing the last picture of its file for good. Read anew, it comes back here.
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
  if (type === 'loadedmetadata') seek.read = performance.now();
  if (type === 'seeked') {
    seek.took = (performance.now() - seek.since) / 1000;
    if (seek.to === seek.sent) seek.to = null;
  }
  seek.busy = false;
  send(el);
}

function stateOf(el) {
  if (!seeks.has(el)) {
    seeks.set(el, { to: null, busy: false, sent: null, since: -Infinity, took: 0, read: Infinity });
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

const isOpening = ({ readyState, networkState, error }) =>
  isWebKitGtk(globalThis) && readyState === 0 && !error && [1, 2].includes(networkState);

/**
 * Resolves when an element may lose its file. While WebKitGTK opens one, the file's thread waits for the
 * page now and then; a page that takes the file away just then waits for that thread, for ever.
 */
export const opened = (el) =>
  new Promise((resolve) => {
    if (!isOpening(el)) return resolve();
    for (const name of ['loadedmetadata', 'error'])
      el.addEventListener(name, resolve, { once: true });
    return setTimeout(resolve, OPENS);
  });

/**
 * Reads the file of a paused element anew when its first start would take as long as it has rested. Its
 * picture stays meanwhile.
 */
export function freshen(el) {
  if (!isWebKitGtk(globalThis) || isOpening(el) || !standsFirst(el)) return;
  const place = placeOf(el);
  if (el.videoWidth > 0 && el.readyState >= 2) {
    const picture = el.ownerDocument.createElement('canvas');
    Object.assign(picture, { width: el.videoWidth, height: el.videoHeight });
    picture.getContext('2d').drawImage(el, 0, 0);
    el.poster = picture.toDataURL('image/jpeg');
    el.addEventListener('playing', () => el.removeAttribute('poster'), { once: true });
  }
  el.load();
  seekTo(el, place);
}

/**
 * Keeps a player heard unless `isMuted()`. PipeWire gives a new player the silence to which the last one
 * was set, and WebKitGTK takes that for the wish of the page.
 */
export function keepHeard(el, isMuted = () => false) {
  if (!isWebKitGtk(globalThis)) return;
  const { volume } = el;
  let read = Infinity;
  el.addEventListener('loadedmetadata', () => (read = performance.now()));
  el.addEventListener('volumechange', () => {
    if (isMuted() || performance.now() - read > RESTORED) return;
    if (el.muted) el.muted = false;
    if (el.volume === 0) el.volume = volume;
  });
}

/** The file that an element has, or is about to get. */
export const fileOf = (el) => waiting.get(el) ?? el.getAttribute('src');

function give(el, url) {
  if (url) el.src = url;
  else el.removeAttribute('src');
  el.load();
}

/**
 * Gives an element a file; "" takes it away, and with it the connection that the browser holds, also for
 * an element that is dropped.
 */
export function setSource(el, url, alpha = false) {
  const seek = seeks.get(el);
  if (seek) Object.assign(seek, { to: null, busy: false, read: Infinity });
  if (alpha) el.dataset.alpha = '1';
  else delete el.dataset.alpha;
  if (!waiting.has(el) && !isOpening(el)) {
    give(el, url);
    return;
  }
  el.pause(); // as it is after any change of its file
  const first = !waiting.has(el);
  waiting.set(el, url);
  if (!first) return;
  opened(el).then(() => {
    const next = waiting.get(el);
    const plays = next && !el.paused;
    waiting.delete(el);
    give(el, next);
    if (plays) el.play().catch(() => {});
  });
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
  const warming = new Map(); // element that was started -> where it was seen last
  const priming = new Map(); // element -> its level from then on
  const resting = new Map(); // element -> the timer after which it is primed

  /** Whether a started element moves by now. WebKitGTK may say all the time that it waits for data. */
  function moves(el) {
    if (el.paused || el.seeking || el.readyState < 2) return false;
    const passed = el.currentTime - warming.get(el);
    warming.set(el, el.currentTime);
    return passed > 0 && passed < 0.5;
  }

  function put(el, level) {
    const muted = !(level > 0);
    if (!engine?.elementLevel(el, level)) {
      const volume = clamp(level, 0, 1);
      if (el.volume !== volume) el.volume = volume;
    }
    if (el.muted !== muted) el.muted = muted;
  }

  /** Ends the first start of an element; false when there was none. */
  function primedNow(el) {
    if (!priming.has(el)) return false;
    const level = priming.get(el);
    priming.delete(el);
    put(el, level);
    return true;
  }

  /** The first start of a file with sound loses time, so it happens before anybody looks, unheard. */
  function prime(el) {
    if (!standsFirst(el) || priming.has(el) || el.readyState < 2 || isSeeking(el)) return;
    priming.set(el, el.muted ? 0 : el.volume);
    el.muted = true;
    const place = el.currentTime;
    el.play().catch(() => {});
    const look = setInterval(() => {
      if (priming.has(el) && el.currentTime < place + MOVED && !el.paused) return;
      clearInterval(look);
      if (!priming.has(el)) return;
      el.pause();
      primedNow(el);
      seekTo(el, place);
    }, 10);
  }

  /** Primes an element that rests; a slow computer may need long until its file is there. */
  function primeLater(el) {
    clearTimeout(resting.get(el));
    resting.delete(el);
    if (!follow.holds || !standsFirst(el)) return;
    const look = () => {
      if (el.paused) prime(el);
      primeLater(el);
    };
    resting.set(el, setTimeout(look, REST));
  }

  const deck = {
    /** Whether an element has only just been started. */
    isWarming: (el) => warming.has(el) || priming.has(el),

    /** Sets how loud an element is, or will be once it moves. */
    set(el, level) {
      if (priming.has(el)) {
        priming.set(el, level);
        return;
      }
      if (warming.has(el) && moves(el)) warming.delete(el);
      if (!warming.has(el)) {
        put(el, level);
        return;
      }
      if (!engine?.elementLevel(el, 0)) el.volume = 0;
      el.muted = !(level > 0);
    },

    /** Starts an element. */
    start(el) {
      if (!el.hasAttribute('src')) return;
      const first = follow.holds && standsFirst(el);
      if (first && el.paused && performance.now() - stateOf(el).read > STALE) freshen(el);
      if (primedNow(el) || first) {
        // It begins late, and a seek in its first second would stop it again.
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
      if (!el.paused) el.pause();
      primedNow(el);
      primeLater(el);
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

// The file and the place of video and audio elements: one seek at a time, and no connection kept for what is
// not needed. An element opens a file, is at its place there, or is on its way to it.
import { ON_FRAME } from '../model/frames.js';
import { isWebKitGtk } from './follow.js';

const CALM = 1000; // ms between two seeks that only correct: a slow computer would do nothing else
const RESTORED = 2000; // ms after a file was read within which the sound server may set its level
const NEAR = 0.0005; // seconds within which an element need not seek
const OPENS = 4000; // ms after which a file is taken for one that does not open
const EVENTS = ['loadedmetadata', 'seeked', 'emptied', 'error'];

const records = new WeakMap();

/** What is known about an element, from its first use until it is gone. */
export function recordOf(el) {
  if (!records.has(el)) {
    records.set(el, {
      next: null, // the file that it gets once its last one is open
      read: Infinity, // when its file was open
      to: null, // the place where it should go
      sent: null, // the place that it is on its way to
      came: null, // the place where its last seek has brought it
      since: -Infinity, // when it was sent there, or made its first start
      took: 0, // seconds that its last seek took
      asked: false, // whether its next picture is awaited
      state: null, // what a deck is doing with it
    });
    for (const name of EVENTS) el.addEventListener(name, onEvent);
  }
  return records.get(el);
}

// ---- its place ------------------------------------------------------------------------------------

/**
 * Chromium sometimes goes on showing the picture from before a seek, unless somebody waits for another one: a
 * paused video then shows another moment than its own. So somebody waits for as long as it is paused.
 */
function askForPicture(el) {
  const record = recordOf(el);
  if (!el.requestVideoFrameCallback || record.asked) return;
  record.asked = true;
  el.requestVideoFrameCallback((now, { mediaTime }) => {
    record.asked = false;
    if (el.paused || isSeeking(el) || Math.abs(mediaTime - el.currentTime) > 0.1) askForPicture(el);
  });
}

function send(el) {
  const record = recordOf(el);
  const { to, sent, next } = record;
  if (to === null || sent !== null || next !== null || el.readyState < 1) return;
  // Browsers cut the time short and would show the frame before.
  const exact = to + ON_FRAME;
  if (Math.abs(el.currentTime - exact) <= NEAR) {
    record.to = null;
    return;
  }
  if (el.ended && el.nodeName === 'VIDEO' && isWebKitGtk(el.ownerDocument.defaultView)) {
    // It would go on showing the last picture of its file for good. Read anew, it comes back here.
    el.load();
    return;
  }
  askForPicture(el);
  Object.assign(record, { sent: to, since: performance.now() });
  el.currentTime = exact;
}

function onEvent({ type, target: el }) {
  const record = recordOf(el);
  if (type === 'loadedmetadata') record.read = performance.now();
  if (type === 'seeked') {
    record.took = (performance.now() - record.since) / 1000;
    record.came = el.currentTime;
    if (record.to === record.sent) record.to = null;
  }
  record.sent = null;
  send(el);
}

/**
 * Brings an element to second `to` of its file, now or as soon as it can. A seek under way is never
 * interrupted: only the newest place is gone to after it.
 */
export function seekTo(el, to) {
  recordOf(el).to = to;
  send(el);
}

/** Where an element is, or is on its way to. */
export const placeOf = (el) => recordOf(el).to ?? el.currentTime;

export const isSeeking = (el) => el.seeking || recordOf(el).to !== null;

/** Whether an element was sent to another place a moment ago. */
export const justSought = (el) => performance.now() - recordOf(el).since < CALM;

/** Sends a playing element to where the clock will be when it arrives, going by its last seek. */
export function catchUp(el, want, speed, follow) {
  // Now and then one stands still at each start in WebKitGTK, until its file is read anew.
  if (follow.holds && !el.paused && el.currentTime === recordOf(el).came) readAnew(el);
  // Where a playing video takes long to go on after a seek, it is paused for it.
  if (follow.holds) el.pause();
  const took = follow.holds ? Math.min(1, recordOf(el).took) : 0;
  seekTo(el, want + Math.max(follow.lead, took) * speed);
}

// ---- its file -------------------------------------------------------------------------------------

export const isOpening = ({ readyState, networkState, error }) =>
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

/** Reads the file of an element anew. Its picture stays meanwhile. */
export function readAnew(el) {
  if (el.videoWidth > 0 && el.readyState >= 2) {
    const picture = el.ownerDocument.createElement('canvas');
    Object.assign(picture, { width: el.videoWidth, height: el.videoHeight });
    picture.getContext('2d').drawImage(el, 0, 0);
    el.poster = picture.toDataURL('image/jpeg');
    el.addEventListener('playing', () => el.removeAttribute('poster'), { once: true });
  }
  el.load();
}

/** The file that an element has, or is about to get. */
export const fileOf = (el) => recordOf(el).next ?? el.getAttribute('src');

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
  const record = recordOf(el);
  Object.assign(record, { to: null, sent: null, read: Infinity });
  if (alpha) el.dataset.alpha = '1';
  else delete el.dataset.alpha;
  const waits = record.next !== null;
  if (!waits && !isOpening(el)) {
    give(el, url);
    return;
  }
  el.pause(); // as it is after any change of its file
  record.next = url;
  if (waits) return;
  opened(el).then(() => {
    const { next } = record;
    const plays = next && !el.paused;
    record.next = null;
    give(el, next);
    if (plays) el.play().catch(() => {});
  });
}

/**
 * Keeps a player heard unless `isMuted()`. PipeWire gives a new player the silence to which the last one
 * was set, and WebKitGTK takes that for the wish of the page.
 */
export function keepHeard(el, isMuted = () => false) {
  if (!isWebKitGtk(globalThis)) return;
  const { volume } = el;
  const record = recordOf(el);
  el.addEventListener('volumechange', () => {
    if (isMuted() || performance.now() - record.read > RESTORED) return;
    if (el.muted) el.muted = false;
    if (el.volume === 0) el.volume = volume;
  });
}

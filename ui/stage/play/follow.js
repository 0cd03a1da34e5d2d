// How media elements are brought to a moment without a seek: by playing a little faster or slower.
// Web views start, stop and seek slowly, and each in its own way, so the measured numbers stand in
// two tables.
import { clamp, roundTo } from '../model/numbers.js';

/** Playing the hidden video into its clip, so that it moves when the cut comes. */
export const PREROLL = {
  lead: 0.6, // longest way that it plays ahead of its cut, timeline seconds
  seek: 0.35, // time that a seek of the hidden element may take
  minLead: 0.1, // with less it waits on its first picture instead
  latency: 0.06, // an element that is held moves this long after its rate is set
  minRate: 0.5, // slowest and fastest way to catch up, times the clip's speed
  maxRate: 2,
  wait: 0.6, // longest wait at a cut for the hidden element
  audioLead: 0.05, // sounds start this early
};

/** Keeping an element that plays with the clock. */
export const FOLLOW = {
  dead: 0.035, // nothing is corrected below this distance, timeline seconds
  settle: 0.01, // and a correction ends this close
  gain: 1.5, // change of rate for a second of distance
  maxUp: 0.5,
  maxDown: 0.4,
  step: 0.05, // rates change in steps of this
  seek: 0.4, // further off, it seeks
  lead: 0.12, // to a place this far ahead of the clock
};

/** Whether the page is shown by WebKitGTK. */
export function isWebKitGtk(win) {
  const agent = win.navigator?.userAgent ?? '';
  return /AppleWebKit/.test(agent) && !/Chrom/.test(agent) && /Linux/.test(agent);
}

/**
 * The numbers of a web view. In WebKitGTK a change of the rate stops a video for 60 to 180 ms and rate
 * 0 for longer, while one that was paused plays on almost at once. There (`holds`) a video keeps its
 * speed: the hidden one waits on its first picture, one that is ahead is paused for a moment, and one
 * that is behind seeks.
 */
export function numbersFor(win) {
  if (!isWebKitGtk(win)) return { preroll: PREROLL, follow: FOLLOW };
  return {
    preroll: { ...PREROLL, lead: 0, seek: 0.8, minRate: 1, maxRate: 1 },
    follow: { ...FOLLOW, dead: 0.08, holds: true },
  };
}

const EARLY = 0.045; // how far before its place a video may be at its cut, times the speed
const LATE = 0.2; // and how far behind

const speedIn = (speed) => (speed > 0 ? speed : 1);

/**
 * When the hidden element starts to play ahead of a cut that is `remain` seconds away: {at, lead}.
 * `start` is the clip's first place in its file. Null while there is time.
 */
export function prerollPlan(remain, start, speed, k = PREROLL) {
  const { lead: most, seek, minLead } = k;
  if (remain > most + seek) return null;
  const lead = Math.min(most, remain - seek, start / speed);
  if (lead < minLead) return { at: start, lead: 0 };
  const exact = roundTo(lead, 3);
  return { at: start - exact * speed, lead: exact };
}

/** The rate of the hidden element: `dist` seconds before its first place, `remain` before its cut. */
export function prerollRate(dist, remain, speed, k = PREROLL) {
  if (dist <= 0.01 && remain > k.latency) return 0;
  if (remain <= 0.02 || dist <= 0.01) return speed;
  const rate = clamp(dist / remain, k.minRate, k.maxRate) * speed;
  return clamp(rate, 0.25, 4);
}

/** Whether an element that is `err` seconds of its file off may take the screen. */
export const prerollUsable = (err, speed) => err >= -EARLY * speed && err <= LATE * speed;

/** Whether the old picture should stay a moment longer, until the new element has come. */
export function prerollWait(err, speed, seeking, waited) {
  if (waited >= PREROLL.wait) return false;
  if (seeking) return err >= -0.3 * speed && err <= LATE * speed;
  return err < -EARLY * speed && err >= -0.3 * speed;
}

/**
 * The rate of an element that is `err` seconds ahead of the clock and plays at `current`; null when
 * it has to seek. `k.holds`: it keeps its speed or stands still.
 */
export function followRate(err, speed, current, k = FOLLOW) {
  const s = speedIn(speed);
  if (Math.abs(err) > k.seek) return null;
  if (k.holds) {
    if (err < -k.dead) return null;
    return err > (current === 0 ? k.settle : k.dead) ? 0 : s;
  }
  const correcting = Math.abs(current - s) > 1e-3;
  if (Math.abs(err) < (correcting ? k.settle : k.dead)) return s;
  const factor = clamp(1 - k.gain * err, 1 - k.maxDown, 1 + k.maxUp);
  let stepped = Math.round(factor / k.step) * k.step;
  if (Math.abs(stepped - 1) < 1e-6) stepped = err > 0 ? 1 - k.step : 1 + k.step;
  return clamp(roundTo(stepped * s, 3), 0.25, 4);
}

// What the player does next. Pure: the playhead, the clock and what the two main videos report go
// in, one decision comes out.
import { pastEnd } from '../draw/sources.js';
import { ON_FRAME } from '../model/frames.js';
import {
  FOLLOW,
  followRate,
  PREROLL,
  prerollPlan,
  prerollRate,
  prerollUsable,
  prerollWait,
} from './follow.js';

const AT_CUT = 0.004; // seconds before a cut at which it happens
const STUCK = 1; // seconds without a new picture after which time goes on without it
const LAST = 2 * ON_FRAME; // the last moment of a clip lies this far before its end

/**
 * Where the playhead is. With a sound clock it is that clock's; otherwise the video on screen carries
 * the sound and leads, and where none plays, time passes by itself.
 */
function playhead({ track, time, stuck }, { sound, passed }, shown) {
  if (sound !== undefined) return Math.max(time, sound);
  const seg = track.segs[shown.seg];
  const leads = seg && time < seg.end + LAST && track.sameRun(shown.seg, track.videoAt(time));
  if (!leads || shown.broken || stuck >= STUCK || pastEnd(shown, shown.at)) return time + passed;
  if (!shown.ready || shown.seeking || shown.rate === 0) return time;
  const t = seg.start + (shown.at - seg.from) / seg.speed;
  return t < time && t > time - 0.15 ? time : t;
}

/**
 * Answers {do, time, seg, …}; `seg` is the main clip on screen, -1 for none:
 * - `hold`: the picture stays; `catchUp` is the rate of the hidden video that is awaited, if any;
 * - `seek`: the video on screen goes to the place `to` of its file, ahead by the time that it takes;
 * - `cut`: clip `seg` takes the screen with the element `take` ("shown" plays on or is loaded anew,
 *   "spare" is the one that played ahead), at the place `to` when it is not there by itself;
 * - `follow`: the video on screen plays at `rate`;
 * - `end`: the video is over.
 *
 * `state` is {track, time, waited, stuck, follow}: how long the picture waited at this cut, for how
 * long no new picture came, and the web view's numbers. `clock` is {sound, passed}: the sound's second (null while it starts, undefined
 * when there is no such clock) and the seconds since the last decision. `elements` are {shown, spare},
 * each {seg, at, rate, ready, seeking, sought, broken, duration}, `sought` a moment ago.
 */
export function next(state, clock, { shown, spare }) {
  const { track, waited, follow = FOLLOW } = state;
  if (clock.sound === null) return { do: 'hold', time: state.time, seg: shown.seg };
  const time = playhead(state, clock, shown);
  const isClock = clock.sound !== undefined;
  const early = isClock ? 0 : AT_CUT;
  if (time >= track.length - early) return { do: 'end', time: track.length, seg: shown.seg };

  const seg = track.videoAt(time + early);
  if (seg < 0) return { do: 'follow', time, seg };
  const { speed, start } = track.segs[seg];
  const at = Math.max(time, start);
  const want = track.placeAt(seg, at);
  const ahead = isClock ? follow.lead * speed : 0;

  if (seg === shown.seg || track.sameRun(shown.seg, seg)) {
    if (seg !== shown.seg) return { do: 'cut', time: at, seg, take: 'shown', to: null };
    if (!isClock) return { do: 'follow', time, seg, rate: speed };
    if (pastEnd(shown, want)) return { do: 'follow', time, seg, rate: speed, over: true };
    if (shown.seeking || !shown.ready) return { do: 'follow', time, seg, rate: shown.rate };
    const off = (shown.at - want) / speed;
    const rate = followRate(off, speed, shown.rate, follow);
    if (rate === null && shown.sought && Math.abs(off) < 1)
      return { do: 'follow', time, seg, rate: speed };
    return rate === null
      ? { do: 'seek', time, seg, to: want, rate: follow.holds ? 0 : speed }
      : { do: 'follow', time, seg, rate };
  }

  if (spare.seg !== seg) return { do: 'cut', time: at, seg, take: 'shown', to: want + ahead };
  const err = spare.at - want;
  const comes = !spare.broken && shown.seg >= 0;
  if (spare.ready && !spare.seeking && prerollUsable(err, speed))
    return { do: 'cut', time: at, seg, take: 'spare', to: null };
  if (comes && prerollWait(err, speed, spare.seeking || !spare.ready, waited)) {
    // The sound goes on; without it, time itself waits on the last moment of the clip.
    const last = Math.max(track.segs[shown.seg].start, start - LAST);
    const faster = follow.holds ? speed : Math.min(4, 2 * speed);
    const catchUp = spare.seeking ? null : faster;
    return { do: 'hold', time: isClock ? time : Math.min(time, last), seg: shown.seg, catchUp };
  }
  return { do: 'cut', time: at, seg, take: 'spare', to: want + ahead };
}

/**
 * What the hidden video does while the other one plays: null when there is nothing to do yet, {seg,
 * at} to load clip `seg` at that place, or {rate} to play on at.
 */
export function rollAhead(track, time, seg, spare, k = PREROLL) {
  const j = track.nextCut(seg, time);
  if (j < 0) return null;
  const { start, from, speed } = track.segs[j];
  const remain = start - time;
  if (spare.seg !== j || !spare.rolls) {
    const plan = prerollPlan(remain, from, speed, k);
    return plan && { seg: j, at: plan.at };
  }
  if (!spare.ready || spare.seeking) return { rate: 0 };
  return { rate: prerollRate((from - spare.at) / speed, remain, speed, k) };
}

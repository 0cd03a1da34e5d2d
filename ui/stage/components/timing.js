// An item's time: the part in which its component comes in, the hold, and the part in which it goes.
import { clampNum, isPlain, roundTo } from '../model/numbers.js';
import { LIMITS } from './basics.js';
import { controlValues } from './values.js';

const n6 = (value) => roundTo(value, 6);

/** Both factors on the designed lengths of the in part and the out part. */
export function cleanTiming(timing) {
  const factor = (value) => roundTo(clampNum(value, LIMITS.speedMin, LIMITS.speedMax, 1), 4);
  return { in: factor(timing?.in), out: factor(timing?.out) };
}

/**
 * The parts of an item {duration, timing}, in seconds: {D, I, O, holdStart, holdEnd, hold, kIn, kOut,
 * squeeze}. kIn and kOut are item seconds per design second.
 */
export function compTiming(def, item) {
  const factor = cleanTiming(item?.timing);
  const given = item?.duration;
  const D = Math.max(LIMITS.minLength, Number.isFinite(given) ? given : def.length);
  const inLength = def.timing.in * factor.in;
  const outLength = def.timing.out * factor.out;
  const squeeze = inLength + outLength > D ? D / (inLength + outLength) : 1;
  const I = inLength * squeeze;
  const O = outLength * squeeze;
  return {
    D: n6(D),
    I: n6(I),
    O: n6(O),
    holdStart: n6(I),
    holdEnd: n6(D - O),
    hold: n6(Math.max(0, D - I - O)),
    kIn: n6(factor.in * squeeze),
    kOut: n6(factor.out * squeeze),
    squeeze: n6(squeeze),
  };
}

const per = (seconds, k) => (k > 0 ? seconds / k : 0);

/** The part in which an item's time falls, and the design time inside it: {phase, t}. */
export function phaseAt(tm, t) {
  if (t < tm.holdStart) return { phase: 'in', t: per(t, tm.kIn) };
  if (t < tm.holdEnd || !tm.O) return { phase: 'hold', t: t - tm.holdStart };
  return { phase: 'out', t: per(t - tm.holdEnd, tm.kOut) };
}

/** The item's time of a design time inside a part. */
export function phaseTime(tm, phase, t) {
  if (phase === 'in') return t * tm.kIn;
  if (phase === 'out') return tm.holdEnd + t * tm.kOut;
  return Math.min(tm.holdEnd, tm.holdStart + t);
}

/** The item's time of a time control, or null when there is no such control. */
export function cueTime(def, id, values, item, opts) {
  const control = def.controls.find((one) => one.id === id && one.type === 'time');
  if (!control) return null;
  return phaseTime(compTiming(def, item), control.phase, controlValues(def, values, opts)[id]);
}

/** An item's time on the timeline. */
export const absTime = (item, local) => (item?.start ?? 0) + local;

const secondsOf = (value, all, other = 0) => {
  const number = isPlain(value) ? all[value.control] : value;
  return Number.isFinite(number) ? number : other;
};

/**
 * When a step is played, in the item's time: {start, duration, stagger}, or null when it is not.
 * `all` are the values of every control.
 */
export function stepTime(def, step, tm, all, pieces = 1) {
  const at = Math.max(0, secondsOf(step.at, all) + (isPlain(step.at) ? (step.at.plus ?? 0) : 0));
  const dur = secondsOf(step.dur, all);
  const stagger = secondsOf(step.stagger, all);
  const made = (start, duration, between) => ({
    start: n6(start),
    duration: n6(duration),
    stagger: n6(between),
  });
  if (step.phase !== 'hold') {
    const k = step.phase === 'in' ? tm.kIn : tm.kOut;
    return made((step.phase === 'in' ? 0 : tm.holdEnd) + at * k, dur * k, stagger * k);
  }
  const start = tm.holdStart + at;
  const left = tm.holdEnd - start;
  if (step.stretch) return left > 1e-9 ? made(start, left, stagger) : null;
  if (left < -1e-9 || (left < 1e-9 && (dur > 0 || stagger > 0))) return null;
  const span = dur + stagger * (pieces - 1);
  const fit = span > left ? Math.max(0, left) / span : 1;
  return made(start, dur * fit, stagger * fit);
}

// ---- the editor's card --------------------------------------------------------------------------

/** The rows of the card of an item: its controls with their values, then the lengths of both parts. */
export function controlRows(def, values, item, opts) {
  const all = controlValues(def, values, opts);
  const factor = cleanTiming(item?.timing);
  const rows = def.controls.map((control) => ({ ...control, value: all[control.id] }));
  for (const [phase, label] of [
    ['in', 'Comes in over'],
    ['out', 'Goes out over'],
  ]) {
    const length = def.timing[phase];
    if (!(length > 0)) continue;
    const n = (k) => roundTo(length * k, 4);
    rows.push({
      id: `timing.${phase}`,
      type: 'timing',
      label,
      value: n(factor[phase]),
      default: n(1),
      min: n(LIMITS.speedMin),
      max: n(LIMITS.speedMax),
      unit: 's',
    });
  }
  return rows;
}

/** An item's factors from the seconds of the card's rows. */
export function timingFromSeconds(def, seconds) {
  const factor = (phase) => {
    const length = def.timing[phase];
    return length > 0 && Number.isFinite(seconds?.[phase]) ? seconds[phase] / length : 1;
  };
  return cleanTiming({ in: factor('in'), out: factor('out') });
}

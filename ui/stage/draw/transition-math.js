// What the drawings of transitions share: directions, eases, seeded randomness and the two sides of
// a cut. Everything is a function of settings, progress and size alone.

import { clamp } from '../model/numbers.js';
import { easeValue } from '../motion.js';
import { transitionDef } from '../transitions.js';
import { generator } from './random.js';

/** Which way a direction id points: [x, y], each -1, 0 or 1. */
export function dirVec(dir = '') {
  const x = dir.includes('left') ? -1 : dir.includes('right') ? 1 : 0;
  const y = dir.includes('up') ? -1 : dir.includes('down') ? 1 : 0;
  return [x, y];
}

/** Degrees clockwise from upwards. */
export function dirAngle(dir) {
  const [x, y] = dirVec(dir);
  return (Math.round((Math.atan2(x, -y) * 180) / Math.PI) + 360) % 360;
}

const easeOf = (t) =>
  t.ease ?? transitionDef(t.type)?.params.find((p) => p.key === 'ease')?.shown ?? 'linear';

/** Progress with the transition's own ease, else the one of its kind. */
export const trEase = (t, p) => easeValue(easeOf(t), p);

const topSpeeds = new Map();

/** Speed at p, as a share of the curve's top speed. */
export function trSpeed(t, p) {
  const ease = easeOf(t);
  const h = 1 / 120;
  const at = (x) =>
    Math.abs(easeValue(ease, clamp(x + h, 0, 1)) - easeValue(ease, clamp(x - h, 0, 1)));
  const key = JSON.stringify(ease);
  if (!topSpeeds.has(key)) {
    const top = Math.max(...Array.from({ length: 61 }, (_, i) => at(i / 60)));
    topSpeeds.set(key, top || 1);
  }
  return clamp(at(p) / topSpeeds.get(key), 0, 1);
}

/** The two halves of a hidden change that follows one ease: [leaving, arriving]. */
export function halfEases(spec, cut = 0.5) {
  const whole = (p) => easeValue(spec, p);
  const at = whole(cut);
  if (at >= 0.98) return [(p) => easeValue('cubic-in', p), whole];
  if (at <= 0.02) return [whole, (p) => easeValue('cubic-out', p)];
  return [
    (q) => (q >= 1 ? 1 : whole(q * cut) / at),
    (q) => (q <= 0 ? 0 : (whole(cut + q * (1 - cut)) - at) / (1 - at)),
  ];
}

const POWERS = {
  power1: (p) => p ** 2,
  power2: (p) => p ** 3,
  power3: (p) => p ** 4,
  power4: (p) => p ** 5,
  expo: (p) => (p <= 0 ? 0 : 2 ** (10 * (p - 1)) * p + p ** 6 * (1 - p)),
};

/** The curve of a GSAP ease such as "power3.in". */
export function gsapCurve(name) {
  const [family, side] = name.split('.');
  const curve = POWERS[family] ?? ((p) => p);
  return side === 'in' ? curve : (p) => 1 - curve(1 - p);
}

/** Numbers in 0..1, always the same row for the same seed, step and salt. */
export const trRandom = (seed, step = 0, salt = 0) =>
  generator(
    Math.imul(seed + 1, 0x9e3779b1) ^
      Math.imul(step + 7, 0x85ebca6b) ^
      Math.imul(salt + 13, 0xc2b2ae35),
  );

/**
 * The two sides of the cut. Before it t runs 0..1 and q is null, after it q runs 0..1 and t is null;
 * u is seconds from the cut, pre and post the seconds of each side.
 */
export function sides(p, { cut = 0.5, dur = 0.6 }) {
  const pre = Math.max(0.0001, cut * dur);
  const post = Math.max(0.0001, (1 - cut) * dur);
  const u = (p - cut) * dur;
  return p < cut
    ? { t: p / cut, q: null, u, pre, post }
    : { t: null, q: (p - cut) / (1 - cut), u, pre, post };
}

/** A step number counted from the cut, and the progress that holds during the step. */
export function stepped(p, { cut = 0.5, dur = 0.6 }, perSecond) {
  const step = Math.floor((p - cut) * dur * perSecond + 1e-6);
  return { step, p: clamp(cut + step / (perSecond * dur), 0, 1) };
}

/** Reads a table of even steps at x in 0..1. */
export function table(values, x) {
  const at = clamp(x, 0, 1) * (values.length - 1);
  const i = Math.min(values.length - 2, Math.floor(at));
  return values[i] + (values[i + 1] - values[i]) * (at - i);
}

export function smooth(x) {
  const v = clamp(x, 0, 1);
  return v * v * (3 - 2 * v);
}

/**
 * The part of the frame that a straight edge has passed when it is z (0..1) of its way along v:
 * points in 0..1 of the frame, none while it has not begun.
 */
export function passedHalf([vx, vy], z, w, h) {
  const length = Math.hypot(vx, vy) || 1;
  const [nx, ny] = [vx / length, vy / length];
  const at = (2 * z - 1) * ((Math.abs(vx) * w + Math.abs(vy) * h) / 2 / length);
  const corners = [
    [-w / 2, -h / 2],
    [w / 2, -h / 2],
    [w / 2, h / 2],
    [-w / 2, h / 2],
  ];
  const side = ([x, y]) => nx * x + ny * y - at;
  const points = [];
  corners.forEach((a, i) => {
    const b = corners[(i + 1) % 4];
    const [sa, sb] = [side(a), side(b)];
    if (sa <= 0) points.push(a);
    if (sa * sb < 0) {
      const k = sa / (sa - sb);
      points.push([a[0] + (b[0] - a[0]) * k, a[1] + (b[1] - a[1]) * k]);
    }
  });
  return points.map(([x, y]) => [x / w + 0.5, y / h + 0.5]);
}

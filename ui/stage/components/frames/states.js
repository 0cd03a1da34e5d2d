// What the frames show at a moment. Their box is the whole picture, W × H.
import { clamp, clampNum } from '../../model/numbers.js';
import { clockOf, shownAt } from '../counters/count.js';

export const JITTER_FPS = 12;

/** A number in [0, 1) that belongs to a whole number. */
export function hash01(n) {
  let h = Math.imul(n ^ 0x9e3779b9, 0x85ebca6b);
  h = Math.imul(h ^ (h >>> 13), 0xc2b2ae35);
  return ((h ^ (h >>> 16)) >>> 0) / 4294967296;
}

/** Where a shaking frame stands: a new place 12 times a second. */
export function jitterAt(lt, amp, seed) {
  if (!(amp > 0)) return { x: 0, y: 0 };
  const step = Math.floor(JITTER_FPS * lt + 1e-6);
  const at = (n) => (2 * hash01(2 * step + n + 7919 * seed) - 1) * amp;
  return { x: at(0), y: at(1) };
}

/** Whether a light that blinks `rate` times a second is lit. */
export const blinkOn = (lt, rate) => (lt * Math.max(0.05, rate || 0)) % 1 < 0.6;

/** A running time as "MM:SS". */
export function timeCode(lt) {
  const seconds = Math.max(0, Math.floor(lt + 1e-6));
  const two = (n) => String(n).padStart(2, '0');
  return `${two(Math.floor(seconds / 60) % 100)}:${two(seconds % 60)}`;
}

/** The four corners: [x, y, the way of its arms across, and down]. */
export function corners(W, H, inset) {
  const i = clamp(inset, 0, Math.min(W, H) / 2 - 2);
  return [
    [i, i, 1, 1],
    [W - i, i, -1, 1],
    [W - i, H - i, -1, -1],
    [i, H - i, 1, -1],
  ];
}

export function cameraState(v, lt, W, H) {
  const short = Math.min(W, H);
  const inset = clamp(clampNum(v.inset, 0, 2000, 64), 0, short / 2 - 2);
  const length = clamp(clampNum(v.length, 4, 2000, 120), 4, Math.max(4, short / 2 - inset));
  const level = clampNum(v.level, 0, 100, 80);
  return {
    inset,
    length,
    weight: clampNum(v.weight, 0.5, 20, 4),
    shake: jitterAt(lt, v.jitter ? (v.jit ?? 2) : 0, 1),
    lit: blinkOn(lt, v.blink ?? 1),
    time: timeCode(lt),
    grid: (short - 2 * inset) / 2,
    tick: clamp(((W - 2 * inset) * 0.55) / 20, 6, 22),
    level,
    charge: (46 * level) / 100,
  };
}

export function cornerState(v, lt, tm) {
  const grown = shownAt(clockOf(v, tm, { stagger: 0 }), lt);
  return {
    grown,
    inset: v.inset ?? 60,
    length: (v.length ?? 140) * grown,
    weight: v.weight ?? 5,
    cross: v.cross ? clampNum(v.crossSize, 2, 200, 30) * grown : 0,
    shake: jitterAt(lt, v.jitter ? (v.jit ?? 2) : 0, 2),
  };
}

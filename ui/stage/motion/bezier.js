// Cubic Bézier curves from (0, 0) to (1, 1): reading them, and finding the one closest to an ease.

import { clamp, roundTo } from '../model/numbers.js';

const { abs } = Math;

/** The curve's height at p. */
export function bezierValue([x1, y1, x2, y2], p) {
  const at = (a, b, s) => ((1 + 3 * a - 3 * b) * s + 3 * b - 6 * a) * s * s + 3 * a * s;
  const slope = (s) => 3 * (1 + 3 * x1 - 3 * x2) * s * s + 2 * (3 * x2 - 6 * x1) * s + 3 * x1;
  let s = p;
  for (let i = 0; i < 8; i++) {
    const f = at(x1, x2, s) - p;
    if (abs(f) < 1e-9) return at(y1, y2, s);
    const d = slope(s);
    if (abs(d) < 1e-7) break;
    s -= f / d;
  }
  let lo = 0;
  let hi = 1;
  s = p;
  for (let i = 0; i < 60; i++) {
    const f = at(x1, x2, s) - p;
    if (abs(f) < 1e-10) break;
    if (f < 0) lo = s;
    else hi = s;
    s = (lo + hi) / 2;
  }
  return at(y1, y2, s);
}

const FIT_STARTS = [
  [0.25, 0.1, 0.25, 1],
  [0.42, 0, 0.58, 1],
  [0.3, 0, 0.7, 0],
  [0.2, 0.6, 0.4, 1],
  [0.6, 0, 0.8, 0.4],
  [0.3, 1.4, 0.5, 1],
  [0.5, -0.4, 0.7, 0],
];

/** The closest four numbers to a curve. Nelder–Mead search for the four numbers with the smallest squared distance to the curve. */
export function fitBezier(curve) {
  const error = (b) => {
    if (b[0] < 0 || b[0] > 1 || b[2] < 0 || b[2] > 1) return 1e9;
    let sum = 0;
    for (let i = 1; i < 40; i++) sum += (bezierValue(b, i / 40) - curve(i / 40)) ** 2;
    return sum;
  };
  const point = (b) => ({ b, e: error(b) });
  const mix = (from, to, k) => point(from.map((v, i) => v + k * (to[i] - v)));
  let best = null;
  for (const start of FIT_STARTS) {
    const step = (i) => start.map((v, k) => (k === i ? v + (i % 2 ? 0.2 : 0.1) : v));
    let simplex = [start, ...[0, 1, 2, 3].map(step)].map(point);
    for (let round = 0; round < 400; round++) {
      simplex.sort((a, b) => a.e - b.e);
      const worst = simplex[4];
      if (worst.e - simplex[0].e < 1e-12) break;
      const centre = [0, 1, 2, 3].map(
        (k) => simplex.slice(0, 4).reduce((s, p) => s + p.b[k], 0) / 4,
      );
      const reflected = mix(centre, worst.b, -1);
      let next = null;
      if (reflected.e < simplex[0].e) {
        const expanded = mix(centre, worst.b, -2);
        next = expanded.e < reflected.e ? expanded : reflected;
      } else if (reflected.e < simplex[3].e) next = reflected;
      else {
        const contracted = mix(centre, worst.b, 0.5);
        if (contracted.e < worst.e) next = contracted;
      }
      if (next) simplex[4] = next;
      else simplex = simplex.map((p) => mix(simplex[0].b, p.b, 0.5));
    }
    simplex.sort((a, b) => a.e - b.e);
    if (!best || simplex[0].e < best.e) best = simplex[0];
  }
  return best.b.map((v, i) => roundTo(i % 2 ? clamp(v, -1, 2) : clamp(v, 0, 1), 3));
}

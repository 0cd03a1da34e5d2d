// Cubic Bézier curves from (0, 0) to (1, 1): reading them, and those closest to the eases.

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

/**
 * The curve closest to each ease that has one, by the sum of squared distances at 39 places. Searching for them
 * takes a page longer than a frame.
 */
export const CLOSEST = {
  'sine-in': [0.361, 0, 0.674, 0.487],
  'sine-out': [0.326, 0.513, 0.639, 1],
  'sine-in-out': [0.363, -0.002, 0.637, 1.002],
  'quad-in': [0.299, 0, 0.634, 0.268],
  'quad-out': [0.315, 0.63, 0.649, 1],
  'quad-in-out': [0.476, 0.035, 0.524, 0.965],
  'cubic-in': [0.333, 0, 0.667, 0],
  'cubic-out': [0.333, 1, 0.667, 1],
  'cubic-in-out': [0.619, -0.048, 0.381, 1.048],
  'quart-in': [0.436, 0.006, 0.731, -0.071],
  'quart-out': [0.269, 1.071, 0.564, 0.994],
  'quart-in-out': [0.708, -0.096, 0.292, 1.096],
  'quint-in': [0.521, 0.012, 0.774, -0.117],
  'quint-out': [0.226, 1.117, 0.479, 0.988],
  'quint-in-out': [0.77, -0.129, 0.23, 1.129],
  'expo-in': [0.64, 0.019, 0.845, -0.056],
  'expo-out': [0.155, 1.056, 0.36, 0.981],
  'expo-in-out': [0.844, -0.117, 0.156, 1.117],
  'back-in': [0.333, 0, 0.667, -0.567],
  'back-out': [0.333, 1.567, 0.667, 1],
  'back-in-out': [0.701, -0.358, 0.299, 1.358],
};

// The transitions that are plain moves, flat colours and shapes.
//
// A kind has `keys` (poses: {ease, out, in, flash}) or `frame` (what becomes of both pictures).

import { clamp } from '../model/numbers.js';
import { dirAngle, dirVec, passedHalf, sides, table, trEase, trSpeed } from './transition-math.js';

const REST = { scale: 1, blur: 0 };

/** Throws the picture out of the frame and lands the next one from the other side. */
const thrown = (factor) => (t) => {
  const [dx, dy] = dirVec(t.dir);
  const field = dx ? 'xPercent' : 'yPercent';
  const far = 14 * t.amount * (dx || dy);
  const move = { scale: 1 + 0.3 * t.amount, blur: factor * t.blur };
  return {
    ease: ['power3.in', 'power3.out'],
    out: [
      { [field]: 0, ...REST },
      { [field]: far, ...move },
    ],
    in: [
      { [field]: -far, ...move },
      { [field]: 0, ...REST },
    ],
  };
};

function zoom(t) {
  const scale = (v) => 1 + (v - 1) * t.amount;
  const pose = (v, blur) => ({ scale: scale(v), blur: blur * t.blur });
  if (t.dir === 'out')
    return {
      ease: ['power2.in', 'expo.out'],
      out: [REST, pose(1.08, 4)],
      in: [pose(1.55, 12), REST],
    };
  return {
    ease: ['power3.in', 'power3.out'],
    out: [REST, pose(1.45, 10)],
    in: [pose(1.18, 8), REST],
  };
}

function spin(t, { w, h }) {
  const rot = 18 * t.amount;
  const sign = t.dir === 'ccw' ? -1 : 1;
  const rad = (rot * Math.PI) / 180;
  // Large enough that no corner of the frame shows empty.
  const big = rot > 0 ? Math.cos(rad) + Math.max(w / h, h / w) * Math.sin(rad) + 0.08 : 1;
  const far = { scale: big, blur: 10 * t.blur };
  return {
    ease: ['power3.in', 'power3.out'],
    out: [
      { rotation: 0, ...REST },
      { rotation: rot * sign, ...far },
    ],
    in: [
      { rotation: -rot * sign, ...far },
      { rotation: 0, ...REST },
    ],
  };
}

function blur(t) {
  const rest = { blur: 0, brightness: 1 };
  const far = { blur: 22 * t.amount, brightness: 1 + 0.25 * t.amount };
  return { ease: ['power2.in', 'power2.out'], out: [rest, far], in: [far, rest] };
}

const flash = (t) => ({
  ease: ['power2.in', 'power2.out'],
  out: null,
  in: [{ scale: 1 + 0.08 * t.amount }, { scale: 1 }],
  flash: { peak: t.amount, color: t.colour },
});

/** The new picture always sits one frame behind the old one. */
function push(t, p) {
  const e = trEase(t, p);
  const [dx, dy] = dirVec(t.dir);
  const b = 30 * t.blur * trSpeed(t, p);
  const streak = b > 0.05 ? [Math.abs(dx) * b, Math.abs(dy) * b] : 0;
  return {
    out: { x: dx * e, y: dy * e, blur: streak },
    in: { x: dx * (e - 1), y: dy * (e - 1), blur: streak },
  };
}

function dip(t, p, size) {
  const { u, pre, post, q } = sides(p, size);
  const hold = Math.min(t.hold / 2, 0.8 * pre, 0.8 * post);
  const opacity =
    q === null
      ? clamp((u + pre) / (pre - hold), 0, 1) ** 1.45
      : clamp((post - u) / (post - hold), 0, 1) ** 1.4;
  return { flash: { color: t.colour, opacity } };
}

function wipe(t, p, { w, h }) {
  const e = trEase(t, p);
  const [vx, vy] = dirVec(t.dir);
  const diagonal = vx && vy;
  if (t.softness > 0.001) {
    const corner = (Math.atan2(vx * h, -vy * w) * 180) / Math.PI;
    return {
      in: { mask: { angle: diagonal ? corner : dirAngle(t.dir), at: e, soft: t.softness } },
    };
  }
  if (diagonal) {
    const poly = passedHalf([vx, vy], e, w, h);
    const nothing = [
      [0, 0],
      [0, 0],
      [0, 0],
    ];
    return { in: { clip: { poly: poly.length < 3 ? nothing : poly } } };
  }
  const z = 1 - e;
  const inset = [vy < 0 ? z : 0, vx > 0 ? z : 0, vy > 0 ? z : 0, vx < 0 ? z : 0];
  return { in: { clip: { inset } } };
}

// How the rings and the hole grow, measured in even steps.
const RING = [
  0, 0.015, 0.026, 0.044, 0.06, 0.087, 0.12, 0.165, 0.22, 0.3, 0.42, 0.57, 0.73, 0.85, 1.001,
];
const HOLE_MID = [0, 0.07, 0.14, 0.25, 0.37, 0.47, 0.56, 0.64, 0.73, 0.8, 0.87, 0.93, 1.001];
const HOLE_CORNER = [0, 0.12, 0.25, 0.4, 0.55, 0.69, 0.83, 0.94, 1.001];

/** How large each ring and the hole are (1 = everything), and whether the picture is covered. */
export function shapeState(t, p, size) {
  const { u, pre, post, q } = sides(p, size);
  const n = t.rings;
  const straight = t.shape === 'straight';
  const gap = Math.min(t.gap * (pre + post), (0.6 * pre) / Math.max(1, n - 1));
  // The first ring hides everything at the cut; of straight edges it is the last one.
  const last = straight ? n - 1 : 0;
  const length = Math.max(0.05, (pre - gap * last) * 0.97);
  const rings = Array.from({ length: n }, (_, i) =>
    u >= 0 && i <= last ? 1.001 : table(RING, (u + pre - gap * i) / length),
  );
  let hole = 0;
  if (q !== null) {
    if (straight) hole = 1 - (1 - clamp(q, 0, 1)) ** 2;
    else hole = table(t.dir === 'center' ? HOLE_MID : HOLE_CORNER, q);
  }
  return { rings, hole, covered: u >= 0 || rings.some((ring) => ring >= 1) };
}

function colourShapes(t, p, size) {
  const { w, h } = size;
  const { rings, hole } = shapeState(t, p, size);
  const v = dirVec(t.dir);
  const [x, y] = [0.5 - v[0] / 2, 0.5 - v[1] / 2];
  const far = farCorner(x, y, w, h) / Math.min(w, h);
  const shape = (z) => {
    if (z <= 0.0005) return null;
    if (t.shape !== 'straight') return { type: 'circle', x, y, r: z * far };
    if (!v[0] && !v[1]) return { type: 'rect', x: 0, y: 0.5 - z / 2, w: 1, h: z };
    const points = passedHalf(v, z, w, h);
    return points.length < 3 ? null : { type: 'poly', points };
  };
  const draw = rings.map((ring, i) => {
    const form = shape(ring);
    return form && { ...form, color: i % 2 ? t.colour2 : t.colour };
  });
  const opening = hole > 0 ? shape(hole) : null;
  if (opening) draw.push({ ...opening, color: '#000000', blend: 'destination-out' });
  return { draw: draw.filter(Boolean) };
}

/** Pixels from a point (0..1 of the frame) to the farthest corner. */
export const farCorner = (x, y, w, h) => Math.hypot(Math.max(x, 1 - x) * w, Math.max(y, 1 - y) * h);

export const PLAIN_KINDS = {
  push: { frame: push },
  slide: { keys: thrown(14) },
  whip: { keys: thrown(16) },
  zoom: { keys: zoom },
  spin: { keys: spin },
  blur: { keys: blur },
  flash: { keys: flash },
  dip: { frame: dip },
  wipe: { frame: wipe },
  'colour-shapes': { frame: colourShapes },
};

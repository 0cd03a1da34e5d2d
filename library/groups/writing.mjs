// Pens and pencils: strokes with turns, and gaps where the hand travels.
import { both, hiss, mix, put, saw, shape, tone, wander } from '../kit.mjs';
import { contact } from './button.mjs';

/** Strokes for `length` seconds: the pen is faster in the middle of each and slow at its turns. */
const strokes = (p) => (d) => {
  const {
    length,
    stroke = [0.06, 0.2],
    word = [3, 9],
    gap = [0.1, 0.25],
    hz = 3400,
    low = 900,
    touch = 0.3,
  } = p;
  const speeds = [];
  const touches = [];
  for (let t = 0, left = 5; t < length;) {
    const one = d.in(...stroke);
    if (left === 5 || d() < 0.3) touches.push(t);
    speeds.push([t, t + one, d.in(0.5, 1)]);
    t += one;
    if (--left <= 0) {
      left = Math.round(d.in(...word));
      t += d.in(...gap);
    }
  }
  let n = 0;
  const speed = (t) => {
    while (n < speeds.length - 1 && t >= speeds[n][1]) n++;
    while (n > 0 && t < speeds[n][0] && t < speeds[n - 1][1]) n--;
    const [from, to, loud] = speeds[n];
    return t < from || t > to
      ? 0
      : loud * (0.12 + 0.88 * Math.sin((Math.PI * (t - from)) / (to - from)));
  };
  const x = mix(length + 0.1);
  const grain = wander(d, 160);
  const tip = hiss(d, length, 1, 'band', hz, 0.7);
  put(
    x,
    both(tip, 'high', low).map((c) => shape(c, (t) => speed(t) * (0.35 + 0.9 * grain(t)))),
    0,
    1.4,
  );
  for (const t of touches)
    put(x, contact(d, { hz: 620, ring: 0.02, low: 0.4 }), t, touch * d.in(0.5, 1));
  return p.voice ? put(x, p.voice(d, speed, length)) : x;
};

export const writing = [
  ['Pencil writing a line', 'Quick handwriting on one sheet', strokes({ length: 2.8 })],
  [
    'Marker on a whiteboard',
    'A whole paragraph, squeaks included',
    strokes({
      length: 9.9,
      stroke: [0.09, 0.34],
      word: [3, 7],
      gap: [0.16, 0.5],
      hz: 1900,
      low: 500,
      touch: 0.8,
      voice: (d, speed, length) => {
        const rub = wander(d, 7);
        const squeak = tone(length, (t) => 1500 + 900 * speed(t) + 500 * rub(t), saw(4));
        return shape(squeak, (t) => 0.22 * Math.max(0, rub(t) - 0.66) * 3 * speed(t));
      },
    }),
    { facts: [11.112, 6.875, 0.37, 10.35, -14.8] },
  ],
];

// Small arcade sounds: tones that move in steps.
import { both, crush, hiss, mix, roomy, series, shape, tone, wide } from '../kit.mjs';

const square =
  (width = 0.5) =>
  (q) =>
    q < width ? 0.5 : -0.5;
/** A tone in steps, as old consoles made it: `pitch` is asked 60 times a second. */
const chip = (length, pitch, { width = 0.5, loud = () => 1 } = {}) =>
  both(
    shape(
      wide((c) =>
        tone(length, (t) => pitch(Math.floor(t * 60) / 60) * (1 + 0.0015 * c), square(width)),
      ),
      (t) => loud(t) * Math.min(1, t * 600, (length - t) * 200),
    ),
    'low',
    9000,
  );
const note = (n) => 440 * 2 ** (n / 12);

export const game = [
  [
    'Coin collected',
    'Two bright steps',
    (d) =>
      roomy(
        chip(0.5, (t) => note(t < 0.07 ? 14 : 19), {
          width: 0.25,
          loud: (t) => (t < 0.07 ? 1 : Math.exp(-(t - 0.07) * 7)),
        }),
        0.3,
        0.08,
      ),
  ],
  [
    'Jump',
    'A quick leap upwards',
    () => chip(0.28, (t) => 210 + 1500 * t ** 1.4, { loud: (t) => 1 - t / 0.34 }),
  ],
  [
    'Level finished',
    'A victory tune of eight notes',
    () =>
      series(
        [0, 4, 7, 12, 7, 12, 16, 19].map((n, i) => [
          mix(
            0.4,
            [chip(i === 7 ? 0.4 : 0.11, () => note(n), { width: 0.25 }), 0.8],
            [chip(i === 7 ? 0.4 : 0.11, () => note(n - 12), { width: 0.5 }), 0.4],
          ),
          i * 0.105,
        ]),
      ),
  ],
  [
    'Game over',
    'Sinks in sad steps',
    () =>
      series(
        [7, 6, 5, 4].map((n, i) => [
          chip(i === 3 ? 0.6 : 0.2, (t) => note(n - 12 + (i === 3 ? 0.5 * Math.sin(38 * t) : 0)), {
            width: 0.5,
          }),
          i * 0.23,
        ]),
      ),
  ],
  [
    'Pixel explosion',
    'Coarse noise that falls apart',
    (d) =>
      shape(
        crush(hiss(d, 0.9, 0), (t) => 9000 * Math.exp(-t * 3.6) + 400, 6),
        (t) => Math.floor(16 * Math.exp(-t * 3.4)) / 16,
      ),
  ],
  [
    'Power-up',
    'Climbs three times and shines',
    () =>
      chip(
        0.72,
        (t) => note(-12 + 4 * Math.floor(((t * 60) % 14) / 3) + 5 * Math.floor((t * 60) / 14)),
        { width: 0.125 },
      ),
  ],
];

// Keys of keyboards: fingers have a rhythm, words have gaps, and the space bar is lower.
import { body, material, mix, roomy, series } from '../kit.mjs';
import { contact } from './button.mjs';

/** When keys fall: `words` are numbers of letters. Answers [time, is it the space bar]. */
function rhythm(d, words, pace) {
  const keys = [];
  let t = 0;
  for (const letters of words) {
    for (let n = 0; n < letters; n++, t += pace * d.log(0.6, 1.7)) keys.push([t, false]);
    keys.push([t, true]);
    t += pace * d.in(1.5, 3.2);
  }
  return keys;
}

export const typing = [
  [
    'Typing on a keyboard',
    'Quick hands, a few words',
    (d) => {
      const key = (space) => {
        const [hz, low] = space ? [310, 0.9] : [d.in(620, 1000), 0.35];
        return series([
          [contact(d, { hz: hz * 2.4, ring: 0.008 }), 0, 0.35],
          [contact(d, { hz, ring: 0.03, spread: 1.4, low }), d.in(0.012, 0.02)],
          [contact(d, { hz: hz * 1.7, ring: 0.012 }), d.in(0.07, 0.1), 0.3],
        ]);
      };
      return roomy(
        series(
          rhythm(d, [5, 3, 8, 4], 0.085).map(([t, space]) => [
            key(space),
            t,
            d.in(0.6, 1),
            d.in(-0.5, 0.5),
          ]),
        ),
        0.25,
        0.12,
      );
    },
  ],
  [
    'Typewriter',
    'Letters, the bell and the carriage',
    (d) => {
      const arm = () =>
        mix(
          0.2,
          [contact(d, { hz: 760, ring: 0.035, count: 16, bright: 0.88 }), 0.9],
          [contact(d, { hz: 190, ring: 0.05, low: 1 }), 0.9, 0.006],
          [contact(d, { hz: 2600, ring: 0.02 }), 0.3, 0.05],
        );
      const keys = rhythm(d, [6, 4, 5], 0.135).map(([t]) => [arm(), t, d.in(0.7, 1)]);
      const end = keys.at(-1)[1] + 0.25;
      const bell = body(
        1.4,
        material(d, { hz: 2640, ring: 1.1, count: 5, spread: 1.5, bright: 0.55, loose: 0.01 }),
      );
      const teeth = Array.from({ length: 26 }, (_, n) => [
        contact(d, { hz: 1300, ring: 0.01 }),
        end + 0.45 + n * 0.014,
        0.3,
      ]);
      return roomy(
        series([
          ...keys,
          [bell, end, 0.4],
          ...teeth,
          [contact(d, { hz: 260, ring: 0.09, low: 1.2, count: 16 }), end + 0.84],
        ]),
        0.4,
        0.15,
      );
    },
  ],
];

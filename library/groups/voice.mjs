// Whistles, breath, humming and singing; no words.
import {
  after,
  body,
  both,
  crush,
  echo,
  filter,
  hiss,
  mix,
  noise,
  roomy,
  series,
  shape,
  struck,
  swell,
  tone,
  vary,
  wander,
} from '../kit.mjs';
import { recording } from '../recordings.mjs';
import { taken } from './impact.mjs';
import { bubble } from './pop.mjs';

const VOWELS = {
  oo: [300, 870, 2240, 3300],
  oh: [450, 800, 2500, 3300],
  ah: [730, 1090, 2440, 3400],
  eh: [530, 1840, 2480, 3500],
  ee: [280, 2250, 2950, 3600],
  mm: [250, 1100, 2100, 3000],
};

/** A voice: cords that tremble, breath, and a mouth that moves from vowel to vowel. */
const sing = (p) => (d) => {
  const {
    length,
    hz,
    mouth,
    breath = 0.12,
    tremble = 0.012,
    loud = swell(0, length * 0.3, length, 0.5, 0.8),
    size = 1,
  } = p;
  const shake = wander(d, 17);
  const pitch = typeof hz === 'function' ? hz : () => hz;
  const cords = tone(
    length,
    (t) =>
      pitch(t) *
      (1 +
        tremble * Math.sin(2 * Math.PI * 5.4 * t) * Math.min(1, t * 3) +
        0.012 * (shake(t) - 0.5)),
    (q) =>
      q < 0.62
        ? Math.sin((Math.PI * q) / 0.62) ** 2 * 2 - 0.62
        : -0.62 + 0.5 * Math.exp(-(q - 0.62) * 40),
  );
  const flow = mix(length, [cords, 1], [hiss(d, length, 0), breath]);
  // Lips let highs out better than lows.
  const source = mix(length, [flow, 0.4], [both(flow, 'high', 900), 3]);
  const at = (n) => (t) => {
    const place = Math.min(0.9999, t / length) * (mouth.length - 1);
    const i = Math.floor(place);
    const [a, b] = [VOWELS[mouth[i]][n], VOWELS[mouth[Math.min(i + 1, mouth.length - 1)]][n]];
    return (a * (b / a) ** (place - i)) / size;
  };
  const sung = mix(
    length,
    ...[1, 0.55, 0.28, 0.16].map((much, n) => [both(source, 'band', at(n), 7 + 2 * n), 1.6 * much]),
  );
  return shape(sung, loud);
};
const breathe = (p) => (d) => {
  const { length, from, to = from, q = 1.4, loud, rough = 0.3 } = p;
  const throat = wander(d, 28);
  const air = mix(
    length,
    [hiss(d, length, 1, 'band', (t) => from * (to / from) ** (t / length), q)],
    [hiss(d, length, 0, 'band', (t) => 2.7 * from * (to / from) ** (t / length), 2), 0.5],
  );
  return shape(air, (t) => loud(t) * (1 - rough + 2 * rough * throat(t)));
};
const whistle = (points, length) => (d) => {
  const pitch = (t) => {
    const place = Math.min(0.9999, t / length) * (points.length - 1);
    const i = Math.floor(place);
    const f = place - i;
    return points[i] * (points[i + 1] / points[i]) ** (f * f * (3 - 2 * f));
  };
  const shake = wander(d, 22);
  const pure = tone(length, (t) => pitch(t) * (1 + 0.008 * (shake(t) - 0.5)));
  const air = filter(noise(length, d, 1), 'band', (t) => 1.02 * pitch(t), 5);
  return roomy(
    shape(
      mix(length, [pure, 0.8], [air, 0.9]),
      (t) => Math.min(1, t * 18, (length - t) * 14) * (0.8 + 0.3 * shake(t)),
    ),
    0.5,
    0.18,
  );
};

export const voice = [
  [
    'Admiring whistle',
    'Up, and slowly down again',
    after([whistle([900, 1000, 2300], 0.38), 0], [whistle([1000, 2250, 1900, 750], 0.75), 0.45]),
  ],
  [
    'Deep breath in',
    'Before a dive or a speech',
    breathe({ length: 1.1, from: 900, to: 1900, loud: swell(0, 0.8, 1.1, 1.2, 0.8) }),
  ],
  [
    'Sigh',
    'Air and a little voice',
    (d) =>
      mix(
        1.2,
        [breathe({ length: 1.2, from: 1100, to: 600, loud: swell(0, 0.15, 1.2, 1, 1.5) })(d), 0.4],
        [
          sing({
            length: 0.9,
            hz: (t) => 190 - 75 * t,
            mouth: ['ah', 'oh', 'mm'],
            breath: 0.5,
            loud: swell(0, 0.12, 0.9, 1, 1.6),
          })(d),
          0.5,
        ],
      ),
  ],
  [
    'Shh',
    'Please be quiet',
    breathe({ length: 0.9, from: 2700, q: 1.1, rough: 0.12, loud: swell(0, 0.2, 0.9, 0.7, 0.8) }),
  ],
  [
    'Choir chord',
    'Recorded singers, held',
    (d) => {
      const x = recording('ambi_choir');
      return roomy(mix(2, [vary(x, 0.8)], [vary(x, 1.2), 0.6, 0.05]), 1.6, 0.4);
    },
  ],
  [
    'Surprised ooh',
    'A small group, rising',
    (d) =>
      roomy(
        series(
          [
            [175, -0.7],
            [220, 0.6],
            [262, -0.2],
            [330, 0.3],
          ].map(([hz, side]) => [
            sing({
              length: 0.95,
              hz: (t) => hz * (1 + 0.35 * Math.min(1, t * 1.6)),
              mouth: ['oo', 'oo', 'oh'],
              size: hz > 240 ? 0.86 : 1,
            })(d),
            d.in(0, 0.07),
            0.7,
            side,
          ]),
        ),
        0.6,
        0.2,
      ),
  ],
  [
    'Disappointed aww',
    'A small group, sinking',
    (d) =>
      roomy(
        series(
          [
            [210, -0.6],
            [250, 0.6],
            [310, 0],
            [165, 0.2],
          ].map(([hz, side]) => [
            sing({
              length: 1.2,
              hz: (t) => hz * (1.12 - 0.36 * Math.min(1, t)),
              mouth: ['ah', 'oh', 'oh', 'oo'],
              size: hz > 240 ? 0.86 : 1,
            })(d),
            d.in(0, 0.09),
            0.7,
            side,
          ]),
        ),
        0.6,
        0.2,
      ),
  ],
  [
    'Humming to oneself',
    'Four notes of a lazy tune',
    (d) =>
      sing({
        length: 1.9,
        hz: (t) => [147, 165, 196, 165][Math.min(3, Math.floor(t / 0.45))],
        mouth: ['mm', 'mm'],
        loud: (t) =>
          Math.min(1, t * 12, (1.9 - t) * 5) *
          (0.72 + 0.28 * Math.abs(Math.sin((Math.PI * t) / 0.45)) ** 0.5),
      })(d),
  ],
  ['Burp', 'Recorded, sorry', taken('misc_burp')],
  [
    'Robot saying hello',
    'Two stepped syllables without a word',
    (d) => {
      const x = series([
        [sing({ length: 0.28, hz: 120, mouth: ['eh', 'eh'], tremble: 0 })(d), 0],
        [sing({ length: 0.5, hz: 160, mouth: ['oh', 'oo'], tremble: 0 })(d), 0.27],
      ]);
      return echo(crush(x, 9000, 20), 0.006, 0.7, { tail: 0.05 });
    },
  ],
  [
    'Kiss',
    'Short and close',
    (d) =>
      series([
        [
          breathe({
            length: 0.12,
            from: 2600,
            to: 4800,
            q: 3,
            rough: 0.5,
            loud: swell(0, 0.1, 0.12, 1, 1),
          })(d),
          0,
          0.6,
        ],
        [bubble({ hz: 1150, to: 1.6, length: 0.03, snap: 1.6 })(d), 0.115, 0.8],
      ]),
    { loud: -10 },
  ],
  [
    'Tongue clicked twice',
    'Well, well',
    (d) =>
      series(
        [0, 0.24].map((t, n) => [
          mix(
            0.12,
            [
              body(0.12, [
                [1350 - 120 * n, 0.03, 1],
                [2600, 0.015, 0.6],
                [620, 0.03, 0.5],
              ]),
            ],
            [shape(hiss(d, 0.03, 0, 'band', 2700, 1), struck(0.015, 0.0005)), 0.8],
          ),
          t,
        ]),
      ),
  ],
  [
    'Laughing out loud',
    'Five short bursts',
    (d) =>
      roomy(
        series(
          [0, 1, 2, 3, 4].map((n) => [
            mix(
              0.17,
              [breathe({ length: 0.07, from: 1400, loud: swell(0, 0.05, 0.07, 1, 1) })(d), 0.7],
              [
                sing({
                  length: 0.12,
                  hz: (t) => (270 - 17 * n) * (1.1 - t),
                  mouth: ['ah', 'eh'],
                  breath: 0.3,
                })(d),
                1,
                0.05,
              ],
            ),
            n * 0.17,
            1 - 0.12 * n,
          ]),
        ),
        0.4,
        0.15,
      ),
  ],
];

// One thing becomes another: two sounds that melt into each other.
import {
  body,
  both,
  crush,
  drive,
  hiss,
  long,
  material,
  mix,
  put,
  roomy,
  saw,
  scatter,
  series,
  shape,
  struck,
  swell,
  tone,
  vary,
  wide,
} from '../kit.mjs';
import { air, spin } from './whoosh.mjs';

/** From the first sound to the second; `at` is where both are equally loud. */
const melt =
  (one, two, length, at = length / 2, soft = 0.25) =>
  (d) => {
    const [a, b] = [one(d), two(d)];
    const turn = (t) => 0.5 + 0.5 * Math.tanh((t - at) / soft);
    return mix(
      length,
      [shape(a, (t) => Math.sqrt(1 - turn(t)))],
      [shape(b, (t) => Math.sqrt(turn(t)))],
    );
  };

const chord = (p) => (d) => {
  const { length, notes, tops = 5, tremble = 5, bend = () => 1 } = p;
  const out = mix(length);
  for (const hz of notes)
    for (const side of [-0.7, 0.7]) {
      const own = d.around(1, 0.004);
      put(
        out,
        tone(
          length,
          (t) => hz * own * bend(t) * (1 + 0.003 * Math.sin(2 * Math.PI * tremble * t + side)),
          saw(tops),
          d(),
        ),
        0,
        0.5 / notes.length,
        side,
      );
    }
  return shape(out, (t) => Math.min(1, t * 6, (length - t) * 4));
};
const dust = (p) => (d) => {
  const { length, low, high, many = 200, ring = 0.02, loud = () => 0.5 } = p;
  return scatter(length, d, many, loud, () =>
    body(
      ring * 2,
      material(d, { hz: d.log(low, high), ring, count: 4, spread: 1.3, bright: 0.75 }),
    ),
  );
};
const wet = (p) => (d) => {
  const { length, low = 200, high = 1100, many = 40 } = p;
  return scatter(
    length,
    d,
    many,
    () => d.in(0.3, 1),
    () => {
      const hz = d.log(low, high);
      return shape(
        tone(18 / hz, (t) => hz * (0.8 + t * hz * 0.06)),
        swell(0, 3 / hz, 18 / hz, 1, 1.6),
      );
    },
  );
};
const vowel = (from, to, length) => (d) => {
  const source = wide((c) =>
    tone(length, (t) => 130 * (1 + 0.01 * c) * (1 + 0.4 * (t / length)), saw(24)),
  );
  return mix(
    length,
    ...from.map((hz, n) => [
      both(source, 'band', (t) => hz * (to[n] / hz) ** (t / length), 6),
      1.6 / (n + 1),
    ]),
  );
};

export const transform = [
  [
    'Stone turning into sand',
    'Grinds, then runs out',
    melt(
      (d) => drive(dust({ length: 1, low: 130, high: 700, many: 60, ring: 0.05 })(d), 2),
      (d) => shape(hiss(d, 1.9, 0, 'band', 5200, 0.6), (t) => 0.5 * (1 - t / 1.9)),
      1.9,
      0.7,
    ),
  ],
  [
    'Liquid metal',
    'Drops that begin to ring',
    melt(
      wet({ length: 1.4, many: 46 }),
      dust({ length: 2, low: 700, high: 3600, many: 34, ring: 0.25 }),
      2,
      0.8,
    ),
  ],
  [
    'Robot folding itself',
    'Servos, plates and a lock',
    (d) => {
      const parts = [
        [0, 0.3, 90],
        [0.32, 0.22, 150],
        [0.6, 0.35, 60],
      ].flatMap(([at, length, hz]) => {
        const servo = shape(
          tone(length, (t) => hz * (5 + 3 * t), saw(7)),
          (t) => 0.35 * Math.min(1, t * 60, (length - t) * 60),
        );
        const plate = body(
          0.5,
          material(d, {
            hz: hz * 3.1,
            ring: 0.2,
            count: 16,
            spread: 1.2,
            bright: 0.88,
            loose: 0.1,
          }),
        );
        return [
          [servo, at, 1, d.in(-0.7, 0.7)],
          [plate, at + length, 0.4, d.in(-0.7, 0.7)],
        ];
      });
      return roomy(series(parts), 0.7, 0.25);
    },
  ],
  [
    'Soft bloom',
    'Air that opens into a warm chord',
    melt(
      (d) =>
        air(d, {
          length: 1.4,
          peak: 0.55,
          low: 500,
          high: 4200,
          weight: 0.1,
          rough: 0.1,
          sharp: 1.5,
        }),
      (d) =>
        shape(
          roomy(chord({ length: 1.6, notes: [220, 330, 440, 554], tops: 3 })(d), 1.2, 0.4),
          (t) => 0.8 * swell(0, 0.65, 2.2, 1.5, 1.5)(t),
        ),
      2.2,
      0.6,
    ),
  ],
  [
    'Ice freezing over',
    'Creaks and tightens',
    (d) => {
      const creak = dust({
        length: 1.7,
        low: 1700,
        high: 8000,
        many: 90,
        ring: 0.03,
        loud: (t) => 0.2 + 0.5 * (t / 1.7),
      })(d);
      const groans = [0.2, 0.75, 1.2].map((at, n) => [
        shape(
          tone(0.4, (t) => (900 + 500 * n) * (1 + 1.4 * t), saw(9)),
          swell(0, 0.1, 0.4, 1, 1.5),
        ),
        at,
        0.12,
        n - 1,
      ]);
      return roomy(mix(1.8, [creak], [series(groans)]), 1.1, 0.3, { dark: 0.1 });
    },
  ],
  [
    'Wolf in a man',
    'A hum that turns into a growl',
    (d) => {
      const growl = shape(vowel([300, 870, 2240], [620, 1100, 2400], 1.9)(d), (t) =>
        t < 0.8 ? 1 : 0.55 + 0.45 * Math.sin(2 * Math.PI * (24 + 9 * t) * t),
      );
      return drive(
        shape(
          vary(growl, (t) => 1 - 0.28 * t),
          swell(0, 1.3, 2.6, 0.7, 1),
        ),
        2.2,
      );
    },
  ],
  [
    'Swirl that changes colour',
    'Turns from dull to bright',
    (d) => {
      const x = spin({ length: 1.3, turns: 4, low: 260, high: 2100, weight: 0.2 })(d);
      return mix(1.5, [both(x, 'band', (t) => 350 * 18 ** (t / 1.3), 1.4), 1.5], [x, 0.4]);
    },
  ],
  [
    'Coin that becomes a bird',
    'Spins, then flutters away',
    melt(
      (d) =>
        shape(
          wide(() =>
            body(0.9, material(d, { hz: 3100, ring: 0.8, count: 6, spread: 1.2, bright: 0.8 })),
          ),
          (t) => 0.5 + 0.5 * Math.sin(2 * Math.PI * (9 + 14 * t) * t),
        ),
      (d) =>
        shape(
          hiss(d, 1.5, 1, 'band', 1500, 0.6),
          (t) => 1.4 * Math.max(0, Math.sin(2 * Math.PI * (11 + 3 * t) * t)) ** 2 * (1 - t / 1.5),
        ),
      1.5,
      0.5,
      0.12,
    ),
    { loud: -9.5 },
  ],
  [
    'Voice turning into a machine',
    'Sung first, then stepped',
    melt(
      vowel([700, 1220, 2600], [400, 1900, 2550], 1.7),
      (d) => crush(vowel([400, 1900, 2550], [300, 870, 2240], 1.7)(d), (t) => 7000 - 2600 * t, 9),
      1.7,
      0.8,
      0.1,
    ),
  ],
  [
    'Whirl into another shape',
    'Folds up and springs open',
    (d) => {
      const in1 = spin({ length: 0.62, turns: 3.5, gain: 0.9, low: 300, high: 2600 })(d);
      const out1 = shape(
        chord({
          length: 0.9,
          notes: [174, 261, 392],
          tops: 8,
          bend: (t) => 1 + 0.9 * Math.exp(-t * 13),
        })(d),
        struck(0.9, 0.004),
      );
      return roomy(
        series([
          [in1, 0],
          [out1, 0.56, 0.9],
        ]),
        0.7,
        0.25,
      );
    },
  ],
  [
    'Grown in seconds',
    'Wood that creaks as it stretches',
    (d) => {
      const creaks = scatter(
        1.9,
        d,
        (t) => 20 + 70 * Math.sin((Math.PI * t) / 1.9),
        (t) => 0.3 + 0.5 * Math.sin((Math.PI * t) / 1.9),
        (t) =>
          body(
            0.06,
            material(d, {
              hz: 170 + 190 * t,
              ring: 0.035,
              count: 10,
              spread: 1.3,
              bright: 0.8,
              loose: 0.06,
            }),
          ),
      );
      return mix(
        2,
        [creaks],
        [
          shape(
            hiss(d, 1.9, 1, 'band', (t) => 500 + 900 * t, 0.8),
            swell(0, 1.1, 1.9, 1, 1),
          ),
          0.35,
        ],
      );
    },
  ],
  [
    'Dream into day',
    'A blurred chord that clears up',
    (d) => {
      const x = roomy(
        chord({ length: 2, notes: [196, 294, 370, 494], tops: 14, tremble: 3 })(d),
        1.6,
        0.6,
      );
      return shape(
        both(x, 'low', (t) => 260 * 24 ** Math.min(1, t / 1.7), 1.3),
        swell(0, 1.6, long(x), 1, 1.3),
      );
    },
  ],
];

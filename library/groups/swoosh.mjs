// Short, bright and near: blades, sticks, whips, cards and cloth.
import {
  body,
  both,
  drive,
  filter,
  hiss,
  material,
  mix,
  noise,
  pass,
  pluck,
  put,
  roomy,
  saw,
  scatter,
  series,
  shape,
  struck,
  sweep,
  swell,
  tone,
  wander,
  wide,
} from '../kit.mjs';
import { air, away, cloth, fly, glow, passing, rush, spin } from './whoosh.mjs';

/** A thin thing cuts the air: a narrow whistle that rises and falls with its speed. */
const blade = (p) => (d) => {
  const { length, peak, hz = 1400, q = 9, ring = 0, air: much = 0.7 } = p;
  const near = swell(0, peak, length, 3, 2.6);
  const cut = [0, 1].map(() =>
    filter(noise(length, d), 'band', (t) => hz * (0.35 + 0.75 * near(t) ** 0.5), q),
  );
  const x = mix(length + ring, [shape(cut, (t) => 5 * near(t))]);
  put(x, air(d, { low: 400, high: hz * 2.2, sharp: 3, sheen: 0.6, weight: 0.1, ...p }), 0, much);
  const steel = material(d, {
    hz: hz * 1.7,
    ring,
    count: 9,
    spread: 1.28,
    bright: 0.86,
    loose: 0.05,
  });
  if (ring)
    put(
      x,
      shape(
        wide(() => body(length + ring - peak * 0.6, steel)),
        (t) => Math.min(1, t / 0.05),
      ),
      peak * 0.6,
      0.09,
    );
  return fly(d, x, peak, 9, p.side);
};

/** Air that is faster than sound at its end. */
const whip = (p) => (d) => {
  const { length, crack = 1, size = 1, slap = 0.4 } = p;
  const swing = air(d, {
    length,
    peak: length * 0.95,
    low: 300,
    high: 5200 / size,
    sharp: 3,
    sheen: 0.4,
    fall: 0.6,
  });
  const bang = (one, hz) => shape(hiss(d, one, 0, 'high', hz / size), struck(one * 0.8, 0.0003));
  const x = series([
    [swing, 0, 0.5],
    [bang(0.05, 1500), length * 0.95, 2.4 * crack],
    [bang(0.12, 400), length * 0.95 + 0.002, 1.6 * crack],
  ]);
  return both(roomy(x, 0.8, slap, { dark: 0.3, wait: 0.03 }), 'low', 10000);
};

/** Something flat slides over something smooth. */
const slide = (p) => (d) => {
  const { length, peak, hz = 4200, to = hz, grain = 0.5, stop = 0 } = p;
  const near = swell(0, peak, length, 1.1, 1.5);
  const hand = wander(d, 42);
  const rub = hiss(d, length, 1, 'band', (t) => hz * (to / hz) ** (t / length), 0.8);
  const x = mix(length + 0.1, [
    shape(rub, (t) => near(t) * (1 - grain + 2 * grain * hand(t) ** 2)),
  ]);
  put(
    x,
    shape(hiss(d, length, 2, 'low', 320), (t) => 0.7 * near(t)),
  );
  if (stop)
    put(
      x,
      body(0.1, material(d, { hz: 260, ring: 0.04, count: 8, spread: 1.3, bright: 0.8 })),
      length * 0.92,
      stop,
    );
  return pass(x, (t) => 0.7 * Math.tanh((peak - t) * 5));
};

/** Cloth or leather that is shaken: several snaps of air. */
const shaken = (p) => (d) => {
  const { times, gap, hz = 1200, size = 1 } = p;
  const snaps = Array.from({ length: times }, (_, n) => {
    const one = d.in(0.09, 0.15) * size;
    const flap = shape(
      hiss(d, one, 1, 'band', hz * d.in(0.7, 1.4), 0.7),
      swell(0, one * 0.2, one, 1.4, 2),
    );
    return [
      mix(one, [flap, 1.6], [shape(hiss(d, one, 2, 'low', 240), swell(0, one * 0.3, one)), 2]),
      n * gap * d.in(0.85, 1.15),
      d.in(0.6, 1),
      times === 1 ? 0 : n % 2 ? 0.5 : -0.5,
    ];
  });
  return series(snaps);
};

/** Flies close by and trembles: arrow, knife, boomerang. */
const dart = (p) => (d) => {
  const { length, peak, hz = 1500, beat = 38, thud = 0 } = p;
  const fall = (t) => 1 - 0.25 * Math.tanh((t - peak) * 18);
  const near = swell(0, peak, length, 3.4, 2.4);
  const flutter = (t) => 0.55 + 0.45 * Math.sin(2 * Math.PI * beat * t * fall(t));
  const feathers = hiss(d, length, 0, 'band', (t) => hz * fall(t), 5);
  const x = mix(length + 0.3, [shape(feathers, (t) => 4 * near(t) * flutter(t))]);
  put(x, air(d, { length, peak, low: 600, high: 5200, sharp: 3.5, sheen: 0.5, weight: 0 }), 0, 0.5);
  const flown = fly(d, x, peak, 14);
  if (!thud) return flown;
  const wood = body(0.3, material(d, { hz: 170, ring: 0.16, count: 9, spread: 1.4, bright: 0.75 }));
  const tremble = shape(
    tone(0.3, 62, saw(5)),
    (t) => 0.25 * Math.exp(-t * 14) * (0.5 + 0.5 * Math.sin(2 * Math.PI * 31 * t)),
  );
  return put(put(flown, wood, length * 0.9, thud), tremble, length * 0.9);
};

export const swoosh = [
  [
    'Sword swung through the air',
    'A thin blade with a hint of steel',
    blade({ length: 0.45, peak: 0.2, hz: 1500, ring: 0.25 }),
  ],
  [
    'Quick rush inwards',
    'Short and bright, stops at once',
    rush({ length: 0.42, peak: 0.37, low: 400, high: 6500, weight: 0.1, sheen: 0.5, back: 0.25 }),
  ],
  ['Bamboo stick swung', 'Thin and high', blade({ length: 0.3, peak: 0.15, hz: 2600, q: 5 })],
  ['Arrow flying past', 'Feathers that tremble', dart({ length: 0.5, peak: 0.24, hz: 2100 })],
  [
    'Light swish',
    'Playful and clean',
    passing({
      length: 0.3,
      peak: 0.11,
      low: 1200,
      high: 7000,
      weight: 0,
      rough: 0.1,
      sharp: 1.7,
      sheen: 0.6,
      speed: 9,
    }),
  ],
  [
    'Small thing darting away',
    'Near, then quickly far',
    away({ length: 0.45, peak: 0.06, low: 500, high: 5200, weight: 0.1, sheen: 0.5, room: 0.4 }),
  ],
  [
    'Rope swung round once',
    'Round and a little low',
    (d) => {
      const x = blade({ length: 0.75, peak: 0.36, hz: 620, q: 4, air: 0.3 })(d);
      return sweep(x, (t) => 0.002 + 0.0016 * Math.sin(2 * Math.PI * 2.6 * t), 0.7);
    },
  ],
  [
    'Long pass to the side',
    'Even air for a calm pan',
    passing({
      length: 0.7,
      peak: 0.34,
      low: 450,
      high: 3200,
      weight: 0.2,
      rough: 0.2,
      sharp: 1.8,
      speed: 7,
      side: 1,
    }),
  ],
  [
    'Bright slash of air',
    'Fast, with much sheen',
    passing({
      length: 0.36,
      peak: 0.09,
      low: 900,
      high: 9000,
      sheen: 1.2,
      weight: 0,
      sharp: 1.6,
      hiss: 6500,
      speed: 14,
    }),
  ],
  [
    'Knife thrown into wood',
    'Trembles where it sticks',
    dart({ length: 0.34, peak: 0.27, hz: 1700, beat: 24, thud: 0.9 }),
  ],
  [
    'Fishing rod cast',
    'A swish, then the line runs out',
    (d) => {
      const reel = scatter(
        0.9,
        d,
        (t) => 210 * (1 - t / 1.1),
        (t) => 0.35 * (1 - t / 0.95),
        () =>
          body(0.012, [
            [d.log(2800, 5200), 0.006, 1],
            [1300, 0.005, 0.6],
          ]),
      );
      return series([
        [blade({ length: 0.4, peak: 0.22, hz: 1800, q: 6 })(d), 0],
        [reel, 0.22],
      ]);
    },
  ],
  [
    'Card sliding in',
    'Smooth, on a table',
    slide({ length: 0.38, peak: 0.12, hz: 5200, to: 3000, grain: 0.25 }),
  ],
  [
    'Airy shimmer passing',
    'Light, with small bells',
    glow({ length: 0.75, peak: 0.3, high: 6500, hz: 1500 }),
  ],
  [
    'Firm shove',
    'Short push of air with weight',
    passing({
      length: 0.5,
      peak: 0.16,
      low: 150,
      high: 2200,
      weight: 1.2,
      rough: 0.4,
      sharp: 1.8,
      speed: 7,
    }),
  ],
  [
    'Cape whirled round',
    'Cloth that turns twice',
    (d) => {
      const x = cloth({ length: 0.9, peak: 0.4, high: 3000, beat: 45 })(d);
      return pass(x, (t) => 0.9 * Math.sin(2 * Math.PI * 2.2 * t));
    },
  ],
  [
    'Panel sliding into place',
    'Slides and stops softly',
    slide({ length: 0.5, peak: 0.2, hz: 2400, to: 4200, grain: 0.15, stop: 0.5 }),
  ],
  [
    'Flick of air',
    'The shortest one, for very fast cuts',
    passing({
      length: 0.2,
      peak: 0.08,
      low: 800,
      high: 6500,
      sharp: 2,
      weight: 0.1,
      sheen: 0.6,
      speed: 18,
    }),
  ],
  [
    'Coat shaken out',
    'Four dull snaps of heavy cloth',
    shaken({ times: 4, gap: 0.16, hz: 900, size: 1.2 }),
  ],
  [
    'Tennis racket swung',
    'Air with strings that sing',
    (d) => {
      const x = blade({ length: 0.42, peak: 0.2, hz: 900, q: 3 })(d);
      const strings = [430, 447, 466].map((hz) => pluck(0.4, hz, d, 0.6));
      return mix(0.65, [x], ...strings.map((s, n) => [s, 0.2, 0.6, 0.7 * (n - 1)]));
    },
  ],
  [
    'Lash without a crack',
    'Fast leather, for whip pans',
    (d) => whip({ length: 0.26, crack: 0.12, size: 1.5, slap: 0.15 })(d),
  ],
  ['Whip cracked', 'A swing that ends in a sharp snap', whip({ length: 0.32 })],
  [
    'Towel snapped',
    'Wet cloth, close by',
    (d) =>
      mix(
        0.5,
        [whip({ length: 0.18, crack: 0.5, size: 3, slap: 0.1 })(d)],
        [shaken({ times: 1, gap: 0.1, hz: 700 })(d), 0.8, 0.17],
      ),
  ],
  [
    'Boomerang coming back',
    'Beats faster as it comes near',
    dart({ length: 1.3, peak: 0.95, hz: 800, beat: 15 }),
  ],
  [
    'Ribbon twirled away',
    'Turns five times and fades',
    (d) => {
      const x = air(d, {
        length: 0.95,
        peak: 0.12,
        low: 900,
        high: 5200,
        weight: 0,
        sharp: 1.2,
        fall: 1.7,
        rough: 0.2,
      });
      const turn = (t) => Math.sin(2 * Math.PI * (7 * t - 2 * t * t));
      return pass(
        shape(x, (t) => 0.3 + 0.7 * (0.5 + 0.5 * turn(t)) ** 2),
        (t) => turn(t + 0.03),
      );
    },
  ],
  [
    'Skis carving snow',
    'A scrape with grains of ice',
    (d) =>
      mix(
        0.9,
        [slide({ length: 0.8, peak: 0.35, hz: 2600, to: 5200, grain: 0.8 })(d)],
        [
          scatter(
            0.8,
            d,
            (t) => 420 * swell(0, 0.35, 0.8)(t),
            0.3,
            () => body(0.008, [[d.log(2500, 9000), 0.003, 1]]),
          ),
        ],
      ),
  ],
  [
    'Baseball bat swung',
    'Thick and low',
    blade({ length: 0.42, peak: 0.22, hz: 420, q: 2.5, air: 0.9, weight: 1.2 }),
  ],
  [
    'Sword drawn, ringing on',
    'Steel that sings for five seconds',
    (d) => {
      const scrape = slide({ length: 0.62, peak: 0.5, hz: 3000, to: 7000, grain: 0.5 })(d);
      const steel = (c) =>
        body(
          5,
          material(d, {
            hz: 780 + 4 * c,
            ring: 5.5,
            count: 16,
            spread: 1.31,
            bright: 0.9,
            loose: 0.012,
          }),
        );
      return mix(5.4, [scrape, 1.8], [shape(wide(steel), (t) => Math.min(1, t / 0.03)), 0.12, 0.5]);
    },
    { facts: [11.372, 0.56, 0, 5.32, -6.3] },
  ],
  [
    'Hard slash',
    'The loudest cut of a heavy blade',
    (d) =>
      roomy(
        drive(blade({ length: 0.95, peak: 0.47, hz: 1100, q: 3, weight: 1, ring: 0.5 })(d), 2),
        0.9,
        0.2,
      ),
    { facts: [1.646, 0.47, 0.005, 1.615, -1.2] }, // the encoder adds a decibel
  ],
  [
    'Swirl of air',
    'Turns round you and opens up',
    spin({ length: 0.85, turns: 2.5, low: 400, high: 4200, weight: 0.1, sheen: 0.3, q: 1.4 }),
  ],
];

// What a finger presses: plastic, wood, glass, metal, springs, and the tones of screens.
import {
  body,
  both,
  hiss,
  material,
  mix,
  put,
  roomy,
  saw,
  series,
  shape,
  struck,
  swell,
  tone,
  wide,
} from '../kit.mjs';
import { bubble } from './pop.mjs';

/** One contact: a struck body with a dry tick in front. */
export const contact = (d, p) => {
  const { hz, ring = 0.015, spread = 1.25, bright = 0.8, tick = 0.6, low = 0, count = 9 } = p;
  return mix(
    ring * 2 + 0.05,
    [body(ring * 2 + 0.05, material(d, { hz, ring, count, spread, bright, loose: 0.08 }))],
    [shape(hiss(d, 0.02, 0, 'band', Math.min(9000, hz * 3.4), 0.5), struck(0.006, 0.0002)), tick],
    [
      shape(
        tone(0.05, (t) => 140 + 200 * Math.exp(-t * 90)),
        struck(0.04, 0.001),
      ),
      low,
    ],
  );
};

/** Pressed and let go: the second contact is higher and softer. */
const press = (p) => (d) => {
  const { gap = 0.07, up = 1.3, back = 0.55 } = p;
  return series([
    [contact(d, p), 0],
    [contact(d, { ...p, hz: p.hz * up }), gap, back],
  ]);
};
const once = (p) => (d) => contact(d, p);

/** A soft tone of a screen. */
const soft = (p) => (d) => {
  const { from, to = from, length = 0.09, second = 0.2, attack = 0.004 } = p;
  const x = tone(
    length,
    (t) => from * (to / from) ** (t / length),
    (q) => Math.sin(2 * Math.PI * q) + second * Math.sin(4 * Math.PI * q),
  );
  return mix(
    length,
    [shape(x, struck(length * 0.9, attack))],
    [contact(d, { hz: from * 2.5, ring: 0.006 }), p.tick ?? 0.25],
  );
};
const spring = (p) => (d) => {
  const { hz = 260, length = 0.35, turns = 26 } = p;
  const twang = tone(
    length,
    (t) => hz * (1 + 0.25 * Math.sin(2 * Math.PI * turns * t) * Math.exp(-t * 9)),
    saw(14),
  );
  return series([
    [contact(d, { hz: 900, ring: 0.02 }), 0, 0.9],
    [shape(both(twang, 'band', 2300, 1.1), struck(length * 0.8, 0.002)), 0.004, 0.7],
  ]);
};

export const button = [
  [
    'Plastic button pressed',
    'Touched, pushed down and let go, like a remote control',
    (d) =>
      series([
        [contact(d, { hz: 1500, ring: 0.012 }), 0, 0.3],
        [contact(d, { hz: 720, ring: 0.03, low: 0.7 }), 0.05],
        [contact(d, { hz: 980, ring: 0.02 }), 0.17, 0.45],
      ]),
    { facts: [0.4, 0.07, 0, 0.22, -5.3] },
  ],
  ['Mouse click', 'Light and quick', press({ hz: 2300, ring: 0.007, gap: 0.065 })],
  ['Touch on a screen', 'A round, quiet tap', soft({ from: 520, to: 400, length: 0.07 })],
  [
    'Ballpoint pen clicked',
    'A spring in a thin tube',
    (d) =>
      put(
        press({ hz: 1750, ring: 0.012, gap: 0.085, up: 1.15, back: 0.8 })(d),
        spring({ hz: 900, length: 0.06 })(d),
        0.004,
        0.25,
      ),
  ],
  [
    'Wooden key',
    'A warm knock, as on a xylophone case',
    once({ hz: 410, ring: 0.05, spread: 1.6, bright: 0.6, tick: 0.25 }),
  ],
  [
    'Old telephone key',
    'Goes down deep and hits the bottom',
    press({ hz: 460, ring: 0.025, gap: 0.12, up: 0.9, low: 1, back: 0.8 }),
  ],
  [
    'Glass touched',
    'A fingernail on a pane',
    once({ hz: 2900, ring: 0.09, spread: 1.5, bright: 0.55, tick: 0.4 }),
  ],
  [
    'Toggle switch flipped',
    'A short lever of metal',
    (d) =>
      series([
        [contact(d, { hz: 1250, ring: 0.02 }), 0, 0.5],
        [contact(d, { hz: 820, ring: 0.045, count: 14, bright: 0.87 }), 0.022],
      ]),
  ],
  [
    'Rubber key',
    'Dull, nearly without a click',
    once({ hz: 230, ring: 0.035, spread: 1.5, bright: 0.45, tick: 0.1, low: 0.9 }),
  ],
  ['Spring that twangs', 'A toy button that shivers', spring({})],
  [
    'Confirmed',
    'Two soft tones upwards',
    (d) =>
      series([
        [soft({ from: 660, length: 0.09 })(d), 0],
        [soft({ from: 990, length: 0.16 })(d), 0.075],
      ]),
  ],
  [
    'Refused',
    'Two dull tones on one pitch',
    (d) =>
      series([
        [soft({ from: 196, length: 0.1, second: 0.7 })(d), 0],
        [soft({ from: 185, length: 0.16, second: 0.7 })(d), 0.12],
      ]),
  ],
  ['Switched on', 'A tone that jumps up', soft({ from: 420, to: 1250, length: 0.11, second: 0.1 })],
  ['Switched off', 'A tone that drops', soft({ from: 980, to: 290, length: 0.14, second: 0.1 })],
  [
    'Arcade button',
    'Big, loose and loud',
    (d) =>
      series([
        [contact(d, { hz: 340, ring: 0.04, low: 1.2, count: 14 }), 0],
        [contact(d, { hz: 1500, ring: 0.012 }), 0.009, 0.7],
        [contact(d, { hz: 520, ring: 0.03 }), 0.13, 0.6],
      ]),
  ],
  [
    'Camera dial turned',
    'Four small ratchets',
    (d) =>
      series(
        [0, 1, 2, 3].map((n) => [
          contact(d, { hz: d.in(1900, 2200), ring: 0.01 }),
          n * 0.052,
          d.in(0.7, 1),
        ]),
      ),
  ],
  [
    'Lift button',
    'A click, then a gentle ding',
    (d) =>
      series([
        [contact(d, { hz: 680, ring: 0.025, low: 0.5 }), 0],
        [
          body(
            0.9,
            material(d, { hz: 1180, ring: 0.6, count: 4, spread: 1.9, bright: 0.35, loose: 0.003 }),
          ),
          0.08,
          0.35,
        ],
      ]),
  ],
  [
    'Bubble wrap pressed',
    'A small plastic blister gives way',
    (d) =>
      mix(
        0.12,
        [bubble({ hz: 480, to: 1.5, length: 0.045, snap: 1.4 })(d)],
        [shape(hiss(d, 0.08, 0, 'band', 5200, 0.7), struck(0.05, 0.001)), 0.5],
      ),
  ],
  [
    'Keycap of a good keyboard',
    'Deep and full',
    (d) =>
      series([
        [contact(d, { hz: 1450, ring: 0.01 }), 0, 0.5],
        [contact(d, { hz: 310, ring: 0.04, spread: 1.4, low: 0.8 }), 0.016],
        [contact(d, { hz: 880, ring: 0.018 }), 0.105, 0.45],
      ]),
  ],
  [
    'Metal latch snapped',
    'Two plates that catch',
    (d) =>
      series([
        [contact(d, { hz: 1700, ring: 0.06, count: 18, bright: 0.92, spread: 1.15 }), 0, 0.8],
        [contact(d, { hz: 980, ring: 0.08, count: 18, bright: 0.92, spread: 1.15 }), 0.035],
      ]),
  ],
  [
    'Drop of water as a button',
    'Wet and round',
    (d) =>
      series([
        [bubble({ hz: 900, to: 2.6, length: 0.06, snap: 0.1 })(d), 0],
        [bubble({ hz: 1500, to: 1.7, length: 0.035, snap: 0 })(d), 0.05, 0.4],
      ]),
  ],
  [
    'Coin slot button',
    'A hollow box behind it',
    (d) =>
      roomy(contact(d, { hz: 560, ring: 0.05, count: 16, low: 0.8 }), 0.22, 0.6, { wait: 0.003 }),
  ],
  [
    'Whispered tap',
    'A breath of a click',
    (d) => shape(hiss(d, 0.06, 0, 'band', 3600, 1.2), struck(0.04, 0.002)),
  ],
  [
    'Light beep',
    'A plain tone of a household machine',
    (d) =>
      both(
        shape(
          wide(() => tone(0.13, 1960, (q) => (q < 0.5 ? 0.5 : -0.5))),
          (t) => Math.min(1, t * 400, (0.13 - t) * 400),
        ),
        'low',
        5200,
      ),
  ],
  [
    'Tiny tick',
    'The shortest one',
    once({ hz: 3100, ring: 0.011, tick: 0.9, low: 0.3 }),
    { facts: [0.125, 0.025, 0, 0.11, -8.7] },
  ],
  [
    'Swiped to the next page',
    'A soft slide with a click at its end',
    (d) =>
      series([
        [
          shape(
            hiss(d, 0.14, 1, 'band', (t) => 1500 + 16000 * t, 1.1),
            swell(0, 0.1, 0.14, 1.4, 1),
          ),
          0,
          0.8,
        ],
        [contact(d, { hz: 1500, ring: 0.012 }), 0.125],
      ]),
  ],
  [
    'Lock opened',
    'Bolt and ratchet',
    (d) =>
      series([
        [contact(d, { hz: 1350, ring: 0.02 }), 0, 0.6],
        [contact(d, { hz: 1420, ring: 0.02 }), 0.05, 0.6],
        [contact(d, { hz: 370, ring: 0.07, count: 16, low: 0.8 }), 0.13],
      ]),
  ],
  [
    'Kalimba key',
    'A plucked tongue of steel',
    (d) =>
      mix(
        0.7,
        [
          body(0.7, [
            [440, 0.5, 1],
            [443, 0.4, 0.5],
            [2670, 0.08, 0.35],
            [5100, 0.03, 0.2],
          ]),
        ],
        [contact(d, { hz: 700, ring: 0.03 }), 0.35],
      ),
  ],
  [
    'Emergency button',
    'A heavy knob with a buzz',
    (d) =>
      series([
        [contact(d, { hz: 260, ring: 0.06, low: 1.5, count: 14 }), 0],
        [
          shape(
            both(
              tone(0.3, 118, (q) => (q < 0.5 ? 1 : -1)),
              'band',
              700,
              0.7,
            ),
            (t) => Math.min(1, t * 200, (0.3 - t) * 40),
          ),
          0.06,
          0.5,
        ],
      ]),
  ],
  [
    'Velvet click',
    'Low and soft, for calm films',
    (d) =>
      both(contact(d, { hz: 300, ring: 0.05, low: 0.7, spread: 1.5, bright: 0.6 }), 'low', 1300),
  ],
];

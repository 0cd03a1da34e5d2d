// Things around the house and in the street.
import {
  body,
  hiss,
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
} from '../kit.mjs';
import { taken } from './impact.mjs';
import { crackle } from './paper.mjs';

const tap = (d, p) =>
  body(
    0.12,
    material(d, { hz: 900, ring: 0.03, count: 9, spread: 1.25, bright: 0.82, loose: 0.1, ...p }),
  );
const step = (d, p = {}) => {
  const heel = mix(
    0.2,
    [tap(d, { hz: 190, ring: 0.05, ...p }), 0.9],
    [shape(hiss(d, 0.05, 1, 'band', 1300, 0.7), struck(0.03, 0.001)), 0.8],
  );
  return series([
    [heel, 0],
    [shape(hiss(d, 0.09, 1, 'band', 2400, 0.6), swell(0, 0.02, 0.09, 1, 2)), 0.07, 0.35],
  ]);
};

export const everyday = [
  [
    'Camera shutter',
    'Mirror up, curtain, mirror down',
    (d) => {
      const clack = (hz) =>
        mix(
          0.1,
          [tap(d, { hz, ring: 0.025 }), 0.8],
          [shape(hiss(d, 0.04, 0, 'band', hz * 3, 0.6), struck(0.025, 0.0005)), 1.2],
        );
      return series([
        [clack(700), 0],
        [clack(1500), 0.045, 0.7],
        [clack(560), 0.12, 0.9],
        [shape(hiss(d, 0.1, 1, 'band', 2100, 1), struck(0.08, 0.004)), 0.13, 0.4],
      ]);
    },
  ],
  ['Door falling shut', 'A recorded wooden door', taken('perc_door')],
  [
    'Light switch',
    'One plastic click in a wall',
    (d) =>
      roomy(
        series([
          [tap(d, { hz: 1250, ring: 0.018 }), 0],
          [tap(d, { hz: 640, ring: 0.03 }), 0.014, 0.9],
        ]),
        0.25,
        0.2,
      ),
  ],
  [
    'Zip pulled up',
    'Teeth that close ever faster',
    (d) => {
      const x = mix(0.7);
      for (let t = 0; t < 0.6; t += 0.0115 - 0.009 * (t / 0.6))
        put(
          x,
          body(0.006, [
            [2300 + 3200 * (t / 0.6), 0.003, 1],
            [d.log(4000, 9000), 0.002, 0.7],
          ]),
          t,
          d.in(0.4, 0.8) * (0.5 + t),
        );
      return put(x, tap(d, { hz: 2100, ring: 0.03 }), 0.61, 0.3);
    },
  ],
  [
    'Match struck',
    'Scrapes, flares and burns',
    (d) => {
      const scrape = shape(hiss(d, 0.22, 0, 'band', 3900, 0.7), swell(0, 0.15, 0.22, 1, 1));
      const flare = shape(
        hiss(d, 1, 1, 'band', (t) => 800 + 2600 * Math.exp(-t * 4), 0.5),
        (t) => 1.6 * Math.min(1, t * 30) * Math.exp(-t * 4.5),
      );
      return series([
        [scrape, 0, 0.9],
        [flare, 0.17],
        [
          crackle(
            d,
            0.9,
            () => 55,
            (t) => 0.7 * (1 - t),
            { low: 900, high: 5000, ring: 0.005 },
          ),
          0.25,
        ],
      ]);
    },
  ],
  [
    'Steps on wood',
    'Four steps in leather shoes',
    (d) =>
      roomy(
        series(
          [0, 0.46, 0.93, 1.38].map((at, n) => [
            step(d, { hz: n % 2 ? 175 : 200 }),
            at,
            d.in(0.8, 1),
            n % 2 ? 0.2 : -0.2,
          ]),
        ),
        0.4,
        0.2,
      ),
  ],
  [
    'Glasses clinked',
    'Two wine glasses, a toast',
    (d) => {
      const bowl = (hz) =>
        body(
          1.6,
          material(d, { hz, ring: 1.2, count: 6, spread: 1.62, bright: 0.62, loose: 0.01 }),
        );
      return roomy(
        series([
          [bowl(1720), 0, 0.6, -0.5],
          [bowl(1905), 0.002, 0.55, 0.5],
          [tap(d, { hz: 4200, ring: 0.01 }), 0, 0.5],
        ]),
        0.5,
        0.15,
      );
    },
  ],
  [
    'Water poured into a glass',
    'The tone rises as it fills',
    (d) => {
      const drops = scatter(
        1.7,
        d,
        150,
        () => d.in(0.15, 0.6),
        (t) => {
          const hz = d.log(500, 1500) * (1 + t * 0.5);
          return shape(
            tone(13 / hz, (s) => hz * (1 + s * hz * 0.03)),
            swell(0, 2 / hz, 13 / hz, 1, 2),
          );
        },
      );
      const stream = hiss(d, 1.7, 1, 'band', (t) => 620 + 700 * (t / 1.7) ** 1.5, 4);
      return shape(mix(1.7, [drops], [stream, 1.2]), (t) => Math.min(1, t * 12, (1.7 - t) * 9));
    },
    { loud: -22 },
  ],
  [
    'Alarm clock',
    'Two bells and a hammer',
    (d) => {
      const x = mix(1.3);
      for (let t = 0, n = 0; t < 1; t += 0.034, n++)
        put(
          x,
          body(
            0.3,
            material(d, {
              hz: n % 2 ? 2050 : 2210,
              ring: 0.2,
              count: 8,
              spread: 1.35,
              bright: 0.8,
              loose: 0.004,
            }),
          ),
          t,
          d.in(0.4, 0.6),
          n % 2 ? 0.4 : -0.4,
        );
      return put(x, hiss(d, 1, 1, 'band', 700, 1), 0, 0.05);
    },
  ],
  [
    'Film projector running',
    'Clatters 18 times a second',
    (d) => {
      const x = mix(1.9);
      for (let t = 0.01; t < 1.8; t += 1 / 18) {
        put(x, tap(d, { hz: 520, ring: 0.02 }), t, d.in(0.6, 0.8));
        put(x, tap(d, { hz: 1400, ring: 0.01 }), t + 0.022, d.in(0.25, 0.4));
      }
      const fan = mix(
        1.9,
        [hiss(d, 1.9, 1, 'band', 900, 0.6), 0.25],
        [tone(1.9, 100, saw(4)), 0.05],
      );
      return shape(put(x, fan), (t) => Math.min(1, t * 8, (1.9 - t) * 8));
    },
  ],
  [
    'Doorbell',
    'Ding, dong',
    (d) => {
      const bar = (hz) =>
        body(1.9, material(d, { hz, ring: 1.5, count: 5, spread: 1.9, bright: 0.4, loose: 0.002 }));
      return roomy(
        series([
          [bar(659), 0, 0.6],
          [tap(d, { hz: 1800 }), 0, 0.25],
          [bar(523), 0.55, 0.65],
          [tap(d, { hz: 1500 }), 0.55, 0.25],
        ]),
        0.7,
        0.2,
      );
    },
  ],
  [
    'Keys jingling',
    'A bunch shaken twice',
    (d) => {
      const shake = (t) => Math.max(0, Math.sin(2 * Math.PI * 2.6 * t)) ** 1.5;
      return scatter(
        0.85,
        d,
        (t) => 4 + 85 * shake(t),
        (t) => d.in(0.2, 0.7),
        () =>
          body(
            0.16,
            material(d, {
              hz: d.log(2600, 6200),
              ring: 0.09,
              count: 4,
              spread: 1.2,
              bright: 0.7,
              loose: 0.1,
            }),
          ),
      );
    },
  ],
  [
    'Can opened',
    'A hiss and a crack of metal',
    (d) =>
      series([
        [tap(d, { hz: 1700, ring: 0.05, count: 14 }), 0],
        [
          shape(hiss(d, 0.45, 0, 'high', 3000), (t) => Math.min(1, t * 200) * Math.exp(-t * 9)),
          0.015,
          0.9,
        ],
        [tap(d, { hz: 820, ring: 0.07, count: 16 }), 0.24, 0.9],
      ]),
  ],
  ['Fingers snapped', 'A recorded snap', taken('perc_snap', { size: 0.3, much: 0.15 })],
  [
    'Clock ticking',
    'Tick, tock, tick, tock',
    (d) =>
      roomy(
        series(
          [0, 1, 2, 3].map((n) => [
            series([
              [tap(d, { hz: n % 2 ? 1500 : 1900, ring: 0.022 }), 0],
              [tap(d, { hz: 430, ring: 0.05 }), 0.004, 0.5],
            ]),
            n * 0.5,
            n % 2 ? 0.8 : 1,
          ]),
        ),
        0.5,
        0.3,
      ),
  ],
];

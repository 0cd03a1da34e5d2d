// Coins, notes and tills.
import {
  body,
  both,
  hiss,
  material,
  mix,
  roomy,
  scatter,
  series,
  shape,
  struck,
  swell,
  tone,
  wide,
} from '../kit.mjs';
import { contact } from './button.mjs';
import { taken } from './impact.mjs';
import { flap, rub } from './paper.mjs';

const coin = (d, hz, ring = 0.35) =>
  mix(
    ring * 1.3,
    [
      body(ring * 1.3, material(d, { hz, ring, count: 7, spread: 1.28, bright: 0.8, loose: 0.03 })),
      0.7,
    ],
    [contact(d, { hz: hz * 0.6, ring: 0.008 }), 0.4],
  );
/** Falls, and bounces ever faster until it lies. */
const bounce =
  (hz, p = {}) =>
  (d) => {
    const { from = 0.24, keep = 0.72, least = 0.012 } = p;
    const hits = [];
    for (let t = 0, gap = from, loud = 1; gap > least; t += gap, gap *= keep, loud *= 0.82)
      hits.push([coin(d, d.around(hz, 0.01), 0.1 + gap), t, loud]);
    return series(hits);
  };
const notes = (many, gap) => (d) =>
  series(
    Array.from({ length: many }, (_, n) => [
      mix(
        0.12,
        [flap(d, d.in(380, 560), 0.015)],
        [rub(d, 0.1, swell(0, 0.03, 0.1, 1, 1), 5200), 0.7],
      ),
      n * gap * d.in(0.94, 1.06),
      d.in(0.7, 1),
    ]),
  );

export const money = [
  ['Cash register', 'A recorded till with its bell', taken('perc_till')],
  ['Coin dropped on a counter', 'Bounces and comes to rest', bounce(3900)],
  [
    'Handful of coins',
    'Poured onto a table',
    (d) =>
      series(
        Array.from({ length: 17 }, () => [
          coin(d, d.log(2700, 6200), 0.2),
          d.in(0, 0.75) ** 1.2,
          d.in(0.3, 0.9),
          d.in(-0.8, 0.8),
        ]),
      ),
  ],
  ['Notes counted', 'Nine banknotes, thumbed quickly', notes(9, 0.13)],
  [
    'Coin flipped',
    'Rings in the air, lands in a palm',
    (d) => {
      const spin = shape(
        coin(d, 4400, 1),
        (t) => 0.4 + 0.6 * Math.abs(Math.sin(2 * Math.PI * 17 * t)),
      );
      const palm = shape(hiss(d, 0.08, 1, 'low', 1500), struck(0.06, 0.002));
      return series([
        [shape(spin, (t) => Math.min(1, (0.8 - t) * 60) * (t < 0.8 ? 1 : 0)), 0],
        [palm, 0.79, 1.3],
      ]);
    },
  ],
  [
    'Jackpot',
    'Coins that rain into a metal tray',
    (d) => {
      const rain = scatter(
        1.9,
        d,
        (t) => 26 * Math.min(1, t * 5),
        0.5,
        () => coin(d, d.log(2600, 5600), 0.16),
      );
      const tray = scatter(1.9, d, 22, 0.35, () =>
        body(
          0.2,
          material(d, { hz: 540, ring: 0.12, count: 16, spread: 1.15, bright: 0.88, loose: 0.1 }),
        ),
      );
      return roomy(mix(2.1, [rain], [tray]), 0.5, 0.2);
    },
  ],
  [
    'Purse snapped shut',
    'Two brass balls and a little change',
    (d) =>
      series([
        [coin(d, 3100, 0.1), 0, 0.3],
        [coin(d, 3700, 0.1), 0.07, 0.3],
        [contact(d, { hz: 1150, ring: 0.03, count: 14, low: 0.5 }), 0.22],
      ]),
  ],
  [
    'Card paid',
    'A tap on the reader and its beep',
    (d) =>
      series([
        [contact(d, { hz: 480, ring: 0.03, low: 0.6 }), 0, 0.6],
        [
          both(
            shape(
              wide(() =>
                tone(
                  0.26,
                  1480,
                  (q) => Math.sin(2 * Math.PI * q) + 0.3 * Math.sin(6 * Math.PI * q),
                ),
              ),
              (t) => Math.min(1, t * 300, (0.26 - t) * 100),
            ),
            'low',
            6000,
          ),
          0.2,
          0.5,
        ],
      ]),
  ],
];

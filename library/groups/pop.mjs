// Round little pops.
import { after, body, both, drive, hiss, mix, roomy, shape, struck, swell, tone } from '../kit.mjs';

/** A bubble that bursts: its pitch rises as it shrinks. */
export const bubble = (p) => (d) => {
  const { hz, to = 2.2, length = 0.12, snap = 0.4, sharp = 3 } = p;
  const round = tone(length, (t) => hz * to ** ((t / length) ** 0.7));
  const skin = shape(hiss(d, 0.02, 1, 'band', hz * 4, 0.8), struck(0.012, 0.0004));
  return mix(length + 0.05, [shape(round, swell(0, 0.008, length, 1, sharp))], [skin, snap]);
};

export const pop = [
  ['Bubble bursting', 'One clean, round pop', bubble({ hz: 380 })],
  [
    'Cork pulled from a bottle',
    'Hollow, with a little air',
    (d) => {
      const neck = body(0.3, [
        [310, 0.09, 1],
        [930, 0.05, 0.5],
        [1560, 0.04, 0.3],
      ]);
      const air = shape(hiss(d, 0.16, 1, 'band', 1900, 0.6), swell(0, 0.01, 0.16, 1, 2.5));
      return mix(0.32, [neck], [air, 0.8], [bubble({ hz: 230, to: 1.9, length: 0.07 })(d), 1.1]);
    },
  ],
  [
    'Lips popped',
    'Soft and friendly',
    (d) => {
      const x = bubble({ hz: 620, to: 1.35, length: 0.07, snap: 0.9 })(d);
      return mix(
        0.16,
        [both(x, 'band', 900, 1.2), 1.6],
        [x, 0.5],
        [bubble({ hz: 190, to: 1.2, length: 0.06 })(d), 0.6],
      );
    },
  ],
  [
    'Three bubbles',
    'Each one higher than the last',
    after(
      [bubble({ hz: 290 }), 0],
      [bubble({ hz: 430 }), 0.085, 0.9],
      [bubble({ hz: 640 }), 0.16, 0.9],
    ),
  ],
  [
    'Balloon burst',
    'A sharp bang in a room',
    (d) => {
      const bang = shape(hiss(d, 0.2, 1), struck(0.06, 0.0004));
      const rubber = shape(hiss(d, 0.12, 0, 'band', 2700, 1.5), struck(0.08, 0.001));
      return roomy(
        drive(
          mix(0.25, [bang, 1.2], [rubber, 1], [bubble({ hz: 420, to: 0.4, length: 0.06 })(d), 0.6]),
          2.5,
        ),
        0.6,
        0.3,
        { dark: 0.3 },
      );
    },
  ],
];

// Small tunes that call for attention: two to five notes on bars, bells, strings and soft tones.
import {
  body,
  both,
  hiss,
  material,
  mix,
  piece,
  pluck,
  roomy,
  saw,
  series,
  shape,
  struck,
  tone,
  vary,
  wide,
} from '../kit.mjs';
import { recording } from '../recordings.mjs';
import { contact } from './button.mjs';
import { bubble } from './pop.mjs';

const INSTRUMENTS = {
  bar: (d, hz) =>
    mix(
      0.9,
      [
        body(0.9, [
          [hz, 0.55, 1],
          [hz * 1.003, 0.45, 0.4],
          [hz * 3.98, 0.14, 0.3],
          [hz * 9.2, 0.04, 0.12],
        ]),
      ],
      [shape(hiss(d, 0.02, 1, 'band', 1800), struck(0.014)), 0.25],
    ),
  bell: (d, hz) =>
    body(1.7, [
      [hz * 0.5, 1.4, 0.3],
      [hz, 1.2, 1],
      [hz * 1.004, 1, 0.5],
      [hz * 1.19, 0.8, 0.4],
      [hz * 1.5, 0.6, 0.25],
      [hz * 2.01, 0.6, 0.5],
      [hz * 2.74, 0.3, 0.25],
      [hz * 3.76, 0.18, 0.2],
    ]),
  string: (d, hz) =>
    both(
      wide(() => pluck(1.2, hz, d, 0.45)),
      'low',
      5200,
    ),
  glass: (d, hz) =>
    body(1.1, material(d, { hz, ring: 0.8, count: 5, spread: 1.42, bright: 0.5, loose: 0.003 })),
  soft: (d, hz) =>
    shape(
      wide((c) =>
        tone(
          0.6,
          hz * (1 + 0.002 * c),
          (q) =>
            Math.sin(2 * Math.PI * q) +
            0.25 * Math.sin(4 * Math.PI * q) +
            0.08 * Math.sin(6 * Math.PI * q),
        ),
      ),
      struck(0.55, 0.018),
    ),
  wood: (d, hz) =>
    mix(
      0.35,
      [
        body(0.35, [
          [hz, 0.16, 1],
          [hz * 2.9, 0.05, 0.4],
          [hz * 5.3, 0.02, 0.3],
        ]),
      ],
      [shape(hiss(d, 0.02, 1, 'band', 1300), struck(0.012)), 0.5],
    ),
  reed: (d, hz) =>
    both(
      shape(
        wide((c) => tone(0.35, hz * (1 + 0.003 * c), saw(12))),
        (t) => Math.min(1, t * 50, (0.35 - t) * 14),
      ),
      'band',
      hz * 3,
      0.6,
    ),
  wet: (d, hz) => bubble({ hz: hz * 0.8, to: 1.5, length: 0.11, snap: 0.1 })(d),
};
/** A tune: notes [semitones above A4, time, loudness]. */
const tune =
  (instrument, notes, { size = 0.9, much = 0.22 } = {}) =>
  (d) =>
    roomy(
      series(
        notes.map(([note, at, loud = 1], n) => [
          INSTRUMENTS[instrument](d, 440 * 2 ** (note / 12)),
          at,
          loud,
          0.3 * (n % 2 ? 1 : -1),
        ]),
      ),
      size,
      much,
      { dark: 0.3 },
    );

export const notification = [
  [
    'Two notes on a xylophone',
    'Friendly, upwards',
    tune('bar', [
      [7, 0],
      [12, 0.13],
    ]),
  ],
  [
    'New message',
    'Three quick drops',
    tune('wet', [
      [3, 0],
      [7, 0.09],
      [14, 0.18],
    ]),
  ],
  [
    'Hotel bell',
    'Struck once with the palm',
    (d) =>
      roomy(
        mix(
          1.8,
          [
            body(
              1.8,
              material(d, { hz: 2350, ring: 1.4, count: 9, spread: 1.3, bright: 0.7, loose: 0.03 }),
            ),
          ],
          [contact(d, { hz: 480, ring: 0.04 }), 0.8],
        ),
        0.6,
        0.15,
      ),
  ],
  [
    'Gentle reminder',
    'Soft tones that sink',
    tune(
      'soft',
      [
        [12, 0],
        [8, 0.17],
        [3, 0.34],
      ],
      { size: 1.4, much: 0.35 },
    ),
  ],
  [
    'Guitar strings plucked',
    'An open chord, string by string',
    tune('string', [
      [-17, 0],
      [-10, 0.06],
      [-5, 0.12],
      [-1, 0.18],
      [2, 0.24],
    ]),
  ],
  [
    'Task done',
    'A short step up and a bright end',
    tune('glass', [
      [5, 0, 0.7],
      [9, 0.08, 0.8],
      [17, 0.16],
    ]),
  ],
  [
    'Something went wrong',
    'Two low reeds that rub against each other',
    tune(
      'reed',
      [
        [-14, 0],
        [-15, 0.02],
        [-14, 0.24],
        [-15, 0.26],
      ],
      { much: 0.12 },
    ),
  ],
  [
    'Knock, knock',
    'Two wooden blocks',
    tune(
      'wood',
      [
        [0, 0],
        [5, 0.15],
      ],
      { size: 0.4 },
    ),
  ],
  [
    'Church bell far away',
    'One stroke over the roofs',
    (d) => both(roomy(INSTRUMENTS.bell(d, 310), 2.6, 0.7, { dark: 0.5 }), 'low', 3600),
  ],
  [
    'Station announcement',
    'Four notes before somebody speaks',
    tune(
      'bell',
      [
        [0, 0],
        [4, 0.36],
        [7, 0.72],
        [12, 1.08],
      ],
      { size: 1.8, much: 0.35 },
    ),
  ],
  [
    'Incoming call',
    'A pattern that asks to be answered',
    tune('bar', [
      [12, 0],
      [16, 0.1],
      [12, 0.2],
      [19, 0.3],
      [12, 0.62],
      [16, 0.72],
      [12, 0.82],
      [19, 0.92],
    ]),
  ],
  [
    'Cuckoo',
    'The clock in the hall',
    (d) => {
      const pipe = (hz, length) =>
        shape(
          mix(
            length,
            [
              tone(
                length,
                (t) => hz * (1 - 0.03 * Math.exp(-t * 40)),
                (q) => Math.sin(2 * Math.PI * q) + 0.12 * Math.sin(4 * Math.PI * q),
              ),
            ],
            [hiss(d, length, 1, 'band', hz * 2, 4), 0.5],
          ),
          (t) => Math.min(1, t * 50, (length - t) * 25),
        );
      return roomy(
        series([
          [pipe(665, 0.17), 0],
          [pipe(528, 0.34), 0.24],
        ]),
        0.6,
        0.25,
      );
    },
  ],
  ['Single glass tone', 'Clear and alone', tune('glass', [[15, 0]], { size: 1.8, much: 0.4 })],
  [
    'Good news',
    'A little fanfare of plucked strings',
    tune('string', [
      [-5, 0],
      [-5, 0.12],
      [0, 0.24],
      [4, 0.36],
      [7, 0.36],
      [12, 0.48],
    ]),
  ],
  [
    'Submarine ping',
    'One tone in deep water',
    (d) =>
      roomy(
        both(
          shape(
            wide((c) => tone(0.9, (t) => 1180 * (1 + 0.002 * c) - 25 * t)),
            struck(1.1, 0.006),
          ),
          'band',
          1150,
          2,
        ),
        3,
        0.8,
        { dark: 0.45, wait: 0.05 },
      ),
  ],
  [
    'Bicycle bell',
    'Two turns of a small gear',
    (d) =>
      roomy(
        series(
          Array.from({ length: 9 }, (_, n) => [
            body(
              0.7,
              material(d, {
                hz: 1960,
                ring: 0.6,
                count: 8,
                spread: 1.4,
                bright: 0.72,
                loose: 0.012,
              }),
            ),
            n * 0.033 + (n > 4 ? 0.22 : 0),
            n % 5 ? 0.45 : 0.8,
          ]),
        ),
        0.3,
        0.1,
      ),
  ],
  [
    'Late reply',
    'Waits almost three seconds, then two notes',
    (d) =>
      tune(
        'soft',
        [
          [3, 0, 0.75],
          [10, 0.1],
        ],
        { size: 0.5, much: 0.15 },
      )(d),
    { facts: [5.085, 2.93, 2.845, 3.615, -4.7] },
  ],
  [
    'Temple bowl',
    'Swells and hovers',
    (d) => {
      const bowl = wide(() =>
        body(
          3.4,
          material(d, { hz: 236, ring: 3, count: 6, spread: 1.5, bright: 0.6, loose: 0.01 }),
        ),
      );
      return mix(
        3.4,
        [shape(bowl, (t) => Math.min(1, t * 14) * (0.8 + 0.2 * Math.sin(2 * Math.PI * 3.1 * t)))],
        [shape(hiss(d, 0.1, 2, 'low', 900), struck(0.08, 0.003)), 0.4],
      );
    },
  ],
  [
    'Recorded bell',
    'A real one, struck softly',
    (d) =>
      piece(vary(recording('perc_bell2'), 1.12), 0, 2.6, 0.002).map((c) =>
        shape(c, (t) => (1 - t / 2.6) ** 0.7),
      ),
  ],
  [
    'Whistled signal',
    'Two notes through the teeth',
    (d) => {
      const blow = (from, to, length) =>
        shape(
          mix(
            length,
            [tone(length, (t) => from * (to / from) ** Math.min(1, (t / length) * 1.6))],
            [hiss(d, length, 1, 'band', from * 1.3, 3), 0.35],
          ),
          (t) => Math.min(1, t * 30, (length - t) * 20),
        );
      return roomy(
        series([
          [blow(1250, 1900, 0.2), 0],
          [blow(2050, 1350, 0.34), 0.24],
        ]),
        0.5,
        0.2,
      );
    },
  ],
];

// Machines that talk to each other.
import {
  body,
  both,
  hiss,
  long,
  mix,
  put,
  roomy,
  saw,
  series,
  shape,
  struck,
  swell,
  tone,
  wander,
} from '../kit.mjs';
import { contact } from './button.mjs';

const square = (q) => (q < 0.5 ? 0.6 : -0.6);

export const data = [
  [
    'Modem dialling in',
    'Whistles, then noise',
    (d) => {
      const bits = Array.from({ length: 400 }, d);
      const talk = tone(1.1, (t) => (bits[Math.floor(t * 220) % 400] > 0.5 ? 1270 : 1070));
      const answer = shape(tone(0.5, 2100), (t) => Math.min(1, t * 60));
      const carrier = mix(
        1,
        [hiss(d, 1, 0, 'band', 1750, 0.9)],
        [tone(1, (t) => (bits[Math.floor(t * 900) % 400] > 0.5 ? 2400 : 1200)), 0.3],
      );
      return both(
        both(
          series([
            [answer, 0, 0.5],
            [talk, 0.5, 0.5],
            [carrier, 1.5, 0.7],
          ]),
          'band',
          1500,
          0.5,
        ),
        'low',
        3400,
      );
    },
  ],
  [
    'Data streaming past',
    'Soft ticks in a fast pattern',
    (d) => {
      const pattern = Array.from({ length: 16 }, () => [
        d() < 0.65,
        d.pick([900, 1350, 1800, 2700, 3600]),
      ]);
      const x = mix(1.3);
      for (let n = 0; n < 78; n++) {
        const [on, hz] = pattern[(n + Math.floor(n / 16)) % 16];
        if (on)
          put(
            x,
            body(0.04, [
              [hz, 0.02, 1],
              [hz * 2.7, 0.008, 0.5],
            ]),
            n * 0.0155,
            0.5 + 0.4 * Math.sin(n),
            n % 2 ? 0.7 : -0.7,
          );
      }
      return put(
        x,
        shape(
          hiss(d, 1.3, 0, 'band', (t) => 3000 + 2500 * Math.sin(9 * t), 2),
          swell(0, 0.6, 1.3, 1, 1),
        ),
        0,
        0.2,
      );
    },
  ],
  [
    'Needle printer',
    'Three lines on endless paper',
    (d) => {
      const line = (length) => {
        const head = tone(
          length,
          (t) => 480 + ((160 * Math.floor(t * 31)) % 420),
          (q) => Math.exp(-q * 7) * 1.8 - 0.25,
        );
        return mix(
          length + 0.1,
          [both(mix(length, [head, 0.7], [hiss(d, length, 0), 0.35]), 'band', 2100, 0.6), 1],
          [shape(tone(0.07, 140, saw(6)), struck(0.06, 0.002)), 0.8, length],
        );
      };
      return series([
        [line(0.5), 0],
        [line(0.38), 0.66],
        [line(0.56), 1.2],
      ]);
    },
  ],
  [
    'Disk drive reading',
    'Steps of the head, a belt and a motor',
    (d) => {
      const x = mix(1.6, [tone(1.6, 60, saw(7)), 0.12], [hiss(d, 1.6, 1, 'band', 700, 1), 0.15]);
      for (const [from, many, gap] of [
        [0.08, 6, 0.03],
        [0.5, 14, 0.012],
        [0.85, 3, 0.1],
        [1.2, 16, 0.015],
      ])
        for (let n = 0; n < many; n++)
          put(x, contact(d, { hz: 330, ring: 0.03, count: 14, low: 0.6 }), from + n * gap, 0.6);
      return shape(x, (t) => Math.min(1, t * 20, (1.6 - t) * 12));
    },
  ],
  [
    'Satellite sending',
    'Morse from very far away',
    (d) => {
      const code = '-.. .- - .-'.split('');
      const parts = [];
      let t = 0;
      for (const sign of code) {
        const length = sign === '-' ? 0.15 : sign === '.' ? 0.05 : 0;
        if (length)
          parts.push([
            shape(
              tone(length, 870, (q) => Math.sin(2 * Math.PI * q) + 0.3 * square(q)),
              (s) => Math.min(1, s * 300, (length - s) * 300),
            ),
            t,
          ]);
        t += length + 0.05;
      }
      const fade = wander(d, 5);
      const x = roomy(series(parts, 0.2), 1.2, 0.5);
      const ether = hiss(d, long(x), 1, 'band', 1300, 0.7);
      return mix(
        long(x),
        [shape(x, (s) => 0.4 + 0.6 * fade(s))],
        [shape(ether, (s) => 0.18 * (1 - 0.6 * fade(s)) * Math.min(1, 9 * s, 4 * (long(x) - s)))],
      );
    },
  ],
];

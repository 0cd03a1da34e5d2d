// What lies under a scene: a few seconds of something that goes on, with soft ends.
import {
  body,
  both,
  filter,
  hiss,
  long,
  material,
  mix,
  noise,
  piece,
  put,
  roomy,
  saw,
  scatter,
  shape,
  swell,
  tone,
  wander,
  wide,
} from '../kit.mjs';
import { recording } from '../recordings.mjs';
import { crackle } from './paper.mjs';
import { bubble } from './pop.mjs';

const ends = (x, soft = 0.5) => shape(x, (t) => Math.min(1, t / soft, (long(x) - t) / soft));
const LENGTH = 4;

export const texture = [
  [
    'Steady rain',
    'On leaves and on a roof',
    (d) =>
      ends(
        mix(
          LENGTH,
          [hiss(d, LENGTH, 1, 'band', 3300, 0.35), 0.5],
          [
            scatter(
              LENGTH,
              d,
              420,
              () => d() ** 2 * 0.6,
              () => body(0.012, [[d.log(1500, 7000), 0.004, 1]]),
            ),
          ],
          [
            scatter(
              LENGTH,
              d,
              28,
              () => 0.5 * d(),
              () => bubble({ hz: d.log(500, 1500), length: 0.03, snap: 0.2 })(d),
            ),
          ],
        ),
      ),
  ],
  [
    'Campfire',
    'A calm flame with spits',
    (d) => {
      const lick = wander(d, 6);
      return ends(
        mix(
          LENGTH,
          [
            shape(
              hiss(d, LENGTH, 2, 'low', (t) => 300 + 700 * lick(t)),
              (t) => 1.6 * (0.3 + lick(t)),
            ),
          ],
          [
            crackle(
              d,
              LENGTH,
              () => 34,
              () => 1.3,
              { low: 500, high: 5000, ring: 0.009 },
            ),
          ],
        ),
      );
    },
  ],
  [
    'Vinyl hiss',
    'A recorded groove before the music',
    (d) => ends(piece(recording('vinyl_hiss'), 1, LENGTH)),
  ],
  [
    'Wind outside the window',
    'Whistles in the frame',
    (d) => {
      const gust = wander(d, 0.9);
      const whistle = [0, 1].map((c) =>
        filter(noise(LENGTH, d, 1), 'band', (t) => 380 + 420 * gust(t + 0.2 * c), 14),
      );
      return ends(
        mix(
          LENGTH,
          [shape(whistle, (t) => 2 * gust(t) ** 2)],
          [
            shape(
              hiss(d, LENGTH, 2, 'low', (t) => 250 + 500 * gust(t)),
              (t) => 0.8 * (0.4 + gust(t)),
            ),
          ],
        ),
      );
    },
  ],
  [
    'Crowd murmuring',
    'A hall before the curtain rises',
    (d) => {
      const x = mix(LENGTH);
      for (let n = 0; n < 22; n++) {
        const [talk, melody] = [wander(d, d.in(4, 7)), wander(d, 2.5)];
        const hz = d.log(95, 230);
        const voice = tone(LENGTH, (t) => hz * (0.85 + 0.35 * melody(t)), saw(14));
        const mouth = filter(voice, 'band', (t) => 350 + 1300 * talk(t), 2.5);
        put(
          x,
          shape(mouth, (t) => Math.max(0, talk(t * 0.7 + 3) - 0.25)),
          0,
          0.3,
          d.in(-1, 1),
        );
      }
      return ends(both(roomy(x, 1.1, 0.6, { dark: 0.5 }), 'low', 2600));
    },
  ],
  [
    'Computer thinking',
    'Quiet blips over a fan',
    (d) => {
      const blips = scatter(
        LENGTH,
        d,
        13,
        () => d.in(0.1, 0.5),
        () => {
          const length = d.pick([0.03, 0.05, 0.09]);
          return shape(tone(length, d.pick([1200, 1600, 1800, 2400, 3200, 3600])), (t) =>
            Math.min(1, t * 500, (length - t) * 90),
          );
        },
      );
      return ends(
        roomy(
          mix(
            LENGTH,
            [blips],
            [hiss(d, LENGTH, 2, 'band', 420, 0.8), 0.35],
            [tone(LENGTH, 120, saw(3)), 0.03],
          ),
          0.4,
          0.25,
        ),
        0.3,
      );
    },
  ],
  [
    'Night in the grass',
    'Crickets on both sides',
    (d) => {
      const x = mix(LENGTH);
      for (const [hz, beat, side] of [
        [4300, 31, -0.8],
        [4750, 27, 0.7],
        [3900, 36, 0.1],
      ]) {
        const rest = wander(d, 1.7);
        const song = tone(
          LENGTH,
          (t) => hz * (1 + 0.004 * Math.sin(40 * t)),
          (q) => Math.sin(2 * Math.PI * q) + 0.2 * Math.sin(4 * Math.PI * q),
        );
        put(
          x,
          shape(
            song,
            (t) =>
              Math.max(0, Math.sin(2 * Math.PI * beat * t)) ** 2 *
              (Math.sin(2 * Math.PI * (beat / 9) * t) > -0.2 ? 0.35 : 0.02) *
              (0.3 + rest(t)),
          ),
          0,
          1,
          side,
        );
      }
      return ends(mix(LENGTH, [roomy(x, 0.7, 0.4)], [hiss(d, LENGTH, 1, 'band', 2600, 0.4), 0.05]));
    },
  ],
  [
    'Brook',
    'Water over stones',
    (d) => {
      const drops = scatter(
        LENGTH,
        d,
        210,
        () => d() ** 1.5,
        () => {
          const hz = d.log(380, 2100);
          return shape(
            tone(12 / hz, (t) => hz * (1 + t * hz * 0.04)),
            swell(0, 2 / hz, 12 / hz, 1, 2),
          );
        },
      );
      return ends(mix(LENGTH, [drops, 0.7], [hiss(d, LENGTH, 1, 'band', 1700, 0.4), 0.28]));
    },
  ],
  [
    'Inside a spaceship',
    'A deep drone that breathes',
    (d) => {
      const breath = wander(d, 0.8);
      const drone = mix(
        LENGTH,
        ...[41, 61.7, 82.3, 123.5].map((hz, n) => [
          wide((c) => tone(LENGTH, hz * (1 + 0.004 * c), saw(8), d())),
          0.5 / (n + 1),
        ]),
      );
      return ends(
        mix(
          LENGTH,
          [both(drone, 'low', (t) => 180 + 500 * breath(t), 1.6)],
          [hiss(d, LENGTH, 2, 'band', (t) => 260 + 300 * breath(t), 1), 0.7],
        ),
      );
    },
  ],
  [
    'Old tape running',
    'Hiss, hum and a wheel that rubs',
    (d) => {
      const rub = shape(
        hiss(d, LENGTH, 1, 'band', 900, 2),
        (t) => 0.25 * Math.max(0, Math.sin(2 * Math.PI * 1.3 * t)) ** 6,
      );
      return ends(
        mix(
          LENGTH,
          [hiss(d, LENGTH, 1, 'band', 2600, 0.4), 0.3],
          [
            tone(LENGTH, 50, (q) => Math.sin(4 * Math.PI * q) + 0.4 * Math.sin(12 * Math.PI * q)),
            0.06,
          ],
          [rub],
        ),
      );
    },
  ],
  [
    'Waves on a beach',
    'Two waves that roll in and out',
    (d) => {
      const sea = (t) => Math.max(0, Math.sin(Math.PI * ((t / 2.1) % 1))) ** 1.6;
      const foam = hiss(d, LENGTH + 0.2, 0, 'band', (t) => 900 + 3600 * sea(t), 0.4);
      return ends(
        mix(
          LENGTH + 0.2,
          [shape(foam, (t) => 0.08 + sea(t))],
          [shape(hiss(d, LENGTH, 2, 'low', 320), (t) => 0.3 + 1.3 * sea(t + 0.3))],
        ),
      );
    },
  ],
  [
    'Steam and machines',
    'A factory hall in motion',
    (d) => {
      const x = mix(LENGTH);
      for (let t = 0.1, n = 0; t < LENGTH - 0.3; t += 0.42, n++) {
        put(
          x,
          body(
            0.5,
            material(d, {
              hz: n % 2 ? 130 : 170,
              ring: 0.25,
              count: 18,
              spread: 1.2,
              bright: 0.86,
              loose: 0.1,
            }),
          ),
          t,
          0.6,
          n % 2 ? 0.5 : -0.5,
        );
        put(
          x,
          shape(hiss(d, 0.3, 0, 'band', 3600, 0.6), swell(0, 0.05, 0.3, 1, 2)),
          t + 0.2,
          n % 4 ? 0.25 : 0.7,
          0.4,
        );
      }
      return ends(
        mix(
          LENGTH,
          [roomy(x, 1.4, 0.35)],
          [hiss(d, LENGTH, 2, 'low', 260), 0.8],
          [tone(LENGTH, 50, saw(9)), 0.07],
        ),
        0.3,
      );
    },
  ],
];

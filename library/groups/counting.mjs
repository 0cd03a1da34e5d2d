// Numbers that run, clocks, wheels, beads and scores.
import {
  body,
  both,
  drive,
  echo,
  hiss,
  material,
  mix,
  put,
  roomy,
  saw,
  scatter,
  series,
  shape,
  swell,
  tone,
} from '../kit.mjs';
import { contact } from './button.mjs';
import { flap, rub } from './paper.mjs';
import { bubble } from './pop.mjs';

/** The same little sound again and again; `at` lists the times, `one` makes number n of them. */
const run =
  (times, one, tail = 0) =>
  (d) =>
    series(
      times.map((t, n) => [
        one(d, n, n / Math.max(1, times.length - 1)),
        t,
        d.in(0.8, 1),
        0.15 * Math.sin(n * 2.4),
      ]),
      tail,
    );
const even = (many, gap, start = 0) => Array.from({ length: many }, (_, n) => start + n * gap);
/** Times whose gaps grow or shrink by a factor, never below `least`. */
function pace(many, gap, factor, least = 0.018) {
  const times = [0];
  for (let wait = gap; times.length < many; wait = Math.max(least, wait * factor))
    times.push(times.at(-1) + wait);
  return times;
}
const blip = (
  hz,
  length = 0.05,
  wave = (q) => Math.sin(2 * Math.PI * q) + 0.3 * Math.sin(6 * Math.PI * q),
) => shape(tone(length, hz, wave), (t) => Math.min(1, t * 500, (length - t) * 60) ** 1.2);
const square = (q) => (q < 0.5 ? 0.6 : -0.6);
const tick = (hz, p) => (d) => contact(d, { hz, ring: 0.014, ...p });
const bell = (d, hz, ring = 0.7) =>
  body(ring * 1.2, material(d, { hz, ring, count: 5, spread: 1.55, bright: 0.5, loose: 0.004 }));

export const counting = [
  [
    'Numbers running up',
    'Light ticks, then a ding at the total',
    (d) =>
      series([
        [run(even(26, 0.04), (e, n, at) => contact(e, { hz: 1500 + 900 * at, ring: 0.008 }))(d), 0],
        [bell(d, 1570), 1.06, 0.7],
      ]),
  ],
  [
    'Stopwatch ticking',
    'Five ticks a second',
    run(even(8, 0.2), (d, n) => contact(d, { hz: n % 2 ? 2600 : 2900, ring: 0.02, bright: 0.88 })),
  ],
  [
    'Kitchen timer running out',
    'Rattles, then rings',
    (d) =>
      series([
        [run(even(24, 0.045), (e) => contact(e, { hz: 1250, ring: 0.012, count: 12 }))(d), 0, 0.5],
        [run(even(16, 0.042), (e) => bell(e, 1840, 0.25))(d), 1.1, 0.6],
      ]),
  ],
  [
    'Wheel of fortune',
    'Clatters past its pins and slows down',
    run(pace(24, 0.035, 1.14), (d) =>
      series([
        [contact(d, { hz: 520, ring: 0.03, bright: 0.7 }), 0],
        [contact(d, { hz: 1900, ring: 0.008 }), 0.003, 0.5],
      ]),
    ),
  ],
  [
    'Beads of an abacus',
    'Wood on wood, five at once',
    run([0, 0.03, 0.055, 0.085, 0.105, 0.42, 0.45, 0.48], (d) =>
      contact(d, { hz: d.in(780, 980), ring: 0.03, spread: 1.55, bright: 0.62, tick: 0.3 }),
    ),
  ],
  [
    'Three, two, one, go',
    'Three low beeps and a high one',
    (d) =>
      series(
        [0, 1, 2, 3].map((n) => [
          both(blip(n < 3 ? 523 : 1046, n < 3 ? 0.16 : 0.5, square), 'low', 4200),
          n * 0.6,
          0.9,
        ]),
      ),
  ],
  [
    'Board of flaps turning',
    'Letters of a station fall into place',
    run(pace(30, 0.03, 1.045), (d) => mix(0.05, [flap(d, d.in(420, 640), 0.012)])),
  ],
  [
    'Score climbing',
    'Bright steps up a scale',
    run(even(12, 0.07), (d, n) =>
      blip(520 * 2 ** ([0, 2, 4, 5, 7, 9, 11][n % 7] / 12 + Math.floor(n / 7)), 0.09, square),
    ),
  ],
  [
    'Geiger counter',
    'Irregular clicks that thicken',
    (d) =>
      scatter(
        1.7,
        d,
        (t) => 6 + 70 * (t / 1.7) ** 2,
        0.8,
        () => contact(d, { hz: 2100, ring: 0.005, tick: 1.2 }),
      ),
  ],
  [
    'Grandfather clock',
    'A slow, deep tick in a hall',
    (d) =>
      roomy(
        run([0, 0.75, 1.5], (e, n) =>
          contact(e, { hz: n % 2 ? 330 : 410, ring: 0.07, low: 0.7, count: 14 }),
        )(d),
        1.1,
        0.35,
      ),
  ],
  [
    'Money counter',
    'Notes that rush through rollers',
    (d) =>
      put(
        run(even(46, 0.024), (e) => flap(e, e.in(560, 760), 0.01))(d),
        shape(
          mix(1.2, [hiss(d, 1.2, 1, 'band', 1500, 0.8), 0.5], [tone(1.2, 190, saw(6)), 0.12]),
          (t) => Math.min(1, t * 15, (1.2 - t) * 12),
        ),
      ),
  ],
  [
    'Ratchet wound up',
    'Steel teeth, one by one',
    run(pace(13, 0.1, 0.95), (d) =>
      contact(d, { hz: 1150, ring: 0.045, count: 16, bright: 0.9, spread: 1.2 }),
    ),
  ],
  [
    'Dice rolled',
    'Two dice that come to rest',
    (d) =>
      run([0, 0.05, 0.11, 0.15, 0.24, 0.31, 0.35, 0.42, 0.46, 0.49, 0.51], (e, n, at) =>
        contact(e, { hz: e.in(900, 1500), ring: 0.025, spread: 1.4, low: 0.5 * (1 - at) }),
      )(d),
  ],
  [
    'Progress in soft drops',
    'Eight drops, each a bit higher',
    run(even(8, 0.13), (d, n) => bubble({ hz: 330 * 2 ** (n / 9), length: 0.08, snap: 0.15 })(d)),
  ],
  [
    'Metronome',
    'Wooden, with an accent on one',
    run(even(4, 0.5), (d, n) =>
      contact(d, { hz: n ? 760 : 1080, ring: 0.045, spread: 1.6, bright: 0.6 }),
    ),
  ],
  [
    'Digits rattling',
    'A mechanical counter at full speed',
    run(even(48, 0.021), (d, n) =>
      contact(d, { hz: n % 10 ? 1250 : 620, ring: n % 10 ? 0.007 : 0.03 }),
    ),
  ],
  [
    'Pulse of a patient',
    'A monitor in a ward',
    run([0, 0.85, 1.7], () =>
      roomy(
        blip(980, 0.12, (q) => Math.sin(2 * Math.PI * q)),
        0.4,
        0.25,
      ),
    ),
  ],
  [
    'Turnstile',
    'A bar that turns and catches',
    (d) =>
      series([
        [run(pace(7, 0.05, 0.9), tick(700, { ring: 0.03 }))(d), 0, 0.6],
        [contact(d, { hz: 230, ring: 0.12, count: 18, bright: 0.88, low: 0.9 }), 0.3],
      ]),
  ],
  [
    'Counting down quietly',
    'Low, muffled beats',
    run(even(5, 0.36), (d) =>
      both(contact(d, { hz: 150, ring: 0.09, low: 1.4, tick: 0.1 }), 'low', 600),
    ),
  ],
  [
    'Slot machine stopping',
    'Three reels, one after another',
    (d) =>
      series([
        [
          shape(run(even(40, 0.03), tick(930, { ring: 0.012 }))(d), (t) => 1 - 0.5 * (t / 1.2)),
          0,
          0.4,
        ],
        ...[0.45, 0.82, 1.2].map((at) => [
          contact(d, { hz: 280, ring: 0.08, low: 1, count: 14 }),
          at,
        ]),
      ]),
  ],
  [
    'Checked off',
    'A pencil tick and a small chime',
    (d) =>
      series([
        [rub(d, 0.09, swell(0, 0.03, 0.09, 1, 1), 3600), 0, 1.1],
        [rub(d, 0.13, swell(0, 0.09, 0.13, 1, 1), 4600), 0.1, 1.3],
        [bell(d, 2090, 0.4), 0.2, 0.3],
      ]),
  ],
  [
    'Marbles into a bowl',
    'Seven, with a ring of china',
    run([0, 0.14, 0.25, 0.41, 0.5, 0.62, 0.7], (d) =>
      mix(0.3, [bell(d, d.in(1900, 2300), 0.16), 0.7], [contact(d, { hz: 3300, ring: 0.01 }), 0.6]),
    ),
  ],
  [
    'Radar sweep',
    'One ping and its echoes',
    (d) =>
      echo(
        roomy(
          blip(1320, 0.16, (q) => Math.sin(2 * Math.PI * q)),
          0.6,
          0.3,
        ),
        0.36,
        0.42,
        { soft: 0.5, tail: 0.9 },
      ),
  ],
  [
    'Cash drawer total',
    'Keys, a crank and a bell',
    (d) =>
      series([
        [run([0, 0.12, 0.22], tick(520, { ring: 0.04, low: 0.6 }))(d), 0, 0.8],
        [run(even(9, 0.028), tick(800, { ring: 0.02, count: 14 }))(d), 0.36, 0.7],
        [bell(d, 1760, 0.9), 0.66, 0.7],
      ]),
  ],
  [
    'Tally marks',
    'Four strokes of chalk and one across',
    (d) =>
      series(
        [0, 0.2, 0.39, 0.58, 0.84].map((at, n) => [
          mix(
            0.24,
            [rub(d, n < 4 ? 0.1 : 0.22, swell(0, 0.04, n < 4 ? 0.1 : 0.22, 1, 1), 2700, 900), 1.2],
            [contact(d, { hz: 700, ring: 0.02 }), 0.6],
          ),
          at,
        ]),
      ),
  ],
  [
    'Data points appearing',
    'Tiny plinks all over the place',
    (d) =>
      run(pace(15, 0.1, 0.96), (e) => bell(e, e.pick([1046, 1318, 1568, 2093, 2637]), 0.14))(d),
  ],
  [
    'Long bar filling up',
    'A tone that climbs in steps',
    (d) =>
      run(even(22, 0.05), (e, n) => both(blip(180 * 2 ** (n / 11), 0.055, saw(6)), 'low', 2600))(d),
  ],
  [
    'Dominoes falling',
    'A long row, faster and faster',
    run(pace(34, 0.062, 0.965), (d, n, at) =>
      contact(d, { hz: 1150 + 350 * at, ring: 0.018, spread: 1.5, bright: 0.65 }),
    ),
  ],
  [
    'Lift passing floors',
    'A soft ding for each of three',
    run([0, 0.62, 1.24], (d, n) => roomy(bell(d, [880, 988, 1175][n], 0.45), 0.5, 0.2)),
  ],
  [
    'Time is up',
    'A buzzer of a sports hall',
    (d) =>
      roomy(
        drive(
          shape(mix(0.9, ...[233, 311, 349].map((hz) => [tone(0.9, hz, saw(18)), 0.4])), (t) =>
            Math.min(1, t * 90, (0.9 - t) * 50),
          ),
          2.5,
        ),
        1.2,
        0.25,
      ),
  ],
];

// What rises towards a cut, and is loudest at its end.
import {
  body,
  both,
  crush,
  drive,
  hiss,
  long,
  material,
  mix,
  piece,
  put,
  reversed,
  room,
  roomy,
  saw,
  scatter,
  shape,
  struck,
  swell,
  tone,
  vary,
  wander,
  wide,
} from '../kit.mjs';
import { recording } from '../recordings.mjs';

const up = (length, power) => (t) => (t / length) ** power;

const wind = (p) => (d) => {
  const { length, beat = 4, low = 160, times = 50, q = 1.6 } = p;
  const rise = up(length, 1.6);
  const x = hiss(
    d,
    length,
    1,
    'band',
    (t) => low * times ** rise(t),
    (t) => 0.7 + q * rise(t),
  );
  const pulse = (t) => 0.75 + 0.25 * Math.sin(2 * Math.PI * beat * t * (1 + (2 * t) / length));
  return shape(x, (t) => up(length, 2.2)(t) * pulse(t));
};

/** Many voices of one instrument that slide to a goal, each at its own pace. */
const swarm = (p) => (d) => {
  const { length, root, steps, goal = 2, wave = saw(12), voices = 9, bow = 0, open = 40 } = p;
  const out = mix(length);
  for (let n = 0; n < voices; n++) {
    const step = steps[n % steps.length] * d.around(1, 0.012);
    const end = goal * d.in(0.94, 1.06);
    const tremble = wander(d, 11);
    const voice = tone(length, (t) => root * step * end ** up(length, d.slow ?? 1.5)(t), wave, d());
    put(
      out,
      shape(voice, (t) => 1 - bow * tremble(t)),
      0,
      0.16,
      d.in(-1, 1),
    );
  }
  const x = shape(
    both(out, 'low', (t) => 200 * open ** (t / length), 1.1),
    up(length, 1.7),
  );
  return mix(length + 0.5, [x], [room(x, 1.6, { dark: 0.3, tail: 0.5 }), 0.4]);
};

/** Beats that follow each other ever faster; `one` makes a beat for a moment from 0 to 1. */
const faster = (p) => (d) => {
  const { length, gap, least = 0.03, shrink = 0.9, one, tail = 0.4 } = p;
  const out = mix(length + tail);
  for (let t = 0, wait = gap; t < length; t += wait = Math.max(least, wait * shrink))
    put(out, one(d, t / length), t, 0.15 + 0.8 * (t / length) ** 1.4, d.in(-0.6, 0.6));
  return mix(length + tail, [out], [room(out, 1.1, { tail: 0 }), 0.3]);
};

const backwards =
  (name, p = {}) =>
  (d) => {
    const { speed = 1, length = 2 } = p;
    const x = reversed(vary(recording(name), speed, length));
    return shape(x, (t) => Math.min(1, (t / long(x)) ** (p.power ?? 1)));
  };
const plate = (p) => (d) => {
  const { length, hz } = p;
  const rings = { hz, ring: length, count: 60, spread: 1.03, bright: 0.985, loose: 0.3 };
  const sides = wide(() => body(length, material(d, rings)));
  return reversed(
    mix(length, [sides, 0.1], [shape(hiss(d, length, 0, 'high', 3000), struck(length * 0.8)), 0.6]),
  );
};

export const riser = [
  ['Wind that builds up', 'From a breath to a storm in three seconds', wind({ length: 3 })],
  [
    'Strings sliding up',
    'Many bows that tremble',
    swarm({ length: 3.4, root: 98, steps: [1, 2, 3, 4, 2, 1.5], goal: 2.4, bow: 0.6 }),
  ],
  [
    'Ticks that get faster',
    'Dry, up to a rattle',
    faster({
      length: 2.8,
      gap: 0.34,
      one: (d, at) =>
        body(0.05, [
          [1500 * 2 ** at, 0.02, 1],
          [3900 * 2 ** at, 0.01, 0.7],
        ]),
    }),
  ],
  [
    'Cymbal played backwards',
    'Grows and stops dead',
    backwards('drum_cymbal_open', { length: 1.8 }),
  ],
  [
    'Choir climbing',
    'Voices that open from oo to ah',
    (d) => {
      const x = swarm({
        length: 3.2,
        root: 110,
        steps: [1, 1.5, 2, 2.5, 3],
        goal: 1.5,
        wave: saw(16),
        open: 60,
      })(d);
      const sung = [
        [350, 850],
        [700, 1250],
        [2500, 2900],
      ].map(([from, to], n) =>
        both(x, 'band', (t) => from * (to / from) ** Math.min(1, t / 3.2), 5 + n),
      );
      return mix(long(x), ...sung.map((voice, n) => [voice, [2, 1.3, 0.5][n]]));
    },
  ],
  [
    'Siren winding up',
    'A rotor that starts to howl',
    (d) => {
      const howl = (p) =>
        Math.tanh(3 * Math.sin(2 * Math.PI * p)) + 0.3 * Math.sin(6 * Math.PI * p);
      const x = tone(3.6, (t) => 60 + 620 * (1 - Math.exp(-t * 0.75)), howl);
      const air = hiss(d, 3.6, 1, 'band', (t) => 300 + 1500 * (1 - Math.exp(-t * 0.75)), 2);
      return roomy(
        shape(mix(3.6, [both(x, 'low', 2600), 0.5], [air, 0.9]), (t) => (t / 3.6) ** 0.9),
        1.2,
        0.3,
      );
    },
  ],
  [
    'Drum roll',
    'A recorded snare drum that swells',
    (d) => shape(piece(recording('drum_roll'), 0.8, 3.2), (t) => 0.06 + (t / 3.2) ** 2),
  ],
  [
    'Bells piling up',
    'More and higher, like a shower of sparks',
    (d) => {
      const x = scatter(
        2.5,
        d,
        (t) => 6 + 70 * (t / 2.5) ** 2,
        (t) => 0.15 + 0.5 * (t / 2.5) ** 1.5,
        (t) =>
          body(
            0.5,
            material(d, {
              hz: 500 * 2 ** (Math.floor(d.in(0, 5)) / 5 + (2.2 * t) / 2.5),
              ring: 0.28,
              count: 4,
              spread: 1.5,
              bright: 0.55,
              loose: 0.01,
            }),
          ),
      );
      return mix(3, [x, 0.6], [room(x, 2, { dark: 0.15, tail: 0.5 }), 0.35]);
    },
  ],
  ['Metal singing backwards', 'A big plate before it is struck', plate({ length: 2.4, hz: 210 })],
  [
    'Heartbeat racing',
    'Beats that hurry towards the cut',
    faster({
      length: 3.6,
      gap: 0.62,
      least: 0.2,
      shrink: 0.93,
      one(d) {
        const chest = shape(
          tone(0.22, (t) => 52 + 90 * Math.exp(-t * 40)),
          struck(0.2, 0.004),
        );
        const valve = shape(hiss(d, 0.12, 1, 'band', 260, 0.7), struck(0.08, 0.004));
        return mix(0.24, [chest, 0.8], [valve, 2]);
      },
    }),
    { loud: -7.5 },
  ],
  [
    'Steam under pressure',
    'Hisses until the lid shakes',
    (d) => {
      const shake = wander(d, 34);
      const jet = hiss(d, 2.6, 0, 'band', (t) => 2600 + 1900 * (t / 2.6), 1.4);
      const lid = scatter(
        2.6,
        d,
        (t) => 44 * (t / 2.6) ** 3,
        0.5,
        () =>
          body(
            0.07,
            material(d, { hz: 640, ring: 0.05, count: 7, spread: 1.3, bright: 0.85, loose: 0.15 }),
          ),
      );
      return mix(
        2.6,
        [shape(jet, (t) => (t / 2.6) ** 1.4 * (0.55 + 0.6 * shake(t) * (t / 2.6)))],
        [lid],
      );
    },
  ],
  [
    'Endless climb',
    'Seems to rise for ever',
    (d) => {
      const out = mix(4);
      for (let n = 0; n < 7; n++) {
        const place = (t) => (n + t / 1.6) % 7;
        const voice = tone(4, (t) => 55 * 2 ** place(t), saw(4), d());
        put(
          out,
          shape(voice, (t) => Math.sin((Math.PI * place(t)) / 7) ** 2 * (0.25 + (t / 4) ** 1.6)),
          0,
          0.3,
          d.in(-0.8, 0.8),
        );
      }
      return roomy(out, 1.2, 0.3);
    },
  ],
  [
    'Engine revving up',
    'A motor pushed to its limit',
    (d) => {
      const shake = wander(d, 60);
      const pace = (t) => (34 + 130 * (t / 2.4) ** 1.3) * (0.97 + 0.06 * shake(t));
      const fire = tone(
        2.4,
        pace,
        (p) => Math.exp(-p * 9) * 2 - 0.25 + 0.5 * Math.exp(-((p + 0.53) % 1) * 12),
      );
      const pipes = both(
        mix(2.4, [fire, 1, 0, -0.2], [hiss(d, 2.4, 1), 0.25]),
        'low',
        (t) => 500 + 2600 * (t / 2.4),
      );
      return drive(
        shape(pipes, (t) => 0.3 + 0.9 * (t / 2.4)),
        2,
      );
    },
  ],
  [
    'Glass rubbed louder and louder',
    'A wet finger on the rim',
    (d) =>
      shape(
        vary(recording('ambi_glass_rub'), (t) => 0.8 + 0.3 * (t / 2.6), 2.6),
        (t) => 0.05 + (t / 2.6) ** 1.5,
      ),
  ],
  [
    'Swarm of insects coming near',
    'Buzzes from all sides',
    swarm({
      length: 2.6,
      root: 190,
      steps: [1, 1.04, 1.09, 0.95, 0.91, 2.03, 1.98],
      goal: 1.35,
      voices: 14,
      bow: 0.9,
      wave: saw(22),
      open: 35,
    }),
  ],
  [
    'Quick lift',
    'Rises in one second, for zooms',
    (d) => {
      const x = wind({ length: 1.05, low: 240, times: 30, beat: 9 })(d);
      const sing = tone(1.05, (t) => 170 * 2 ** (2.3 * (t / 1.05) ** 1.4), saw(7));
      return mix(
        1.3,
        [x],
        [shape(sing, (t) => 0.16 * (t / 1.05) ** 2)],
        [room(x, 0.8, { tail: 0.2 }), 0.3],
      );
    },
  ],
  [
    'Piano running backwards',
    'A chord drawn back into the keys',
    backwards('ambi_piano', { length: 2.6, power: 0.6 }),
  ],
  [
    'Old film projector starting',
    'Rattles until it runs',
    faster({
      length: 2.4,
      gap: 0.22,
      least: 0.042,
      shrink: 0.91,
      one: (d) =>
        mix(
          0.06,
          [
            body(
              0.06,
              material(d, {
                hz: 420,
                ring: 0.03,
                count: 9,
                spread: 1.25,
                bright: 0.85,
                loose: 0.1,
              }),
            ),
            0.7,
          ],
          [shape(hiss(d, 0.03, 1, 'band', 2600, 0.8), struck(0.02)), 0.8],
        ),
    }),
  ],
  [
    'Radio searching upwards',
    'Whistles between the stations',
    (d) => {
      const drift = wander(d, 3);
      const whistle = tone(
        2.8,
        (t) => 260 + 3400 * Math.abs(((t * 0.9 + drift(t) * 0.4) % 1) - 0.25) * (0.4 + t / 2.8),
      );
      const ether = hiss(d, 2.8, 1, 'band', (t) => 800 + 2400 * drift(t), 1.2);
      return crush(
        shape(mix(2.8, [whistle, 0.3], [ether, 1.1]), (t) => 0.15 + 0.85 * (t / 2.8) ** 1.5),
        16000,
        90,
      );
    },
  ],
  [
    'Water about to boil',
    'Bubbles, more and more',
    (d) => {
      const bubbles = scatter(
        2.8,
        d,
        (t) => 8 + 240 * (t / 2.8) ** 2.2,
        (t) => (0.2 + 0.8 * (t / 2.8)) * d.in(0.3, 1),
        (t) => {
          const hz = d.log(170, 900) * (1 + t / 4);
          return shape(
            tone(14 / hz, (s) => hz * (1 + s * hz * 0.05)),
            swell(0, 2 / hz, 14 / hz, 1, 2),
          );
        },
      );
      return mix(2.8, [bubbles], [shape(hiss(d, 2.8, 2, 'low', 600), (t) => 0.8 * (t / 2.8) ** 3)]);
    },
  ],
];

// Machines and currents that are switched on, run, and die away.
import {
  after,
  body,
  both,
  drive,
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
  wander,
  wide,
} from '../kit.mjs';

/** A rotor: speed over time, with its coils, its air and its imbalance. */
const motor = (p) => (d) => {
  const { length, speed, coils = 7, loud = () => 1, air = 0.5, rough = 0.03 } = p;
  const shake = wander(d, 27);
  const turn = (t) => speed(t) * (1 + rough * (shake(t) - 0.5));
  const hum = tone(length, turn, saw(9));
  const whine = tone(
    length,
    (t) => turn(t) * coils,
    (q) => Math.sin(2 * Math.PI * q) + 0.4 * Math.sin(4 * Math.PI * q),
  );
  const second = tone(length, (t) => turn(t) * coils * 1.013 + 3);
  const wind = hiss(d, length, 1, 'band', (t) => 200 + turn(t) * coils * 1.4, 0.9);
  const x = mix(length, [hum, 0.6], [whine, 0.16, 0, -0.5], [second, 0.16, 0, 0.5], [wind, air]);
  return roomy(drive(shape(x, loud), 1.6), 0.9, 0.2, { dark: 0.5 });
};

/** Sparks on a wire: bursts of buzz and tiny bangs. */
export const sparks = (p) => (d) => {
  const { length, many = 24, buzz = 100 } = p;
  const jump = wander(d, 17);
  const arc = tone(length, buzz, (q) => (q < 0.12 ? 1 : q > 0.5 && q < 0.62 ? -1 : 0));
  const hot = mix(length, [both(mix(length, [arc], [hiss(d, length, 0), 0.5]), 'high', 900), 1]);
  const on = shape(hot, (t) => (jump(t) > 0.55 ? 1 : 0.04) * Math.min(1, 9 * (length - t)));
  const bangs = scatter(
    length,
    d,
    many,
    () => d.in(0.3, 1.3),
    () => shape(hiss(d, 0.03, 0, 'high', 1500), struck(0.018, 0.0003)),
  );
  return mix(length, [on, 0.8], [bangs]);
};

const click = (d, hz = 1900, ring = 0.012) =>
  mix(
    0.08,
    [body(0.08, material(d, { hz, ring, count: 8, spread: 1.2, bright: 0.85, loose: 0.1 }))],
    [shape(hiss(d, 0.01, 0), struck(0.005, 0.0002)), 0.8],
  );

/** Energy that gathers: voices that climb towards one chord while grains gather speed. */
const charge = (p) => (d) => {
  const { length, from = 90, to = 720, end = 0.3 } = p;
  const rise = (t) => Math.min(1, t / length) ** 1.8;
  const out = mix(length + end);
  const total = length + end;
  const fade = (t) => Math.min(1, (total - t) / end);
  for (const [n, part] of [1, 1.5, 2.01, 3.02].entries()) {
    const beat = (t) => 0.6 + 0.4 * Math.sin(2 * Math.PI * (5 + 22 * rise(t)) * t + n);
    for (const side of [-1, 1]) {
      const shake = wander(d, 30);
      const hz = (t) => from * part * (to / from) ** rise(t) * (1 + 0.008 * side + 0.02 * shake(t));
      const voice = tone(total, hz, saw(6), d());
      put(
        out,
        shape(voice, (t) => 0.15 * beat(t) * (0.15 + rise(t)) * fade(t)),
        0,
        1,
        0.7 * side,
      );
    }
  }
  const heat = hiss(d, total, 1, 'band', (t) => 3 * from * (to / from) ** rise(t), 1.2);
  put(
    out,
    shape(heat, (t) => 0.5 * rise(t) * fade(t)),
  );
  const grains = scatter(
    length,
    d,
    (t) => 10 + 160 * rise(t),
    (t) => 0.35 * rise(t),
    (t) => body(0.02, [[d.log(900, 3000) * (1 + 2 * rise(t)), 0.012, 1]]),
  );
  return roomy(put(out, grains), 1.1, 0.3, { dark: 0.3 });
};

/** A tone that loses its strength: sinks, stumbles and stops. */
const dying = (p) => (d) => {
  const { length, from = 220, to = 30, stumble = 0, tops = 10 } = p;
  const weak = wander(d, 13);
  const fall = (t) => (t / length) ** 0.8;
  const x = wide((c) =>
    tone(
      length,
      (t) => from * (1 + 0.004 * c) * (to / from) ** fall(t) * (1 - stumble * 0.3 * weak(t)),
      saw(tops),
    ),
  );
  const dim = both(x, 'low', (t) => 300 + 5200 * Math.exp((-4 * t) / length), 1.2);
  return roomy(
    shape(dim, (t) => (1 - t / length) ** 0.6 * (1 - stumble * (weak(t) > 0.6 ? 0.85 : 0))),
    0.9,
    0.25,
    { dark: 0.6 },
  );
};

const beam = (p) => (d) => {
  const { length, hz, wobble = 6 } = p;
  const x = mix(length);
  for (const [part, side] of [
    [1, -0.7],
    [1.007, 0.7],
    [2.003, 0.5],
    [3.98, -0.5],
  ])
    put(
      x,
      tone(
        length,
        (t) => hz * part * (1 + 0.012 * Math.sin(2 * Math.PI * wobble * t)),
        saw(5),
        d(),
      ),
      0,
      0.3 / part,
      side,
    );
  const field = hiss(
    d,
    length,
    1,
    'band',
    (t) => hz * 6 * (1 + 0.3 * Math.sin(2 * Math.PI * wobble * t)),
    3,
  );
  return shape(mix(length, [x], [field, 0.7]), swell(0, length * 0.2, length, 0.7, 1.4));
};

export const power = [
  [
    'Warm light coming on',
    'Hums up softly, like the first sun',
    (d) => {
      const x = charge({ length: 1.3, from: 110, to: 330, end: 0.5 })(d);
      return both(x, 'low', (t) => 350 + 3000 * Math.min(1, t / 1.3) ** 2);
    },
  ],
  [
    'Main switch thrown',
    'A heavy lever and a hum',
    (d) => {
      const lever = mix(
        0.5,
        [click(d, 240, 0.09), 1.2],
        [click(d, 1400, 0.02), 0.8, 0.03],
        [
          shape(
            tone(0.3, (t) => 62 + 60 * Math.exp(-t * 40)),
            struck(0.25, 0.002),
          ),
          1,
        ],
      );
      return series([
        [lever, 0],
        [shape(tone(1.2, 100, saw(8)), swell(0, 0.1, 1.2, 1, 1.5)), 0.06, 0.28],
      ]);
    },
    { loud: -9 },
  ],
  [
    'Turbine starting',
    'From a standstill to a whine',
    motor({
      length: 3.2,
      speed: (t) => 12 + 92 * (1 - Math.exp(-t * 1.1)),
      coils: 13,
      loud: (t) => Math.min(1, t / 1.4) * Math.min(1, (3.2 - t) * 2),
    }),
  ],
  ['Sparks on a wire', 'A loose contact that bites', sparks({ length: 0.9 })],
  ['Energy gathering', 'Ends in a bright chord', charge({ length: 1.7 })],
  [
    'Everything goes dark',
    'A switch, then all machines sink',
    after([(d) => click(d, 700, 0.03), 0, 0.7], [dying({ length: 1.7, from: 130, to: 26 }), 0.03]),
  ],
  [
    'Neon tube flickering on',
    'Starts three times, then buzzes',
    (d) => {
      const buzz = both(
        tone(1.5, 100, (q) => (q < 0.5 ? 1 : -1) * Math.exp(-3 * (q % 0.5))),
        'high',
        500,
      );
      const lit = (t) =>
        [0.02, 0.2, 0.31, 0.62].some((at) => t > at && t < at + 0.05) || t > 0.78 ? 1 : 0;
      const pings = [0.02, 0.2, 0.31, 0.62, 0.78].map((at) => [
        body(0.2, material(d, { hz: 2100, ring: 0.1, count: 6, spread: 1.15, bright: 0.8 })),
        at,
        0.4,
      ]);
      return put(
        series(pings, 0.6),
        shape(buzz, (t) => 0.35 * lit(t) * Math.min(1, (1.5 - t) * 3)),
      );
    },
  ],
  [
    'Electric drill',
    'Two short pulls of the trigger',
    (d) => {
      const pull = (length) =>
        motor({
          length,
          speed: (t) =>
            230 * Math.min(1, t * 9) * (t > length - 0.15 ? (length - t) / 0.15 : 1) + 20,
          coils: 5,
          rough: 0.12,
          air: 0.8,
          loud: (t) => Math.min(1, t * 20, (length - t) * 9),
        })(d);
      return series([
        [pull(0.5), 0],
        [pull(0.8), 0.6],
      ]);
    },
  ],
  [
    'Old computer starting up',
    'Fan, disk and a beep',
    (d) => {
      const fan = motor({
        length: 2.6,
        speed: (t) => 20 + 75 * (1 - Math.exp(-t * 2)),
        coils: 3,
        air: 1.6,
        loud: (t) => 0.5 * Math.min(1, t * 2, (2.6 - t) * 2),
      })(d);
      const disk = scatter(1.1, d, 34, 0.35, () => click(d, d.log(500, 1100), 0.01));
      const beep = shape(
        tone(0.17, 980, (q) => (q < 0.5 ? 0.4 : -0.4)),
        (t) => Math.min(1, t * 300, (0.17 - t) * 300),
      );
      return put(put(fan, disk, 1.1), both(beep, 'low', 3500), 0.75, 0.5);
    },
  ],
  ['Force field humming', 'A wall of energy, near', beam({ length: 1.8, hz: 92 })],
  [
    'Starter that fails',
    'Coughs four times and gives up',
    (d) => {
      const turn = (n) =>
        motor({
          length: 0.24,
          speed: (t) => (60 - 7 * n) * (1 - 1.5 * t),
          coils: 4,
          rough: 0.4,
          loud: swell(0, 0.06, 0.24, 0.7, 1),
        })(d);
      return series([0, 1, 2, 3].map((n) => [turn(n), n * (0.27 + 0.03 * n), 1 - 0.12 * n]));
    },
  ],
  [
    'Laser warming up',
    'Thin and high, trembles at the end',
    charge({ length: 1.2, from: 420, to: 3100, end: 0.12 }),
  ],
  [
    'Machine winding down',
    'Falls from a whine to a murmur',
    motor({
      length: 1.5,
      speed: (t) => 8 + 105 * Math.exp(-t * 2.6),
      coils: 9,
      loud: (t) => Math.min(1, t * 60) * (1 - t / 1.5) ** 0.7,
    }),
  ],
  [
    'Battery running empty',
    'Stumbles as it sinks',
    dying({ length: 1.6, from: 340, to: 70, stumble: 1, tops: 4 }),
  ],
  [
    'Transformer humming',
    'A deep mains hum with a rattle',
    (d) => {
      const iron = tone(
        2,
        50,
        (q) =>
          Math.sin(4 * Math.PI * q) +
          0.5 * Math.sin(8 * Math.PI * q + 1) +
          0.3 * Math.sin(12 * Math.PI * q) +
          0.15 * Math.sin(28 * Math.PI * q),
      );
      const loose = scatter(2, d, 100, 0.16, () =>
        body(0.02, [
          [d.around(830, 0.05), 0.012, 1],
          [2300, 0.006, 0.5],
        ]),
      );
      return shape(mix(2, [iron, 0.5], [loose]), (t) => Math.min(1, t * 3, (2 - t) * 3));
    },
  ],
  [
    'Defibrillator',
    'Charges, then discharges',
    after(
      [charge({ length: 0.9, from: 300, to: 1500, end: 0.05 }), 0, 0.6],
      [sparks({ length: 0.14, many: 90 }), 1.05],
      [
        (d) =>
          shape(
            tone(0.25, (t) => 55 + 90 * Math.exp(-t * 40)),
            struck(0.22, 0.002),
          ),
        1.05,
        1.2,
      ],
    ),
    { loud: -9.5 },
  ],
  [
    'Reactor shutting down',
    'A long fall into the depths',
    (d) => {
      const x = dying({ length: 2.8, from: 190, to: 22, tops: 16 })(d);
      return put(
        x,
        motor({
          length: 2.6,
          speed: (t) => 70 * Math.exp(-t * 1.2) + 6,
          coils: 17,
          loud: (t) => (1 - t / 2.6) ** 1.5,
        })(d),
        0,
        0.5,
      );
    },
  ],
  [
    'Servo arm moving',
    'Whirrs, stops, whirrs back',
    (d) => {
      const go = (length, hz) =>
        motor({
          length,
          speed: () => hz,
          coils: 6,
          rough: 0.08,
          air: 0.3,
          loud: (t) => Math.min(1, t * 50, (length - t) * 50),
        })(d);
      return series([
        [go(0.28, 95), 0],
        [click(d, 1200), 0.28, 0.6],
        [go(0.36, 78), 0.46],
        [click(d, 1000), 0.82, 0.6],
      ]);
    },
  ],
  [
    'Lightning between two coils',
    'Climbs up and snaps',
    (d) => {
      const arc = tone(
        1.1,
        (t) => 70 + 130 * t,
        (q) => (q < 0.2 ? 1 - q * 5 : 0),
      );
      const hot = both(
        mix(1.1, [arc], [hiss(d, 1.1, 0), 0.25]),
        'band',
        (t) => 900 + 2600 * t,
        0.7,
      );
      return series([
        [shape(hot, (t) => 0.3 + 0.7 * t), 0],
        [shape(hiss(d, 0.12, 0, 'high', 500), struck(0.08, 0.0003)), 1.08, 1.6],
      ]);
    },
    { loud: -10.5 },
  ],
  [
    'Phone put on its charger',
    'A tap and two soft tones',
    (d) => {
      const note = (hz) =>
        shape(
          tone(0.5, hz, (q) => Math.sin(2 * Math.PI * q) + 0.2 * Math.sin(4 * Math.PI * q)),
          struck(0.45, 0.012),
        );
      return roomy(
        series([
          [click(d, 800, 0.02), 0, 0.5],
          [note(392), 0.12, 0.6],
          [note(587), 0.24, 0.6],
        ]),
        0.6,
        0.2,
      );
    },
  ],
];

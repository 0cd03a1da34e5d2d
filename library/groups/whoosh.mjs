// Air that something moves, and other things that pass by or rush up.
import {
  after,
  body,
  both,
  drive,
  echo,
  filter,
  hiss,
  material,
  mix,
  noise,
  pass,
  put,
  reversed,
  room,
  roomy,
  saw,
  scatter,
  shape,
  struck,
  sweep,
  swell,
  tone,
  wander,
  wide,
} from '../kit.mjs';

/**
 * Air that something pushes aside: a band that moves with the swell and ends softly above, its bright edge,
 * sheen, and the weight below it. Recordings are fullest between 250 Hz and 2 kHz, and so is this.
 */
export function air(d, p) {
  const { length, peak, low = 180, high, weight = 0.3, sheen = 0.2, rough = 0.5, q = 0.8 } = p;
  const { sharp = 2.4, fall = sharp * 1.15, hiss: bright = 5200 } = p;
  const loud = swell(0, peak, length, sharp, fall);
  const centre = (t) => low * (high / low) ** (loud(t) ** 0.6 * (t > peak ? 0.92 : 1));
  const gusts = wander(d, d.in(9, 22));
  const layer = (x, how, at) => [
    shape(x, (t) => how * at(t) * (1 - rough + rough * 1.6 * gusts(t))),
  ];
  const core = both(hiss(d, length, 1, 'band', centre, q), 'low', (t) => 3 * centre(t));
  const edge = hiss(d, length, 1, 'band', (t) => centre(t) * 2.4, 1.5);
  const top = both(hiss(d, length, 0, 'high', bright), 'low', 11000);
  const below = hiss(d, length, 1, 'band', (t) => Math.max(130, 0.42 * centre(t)), 0.9);
  const ground = hiss(d, length, 2, 'low', 170);
  return mix(
    length,
    layer(core, 1.2, loud),
    layer(edge, 0.35, loud),
    layer(top, sheen, (t) => loud(t) ** 2.2),
    layer(below, 0.3 + weight, (t) => loud(t) ** 0.8),
    layer(ground, Math.max(0, weight - 0.4), (t) => loud(t) ** 0.8),
  );
}

/** Lets a sound fly past from one side to the other, nearest at `peak`. */
export function fly(d, x, peak, speed = 4, from = d.pick([-1, 1])) {
  const floor = (t) => 0.0006 + 0.0035 * Math.abs(Math.tanh((t - peak) * speed));
  return pass(sweep(x, floor, 0.6), (t) => from * Math.tanh((peak - t) * speed));
}

/** Air that passes from one side to the other. */
export const passing = (p) => (d) => fly(d, air(d, p), p.peak, p.speed, p.side);

const soft = (p) => (d) => fly(d, air(d, { sheen: 0.08, rough: 0.3, ...p }), p.peak, p.speed ?? 3);

export const cloth = (p) => (d) => {
  const { length, peak, beat = 60, size = 1 } = p;
  const near = swell(0, peak, length);
  const flaps = scatter(
    length,
    d,
    beat,
    (t) => 0.9 * near(t),
    () => {
      const one = d.in(0.01, 0.035) * size;
      const cloth = filter(noise(one, d, 1), 'band', d.log(260, 1700) / size, 1);
      return shape(cloth, swell(0, one * 0.15, one));
    },
  );
  return fly(d, put(air(d, { rough: 0.8, weight: 0.5, low: 260, ...p }), flaps), peak, 6);
};

/** Something big and near: air, a hum that falls as it passes, and a dull room. */
export const heavy = (p) => (d) => {
  const { length, peak, hz = 70, hum = 0.25, back = 0.22 } = p;
  const near = swell(0, peak, length, 3, 3);
  const x = air(d, { low: 70, weight: 1.1, sheen: 0.05, sharp: 2.8, ...p });
  const fallen = tone(length, (t) => hz * (1 - 0.28 * Math.tanh((t - peak) * 5)), saw(6));
  put(
    x,
    shape(fallen, (t) => hum * near(t)),
  );
  return roomy(drive(fly(d, x, peak, 3), 1.4), 1.1, back, { dark: 0.7 });
};

/** Goes round the listener, faster and faster or slower and slower. */
export const spin = (p) => (d) => {
  const { length, turns, gain = 0.35, deep = 0.8 } = p;
  const x = air(d, { peak: length / 2, rough: 0.2, low: 220, sharp: 1.4, ...p });
  const turn = (t) => Math.sin(2 * Math.PI * turns * (t / length) * (1 + gain * (t / length)));
  const near = shape(x, (t) => 1 - deep + deep * (0.5 + 0.5 * turn(t)) ** 2);
  return pass(
    sweep(near, (t) => 0.001 + 0.0012 * (1 + turn(t)), 0.7),
    (t) => 0.85 * turn(t + 0.04),
  );
};

/** Comes straight at you, stops near `peak`, with a room that runs backwards in front of it. */
export const rush = (p) => (d) => {
  const { length, peak, back = 0.4 } = p;
  const x = air(d, { low: 150, sharp: 2.2, sheen: 0.4, fall: 1.2, ...p });
  const before = reversed(room(reversed(x), 0.9, { dark: 0.3 })).map((c) => c.slice(-x[0].length));
  const both = mix(length, [x], [before, back]);
  return sweep(both, (t) => 0.0004 + 0.006 * Math.max(0, 1 - t / peak) ** 1.5, 0.6);
};

/** Starts near and flies off: darker, narrower, with the room taking over. */
export const away = (p) => (d) => {
  const { length, peak } = p;
  const x = air(d, { low: 160, sharp: 1.6, fall: 2.6, ...p });
  const far = filter(x[0], 'low', (t) => 14000 * Math.exp((-2.6 * Math.max(0, t - peak)) / length));
  const other = filter(
    x[1],
    'low',
    (t) => 14000 * Math.exp((-2.6 * Math.max(0, t - peak)) / length),
  );
  const gone = sweep([far, other], (t) => 0.0005 + 0.005 * Math.max(0, t - peak), 0.65);
  return roomy(gone, p.room ?? 1.6, 0.45, { dark: 0.5, wait: 0.02 });
};

/** A flame that flares: a torn low roar, spits, and crackle. */
const fire = (p) => (d) => {
  const { length, peak, crack = 70, high = 900 } = p;
  const flare = swell(0, peak, length, 1.5, 1.5);
  const tongues = [wander(d, 24), wander(d, 31)];
  const roar = [0, 1].map((c) =>
    shape(
      filter(noise(length, d, 2), 'low', (t) => 120 + high * flare(t) * (0.3 + tongues[c](t)), 1.1),
      (t) => 2.4 * flare(t) * (0.15 + 1.3 * tongues[c](t) ** 2),
    ),
  );
  const breath = shape(
    wide(() => filter(noise(length, d, 1), 'band', 2300, 0.5)),
    (t) => 0.3 * flare(t) ** 2 * tongues[0](t),
  );
  const spits = scatter(
    length,
    d,
    (t) => 4 + crack * flare(t),
    (t) => d() ** 3 * (0.2 + flare(t)),
    () =>
      body(0.02, [
        [d.log(900, 6000), d.in(0.002, 0.008), 1],
        [d.log(300, 900), 0.006, 0.7],
      ]),
  );
  return pass(
    mix(length, [roar], [breath], [spits, 1.1]),
    (t) => (p.side ?? 0) * Math.tanh((t - peak) * 4),
  );
};

/** Air in a pipe: an echo far below 20 ms, whose length moves. */
export const tunnel = (p) => (d) => {
  const { length, from = 0.012, to = 0.004, back = 0.82 } = p;
  const x = air(d, { low: 200, sharp: 1.8, rough: 0.4, ...p });
  const pipe = (side) => (t) => from * (to / from) ** (t / length) * side;
  const hollow = [
    echo(x[0], pipe(1), back, { tail: 0.15 }),
    echo(x[1], pipe(1.07), back, { tail: 0.15 }),
  ];
  return roomy(hollow, 1.4, 0.3, { dark: 0.55 });
};

/** An engine in the sky: broad noise with a whine that falls by a fifth while it passes. */
const jet = (p) => (d) => {
  const { length, peak, whine = 1900 } = p;
  const fall = (t) => 1 - 0.2 * Math.tanh((t - peak) * 2.4);
  const near = swell(0, peak, length, 2.6, 1.8);
  const x = air(d, { low: 140, weight: 0.9, sheen: 0.3, sharp: 2.2, ...p });
  for (const [part, loud] of [
    [1, 0.05],
    [1.31, 0.035],
    [2.02, 0.02],
  ]) {
    const shake = wander(d, 40);
    put(
      x,
      shape(
        tone(length, (t) => whine * part * fall(t) * (1 + 0.02 * shake(t))),
        (t) => loud * near(t),
      ),
    );
  }
  const thunder = shape(
    wide(() => filter(noise(length, d, 2), 'low', (t) => 260 * fall(t))),
    (t) => 1.6 * near(t) ** 0.7 * (t > peak ? 1 : 0.5),
  );
  return roomy(fly(d, mix(length, [x], [thunder]), peak, 2), 1.8, 0.25, { dark: 0.8 });
};

/** Light that opens: breath of high air with a cloud of tiny bells far behind. */
export const glow = (p) => (d) => {
  const { length, peak, hz = 700 } = p;
  const near = swell(0, peak, length, 1.6, 1.6);
  const x = air(d, {
    low: 500,
    sheen: 0.45,
    weight: 0.15,
    rough: 0.25,
    sharp: 1.7,
    hiss: 7000,
    ...p,
  });
  const bells = scatter(
    length,
    d,
    (t) => 8 + 60 * near(t),
    (t) => 0.16 * near(t),
    () =>
      body(
        0.7,
        material(d, {
          hz: hz * d.pick([1, 1.25, 1.5, 2, 2.5, 3]),
          ring: 0.6,
          count: 3,
          spread: 1.5,
          bright: 0.4,
          loose: 0.006,
        }),
      ),
  );
  return roomy(mix(length + 0.4, [x], [room(bells, 2.2, { dark: 0.2 }), 0.9]), 1.2, 0.25);
};

/** Wind in a gap: two narrow whistles that wander. */
const ghost = (p) => (d) => {
  const { length, peak, hz = 620, q = 22 } = p;
  const near = swell(0, peak, length, 1.2, 1.4);
  const x = air(d, { low: 160, high: 500, rough: 0.6, sheen: 0.03, ...p });
  for (const [part, loud, side] of [
    [1, 1.5, -0.5],
    [1.52, 0.9, 0.6],
    [2.3, 0.35, 0],
  ]) {
    const line = wander(d, 2.4);
    const whistle = filter(
      noise(length, d, 1),
      'band',
      (t) => hz * part * (0.7 + 0.5 * line(t) + 0.35 * near(t)),
      q,
    );
    put(
      x,
      shape(whistle, (t) => 5 * loud * near(t) * (0.3 + line(t))),
      0,
      1.6,
      side,
    );
  }
  return roomy(x, 1.8, 0.35, { dark: 0.4 });
};

/** A wave that breaks: bubbles in bunches under a wide hiss. */
const wave = (p) => (d) => {
  const { length, peak } = p;
  const near = swell(0, peak, length, 2, 1.3);
  const drops = scatter(
    length,
    d,
    (t) => 260 * near(t),
    (t) => 0.5 * near(t) * d(),
    () => {
      const hz = d.log(350, 2600);
      const one = 16 / hz;
      return shape(
        tone(one, (t) => hz * (1 + (0.4 * t) / one)),
        swell(0, one * 0.1, one, 1, 2),
      );
    },
  );
  const foam = air(d, {
    low: 240,
    rough: 0.35,
    weight: 0.6,
    sheen: 0.5,
    sharp: 1.6,
    fall: 1.2,
    ...p,
  });
  return mix(length, [foam], [drops, 0.8]);
};
export const whoosh = [
  [
    'Soft gust of air',
    'Round and calm, for quiet cuts',
    soft({ length: 1.1, peak: 0.5, high: 1100 }),
  ],
  [
    'Cape swung around',
    'Heavy cloth that flaps as it passes',
    cloth({ length: 0.8, peak: 0.34, high: 1500, size: 1.5 }),
  ],
  [
    'Rush through a narrow gap',
    'Quick and hollow, loudest at its end',
    tunnel({ length: 0.75, peak: 0.56, high: 3600, from: 0.009, to: 0.0018 }),
  ],
  [
    'Large object gliding past',
    'Low, with a hum that falls',
    heavy({ length: 2, peak: 0.95, high: 420, hz: 62 }),
  ],
  [
    'Push of air',
    'A firm shove from the side, for pictures that push each other away',
    (d) =>
      fly(
        d,
        air(d, { length: 0.95, peak: 0.47, low: 130, high: 1900, weight: 0.9, rough: 0.45 }),
        0.47,
        5,
        -1,
      ),
    { facts: [4.049, 0.66, 0.19, 1.135, -8.6] },
  ],
  [
    'Flag flapping past',
    'Light cloth in quick beats',
    cloth({ length: 1.1, peak: 0.6, high: 3400, beat: 34, size: 0.7, rough: 0.95 }),
  ],
  [
    'Slow swell of wind',
    'Rises and sinks like a breath',
    soft({ length: 2.8, peak: 1.3, high: 700, sharp: 1.7, rough: 0.55 }),
  ],
  [
    'Dark, slow whoosh',
    'Almost only depth, for fades to black',
    heavy({ length: 2.4, peak: 1, high: 210, hz: 44, hum: 0.5, back: 0.4 }),
  ],
  [
    'Rotor passing overhead',
    'Blades that chop the air',
    (d) => {
      const chop = (t) => Math.max(0, Math.sin(2 * Math.PI * 13 * t)) ** 3;
      const x = air(d, {
        length: 2.2,
        peak: 1.05,
        low: 90,
        high: 650,
        weight: 1.4,
        rough: 0.2,
        sharp: 1.6,
      });
      return fly(
        d,
        drive(
          shape(x, (t) => 0.12 + 1.2 * chop(t)),
          1.5,
        ),
        1.05,
        2,
      );
    },
  ],
  [
    'Jet flying over',
    'A whine that falls, and thunder behind it',
    jet({ length: 3.2, peak: 1.2, high: 2600 }),
  ],
  [
    'Flame flaring up',
    'A burst of fire with sparks',
    fire({ length: 1.2, peak: 0.35, high: 1500, crack: 120 }),
  ],
  [
    'Breath of warm air',
    'Barely there, very soft',
    soft({
      length: 1.5,
      peak: 0.6,
      low: 300,
      high: 1900,
      sharp: 1.4,
      rough: 0.15,
      weight: 0.05,
      q: 0.5,
    }),
  ],
  [
    'Silky sweep',
    'Smooth and even, for wipes',
    soft({
      length: 0.85,
      peak: 0.42,
      low: 700,
      high: 3800,
      weight: 0.05,
      rough: 0.1,
      sheen: 0.3,
      sharp: 1.6,
    }),
  ],
  ['Wave breaking', 'Water that rolls in with foam', wave({ length: 2.3, peak: 0.9, high: 2400 })],
  [
    'Truck passing close',
    'Engine, tyres and wind',
    (d) => {
      const x = air(d, {
        length: 1.9,
        peak: 0.8,
        low: 120,
        high: 900,
        weight: 1.2,
        rough: 0.6,
        sharp: 2,
      });
      const fall = (t) => 1 - 0.16 * Math.tanh((t - 0.8) * 6);
      const engine = tone(
        1.9,
        (t) => 47 * fall(t),
        (p) =>
          Math.tanh(4 * Math.sin(2 * Math.PI * p)) * (0.6 + 0.4 * Math.sin(4 * Math.PI * p + 1)),
      );
      put(
        x,
        shape(filter(engine, 'low', 700), (t) => 0.5 * swell(0, 0.8, 1.9, 2, 2)(t)),
      );
      const tyres = filter(noise(1.9, d, 1), 'band', (t) => 1250 * fall(t), 3);
      return fly(
        d,
        put(
          x,
          shape(tyres, (t) => 0.9 * swell(0, 0.8, 1.9, 4, 3)(t)),
        ),
        0.8,
        5,
      );
    },
  ],
  [
    'Whirlwind spinning by',
    'Turns around you four times',
    spin({ length: 1.6, turns: 4, high: 1700 }),
  ],
  [
    'Quick pass to the side',
    'Sharp and short, for fast pans',
    (d) =>
      fly(
        d,
        air(d, { length: 0.42, peak: 0.2, low: 500, high: 4200, sheen: 0.5, q: 1.3, sharp: 3 }),
        0.2,
        12,
        1,
      ),
  ],
  [
    'Rush towards you',
    'Grows until it stops at your face',
    rush({ length: 0.95, peak: 0.84, high: 3200 }),
  ],
  [
    'Dive into the picture',
    'Opens from dull to bright',
    (d) => {
      const x = rush({ length: 1.25, peak: 1, high: 1500, weight: 1, sheen: 0.1, back: 0.2 })(d);
      return x.map((c) => filter(c, 'low', (t) => 180 * 70 ** Math.min(1, t / 0.95), 2.2));
    },
  ],
  [
    'Fast pass that flies off',
    'Near for a moment, then gone',
    away({ length: 0.75, peak: 0.12, high: 3600, sheen: 0.4, room: 0.9 }),
  ],
  [
    'Burning torch swung past',
    'A flame in moving air',
    fire({ length: 0.8, peak: 0.4, high: 2600, crack: 40, side: 1 }),
  ],
  [
    'Flying off into the distance',
    'Darker and farther, with a long echo',
    away({ length: 1.7, peak: 0.25, high: 1700, weight: 0.7, room: 2.4 }),
  ],
  [
    'Two quick passes',
    'One from each side',
    after(
      [passing({ length: 0.34, peak: 0.15, low: 400, high: 3000, speed: 12, side: 1 }), 0],
      [
        passing({ length: 0.5, peak: 0.2, low: 300, high: 1900, weight: 0.6, speed: 9, side: -1 }),
        0.24,
      ],
    ),
  ],
  [
    'Stick whirled in circles',
    'Many quick turns that get faster',
    spin({
      length: 1.3,
      turns: 7,
      gain: 0.8,
      low: 500,
      high: 2600,
      q: 2.4,
      deep: 0.95,
      weight: 0.05,
    }),
  ],
  [
    'Swell behind a curtain',
    'Blurred, with no highs at all',
    (d) =>
      soft({ length: 1.3, peak: 0.6, low: 200, high: 900, weight: 0.6 })(d).map((c) =>
        filter(filter(c, 'low', 520), 'low', 700),
      ),
  ],
  [
    'Air drawn in, then a burst',
    'For a leap towards something',
    after(
      [rush({ length: 0.7, peak: 0.66, high: 2600, weight: 0.2 }), 0],
      [away({ length: 0.7, peak: 0.03, high: 1100, weight: 0.9, room: 0.8 }), 0.66],
      [(d) => shape(hiss(d, 0.2, 1, 'low', 900), struck(0.14, 0.004)), 0.66, 1.6],
    ),
  ],
  [
    'Glow opening up',
    'Bright air with bells far behind, for light leaks',
    glow({ length: 1.5, peak: 0.65, high: 5200 }),
  ],
  ['Ghostly wind', 'Whistles through a gap', ghost({ length: 2.6, peak: 1.1 })],
  [
    'Dive under water',
    'Splash, then a dull gurgle',
    (d) => {
      const x = wave({ length: 1.9, peak: 0.22, high: 2800 })(d);
      return x.map((c) =>
        filter(c, 'low', (t) => (t < 0.25 ? 15000 : 420 + 14000 * Math.exp(-(t - 0.25) * 14)), 1.4),
      );
    },
  ],
  [
    'Pulled back through a tunnel',
    'Long and hollow, sinks as it goes',
    tunnel({ length: 1.9, peak: 0.4, low: 150, high: 2100, from: 0.0025, to: 0.014, back: 0.88 }),
  ],
];

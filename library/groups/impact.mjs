// Hits: what strikes, what is struck, and the room around them.
import {
  after,
  body,
  both,
  drive,
  filter,
  hiss,
  long,
  material,
  mix,
  noise,
  piece,
  put,
  reversed,
  roomy,
  saw,
  scatter,
  series,
  shape,
  struck,
  swell,
  tone,
  vary,
  wander,
  wide,
} from '../kit.mjs';
import { recording } from '../recordings.mjs';
import { rush } from './whoosh.mjs';

/** A deep tone that sinks, a crack in front of it, and a cloud of noise that sinks for as long as it rings. */
export const boom = (p) => (d) => {
  const { length, hz, bright = 3000, crack = 0.9, cloud = 0.8, size = 2.2 } = p;
  const deep = tone(length, (t) => hz * (1 + 2.2 * Math.exp(-t * 26)));
  const snap = hiss(d, 0.25, 1, 'low', (t) => 200 + 7000 * Math.exp(-t * 40));
  const dust = hiss(d, length, 1, 'low', (t) => 90 + bright * Math.exp(-t * 2.6));
  const x = mix(
    length,
    [shape(deep, struck(length * 0.9, 0.003))],
    [shape(snap, struck(0.2)), crack],
    [shape(dust, struck(length * 0.8, 0.004)), cloud],
  );
  return roomy(drive(x, 2.2), size, 0.4, { dark: 0.75 });
};

/** Something hard on wood or stone: modes, a knock and a small room. */
export const knock = (p) => (d) => {
  const { hz, ring = 0.18, spread = 1.45, bright = 0.72, hard = 1600, size = 0.5, weight = 0 } = p;
  const x = body(0.7, material(d, { hz, ring, spread, bright, count: p.count ?? 14 }));
  const tap = shape(filter(noise(0.05, d), 'band', hard, 0.8), struck(0.03, 0.0005));
  const thump = shape(
    tone(0.3, (t) => 58 + 90 * Math.exp(-t * 40)),
    struck(0.25, 0.002),
  );
  const all = mix(0.7, [drive(x, 1.2)], [tap, 1.1], [thump, weight]);
  return roomy(all, size, p.room ?? 0.35, { dark: 0.5 });
};

const metal = (p) => (d) => {
  const { length, hz, spread = 1.32, bright = 0.93, thump = 0.9, size = 1.6 } = p;
  const rings = { hz, ring: length * 0.8, count: 34, spread, bright, loose: 0.09 };
  const sides = wide(() => body(length, material(d, rings)));
  const hit = shape(hiss(d, 0.08, 0, 'high', 1800), struck(0.05, 0.0004));
  const low = shape(
    tone(0.4, (t) => 70 + 90 * Math.exp(-t * 30)),
    struck(0.35, 0.002),
  );
  return roomy(drive(mix(length, [sides, 0.2], [hit, 0.7], [low, thump]), 1.5), size, 0.25, {
    dark: 0.35,
  });
};

/** Many pieces that fall: stones, bricks, shards. `gone` is how soon they lie still. */
const pieces = (p) => (d) => {
  const {
    length,
    low = 240,
    high = 1900,
    ring = 0.04,
    many = 140,
    gone = 3.2,
    mass = 1.6,
    spread = 1.25,
  } = p;
  const fallen = scatter(
    length,
    d,
    (t) => 2 + many * Math.exp(-t * gone),
    (t) => 0.9 * Math.exp(-t * gone * 0.7) * d.in(0.3, 1),
    () =>
      body(
        ring * 2,
        material(d, {
          hz: d.log(low, high),
          ring: d.in(0.4, 1.5) * ring,
          count: 6,
          spread,
          bright: 0.8,
        }),
      ),
  );
  const dust = shape(
    hiss(d, length, 2, 'low', (t) => 120 + 1500 * Math.exp(-t * 9)),
    struck(0.9, 0.004),
  );
  return roomy(drive(mix(length, [fallen, 0.6], [dust, mass]), 1.8), p.size ?? 1.2, 0.3, {
    dark: p.dark ?? 0.6,
  });
};

/** A fist, a ball, a body: skin and flesh. */
const punch = (p) => (d) => {
  const { skin = 900, snap = 0.07, low = 80, ring = 0.25, hard = 3, slap = 0.5, deep = 0.7 } = p;
  const top = shape(hiss(d, 0.16, 1, 'band', skin, 0.7), struck(snap, 0.002));
  const meat = shape(hiss(d, 0.3, 1, 'band', 330, 0.8), struck(ring * 0.5, 0.003));
  const bone = shape(
    tone(0.5, (t) => low + 110 * Math.exp(-t * 45)),
    struck(ring, 0.002),
  );
  const x = mix(0.5, [top, 1.9], [meat, 1.3], [bone, deep], [top, slap, d.in(0.012, 0.025), 0.4]);
  return roomy(drive(x, hard), 0.3, 0.3, { dark: 0.6, wait: 0.004 });
};

const splash = (p) => (d) => {
  const { length = 1, size = 1 } = p;
  const crown = shape(
    hiss(d, length, 0, 'band', (t) => 900 + 3800 * Math.exp(-t * 6), 0.5),
    struck(0.35 * size, 0.006),
  );
  const drops = scatter(
    length,
    d,
    (t) => 190 * Math.exp(-t * 3.4),
    (t) => 0.7 * Math.exp(-t * 2.5) * d(),
    () => {
      const hz = d.log(420, 2800) / size;
      return shape(
        tone(20 / hz, (t) => hz * (1 + t * hz * 0.03)),
        swell(0, 2 / hz, 20 / hz, 1, 2),
      );
    },
  );
  const gulp = shape(
    tone(0.3, (t) => (110 + 500 * t) / size),
    swell(0.01, 0.08, 0.3, 1, 1.5),
  );
  return mix(length, [crown, 1.3], [drops, 0.9], [gulp, 0.9 * size, 0.03]);
};

/** Glass: high, loose modes, and shards that go on falling. */
export const glass = (p) => (d) => {
  const { length = 1.2, hz = 2400, shards = 90 } = p;
  const hit = body(
    0.3,
    material(d, { hz: hz / 2, ring: 0.12, count: 22, spread: 0.85, bright: 0.95, loose: 0.2 }),
  );
  const rain = scatter(
    length,
    d,
    (t) => shards * Math.exp(-t * 3.4) + 3,
    (t) => 0.5 * Math.exp(-t * 2.6) * d.in(0.2, 1),
    () =>
      body(
        0.14,
        material(d, {
          hz: d.log(hz, 3.4 * hz),
          ring: d.in(0.03, 0.12),
          count: 4,
          spread: 1.2,
          bright: 0.8,
          loose: 0.1,
        }),
      ),
  );
  const burst = shape(hiss(d, 0.3, 0, 'high', 2600), struck(0.16, 0.001));
  return roomy(mix(length, [hit, 0.4], [rain, 0.8], [burst, 0.9]), 0.5, 0.2, { dark: 0.2 });
};

/** A recording from `from` on, `speed` times as fast, in a room or not. */
export const taken =
  (name, p = {}) =>
  (d) => {
    const { speed = 1, from = 0, length, size = 0, much = 0.3 } = p;
    let x = recording(name);
    x = piece(x, from, Math.min(length ?? 60, long(x) - from), 0.001);
    if (speed !== 1) x = vary(x, speed);
    if (p.back) x = reversed(x);
    if (p.filter) x = both(x, ...p.filter);
    return size ? roomy(x, size, much, { dark: 0.4 }) : x.map((c) => c.slice());
  };

const heart = (d) =>
  after(
    [punch({ skin: 200, low: 42, ring: 0.3, hard: 1.5 }), 0, 1],
    [punch({ skin: 160, low: 36, ring: 0.35, hard: 1.5 }), 0.21, 0.7],
  )(d);

export const impact = [
  ['Deep boom', 'Low and long, for a big title', boom({ length: 2.6, hz: 38 })],
  ['Fist into leather', 'Short, dry and hard', punch({ skin: 1300, low: 95 })],
  ['Metal plate struck', 'Rings for two seconds', metal({ length: 2.2, hz: 140 })],
  ['Wall falling down', 'Bricks that tumble in dust', pieces({ length: 2.2, many: 170, gone: 2 })],
  ['Mallet on a wooden block', 'Warm and short', knock({ hz: 320, hard: 1400 })],
  [
    'Distant explosion',
    'Rolls on behind the hills',
    (d) =>
      both(
        boom({ length: 3.4, hz: 30, crack: 0.2, cloud: 1.2, bright: 900, size: 3.2 })(d),
        'low',
        900,
      ),
  ],
  ['Window breaking', 'A crash and falling shards', glass({ length: 1.6 })],
  [
    'Film trailer hit',
    'A recorded blow that fades for long',
    taken('misc_cineboom', { from: 1.2, length: 5 }),
  ],
  [
    'Flash bulb hit',
    'A bright pop with a glow behind it',
    (d) => {
      const flash = shape(
        hiss(d, 0.5, 0, 'band', (t) => 2500 + 6000 * Math.exp(-t * 14), 0.6),
        struck(0.3, 0.001),
      );
      const glow = shape(
        tone(
          0.9,
          (t) => 3100 + 1900 * t,
          (q) => Math.sin(2 * Math.PI * q),
        ),
        (t) => 0.07 * swell(0.01, 0.1, 0.9, 1, 2)(t),
      );
      const low = shape(
        tone(0.25, (t) => 90 + 160 * Math.exp(-t * 50)),
        struck(0.2, 0.002),
      );
      return roomy(mix(0.9, [flash, 1.6], [glow], [low, 0.7]), 1.1, 0.25, { dark: 0.2 });
    },
  ],
  [
    'Stone dropped on stone',
    'Hard, with two small bounces',
    after(
      [knock({ hz: 620, ring: 0.06, spread: 1.2, hard: 2800 }), 0],
      [knock({ hz: 650, ring: 0.05, spread: 1.2, hard: 3200 }), 0.19, 0.4],
      [knock({ hz: 670, ring: 0.04, spread: 1.2, hard: 3300 }), 0.28, 0.2],
    ),
  ],
  [
    'Anvil blow',
    'Bright steel on steel',
    metal({ length: 1.5, hz: 510, spread: 1.25, thump: 0.3, size: 0.8 }),
  ],
  ['Jump into water', 'A big splash with drops', splash({ length: 1.4, size: 1.5 })],
  [
    'Kick into a sandbag',
    'Dull and heavy',
    punch({ skin: 420, snap: 0.12, low: 58, ring: 0.4, slap: 0.9 }),
  ],
  [
    'Tree trunk falling',
    'Cracks, then hits the ground',
    after(
      [
        (d) =>
          both(
            pieces({
              length: 0.8,
              low: 500,
              high: 2600,
              ring: 0.014,
              many: 46,
              gone: 0.4,
              mass: 0.1,
            })(d),
            'high',
            300,
          ),
        0,
        0.5,
      ],
      [boom({ length: 1.2, hz: 44, bright: 1500, size: 1 }), 0.75],
    ),
  ],
  [
    'Thunderclap',
    'Tears the air, then rolls away',
    (d) => {
      const roll = wander(d, 5);
      const crack = scatter(
        0.5,
        d,
        (t) => 260 * Math.exp(-t * 5),
        1,
        () => shape(hiss(d, 0.03, 0, 'high', 500), struck(0.02, 0.0004)),
      );
      const rolling = shape(
        hiss(d, 4, 2, 'low', (t) => 140 + 1400 * Math.exp(-t * 1.6)),
        (t) => 2 * struck(4.5, 0.05)(t) * (0.2 + 1.4 * roll(t) ** 2),
      );
      return roomy(drive(mix(4, [crack, 0.9], [rolling]), 1.5), 2.4, 0.3, { dark: 0.7 });
    },
    { loud: -18 },
  ],
  [
    'Rush that ends in a blow',
    'Half a second of air before the hit',
    after(
      [rush({ length: 0.62, peak: 0.58, high: 2600, low: 110 }), 0, 0.5],
      [boom({ length: 1.5, hz: 52, size: 1.4 }), 0.58],
    ),
  ],
  [
    'Iron gate slammed',
    'Rattles after the blow',
    (d) => {
      const gate = metal({ length: 1.3, hz: 92, spread: 1.18, size: 1.2 })(d);
      const rattle = scatter(
        0.6,
        d,
        (t) => 50 * Math.exp(-t * 4),
        (t) => 0.5 * Math.exp(-t * 5),
        () =>
          body(
            0.1,
            material(d, { hz: d.log(500, 1400), ring: 0.08, count: 8, spread: 1.2, bright: 0.85 }),
          ),
      );
      return put(gate, rattle, 0.07, 0.7);
    },
  ],
  [
    'Book dropped on a table',
    'Flat, with a breath of air',
    (d) =>
      put(
        knock({ hz: 110, ring: 0.1, hard: 700, weight: 0.5, size: 0.35 })(d),
        shape(hiss(d, 0.12, 1, 'band', 1900, 0.5), swell(0, 0.02, 0.12, 1, 2)),
        0,
        0.9,
      ),
  ],
  [
    'Bass drop',
    'A tone that falls into the floor',
    (d) =>
      roomy(
        drive(
          shape(
            tone(
              2.2,
              (t) => 32 + 120 * Math.exp(-t * 2.4),
              (q) => Math.sin(2 * Math.PI * q) + 0.15 * Math.sin(6 * Math.PI * q),
            ),
            struck(2.6, 0.004),
          ),
          2.6,
        ),
        0.9,
        0.2,
        { dark: 0.8 },
      ),
  ],
  [
    'Thud that shakes the room',
    'A dull hit; glasses and lamps tremble',
    (d) => {
      const x = boom({ length: 0.9, hz: 46, crack: 0.5, cloud: 0.8, bright: 900, size: 0.8 })(d);
      const tremble = scatter(
        0.7,
        d,
        (t) => 75 * Math.exp(-t * 3),
        (t) => 0.3 * Math.exp(-t * 4),
        () =>
          body(
            0.06,
            material(d, { hz: d.log(900, 3200), ring: 0.04, count: 4, spread: 1.3, bright: 0.8 }),
          ),
      );
      put(x, knock({ hz: 190, ring: 0.12, hard: 700, weight: 0.6, size: 0.3 })(d), 0, 0.9);
      return put(x, tremble, 0.05, 0.6);
    },
  ],
  [
    'Slap in the face',
    'Skin on skin, near',
    punch({ skin: 2400, snap: 0.05, low: 170, ring: 0.05, slap: 0.2, hard: 2, deep: 0.15 }),
  ],
  [
    'Tom drum hit',
    'A recorded drum, tuned low',
    taken('drum_tom_lo_hard', { speed: 0.72, size: 0.9 }),
  ],
  [
    'Gong',
    'Opens up after the stroke',
    (d) => {
      const sides = wide(() =>
        body(
          3.8,
          material(d, { hz: 78, ring: 3.6, count: 46, spread: 1.12, bright: 0.965, loose: 0.12 }),
        ),
      );
      const bloom = both(
        sides,
        'low',
        (t) => 500 + 7000 * (1 - Math.exp(-t * 5)) * Math.exp(-t * 0.9),
      );
      return mix(4, [bloom, 0.3], [shape(hiss(d, 0.2, 2, 'low', 500), struck(0.15, 0.004)), 0.9]);
    },
  ],
  [
    'Bump against the camera',
    'Two dull knocks of a shaken hand',
    after(
      [punch({ skin: 600, low: 70, ring: 0.12, snap: 0.03 }), 0],
      [punch({ skin: 480, low: 62, ring: 0.14, snap: 0.04 }), 0.11, 0.6],
    ),
  ],
  [
    'Snowball on a wall',
    'Soft and crumbling',
    (d) => {
      const crumbs = scatter(
        0.35,
        d,
        (t) => 500 * Math.exp(-t * 16),
        (t) => 0.6 * Math.exp(-t * 8),
        () => body(0.01, [[d.log(600, 4200), 0.004, 1]]),
      );
      return mix(0.4, [crumbs], [shape(hiss(d, 0.2, 1, 'low', 1100), struck(0.09, 0.003)), 1.4]);
    },
  ],
  [
    'Car door pushed shut',
    'Sheet metal with a soft seal',
    (d) => {
      const lock = knock({ hz: 620, ring: 0.06, spread: 1.18, hard: 2400, size: 0.2 })(d);
      const panel = body(
        0.5,
        material(d, { hz: 118, ring: 0.26, count: 20, spread: 1.12, bright: 0.85 }),
      );
      const seal = shape(hiss(d, 0.16, 1, 'band', 480, 0.6), swell(0, 0.03, 0.16, 1, 2));
      return roomy(
        series([
          [seal, 0, 1.4],
          [panel, 0.02, 0.5],
          [lock, 0.025, 0.5],
        ]),
        0.3,
        0.25,
      );
    },
  ],
  [
    'Orchestra drum and cymbal',
    'One grand stroke',
    (d) =>
      mix(
        3,
        [boom({ length: 1.8, hz: 58, crack: 0.4, size: 2 })(d)],
        [taken('drum_splash_hard', { size: 1.2 })(d), 0.8],
      ),
  ],
  [
    'Earthquake jolt',
    'A blow that goes on rumbling',
    (d) => {
      const shake = wander(d, 15);
      const ground = shape(
        hiss(d, 1.9, 2, 'low', 130),
        (t) => 5 * swell(0, 0.08, 1.9, 1, 1.3)(t) * (0.2 + shake(t)),
      );
      return drive(
        mix(
          2,
          [ground],
          [pieces({ length: 1.7, low: 160, high: 700, many: 60, gone: 1.6, mass: 0.6 })(d), 0.7],
        ),
        1.4,
      );
    },
  ],
  ['Heartbeat', 'Two soft beats, close to the ear', heart],
  [
    'Laser hit',
    'Falls in pitch and scatters sparks',
    (d) => {
      const beam = tone(0.5, (t) => 140 + 3600 * Math.exp(-t * 17), saw(9));
      const sparks = scatter(
        0.7,
        d,
        (t) => 120 * Math.exp(-t * 5),
        (t) => 0.4 * Math.exp(-t * 4),
        () => body(0.02, [[d.log(2500, 9000), 0.01, 1]]),
      );
      return roomy(
        drive(
          mix(
            0.7,
            [shape(beam, struck(0.42, 0.001))],
            [sparks],
            [shape(hiss(d, 0.2, 1), struck(0.1, 0.001)), 0.7],
          ),
          1.8,
        ),
        0.8,
        0.25,
      );
    },
  ],
];

// Paper and its relatives: friction with the unevenness of a hand, fibres that crackle, sheets that flap.
import {
  after,
  body,
  filter,
  hiss,
  material,
  mix,
  noise,
  put,
  scatter,
  series,
  shape,
  struck,
  swell,
  wander,
  wide,
} from '../kit.mjs';

/** Fibres that crackle: many tiny clicks in bunches, a few loud ones. */
export function crackle(d, length, density, loud, { low = 900, high = 7000, ring = 0.004 } = {}) {
  const bunch = wander(d, 26);
  const one = () => {
    const hz = d.log(low, high);
    return body(ring * 3, [
      [hz, d.around(ring, 0.6), 1],
      [hz * d.in(1.3, 1.9), ring * 0.6, 0.7],
      [hz * d.in(0.3, 0.6), ring * 1.5, 0.5],
    ]);
  };
  return scatter(
    length,
    d,
    (t) => density(t) * (0.15 + 3 * bunch(t) ** 4),
    (t) => loud(t) * d() ** 3 * 2.2,
    one,
  );
}

/** A hand that strokes a sheet. */
export function rub(d, length, loud, hz = 3800, low = 700) {
  const hand = wander(d, 34);
  const grain = wide(() => filter(filter(noise(length, d, 1), 'high', low), 'band', hz, 0.45));
  return shape(grain, (t) => loud(t) * (0.2 + 0.9 * hand(t) ** 2));
}

/** One beat of a sheet or of cardboard. */
export const flap = (d, hz, ring = 0.05) =>
  mix(
    0.12,
    [body(0.12, material(d, { hz, ring, count: 7, spread: 1.1, bright: 0.75, loose: 0.2 })), 0.5],
    [shape(hiss(d, 0.06, 1, 'band', hz * 6, 0.5), struck(0.035, 0.001)), 1.2],
  );

const turn = (p) => (d) => {
  const { length, peak, hz = 3600, beat = 200, stiff = 0.5, many = 500 } = p;
  const arc = swell(0, peak, length, 1.4, 1.8);
  return mix(
    length + 0.15,
    [rub(d, length, arc, hz), 0.9],
    [crackle(d, length, (t) => many * arc(t), arc), stiff],
    [flap(d, beat), p.flap ?? 0.55, peak],
  );
};
const crumple = (p) => (d) => {
  const { length, pace = 4, low = 500, high = 9000, ring = 0.006, many = 900 } = p;
  const squeeze = wander(d, pace);
  const arc = (t) => swell(0, length * 0.4, length, 0.6, 1)(t) * (0.2 + squeeze(t));
  return mix(
    length,
    [crackle(d, length, (t) => many * arc(t), arc, { low, high, ring })],
    [rub(d, length, arc, 2400), 0.25],
  );
};
const tear = (p) => (d) => {
  const { length, rip = 1100, hz = 4200, low = 1200, jerks = 0, ring = 0.003 } = p;
  const jerk = wander(d, jerks || 1);
  const pull = (t) =>
    swell(0, length * 0.75, length, 0.5, 0.5)(t) *
    (0.6 + (0.5 * t) / length) *
    (jerks ? Math.max(0, 2 * jerk(t) - 0.5) : 1);
  return mix(
    length,
    [crackle(d, length, () => rip, pull, { low, high: 8000, ring })],
    [rub(d, length, pull, hz), 0.8],
  );
};
const slide = (p) => (d) => {
  const { length, peak = length * 0.3, hz = 5600, grain = 0.25 } = p;
  const arc = swell(0, peak, length, 1, 1.3);
  return mix(
    length,
    [rub(d, length, arc, hz, p.low)],
    [crackle(d, length, (t) => 160 * arc(t), arc), grain],
  );
};
const flick = (p) => (d) => {
  const { length, gap = 0.06, least = 0.022, low = 240, high = 520, shrink = 0.93 } = p;
  const out = mix(length + 0.15);
  for (
    let t = 0.01, wait = gap;
    t < length;
    t += wait = Math.max(least, wait * d.around(shrink, 0.09))
  )
    put(out, flap(d, d.log(low, high), 0.02), t, 0.35 + 0.4 * d(), d.in(-0.4, 0.4));
  return put(
    out,
    rub(d, length, () => 0.25, 5200),
  );
};

/** Paper that burns: soft breath, spits, and now and then a fibre that bursts. */
const burning = (p) => (d) => {
  const { length, many = 60, roar = 0.5 } = p;
  const lick = wander(d, 9);
  const flame = shape(
    hiss(d, length, 2, 'low', (t) => 260 + 900 * lick(t), 0.9),
    (t) => roar * 2.4 * (0.2 + lick(t)) * Math.min(1, 5 * t, 3 * (length - t)),
  );
  const spits = crackle(
    d,
    length,
    () => many,
    (t) => Math.min(1, 4 * (length - t)),
    { low: 700, high: 6000, ring: 0.008 },
  );
  return mix(length, [flame], [spits, 1.6]);
};
const tape = (p) => (d) => {
  const { length, pitch = 900, gap = 240 } = p;
  const pull = swell(0, length * 0.85, length, 0.4, 0.4);
  const sticky = scatter(
    length,
    d,
    (t) => gap * (0.5 + t / length),
    (t) => pull(t) * d.in(0.4, 1),
    () =>
      body(0.012, [
        [d.around(pitch, 0.4), 0.005, 1],
        [d.log(2000, 7000), 0.003, 1],
      ]),
  );
  return mix(length, [sticky, 0.9], [rub(d, length, pull, 5200), 0.8]);
};

export const paper = [
  ['Page turned', 'One calm page of a book', turn({ length: 0.72, peak: 0.42 })],
  ['Paper crumpled up', 'A sheet pressed into a ball', crumple({ length: 1.3 })],
  ['Paper torn slowly', 'A long tear along the fibres', tear({ length: 1.15, rip: 620 })],
  ['Pages flicked through', 'A thumb along the edge of a book', flick({ length: 0.7 })],
  [
    'Big sheet swung across',
    'A map that sweeps over the table',
    turn({ length: 0.62, peak: 0.3, hz: 2300, beat: 120, stiff: 0.3, flap: 0.8 }),
  ],
  [
    'Sheet slid across a table',
    'Smooth, without a crackle',
    slide({ length: 0.5, peak: 0.22, grain: 0.08 }),
  ],
  [
    'Note pulled off a pad',
    'A short, sticky peel',
    after(
      [slide({ length: 0.2, peak: 0.15, hz: 4200 }), 0, 0.8],
      [(d) => flap(d, 420, 0.03), 0.16, 0.8],
    ),
  ],
  ['Paper torn in one go', 'A quick, hard tear', tear({ length: 0.34, rip: 1700, hz: 5200 })],
  [
    'Newspaper opened',
    'Large, limp pages',
    after(
      [turn({ length: 0.55, peak: 0.25, hz: 1900, beat: 95, many: 260 }), 0],
      [turn({ length: 0.6, peak: 0.2, hz: 2200, beat: 110, many: 300 }), 0.42, 0.8],
    ),
  ],
  [
    'Letter pushed into an envelope',
    'Slides in, then the flap closes',
    after(
      [slide({ length: 0.55, peak: 0.3, hz: 3300, low: 1200 }), 0],
      [(d) => flap(d, 260, 0.03), 0.62, 0.7],
    ),
  ],
  [
    'Cardboard box ripped open',
    'A thick tear with deep crackle',
    tear({ length: 0.8, rip: 420, hz: 1500, low: 260, ring: 0.012, jerks: 9 }),
  ],
  [
    'Sweet unwrapped',
    'Thin foil with sharp little cracks',
    crumple({ length: 1.1, pace: 7, low: 3200, high: 14000, ring: 0.003, many: 420 }),
  ],
  [
    'Deck of cards riffled',
    'Many cards in half a second',
    flick({ length: 0.55, gap: 0.03, least: 0.011, low: 700, high: 1300, shrink: 0.97 }),
  ],
  [
    'Old film crackling',
    'Dust and scratches on a running film',
    (d) => {
      const x = scatter(
        1.8,
        d,
        46,
        () => d() ** 4 * 1.4,
        () =>
          body(0.008, [
            [d.log(1200, 8000), 0.003, 1],
            [d.log(300, 900), 0.004, 0.5],
          ]),
      );
      const run = shape(
        hiss(d, 1.8, 1, 'band', 1500, 0.4),
        (t) =>
          0.045 * (1 + 0.5 * Math.sin(2 * Math.PI * 24 * t)) * Math.min(1, 8 * t, 8 * (1.8 - t)),
      );
      return mix(1.8, [x], [run]);
    },
  ],
  [
    'Film strip slipping',
    'Perforations that race over a tooth',
    (d) => {
      const x = mix(0.75);
      for (
        let t = 0.01, gap = 0.05;
        t < 0.62;
        t += gap = Math.max(0.012, gap * (t < 0.3 ? 0.86 : 1.12))
      )
        put(
          x,
          body(
            0.03,
            material(d, { hz: 980, ring: 0.012, count: 8, spread: 1.2, bright: 0.85, loose: 0.15 }),
          ),
          t,
          d.in(0.5, 0.9),
        );
      return put(x, rub(d, 0.65, swell(0, 0.3, 0.65, 1, 1), 3000), 0, 0.5);
    },
  ],
  [
    'Envelope torn open',
    'A tear in three short jerks',
    after(
      [tear({ length: 0.16, rip: 1300, hz: 3300 }), 0],
      [tear({ length: 0.2, rip: 1300, hz: 3600 }), 0.21, 0.9],
      [tear({ length: 0.28, rip: 1500, hz: 4200 }), 0.46],
    ),
  ],
  [
    'Ragged tear',
    'Thick paper that gives way in jumps',
    tear({ length: 0.7, rip: 900, hz: 2500, low: 600, jerks: 14, ring: 0.006 }),
  ],
  [
    'Scissors cutting paper',
    'Two long cuts',
    (d) => {
      const cut = (length) =>
        mix(
          length + 0.1,
          [rub(d, length, swell(0, length * 0.8, length, 0.7, 0.5), 5600, 2200), 1.1],
          [
            body(0.1, material(d, { hz: 2900, ring: 0.05, count: 6, spread: 1.2, bright: 0.8 })),
            0.25,
            length * 0.9,
          ],
        );
      return series([
        [cut(0.34), 0],
        [cut(0.42), 0.5],
      ]);
    },
  ],
  [
    'Stack of paper tapped straight',
    'Three taps on the table',
    (d) => {
      const tap = () =>
        mix(
          0.2,
          [flap(d, 150, 0.06)],
          [body(0.2, material(d, { hz: 95, ring: 0.08, count: 6, spread: 1.4, bright: 0.7 })), 0.9],
          [rub(d, 0.1, swell(0, 0.02, 0.1), 3800), 0.6],
        );
      return series([
        [tap(), 0],
        [tap(), 0.19, 0.8],
        [tap(), 0.37, 0.9],
      ]);
    },
  ],
  ['Burning photograph', 'Curls up with soft spits', burning({ length: 1.7, many: 130 })],
  [
    'Paper catching fire',
    'Tears, then flares',
    after(
      [tear({ length: 0.3, rip: 900, hz: 2600 }), 0, 0.8],
      [burning({ length: 1.1, many: 60, roar: 1.2 }), 0.18],
    ),
  ],
  ['Sticky tape pulled off', 'Stretched from the roll', tape({ length: 0.85 })],
  [
    'Poster unrolled',
    'A stiff sheet that springs open',
    (d) => {
      const unroll = flick({
        length: 0.5,
        gap: 0.09,
        least: 0.03,
        low: 110,
        high: 190,
        shrink: 0.85,
      })(d);
      return mix(
        0.9,
        [unroll],
        [slide({ length: 0.6, peak: 0.45, hz: 2800 })(d), 0.9],
        [flap(d, 85, 0.09), 1, 0.55],
      );
    },
  ],
  [
    'Embers crackling',
    'What is left of a sheet',
    (d) =>
      crackle(
        d,
        1.6,
        (t) => 85 * Math.exp(-t * 0.8),
        () => 1,
        { low: 400, high: 4200, ring: 0.014 },
      ),
  ],
  [
    'Tissue paper touched',
    'The quietest rustle',
    (d) =>
      mix(
        0.9,
        [rub(d, 0.83, swell(0, 0.43, 0.83, 1, 1), 6200, 2600)],
        [
          crackle(d, 0.83, () => 120, swell(0, 0.43, 0.83, 1, 1), {
            low: 3000,
            high: 9000,
            ring: 0.002,
          }),
          0.4,
        ],
      ),
    { facts: [0.833, 0.435, 0, 0.83, -28.4] },
  ],
];

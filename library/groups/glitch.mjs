// Signals that break: cut and repeated pieces, lost bits, held buffers, tapes that jump.
import {
  after,
  body,
  both,
  crush,
  drive,
  echo,
  hiss,
  long,
  material,
  mix,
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
} from '../kit.mjs';
import { recording } from '../recordings.mjs';

/** Something worth breaking: a voice, a chord, noise and a beat, different each time. */
const song = (d, length, p = {}) => {
  const { hz = 180, tops = 14, noisy = 0.4 } = p;
  const steps = Array.from({ length: 64 }, () => d.pick([1, 1, 1.2, 1.5, 2, 0.75, 3]));
  const voice = tone(
    length,
    (t) => hz * steps[Math.floor(t * 11) & 63] * (1 + 0.02 * Math.sin(37 * t)),
    saw(tops),
  );
  const talk = wander(d, 14);
  const mouth = both(
    mix(length, [voice], [hiss(d, length, 1), noisy]),
    'band',
    (t) => 400 + 2600 * talk(t),
    1.6,
  );
  return mix(
    length,
    [mouth],
    [shape(hiss(d, length, 1), (t) => 0.5 * Math.exp(-((t * 7) % 1) * 14))],
  );
};

/** As loud as the other pieces, unless it is silence. */
function even(x) {
  const top = Math.max(...x.map((c) => c.reduce((most, v) => Math.max(most, Math.abs(v)), 0)));
  return x.map((c) => c.map((v) => (0.7 * v) / Math.max(0.02, top)));
}

/** Plays pieces of a sound in the wrong order, each several times. */
const stutter = (p) => (d) => {
  const {
    length,
    least = 0.02,
    most = 0.09,
    times = [2, 7],
    source,
    hole = 0.15,
    speed = [1, 1],
  } = p;
  const from = source ? source(d) : song(d, 1.5, p);
  const out = mix(length);
  for (let t = 0; t < length - least;) {
    const one = d.log(least, most);
    const start = d.in(0, Math.max(0.01, long(from) - one));
    const cut = even(vary(piece(from, start, one, 0.0007), d.log(...speed)));
    const side = d.in(-0.4, 0.4);
    for (let n = Math.round(d.in(...times)); n > 0 && t < length - least; n--, t += long(cut))
      put(out, cut, t, d.in(0.6, 1), side);
    if (d() < hole) t += d.in(0.02, 0.08);
  }
  return out;
};

/** Bits that get lost: fewer samples and fewer steps, in sudden jumps. */
const lostBits = (p) => (d) => {
  const { length, low = 1500, high = 16000, steps = 6, pace = 18, source } = p;
  const jumps = Array.from({ length: 256 }, () => [
    d.log(low, high),
    Math.round(d.log(2, steps * 8)),
  ]);
  const at = (t) => jumps[Math.floor(t * pace) & 255];
  const x = source ? source(d) : song(d, length, p);
  return crush(
    x,
    (t) => at(t)[0],
    (t) => at(t)[1],
  );
};

/** Short tones with steps in pitch and hard gaps between them. */
const blips = (p) => (d) => {
  const { length, gap = 0.035, low = 300, high = 5200, hard = 0.5 } = p;
  const out = mix(length + 0.05);
  for (let t = 0; t < length; t += gap * d.pick([1, 1, 2, 3])) {
    const one = gap * d.pick([0.5, 0.9, 1.6]);
    const hz = d.log(low, high);
    const wave =
      d() < hard
        ? (q) => (q < 0.5 ? 0.6 : -0.6)
        : (q) => Math.sin(2 * Math.PI * q + 3 * Math.sin(2 * Math.PI * q * 3));
    const slide = d.pick([0, 0, 6, -3]);
    put(
      out,
      shape(
        tone(one, (s) => hz * 2 ** (slide * s), wave),
        (s) => Math.min(1, s * 1500, (one - s) * 1500),
      ),
      t,
      d.in(0.3, 1),
      d.in(-0.9, 0.9),
    );
  }
  return out;
};

/** A picture that tears: the hum of lines, noise in bands, and a jump. */
const torn = (p) => (d) => {
  const { length, lines = 60, high = 5200, jump = 12 } = p;
  const rows = Array.from({ length: 128 }, () => [d(), d.log(500, high)]);
  const row = (t) => rows[Math.floor(t * jump * (1 + t)) & 127];
  const hum = tone(
    length,
    (t) => lines * (1 + 0.5 * row(t)[0]),
    (q) => (q < 0.12 ? 1 : -0.12),
  );
  const snow = hiss(d, length, 0, 'band', (t) => row(t)[1], 1.1);
  const x = mix(length, [hum, 0.8], [shape(snow, (t) => (row(t)[0] > 0.35 ? 1.5 : 0.08))]);
  return drive(
    shape(x, (t) => Math.min(1, t * 400, (length - t) * 40)),
    2,
  );
};
/** A recording that a broken player jumps in. */
const jumping = (name, p) => stutter({ source: () => recording(name), ...p });
const tapeStop = (source, p) => (d) => {
  const { length, from = 1, to = 0.05 } = p;
  const x = source(d);
  return shape(
    vary(x, (t) => from + (to - from) * (t / length) ** 0.8, length),
    (t) => Math.min(1, (length - t) * 12),
  );
};

export const glitch = [
  [
    'Stuck for a moment',
    'One syllable, repeated much too fast',
    stutter({ length: 0.5, times: [5, 9], most: 0.05 }),
  ],
  [
    'Signal lost',
    'Tears off and leaves noise behind',
    after(
      [torn({ length: 0.35 }), 0],
      [(d) => shape(hiss(d, 0.5, 0, 'band', 3300, 0.5), (t) => 0.4 * Math.exp(-t * 8)), 0.33],
    ),
  ],
  [
    'Falling into few bits',
    'A chord that turns into stairs',
    (d) => {
      const x = mix(1.1, ...[220, 277, 330].map((hz) => [tone(1.1, hz, saw(8)), 0.4]));
      return shape(
        crush(
          x,
          (t) => 14000 * Math.exp(-t * 3.4) + 500,
          (t) => 2 + 20 * Math.exp(-t * 5),
        ),
        (t) => Math.min(1, t * 100, (1.1 - t) * 6),
      );
    },
  ],
  [
    'Robot stammering',
    'A recorded machine that cannot finish',
    jumping('mehackit_robot3', { length: 0.9, least: 0.03, most: 0.12 }),
  ],
  [
    'Tape stopped',
    'Sinks to a standstill',
    tapeStop((d) => song(d, 1.6, { hz: 220 }), { length: 1.2 }),
  ],
  [
    'Green code running',
    'Rows of tiny blips',
    blips({ length: 0.9, gap: 0.022, low: 900, high: 4200, hard: 0.2 }),
  ],
  [
    'Code rebuilt',
    'Blips that fall into order',
    (d) => {
      const notes = Array.from({ length: 30 }, (_, n) => 400 * 2 ** (n / 9));
      const order = notes.map((hz, n) => [hz * (n < 18 ? d.log(0.4, 2.2) : 1), n * 0.026]);
      return series(
        order.map(([hz, at]) => [
          shape(
            tone(0.03, hz, (q) => (q < 0.25 ? 0.8 : -0.3)),
            (t) => Math.min(1, t * 900, (0.03 - t) * 900),
          ),
          at,
          0.7,
          d.in(-0.8, 0.8),
        ]),
      );
    },
  ],
  [
    'Loose cable',
    'Crackles, hums and cuts out',
    (d) => {
      const touch = wander(d, 21);
      const hum = tone(0.9, 50, (q) => Math.tanh(6 * Math.sin(2 * Math.PI * q)));
      const dirt = scatter(
        0.9,
        d,
        60,
        () => d() ** 2 * 1.6,
        () => shape(hiss(d, 0.012, 0), struck(0.008, 0.0002)),
      );
      return mix(0.9, [shape(hum, (t) => (touch(t) > 0.5 ? 0.6 : 0))], [dirt]);
    },
  ],
  [
    'Picture jolted',
    'A hard jump with a low thump',
    (d) =>
      put(
        torn({ length: 0.22, jump: 40, lines: 45 })(d),
        shape(
          tone(0.2, (t) => 60 + 120 * Math.exp(-t * 45)),
          struck(0.2, 0.001),
        ),
        0,
        1.4,
      ),
  ],
  [
    'Hard disk failing',
    'The head knocks and searches',
    (d) => {
      const knocks = [0, 0.13, 0.26, 0.52, 0.65, 0.78].map((at) => [
        body(
          0.1,
          material(d, { hz: 520, ring: 0.05, count: 12, spread: 1.25, bright: 0.85, loose: 0.1 }),
        ),
        at,
        0.8,
      ]);
      const spin = shape(
        mix(1, [tone(1, 120, saw(5)), 0.12], [hiss(d, 1, 1, 'band', 3600, 3), 0.25]),
        (t) => Math.min(1, t * 9, (1 - t) * 9),
      );
      return put(series(knocks, 0.15), spin);
    },
  ],
  [
    'Screen torn sideways',
    'Lines that slip out of place',
    torn({ length: 0.6, lines: 95, jump: 17, high: 3300 }),
  ],
  [
    'Broken modem',
    'Screeches in steps',
    (d) =>
      lostBits({
        length: 0.8,
        low: 3000,
        high: 9000,
        steps: 3,
        pace: 25,
        source: () =>
          mix(
            0.8,
            [tone(0.8, (t) => (Math.floor(t * 70) % 3 ? 1200 : 2200)), 0.8],
            [hiss(d, 0.8, 1, 'band', 1800, 2), 0.5],
          ),
      })(d),
  ],
  [
    'Record scratched',
    'One quick push of the hand',
    (d) => {
      const x = vary(recording('vinyl_scratch'), 0.85);
      return mix(long(x) + 0.2, [x], [reversed(x), 0.6, 0.13]);
    },
  ],
  [
    'Picture ripped apart',
    'Noise, a jump and a short echo',
    (d) => {
      const x = torn({ length: 0.38, lines: 140, jump: 28, high: 7000 })(d);
      return echo(
        mix(0.6, [x], [stutter({ length: 0.25, most: 0.03, hz: 420 })(d), 0.7, 0.15]),
        0.083,
        0.45,
        { tail: 0.25 },
      );
    },
  ],
  [
    'Bad reception',
    'A voice breaks up in the noise',
    (d) => {
      const x = lostBits({ length: 1.1, low: 2200, high: 8000, steps: 9, pace: 9, hz: 140 })(d);
      const gone = wander(d, 12);
      return mix(
        1.1,
        [shape(x, (t) => (gone(t) > 0.42 ? 1 : 0.03)), 1],
        [
          shape(
            hiss(d, 1.1, 0, 'band', 2600, 0.6),
            (t) => 0.35 * (1 - gone(t)) * Math.min(1, 20 * t, 20 * (1.1 - t)),
          ),
        ],
      );
    },
  ],
  [
    'Buffer that hangs',
    'The same quarter of a second, five times',
    (d) => {
      const loop = piece(song(d, 1, { hz: 150 }), 0.1, 0.09, 0.0004);
      return series(
        Array.from({ length: 9 }, (_, n) => [crush(loop, 15000 - 1500 * n, 40 - 4 * n), n * 0.09]),
      );
    },
  ],
  [
    'Laser printer of errors',
    'A dense burst of steps',
    blips({ length: 0.4, gap: 0.009, low: 500, high: 8500, hard: 0.8 }),
  ],
  [
    'Vinyl rewound by hand',
    'A recorded spin backwards',
    (d) => piece(vary(recording('vinyl_rewind'), 1.25), 0.05, 1.1, 0.01),
  ],
  [
    'Frame dropped',
    'A tiny gap with a spike on each side',
    (d) => {
      const spike = () => shape(hiss(d, 0.02, 0, 'high', 900), struck(0.012, 0.0002));
      return series([
        [stutter({ length: 0.13, most: 0.02, hz: 500 })(d), 0, 0.8],
        [spike(), 0.13, 1.5],
        [spike(), 0.19, 1.5],
        [lostBits({ length: 0.12, hz: 330 })(d), 0.195],
      ]);
    },
  ],
  [
    'Fax from another world',
    'A recorded phone line, shredded',
    jumping('mehackit_phone3', { length: 1, most: 0.07, speed: [0.5, 2.2] }),
  ],
  [
    'Crashed game',
    'Holds one ugly chord',
    (d) =>
      shape(
        crush(
          mix(
            0.8,
            ...[98, 147, 208, 311].map((hz) => [tone(0.8, hz, (q) => (q < 0.5 ? 1 : -1)), 0.25]),
          ),
          5200,
          5,
        ),
        (t) =>
          Math.min(1, t * 800, (0.8 - t) * 800) *
          (0.75 + 0.25 * Math.sign(Math.sin(2 * Math.PI * 31 * t))),
      ),
  ],
  [
    'Voice melting',
    'Sinks while it repeats itself',
    tapeStop(stutter({ length: 1.4, least: 0.05, most: 0.12, hz: 240, hole: 0 }), {
      length: 1.3,
      from: 1.3,
      to: 0.3,
    }),
  ],
  [
    'Static shock',
    'A bite of noise, at once over',
    (d) =>
      roomy(
        series([
          [shape(hiss(d, 0.06, 0), struck(0.05, 0.0002)), 0],
          [torn({ length: 0.14, jump: 70, high: 9000 })(d), 0.015, 0.9],
        ]),
        0.3,
        0.2,
      ),
  ],
  [
    'Digits scattering',
    'Fast steps that fly to both sides',
    (d) => {
      const out = mix(0.9);
      for (let t = 0, n = 0; t < 0.75; t += 0.012 + 0.03 * t, n++)
        put(
          out,
          shape(
            tone(0.018, 700 * 2 ** (((n * 7) % 31) / 10), (q) => (q < 0.5 ? 0.7 : -0.7)),
            struck(0.016, 0.0004),
          ),
          t,
          1 - t,
          (n % 2 ? 1 : -1) * Math.min(1, t * 2),
        );
      return put(
        out,
        shape(hiss(d, 0.9, 0, 'high', 5000), (t) => 0.25 * Math.exp(-t * 6)),
      );
    },
  ],
  [
    'Machine laughing',
    'Steps of a broken speaker',
    (d) => {
      const ha = (hz) =>
        both(
          crush(
            mix(0.14, [tone(0.14, (t) => hz * (1 - t), saw(20)), 1], [hiss(d, 0.14, 1), 0.4]),
            7000,
            12,
          ),
          'band',
          950,
          1.5,
        );
      return series(
        [0, 1, 2, 3, 4].map((n) => [
          shape(ha(240 - 22 * n), swell(0, 0.03, 0.14, 1, 1.5)),
          n * 0.15,
          1 - 0.1 * n,
          n % 2 ? 0.3 : -0.3,
        ]),
      );
    },
  ],
];

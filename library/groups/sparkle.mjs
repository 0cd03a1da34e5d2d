// Showers of small bells and lights.
import {
  body,
  filter,
  hiss,
  material,
  mix,
  noise,
  put,
  roomy,
  scatter,
  series,
  shape,
  swell,
  tone,
  wander,
  wide,
} from '../kit.mjs';

/** Bells of one scale, scattered as `many` says, each a little out of tune. */
export const shower = (p) => (d) => {
  const {
    length,
    hz,
    scale = [0, 2, 4, 7, 9, 12, 14, 16],
    many,
    loud,
    way = 0,
    ring = 0.5,
    size = 1.6,
    much = 0.4,
  } = p;
  const x = scatter(length, d, many, loud, (t) => {
    const note = scale[Math.floor(d() * scale.length)] + way * (t / length);
    return body(
      ring * 1.2,
      material(d, {
        hz: hz * 2 ** (note / 12),
        ring,
        count: 4,
        spread: 1.48,
        bright: 0.5,
        loose: 0.006,
      }),
    );
  });
  return roomy(mix(length + ring, [x]), size, much, { dark: 0.1 });
};

export const sparkle = [
  [
    'Magic dust',
    'Small bells that fall like snow',
    shower({
      length: 1.2,
      hz: 2100,
      way: -10,
      many: (t) => 45 * Math.exp(-t * 1.6),
      loud: (t) => 0.5 * Math.exp(-t * 1.5),
    }),
  ],
  [
    'Gleam on a blade',
    'One bright glint that runs along an edge',
    (d) => {
      const run = tone(
        0.5,
        (t) => 3300 + 5200 * t,
        (q) => Math.sin(2 * Math.PI * q),
      );
      const bells = [0, 0.05, 0.1, 0.16].map((at, n) => [
        body(
          0.9,
          material(d, {
            hz: 2600 * 2 ** ((n * 5) / 12),
            ring: 0.7,
            count: 5,
            spread: 1.4,
            bright: 0.6,
          }),
        ),
        at,
        0.5,
        (n - 1.5) / 2,
      ]);
      return roomy(
        put(series(bells, 0.2), shape(run, swell(0, 0.12, 0.5, 1, 2)), 0, 0.1),
        1.5,
        0.35,
        { dark: 0.05 },
      );
    },
  ],
  [
    'Wind chimes',
    'Thin tubes, moved by a breeze',
    (d) => {
      const tubes = [1100, 1245, 1480, 1660, 1975];
      const gust = wander(d, 2.2);
      const x = scatter(
        2.2,
        d,
        (t) => 2 + 14 * gust(t),
        () => d.in(0.15, 0.7),
        () =>
          body(
            1.2,
            material(d, {
              hz: d.pick(tubes),
              ring: 0.9,
              count: 4,
              spread: 1.75,
              bright: 0.5,
              loose: 0.002,
            }),
          ),
      );
      return roomy(mix(3, [x]), 0.9, 0.25);
    },
  ],
  [
    'Pulses of light',
    'Four soft glows, each a little brighter',
    (d) => {
      const glow = (n) =>
        roomy(
          shape(
            wide(() => filter(noise(0.4, d), 'band', 2600 * 1.3 ** n, 5)),
            swell(0, 0.16, 0.4, 1.5, 2),
          ),
          0.5,
          0.4,
        );
      const bell = (n) =>
        body(
          0.7,
          material(d, {
            hz: 1320 * 2 ** ([0, 4, 7, 12][n] / 12),
            ring: 0.5,
            count: 3,
            spread: 1.5,
            bright: 0.4,
            loose: 0.004,
          }),
        );
      return series(
        [0, 1, 2, 3].flatMap((n) => [
          [glow(n), n * 0.24, 1.8],
          [bell(n), n * 0.24 + 0.1, 0.25, n % 2 ? 0.5 : -0.5],
        ]),
      );
    },
  ],
  [
    'Wand waved',
    'Runs up a harp of glass',
    (d) =>
      roomy(
        series(
          Array.from({ length: 17 }, (_, n) => [
            body(
              0.6,
              material(d, {
                hz: 620 * 2 ** ([0, 2, 4, 7, 9][n % 5] / 12 + Math.floor(n / 5)),
                ring: 0.4,
                count: 4,
                spread: 1.3,
                bright: 0.5,
                loose: 0.004,
              }),
            ),
            0.034 * n + 0.0006 * n * n,
            0.25 + 0.03 * n,
            Math.sin(n),
          ]),
        ),
        1.3,
        0.35,
        { dark: 0.1 },
      ),
  ],
  [
    'Frost glittering',
    'Very high and thin',
    (d) =>
      put(
        shower({
          length: 1.3,
          hz: 5200,
          ring: 0.16,
          many: (t) => 90 * swell(0, 0.5, 1.3, 1, 1)(t),
          loud: 0.3,
          size: 1.2,
        })(d),
        shape(hiss(d, 1.3, 0, 'high', 9000), swell(0, 0.5, 1.3, 1, 1.5)),
        0,
        0.12,
      ),
  ],
];

// Solids: flat faces that look outwards, a centre, and the box around them. A place {x, y, z} is the
// middle of the ground on which a solid stands; `meta` is {id, color, opacity, noShadow, lift}.
import { cross, dot, minus, unit } from './space.js';

const mean = (points) =>
  [0, 1, 2].map((i) => points.reduce((sum, p) => sum + p[i], 0) / points.length);

const boxOf = (points) => ({
  min: [0, 1, 2].map((i) => Math.min(...points.map((p) => p[i]))),
  max: [0, 1, 2].map((i) => Math.max(...points.map((p) => p[i]))),
});

/** A convex solid of faces, whose points may come in any direction. */
function solid(faces, meta) {
  const points = faces.flat();
  const centre = mean(points);
  const made = faces.map((face) => {
    const middle = mean(face);
    const normal = unit(cross(minus(face[1], face[0]), minus(face[2], face[1])));
    const out = dot(normal, minus(middle, centre)) < 0 ? normal.map((n) => -n) : normal;
    return { points: face, normal: out, middle };
  });
  return { faces: made, centre, box: boxOf(points), meta };
}

/** Several solids drawn as one, in the given order. */
function together(solids, meta) {
  const corners = solids.flatMap(({ box }) => [box.min, box.max]);
  const faces = solids.flatMap((one) => one.faces);
  return { faces, centre: mean(solids.map(({ centre }) => centre)), box: boxOf(corners), meta };
}

/** A flat outline [[x, y]] pulled up from `z` by `h`; `top` shrinks its upper end. */
export function prism(outline, z, h, meta, top = 1) {
  const [mx, my] = mean(outline.map(([x, y]) => [x, y, 0]));
  const low = outline.map(([x, y]) => [x, y, z]);
  const high = outline.map(([x, y]) => [mx + (x - mx) * top, my + (y - my) * top, z + h]);
  const sides = low.map((p, i) => {
    const j = (i + 1) % low.length;
    return top > 0 ? [p, low[j], high[j], high[i]] : [p, low[j], high[i]];
  });
  return solid([low, ...sides, ...(top > 0 ? [high] : [])], meta);
}

/** Corners of a rectangle around (x, y), turned by `rot` degrees. */
function rectangle(x, y, w, d, rot = 0) {
  const a = (rot * Math.PI) / 180;
  return [
    [-w / 2, -d / 2],
    [w / 2, -d / 2],
    [w / 2, d / 2],
    [-w / 2, d / 2],
  ].map(([u, v]) => [x + u * Math.cos(a) - v * Math.sin(a), y + u * Math.sin(a) + v * Math.cos(a)]);
}

const ROUND = 28; // sides of what is round

const ellipse = (x, y, w, d) =>
  Array.from({ length: ROUND }, (_, i) => {
    const a = (2 * Math.PI * i) / ROUND;
    return [x + (w / 2) * Math.cos(a), y + (d / 2) * Math.sin(a)];
  });

export const box = ({ x = 0, y = 0, z = 0, w = 1, d = w, h = 1, rot }, meta) =>
  prism(rectangle(x, y, w, d, rot), z, h, meta);

export const slab = (o, meta) => box({ ...o, h: o.h ?? (o.w ?? 1) / 4 }, meta);

export const cylinder = ({ x = 0, y = 0, z = 0, w = 1, d = w, h = 1 }, meta) =>
  prism(ellipse(x, y, w, d), z, h, meta);

export const pyramid = ({ x = 0, y = 0, z = 0, w = 1, d = w, h = 1 }, meta) =>
  prism(rectangle(x, y, w, d), z, h, meta, 0);

/** A cone; with `down` it stands on its tip. */
export function cone({ x = 0, y = 0, z = 0, w = 1, h = 1, down = false }, meta) {
  const base = z + (down ? h : 0);
  return prism(ellipse(x, y, w, w), base, down ? -h : h, meta, 0);
}

/** A ramp that rises away from the viewer's left. */
export function wedge({ x = 0, y = 0, z = 0, w = 1, d = w, h = 1 }, meta) {
  const [a, b, c, e] = rectangle(x, y, w, d).map(([px, py]) => [px, py, z]);
  const up = ([px, py]) => [px, py, z + h];
  return solid(
    [
      [a, b, c, e],
      [b, c, up(c), up(b)],
      [a, e, up(c), up(b)],
      [a, b, up(b)],
      [e, c, up(c)],
    ],
    meta,
  );
}

export function sphere({ x = 0, y = 0, z = 0, r = 0.5 }, meta) {
  const centre = [x, y, z + r];
  const around = { min: centre.map((n) => n - r), max: centre.map((n) => n + r) };
  return { faces: [], centre, box: around, meta, r };
}

/** A flat arrow on the floor from one point to another; `grow` is how much of it is there. */
export function arrow({ from, to, z = 0, w = 0.22, h = 0.06, grow = 1 }, meta) {
  const [dx, dy] = [to[0] - from[0], to[1] - from[1]];
  const length = Math.hypot(dx, dy) || 1;
  const [ux, uy] = [dx / length, dy / length];
  const at = (along, across) => [
    from[0] + ux * along - uy * across,
    from[1] + uy * along + ux * across,
  ];
  const tip = length * Math.max(0.02, grow);
  const head = Math.min(tip, 1.5 * w);
  const neck = tip - head;
  const wing = prism([at(neck, -w), at(tip, 0), at(neck, w)], z, h, meta);
  if (neck < 0.01) return wing;
  const shaft = [at(0, -w / 2.6), at(neck, -w / 2.6), at(neck, w / 2.6), at(0, w / 2.6)];
  const made = together([prism(shaft, z, h, meta), wing], meta);
  // Both tops cover the sides between them.
  made.faces.sort((a, b) => a.normal[2] - b.normal[2]);
  return made;
}

/** An arrow in the air whose tip points down at (x, y, z), turned by `rot` degrees. */
export function downArrow({ x = 0, y = 0, z = 0, size = 1, rot = 0 }, meta) {
  const head = prism(
    rectangle(x, y, 0.9 * size, 0.9 * size, rot),
    z + 0.7 * size,
    -0.7 * size,
    meta,
    0,
  );
  const shaft = box({ x, y, z: z + 0.7 * size, w: 0.38 * size, h: 0.8 * size, rot }, meta);
  return together([head, shaft], meta);
}

const SHAPES = { box, cube: box, slab: box, cylinder, pyramid, wedge };

export const shapeSolid = (shape, o, meta) => (SHAPES[shape] ?? box)(o, meta);

const SHARE = { cylinder: Math.PI / 4, pyramid: 1 / 3, wedge: 1 / 2 };

export const shapeVolume = (shape, w, d, h) => (SHARE[shape] ?? 1) * w * d * h;

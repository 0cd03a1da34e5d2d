// How much of each pixel something covers, as the planes of a picture with colours at half the size: by
// such a picture ffmpeg lays one over another.
import { clamp } from '../model/numbers.js';
import { movedBy } from './pose.js';

const STEPS = 16; // lines within a row of pixels, at which the edges of a shape are looked at

/** Fills a plane with a convex shape. */
function drawShape(plane, w, h, points) {
  const sides = Float64Array.from(
    points.flatMap((p, i) => [...p, ...points[(i + 1) % points.length]]),
  );
  const [froms, tos] = [new Float64Array(STEPS), new Float64Array(STEPS)]; // of each line
  for (let y = 0; y < h; y += 1) {
    let lines = 0;
    let [first, last] = [w, 0]; // what they touch
    let [full, end] = [0, w]; // what all of them cover
    for (let i = 0; i < STEPS; i += 1) {
      const at = y + (i + 0.5) / STEPS;
      let from = w;
      let to = 0;
      for (let k = 0; k < sides.length; k += 4) {
        const up = sides[k + 1];
        const down = sides[k + 3];
        if (up <= at === down <= at) continue;
        const x = sides[k] + ((at - up) / (down - up)) * (sides[k + 2] - sides[k]);
        from = Math.min(from, x);
        to = Math.max(to, x);
      }
      from = Math.max(0, from);
      if (to <= from) continue;
      froms[lines] = from;
      tos[lines] = to;
      lines += 1;
      first = Math.min(first, from);
      last = Math.max(last, to);
      full = Math.max(full, from);
      end = Math.min(end, to);
    }
    if (!lines) continue;
    const row = y * w;
    const partly = (from, to) => {
      for (let x = from; x < to; x += 1) {
        let seen = 0;
        for (let i = 0; i < lines; i += 1)
          seen += Math.max(0, Math.min(x + 1, tos[i]) - Math.max(x, froms[i]));
        plane[row + x] = (255 * seen) / STEPS;
      }
    };
    const [left, right] = [Math.floor(first), Math.min(w, Math.ceil(last))];
    const from = Math.min(right, Math.ceil(full));
    const to = Math.max(from, Math.floor(end));
    partly(left, from);
    plane.fill((255 * lines) / STEPS, row + from, row + to);
    partly(to, right);
  }
}

/** Fills a plane with an edge that fades along a direction, in degrees clockwise from upwards. */
function drawEdge(plane, w, h, { edge, angle }) {
  const [x1, y1] = [Math.sin, Math.cos].map((f) => f((angle * Math.PI) / 180));
  const length = Math.abs(w * x1) + Math.abs(h * y1);
  const [[a, from], [b, to]] = edge;
  const slope = (255 * (to - from)) / Math.max(b - a, 1e-9);
  const step = (slope * x1) / length;
  const [least, most] = [from, to].map((v) => 255 * v).sort((p, q) => p - q);
  for (let y = 0; y < h; y += 1) {
    const begin = 0.5 + ((0.5 - w / 2) * x1 - (y + 0.5 - h / 2) * y1) / length;
    const value = 255 * from + (begin - a) * slope + 0.5;
    const row = y * w;
    for (let x = 0; x < w; x += 1) plane[row + x] = clamp(value + x * step, least, most);
  }
}

const FINE = 1000; // places of a radius at which corners are looked up

/** How much corners with these `stops` cover at each place from their middle to the last stop. */
function alongRadius(stops) {
  const end = Math.ceil(FINE * stops.at(-1)[0]) + 1;
  return Uint8Array.from({ length: end }, (_, i) => {
    const at = i / FINE;
    const next = stops.findIndex(([place]) => place > at);
    const [a, from] = stops[Math.max(0, next - 1)];
    const [b, to] = stops.at(next); // the last one again behind it
    const part = next > 0 ? (at - a) / (b - a) : 1;
    return Math.round(255 * (from + part * (to - from)));
  });
}

/** Fills a plane with `corners`, as the stage tells them, around the box of their picture. */
function drawCorners(plane, w, h, { x: cx, y: cy, rx, ry, stops }, box) {
  const covers = alongRadius(stops);
  const [middle, centre] = [box.x + cx * box.w, box.y + cy * box.h];
  for (let y = 0; y < h; y += 1) {
    const down = (y + 0.5 - centre) / (ry * box.h);
    for (let x = 0; x < w; x += 1) {
      const along = (x + 0.5 - middle) / (rx * box.w);
      const at = FINE * Math.sqrt(along * along + down * down);
      plane[y * w + x] = covers[Math.min(covers.length - 1, Math.round(at))];
    }
  }
}

/** Empties a plane outside of a box of whole pixels. */
function keepWithin(plane, w, h, { x, y, w: width, h: height }) {
  plane.fill(0, 0, y * w);
  plane.fill(0, (y + height) * w);
  for (let row = y * w; row < (y + height) * w; row += w) {
    plane.fill(0, row, row + x);
    plane.fill(0, row + x + width, row + w);
  }
}

/** The planes of a picture of {width, height}: `draw(plane, w, h, scale)` fills each of them. */
function planesOf({ width, height }, draw) {
  const [w, h] = [Math.ceil(width / 2), Math.ceil(height / 2)];
  const planes = new Uint8Array(width * height + 2 * w * h);
  draw(planes.subarray(0, width * height), width, height, 1);
  const colour = planes.subarray(width * height, width * height + w * h);
  draw(colour, w, h, 0.5);
  planes.copyWithin(width * height + w * h, width * height, width * height + w * h);
  return planes;
}

const scaled = ({ x, y, w, h }, k) => ({ x: x * k, y: y * k, w: w * k, h: h * k });

/** In whole pixels, from the first to the last that is touched. */
function pixelsIn({ x, y, w, h }) {
  const [left, top] = [Math.floor(x), Math.floor(y)];
  return { x: left, y: top, w: Math.ceil(x + w) - left, h: Math.ceil(y + h) - top };
}

/** The corners of a box of the frame after it was moved. */
const cornersIn = ({ x, y, w, h }, pose, film) =>
  [[x, y], [x + w, y], [x + w, y + h], [x, y + h]].map(movedBy(pose, film)); // prettier-ignore

/**
 * How much of a frame the upper picture of a transition covers, which is `seen` in a box of whole pixels, or where its
 * `pose` moves that.
 */
export const passingCover = (film, { shape, edge, angle }, seen, pose) =>
  planesOf(film, (plane, w, h, k) => {
    if (pose) {
      drawShape(plane, w, h, cornersIn(seen, pose, film).map(([x, y]) => [x * k, y * k])); // prettier-ignore
      return;
    }
    if (shape)
      drawShape(plane, w, h, shape.map(([x, y]) => [x * k, y * k])); // prettier-ignore
    else if (edge) drawEdge(plane, w, h, { edge, angle });
    else plane.fill(255);
    keepWithin(plane, w, h, pixelsIn(scaled(seen, k)));
  });

/** How much of a frame the corners of a picture cover, whose layers fill `box`. */
export const cornersCover = (film, corners, box, seen) =>
  planesOf(film, (plane, w, h, k) => {
    drawCorners(plane, w, h, corners, scaled(box, k));
    keepWithin(plane, w, h, pixelsIn(scaled(seen, k)));
  });

/** How much of what lies at `z` times a blur's px within an edge is left of it. */
const leftAt = (z) => (1 + Math.tanh(Math.sqrt(2 / Math.PI) * (z + 0.044715 * z ** 3))) / 2;

/** How much of each pixel is left when a blur of so many px makes the edges of a frame soft. */
export const blurredCover = (film, blur) =>
  planesOf(film, (plane, w, h, k) => {
    const along = (length) =>
      Float64Array.from({ length }, (_, i) => {
        const [from, to] = [i + 0.5, i + 0.5 - length].map((v) => leftAt(v / (blur * k)));
        return from - to;
      });
    const [across, down] = [w, h].map(along);
    for (let y = 0; y < h; y += 1)
      for (let x = 0; x < w; x += 1) plane[y * w + x] = 255 * across[x] * down[y] + 0.5;
  });

/** The same share of every pixel. */
export const evenCover = (film, share) =>
  planesOf(film, (plane) => plane.fill(Math.round(255 * share)));

// The room in which solids stand: x to the right, y away from the viewer, z up; the floor is z = 0.
import { clamp, clampNum } from '../../model/numbers.js';

export const ISO_PITCH = 35.264; // degrees: the three edges of a cube look equally long
export const EPS = 1e-6;

const rad = (degrees) => (degrees * Math.PI) / 180;
export const dot = (a, b) => a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
export const minus = (a, b) => [a[0] - b[0], a[1] - b[1], a[2] - b[2]];
export const cross = (a, b) => [
  a[1] * b[2] - a[2] * b[1],
  a[2] * b[0] - a[0] * b[2],
  a[0] * b[1] - a[1] * b[0],
];
export const unit = (a) => {
  const length = Math.hypot(...a) || 1;
  return a.map((n) => n / length);
};

/**
 * A camera: {yaw, pitch (degrees), zoom, kind ("iso" or "persp"), dist, target, scale (px a unit), cx,
 * cy (the target on the screen)}.
 */
export function makeCamera(o = {}) {
  const yaw = clampNum(o.yaw, -1e6, 1e6, 45);
  const pitch = clampNum(o.pitch, -89, 89.9, ISO_PITCH);
  const [sinYaw, cosYaw] = [Math.sin(rad(yaw)), Math.cos(rad(yaw))];
  const [sinPitch, cosPitch] = [Math.sin(rad(pitch)), Math.cos(rad(pitch))];
  return {
    yaw,
    pitch,
    zoom: Math.max(0.01, o.zoom ?? 1),
    kind: o.kind ?? 'iso',
    dist: Math.max(0.5, o.dist ?? 12),
    target: o.target ?? [0, 0, 0],
    scale: o.scale ?? 100,
    cx: o.cx ?? 0,
    cy: o.cy ?? 0,
    sinYaw,
    cosYaw,
    sinPitch,
    cosPitch,
    forward: [sinYaw * cosPitch, cosYaw * cosPitch, -sinPitch],
  };
}

/** A point as the camera sees it: [right, up, depth] in units. */
export function toView(p, cam) {
  const [x, y, z] = minus(p, cam.target);
  const back = x * cam.sinYaw + y * cam.cosYaw;
  return [
    x * cam.cosYaw - y * cam.sinYaw,
    z * cam.cosPitch + back * cam.sinPitch,
    back * cam.cosPitch - z * cam.sinPitch,
  ];
}

/** A point on the screen: [x, y, depth]. */
export function project(p, cam) {
  const [u, v, depth] = toView(p, cam);
  const near = cam.kind === 'persp' ? cam.dist / Math.max(0.1 * cam.dist, cam.dist + depth) : 1;
  const k = near * cam.scale * cam.zoom;
  return [cam.cx + u * k, cam.cy - v * k, depth];
}

/** The way the camera looks at a point. */
export function lookAt(p, cam) {
  if (cam.kind !== 'persp') return cam.forward;
  const eye = cam.target.map((n, i) => n - cam.dist * cam.forward[i]);
  return unit(minus(p, eye));
}

/** Where the light comes from, as seen by the camera: "left", "right", "front" or "top". */
export function lightVector(where, cam) {
  const towards = [-cam.sinYaw, -cam.cosYaw];
  const right = [cam.cosYaw, -cam.sinYaw];
  const side = { left: -0.85, right: 0.85 }[where] ?? 0;
  const flat = unit(towards.map((n, i) => (side ? 0.5 : 1) * n + side * right[i]));
  const height = rad({ front: 35, top: 78 }[where] ?? 50);
  return [flat[0] * Math.cos(height), flat[1] * Math.cos(height), Math.sin(height)];
}

/**
 * The SVG matrix that lays a flat drawing onto a plane: `across` and `down` are the ways of its x and y.
 * `size` is how many of its units make one of the room's.
 */
export function planeMatrix(origin, across, down, cam, size = 100) {
  const [x, y] = project(origin, cam);
  const step = 0.01;
  const way = (axis) => {
    const [x2, y2] = project(
      origin.map((n, i) => n + step * axis[i]),
      cam,
    );
    return [(x2 - x) / step / size, (y2 - y) / step / size];
  };
  return [...way(across), ...way(down), x, y];
}

// ---- fitting a scene into its picture ----------------------------------------------------------

/** The part of a W × H picture that a scene fills; `o` are shares, and px for words. */
export function fitArea(W, H, o = {}) {
  const left = (o.left ?? 0.08) * W + (o.leftPx ?? 0);
  const right = (o.right ?? 0.08) * W + (o.rightPx ?? 0);
  const top = (o.top ?? 0.2) * H + (o.topPx ?? 0);
  const bottom = (o.bottom ?? 0.16) * H + (o.bottomPx ?? 0);
  return { x: left, y: top, w: Math.max(10, W - left - right), h: Math.max(10, H - top - bottom) };
}

/** How points fit into an area under every camera of a move: {scale, x, y (the middle in units), h (px)}. */
export function fitScale(points, cams, area) {
  const box = [Infinity, Infinity, -Infinity, -Infinity];
  for (const cam of cams) {
    const bare = { ...cam, zoom: 1, scale: 1, cx: 0, cy: 0 };
    for (const point of points) {
      const [x, y] = project(point, bare);
      box[0] = Math.min(box[0], x);
      box[1] = Math.min(box[1], y);
      box[2] = Math.max(box[2], x);
      box[3] = Math.max(box[3], y);
    }
  }
  const [w, h] = [box[2] - box[0], box[3] - box[1]].map((n) => Math.max(EPS, n));
  const scale = Math.min(area.w / w, area.h / h);
  return { scale, x: (box[0] + box[2]) / 2, y: (box[1] + box[3]) / 2, h: h * scale };
}

/** The camera that shows what was fitted in the middle of its area, at any zoom. */
export function fitCentre(cam, fit, area) {
  const k = fit.scale * cam.zoom;
  const cx = area.x + area.w / 2 - fit.x * k;
  return { ...cam, scale: fit.scale, cx, cy: area.y + area.h / 2 - fit.y * k };
}

// ---- what stands before what -------------------------------------------------------------------

/** Whether box `a` is farther than `b` (1), nearer (-1), or no axis can tell (0). */
function farther(a, b, look) {
  for (let i = 0; i < 3; i += 1) {
    if (Math.abs(look[i]) < EPS) continue;
    const way = look[i] > 0 ? 1 : -1;
    if (a.min[i] >= b.max[i] - EPS) return way;
    if (b.min[i] >= a.max[i] - EPS) return -way;
  }
  return 0;
}

function screenBox({ box }, cam) {
  const on = [Infinity, Infinity, -Infinity, -Infinity];
  for (let i = 0; i < 8; i += 1) {
    const corner = [0, 1, 2].map((axis) => (i & (1 << axis) ? box.max : box.min)[axis]);
    const [x, y] = project(corner, cam);
    on[0] = Math.min(on[0], x);
    on[1] = Math.min(on[1], y);
    on[2] = Math.max(on[2], x);
    on[3] = Math.max(on[3], y);
  }
  return on;
}

/** The solids in the order in which they are painted, the farthest first. */
export function paintOrder(solids, cam) {
  const n = solids.length;
  const depths = solids.map(({ centre }) => toView(centre, cam)[2]);
  const deeper = (i, j) => depths[i] > depths[j] + EPS || (depths[i] > depths[j] - EPS && i < j);
  const boxes = solids.map((solid) => screenBox(solid, cam));
  const waits = solids.map(() => 0); // for how many others that are behind it
  const covers = solids.map(() => []);
  for (let i = 0; i < n; i += 1)
    for (let j = i + 1; j < n; j += 1) {
      const [a, b] = [boxes[i], boxes[j]];
      if (a[0] >= b[2] || b[0] >= a[2] || a[1] >= b[3] || b[1] >= a[3]) continue;
      const middle = solids[i].centre.map((v, k) => (v + solids[j].centre[k]) / 2);
      const told = farther(solids[i].box, solids[j].box, lookAt(middle, cam));
      const first = (told || (deeper(i, j) ? 1 : -1)) > 0;
      covers[first ? i : j].push(first ? j : i);
      waits[first ? j : i] += 1;
    }
  const left = new Set(solids.keys());
  const order = [];
  while (left.size) {
    let next = -1;
    // Solids that wait for each other in a ring go by their depth.
    for (const free of [true, false]) {
      for (const i of left)
        if ((!free || waits[i] === 0) && (next < 0 || deeper(i, next))) next = i;
      if (next >= 0) break;
    }
    left.delete(next);
    for (const j of covers[next]) waits[j] -= 1;
    order.push(solids[next]);
  }
  return order;
}

/** A colour darkened by a factor up to 1, or lightened towards white by what is above it. */
export function tone(hex, f) {
  const channel = (i) => {
    const n = Number.parseInt(hex.slice(i, i + 2), 16) || 0;
    const to = f <= 1 ? n * Math.max(0, f) : n + (255 - n) * Math.min(1, f - 1);
    return Math.round(clamp(to, 0, 255))
      .toString(16)
      .padStart(2, '0');
  };
  return `#${channel(1)}${channel(3)}${channel(5)}`;
}

// Boxes {l, t, w, h}.

const NEAR = 1e-6;

/** The box between two points {x, y}. */
export const rectFrom = (a, b) => ({
  l: Math.min(a.x, b.x),
  t: Math.min(a.y, b.y),
  w: Math.abs(a.x - b.x),
  h: Math.abs(a.y - b.y),
});
export const rectRight = (r) => r.l + r.w;
export const rectBottom = (r) => r.t + r.h;

/** Whether two boxes share some area; edges that meet do not count. */
export const touches = (a, b) =>
  a.l < rectRight(b) && b.l < rectRight(a) && a.t < rectBottom(b) && b.t < rectBottom(a);

export const encloses = (outer, inner) =>
  inner.l >= outer.l - NEAR &&
  inner.t >= outer.t - NEAR &&
  rectRight(inner) <= rectRight(outer) + NEAR &&
  rectBottom(inner) <= rectBottom(outer) + NEAR;

export const containsPoint = (r, x, y, pad = 0) =>
  x >= r.l - pad && x <= rectRight(r) + pad && y >= r.t - pad && y <= rectBottom(r) + pad;

/** The box around all that have a size; null when none has. */
export function unionRect(rects) {
  const real = rects.filter(({ w, h }) => w > 0 && h > 0);
  if (!real.length) return null;
  const l = Math.min(...real.map((r) => r.l));
  const t = Math.min(...real.map((r) => r.t));
  return {
    l,
    t,
    w: Math.max(...real.map(rectRight)) - l,
    h: Math.max(...real.map(rectBottom)) - t,
  };
}

// Where the player's picture lies, as numbers only.
import { clamp } from '../dom.js';

export const ZOOM_MIN = 0.05;
export const ZOOM_MAX = 8;
const PADDING = 8; // px around the fitted picture

export const ZOOM_STEPS = [0.05, 0.1, 0.15, 0.2, 0.25, 0.33, 0.5, 0.75, 1, 1.5, 2, 3, 4, 6, 8];

/** The zoom step above (`dir` 1) or below (-1) a scale that is about `k`. */
export const nextZoom = (k, dir) =>
  dir > 0
    ? (ZOOM_STEPS.find((step) => step > k * 1.02) ?? ZOOM_MAX)
    : (ZOOM_STEPS.findLast((step) => step < k / 1.02) ?? ZOOM_MIN);

/** Where a canvas lies in an area: {k, left, top, w, h, aw, ah}. `state` is {fit, zoom, x, y}. */
export function viewGeometry(canvas, area, state) {
  const { width: aw, height: ah } = area;
  const fit = Math.min((aw - 2 * PADDING) / canvas.width, (ah - 2 * PADDING) / canvas.height);
  const fitted = state.fit || !state.zoom;
  const k = fitted ? clamp(fit, ZOOM_MIN, ZOOM_MAX) : state.zoom;
  const [w, h] = [canvas.width * k, canvas.height * k];
  return {
    k,
    left: (aw - w) / 2 + (fitted ? 0 : state.x || 0),
    top: (ah - h) / 2 + (fitted ? 0 : state.y || 0),
    w,
    h,
    aw,
    ah,
  };
}

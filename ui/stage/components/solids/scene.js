// What all scenes of solids share: their camera, their looks, how parts come in, and their SVG.
import { easeValue } from '../../motion.js';
import { clamp } from '../../model/numbers.js';
import { html, num, wordOf } from '../../draw/markup.js';
import { clockOf, exitAmount, fitSize, partProgress, textWidth } from '../counters/count.js';
import { drawSolids, gridSvg, shadowSvg } from './paint.js';
import { fitArea, fitCentre, fitScale, lightVector, makeCamera, tone } from './space.js';

export const ISO_VIEWS = {
  iso: { yaw: 45, pitch: 35.264 },
  frontleft: { yaw: 28, pitch: 22 },
  topdown: { yaw: 22, pitch: 62 },
  low: { yaw: 38, pitch: 9 },
};

export const PALETTES = {
  blue: ['#2F7FEA', '#7FB2FF'],
  grey: ['#8D96A6', '#C6CCD6'],
  amber: ['#F2A93B', '#FFD38A'],
  green: ['#2FB36F', '#8FE0B0'],
};

const STYLES = {
  outlined: { ambient: 0.4, outline: true, width: 2.4 },
  soft: { ambient: 0.62, width: 1.6 },
  flat: { ambient: 0.32, width: 0.8 },
};

/** The two colours that a scene uses. */
export function paletteOf(v) {
  if (v.palette === 'custom') return [v.colour, tone(v.colour, 1.45)];
  return PALETTES[v.palette] ?? PALETTES.blue;
}

/** A colour between two. */
export const mixed = (a, b, k) =>
  `#${[1, 3, 5]
    .map((i) => {
      const [x, y] = [a, b].map((hex) => Number.parseInt(hex.slice(i, i + 2), 16) || 0);
      return Math.round(x + (y - x) * k)
        .toString(16)
        .padStart(2, '0');
    })
    .join('')}`;

/** The camera at `u` of its move over the item, 0 to 1. */
export function cameraAt(v, u) {
  const view = ISO_VIEWS[v.camera] ?? { yaw: v.yaw ?? 45, pitch: v.pitch ?? 35 };
  const zoom = clamp(v.zoom ?? 1, 0.2, 5);
  return makeCamera({
    yaw: view.yaw + (v.turn ?? 0) * u,
    pitch: clamp(view.pitch + (v.tilt ?? 0) * u, 0, 89),
    zoom: zoom + (clamp(v.zoomEnd ?? zoom, 0.2, 5) - zoom) * u,
    kind: v.lens === 'depth' ? 'persp' : 'iso',
  });
}

const MOVE = [0, 0.25, 0.5, 0.75, 1];

/** The cameras of a whole move, so that nothing leaves the picture on the way. */
export const camerasOf = (v, more) => MOVE.map((u) => ({ ...cameraAt(v, u), ...more }));

/**
 * Solids with words above and below them, as one group in the middle of the picture: the area of the
 * solids. `above` and `below` are px.
 */
export function groupArea(v, points, W, H, above, below) {
  const area = fitArea(W, H, { top: 0.08, bottom: 0.08, topPx: above, bottomPx: below });
  const { h } = fitScale(points, camerasOf(v), area);
  return { ...area, y: (H - above - h - below) / 2 + above, h };
}

const moveAt = (v, lt, tm) =>
  easeValue(v.orbitEase ?? 'sine-in-out', clamp(lt / Math.max(0.2, tm?.D ?? 5), 0, 1));

/** How far part `rank` of `n` has come: {u (0 to 1, not eased), exit}. */
export const partAt = (c, lt, rank = 0, n = 1) => ({
  u: partProgress(c, lt, rank, n),
  exit: exitAmount(c, lt),
});

/** A part on its way in: factors of its width and height, its lift (0 to 1) and its opacity. */
export function entranceState(kind, u) {
  const seen = clamp(u / 0.12, 0, 1);
  if (kind === 'grow') return { w: 1, h: easeValue('cubic-out', u), lift: 0, opacity: seen };
  if (kind === 'fade') {
    const e = easeValue('sine-in-out', u);
    return { w: 0.94 + 0.06 * e, h: 0.94 + 0.06 * e, lift: 0, opacity: e };
  }
  if (u < 0.5) return { w: 1, h: 1, lift: 1 - (2 * u) ** 2, opacity: seen };
  const s = 2 * u - 1;
  const squash = 0.3 * Math.exp(-5 * s) * Math.sin(2.5 * Math.PI * s) * (1 - s);
  return { w: 1 + squash / 2, h: 1 - squash, lift: 0, opacity: 1 };
}

/** The measures of a solid {x, y, z, w, d, h} on its way in; it falls from `drop` units. */
export const entering = (o, { w, h, lift }, drop = 2.4) => ({
  ...o,
  z: (o.z ?? 0) + lift * drop,
  w: o.w * w,
  d: (o.d ?? o.w) * w,
  h: Math.max(0.002, o.h * h),
});

/** The eight corners of a box, for fitting. */
export const cornersOf = ([x1, y1, z1], [x2, y2, z2]) =>
  [x1, x2].flatMap((x) => [y1, y2].flatMap((y) => [z1, z2].map((z) => [x, y, z])));

/**
 * Words in a scene, in the middle of (x, y): {size, room (px, they shrink to fit), name (their class),
 * anchor, opacity, of (the id of their control)}.
 */
export function words(
  C,
  text,
  x,
  y,
  { size, room = Infinity, name = 'text', anchor, opacity = 1, of },
) {
  if (!text || opacity <= 0) return null;
  const fitted = fitSize(size, textWidth(text), room);
  return html`<text
    class="${C}${name}"
    x="${num(x)}"
    y="${num(y)}"
    font-size="${num(fitted)}"
    text-anchor="${anchor ?? 'middle'}"
    opacity="${num(opacity, 3)}"
    ${wordOf(of)}
    >${text}</text
  >`;
}

/**
 * A whole scene: {scene: markup}. `m` is the moment that a live kind gets; `o`: {points (all that the
 * picture must hold), area, solids, floor: {centre, extent, step}, under(cam), over(cam)}.
 */
export function drawScene({ v, C, lt, tm, W, H }, o) {
  const fit = fitScale(o.points, camerasOf(v), o.area);
  const cam = fitCentre(cameraAt(v, moveAt(v, lt, tm)), fit, o.area);
  const light = lightVector(v.light, cam);
  const style = { ...(STYLES[v.style] ?? STYLES.flat), light };
  const seen = o.solids.filter(({ meta }) => (meta.opacity ?? 1) > 0);
  const { order, markup } = drawSolids(seen, cam, style);
  const look = { color: v.dim ?? '#AEB6C4', opacity: 0.42, width: 2 };
  const left = 1 - exitAmount(clockOf(v, tm), lt);
  const [w, h] = [num(W), num(H)];
  return {
    scene: html`<svg
      class="${C}scene"
      viewBox="0 0 ${w} ${h}"
      width="${w}"
      height="${h}"
      opacity="${num(left, 3)}"
      data-yaw="${num(cam.yaw)}"
      data-pitch="${num(cam.pitch)}"
      data-order="${order.join(' ')}"
    >
      ${v.floor === 'grid' && gridSvg(cam, { ...look, ...o.floor })}
      ${v.floor !== 'none' && shadowSvg(seen, cam, light)} ${o.under?.(cam, style)} ${markup}
      ${o.over?.(cam, style)}
    </svg>`,
  };
}

// Solids, their shadows and the floor as SVG.
import { html, num } from '../../draw/markup.js';
import { dot, EPS, lookAt, paintOrder, planeMatrix, project, tone } from './space.js';

/** How a face is lit. */
export function faceTone(base, normal, light, ambient = 0.35) {
  const k = ambient + (1 - ambient) * Math.max(0, dot(normal, light));
  return tone(base, 0.52 + 0.62 * k);
}

const outline = (points, cam) =>
  `M${points
    .map((point) => {
      const [x, y] = project(point, cam);
      return `${num(x)} ${num(y)}`;
    })
    .join('L')}z`;

function ball({ centre, r, meta }, cam) {
  const [x, y] = project(centre, cam);
  const [x2] = project(
    centre.map((n, i) => n + r * [cam.cosYaw, -cam.sinYaw, 0][i]),
    cam,
  );
  const size = Math.abs(x2 - x);
  const disc = (share, off, f) =>
    html`<circle
      cx="${num(x - off * size)}"
      cy="${num(y - off * size)}"
      r="${num(share * size)}"
      fill="${tone(meta.color, f)}"
    />`;
  return [disc(1, 0, 0.78), disc(0.82, 0.12, 0.95), disc(0.34, 0.36, 1.18)];
}

/**
 * The solids in their order: {order (ids), markup}. `style`: {light, ambient, width, outline (true or a
 * colour)}; without an outline a seam in the colour of each face hides the gaps between them.
 */
export function drawSolids(solids, cam, style) {
  const order = paintOrder(solids, cam);
  const markup = order.map((solid) => {
    const { id, color, opacity = 1 } = solid.meta;
    const line = style.outline === true ? tone(color, 0.4) : style.outline;
    const faces = solid.r
      ? ball(solid, cam)
      : solid.faces
          .filter(({ normal, middle }) => dot(normal, lookAt(middle, cam)) < -EPS)
          .map(({ points, normal }) => {
            const fill = faceTone(color, normal, style.light, style.ambient);
            return html`<path
              d="${outline(points, cam)}"
              fill="${fill}"
              stroke="${line || fill}"
            />`;
          });
    return html`<g data-id="${id}" opacity="${num(opacity, 3)}">${faces}</g>`;
  });
  return {
    order: order.map(({ meta }) => meta.id),
    markup: html`<g stroke-width="${num(style.width)}" stroke-linejoin="round">${markup}</g>`,
  };
}

const SHADOWS = [
  [1.32, 0.07],
  [1.14, 0.09],
  [0.98, 0.12],
];

/** Soft shadows on the floor; a solid that is lifted (`meta.lift`, units) throws a wider, paler one. */
export function shadowSvg(solids, cam, light) {
  const flat = Math.hypot(light[0], light[1]) || 1;
  return solids.map(({ box, meta }) => {
    if (meta.noShadow) return null;
    const [w, d, h] = box.max.map((n, i) => n - box.min[i]);
    const lift = Math.max(0, box.min[2]);
    const there = (1 - lift / (2 * h + 0.5)) * (meta.opacity ?? 1);
    if (there <= 0) return null;
    const [x, y] = [0, 1].map((i) => (box.min[i] + box.max[i]) / 2 - (0.18 * h * light[i]) / flat);
    const matrix = planeMatrix([x, y, 0], [1, 0, 0], [0, 1, 0], cam, 1);
    const wide = (1 + 0.25 * lift) / 2;
    const ellipses = SHADOWS.map(([k, alpha]) => {
      const [rx, ry] = [w, d].map((size) => num(size * k * wide, 4));
      return html`<ellipse rx="${rx}" ry="${ry}" opacity="${num(alpha * there, 4)}" />`;
    });
    return html`<g transform="matrix(${matrix.map((n) => num(n, 3)).join(' ')})">${ellipses}</g>`;
  });
}

const RINGS = 5;

/** The floor's grid around a centre, paler towards its rim: {centre, extent, step, color, opacity, width}. */
export function gridSvg(cam, { centre = [0, 0], extent = 6, step = 1, ...look }) {
  const alpha = num((look.opacity ?? 0.3) / RINGS, 4);
  const lines = Math.floor(extent / step);
  const paths = Array.from({ length: RINGS }, (_, ring) => {
    const radius = (extent * (ring + 1)) / RINGS;
    let d = '';
    for (let i = -lines; i <= lines; i += 1) {
      const off = i * step;
      if (Math.abs(off) >= radius) continue;
      const half = Math.sqrt(radius * radius - off * off);
      for (const ends of [
        [off, -half, off, half],
        [-half, off, half, off],
      ]) {
        const [a, b] = [0, 2].map((k) =>
          project([centre[0] + ends[k], centre[1] + ends[k + 1], 0], cam),
        );
        d += `M${num(a[0])} ${num(a[1])}L${num(b[0])} ${num(b[1])}`;
      }
    }
    return html`<path d="${d}" opacity="${alpha}" />`;
  });
  return html`<g fill="none" stroke="${look.color}" stroke-width="${num(look.width ?? 2)}"
    >${paths}</g
  >`;
}

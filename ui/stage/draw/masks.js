// Masks and soft edges of items, as pictures for CSS.
import { num } from './markup.js';

const dataUrl = (svg) =>
  `url("data:image/svg+xml,${svg
    .replace(/"/g, "'")
    .replace(/</g, '%3C')
    .replace(/>/g, '%3E')
    .replace(/#/g, '%23')}")`;

function maskShape(mask, bw, bh, valueOf, color) {
  const w = Math.max(0.001, valueOf('mask.w')) * bw;
  const h = Math.max(0.001, valueOf('mask.h')) * bh;
  const cx = valueOf('mask.x') * bw;
  const cy = valueOf('mask.y') * bh;
  const sigma = Math.max(0, valueOf('mask.feather')) * Math.min(bw, bh) * 0.5;
  const turn = mask.rotation
    ? ` transform="rotate(${num(mask.rotation)} ${num(cx)} ${num(cy)})"`
    : '';
  const paint = `fill="${color}"${turn}${sigma > 0 ? ' filter="url(#f)"' : ''}`;
  const x = cx - w / 2;
  const y = cy - h / 2;
  let shape;
  if (mask.shape === 'ellipse') {
    shape = `<ellipse cx="${num(cx)}" cy="${num(cy)}" rx="${num(w / 2, 3)}" ry="${num(h / 2, 3)}" ${paint}/>`;
  } else if (mask.shape === 'triangle') {
    const points = `${num(cx)},${num(y)} ${num(x + w)},${num(y + h)} ${num(x)},${num(y + h)}`;
    shape = `<polygon points="${points}" ${paint}/>`;
  } else {
    const radius = mask.shape === 'rounded' ? Math.min(0.5, mask.radius) * Math.min(w, h) : 0;
    const round = radius > 0 ? ` rx="${num(radius)}"` : '';
    shape = `<rect x="${num(x)}" y="${num(y)}" width="${num(w, 3)}" height="${num(h, 3)}"${round} ${paint}/>`;
  }
  const soft =
    sigma > 0
      ? `<filter id="f" x="-1" y="-1" width="3" height="3"><feGaussianBlur stdDeviation="${num(sigma, 3)}"/></filter>`
      : '';
  return soft + shape;
}

/**
 * The CSS picture that shows an item's box of `bw` × `bh` px through its mask, its soft edge, or
 * both; "" when there is neither. `valueOf(prop)` reads "mask.x" and the like at the moment.
 * `edge` is {x, y, w, h, fade, side, pad}: the drawn rectangle, how far it fades, "in", "both" or
 * "out", and the room around the box that the picture covers as well.
 */
export function maskImage(mask, bw, bh, valueOf, edge) {
  const fade = edge?.fade > 0 ? edge.fade : 0;
  if (!mask && !fade) return '';
  const pad = edge?.pad || 0;
  const area = `x="${num(-pad)}" y="${num(-pad)}" width="${num(bw + 2 * pad)}" height="${num(bh + 2 * pad)}"`;
  const region = `maskUnits="userSpaceOnUse" ${area}`;
  let defs = '';
  let picture = `<rect ${area} fill="white"/>`;
  if (fade) {
    const grow = edge.side === 'out' ? fade / 2 : edge.side === 'both' ? 0 : -fade / 2;
    const w = Math.max(0.01, edge.w + 2 * grow);
    const h = Math.max(0.01, edge.h + 2 * grow);
    const room = `x="${num(edge.x - 2 * fade)}" y="${num(edge.y - 2 * fade)}" width="${num(edge.w + 4 * fade)}" height="${num(edge.h + 4 * fade)}"`;
    defs +=
      `<filter id="g" filterUnits="userSpaceOnUse" ${room}><feGaussianBlur stdDeviation="${num(fade / 4, 3)}"/></filter>` +
      `<mask id="e" ${region}><rect x="${num(edge.x - grow)}" y="${num(edge.y - grow)}" width="${num(w)}" height="${num(h)}" fill="white" filter="url(#g)"/></mask>`;
    picture = `<g mask="url(#e)">${picture}</g>`;
  }
  if (mask) {
    // Brightness counts inside the SVG; outside, CSS sees its transparency.
    const [ground, shape] = mask.invert ? ['white', 'black'] : ['black', 'white'];
    defs += `<mask id="m" ${region}><rect ${area} fill="${ground}"/>${maskShape(mask, bw, bh, valueOf, shape)}</mask>`;
    picture = `<g mask="url(#m)">${picture}</g>`;
  }
  const view = `viewBox="${num(-pad)} ${num(-pad)} ${num(bw + 2 * pad)} ${num(bh + 2 * pad)}"`;
  return dataUrl(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${num(bw + 2 * pad)}" height="${num(bh + 2 * pad)}" ${view} preserveAspectRatio="none">${defs}${picture}</svg>`,
  );
}

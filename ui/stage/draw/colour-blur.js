// Blur of footage. Every pixel is the mean of the picture's own pixels only, so that edges neither
// darken nor turn see-through.
import { clampNum } from '../model/numbers.js';
import { hiddenSvg, mixPrimitive } from './colour-grade.js';
import { attr, num } from './markup.js';

/** The widest blur, as a share of the frame's longer side. */
export const BLUR_MAX = 0.03;

/** The standard deviation in px of a blur from 0 to 1 in a frame of W × H px. */
export const blurSigma = (amount, W, H) => clampNum(amount, 0, 1, 0) * BLUR_MAX * Math.max(W, H);

// A quarter divided by how much of a pixel's surroundings lies inside the picture: filters know no
// values above 1. The browser keeps 256 steps and cuts the rest off, so that "a quarter" is 64 of
// them, half a step higher.
const QUARTER = 64 / 255;
const INVERSE = Array.from({ length: 129 }, (_, i) =>
  num(Math.min(1, QUARTER / Math.max(i / 128, QUARTER) + 0.5 / 255), 4),
);

// The picture and a white area of its shape, blurred alike and divided by each other. `mark` stands
// on both blurs, `area` on every primitive.
function divided({ picture, white, name, sigma, mark = ' data-ovrb-s=""', area = '' }) {
  const blur = (from, to) =>
    `<feGaussianBlur in="${from}" result="${to}" stdDeviation="${num(sigma, 3)}"${mark}${area}/>`;
  const share = `<feFuncA type="table" tableValues="${INVERSE.join(' ')}"/>`;
  return (
    blur(picture, `${name}b`) +
    blur(white, `${name}w`) +
    `<feComponentTransfer in="${name}w" result="${name}m"${area}>${share}</feComponentTransfer>` +
    mixPrimitive(`${name}b`, `${name}m`, name, { k1: 1 / QUARTER }, area)
  );
}

const rect = (x, y, w, h) => ` x="${num(x)}" y="${num(y)}" width="${num(w)}" height="${num(h)}"`;

/**
 * The blur filter of an item. `layer` is for everything below an adjustment item; `spill` ({pad, bw,
 * bh, x, y, w, h, s2}) for a soft edge that fades outwards: the picture is the rectangle x, y, w, h
 * of a box bw × bh, with `pad` px of room around it and a wider blur of at least `s2` px under it.
 */
export function blurFilterSvg(id, sigma, { layer = false, spill = null } = {}) {
  const head = `<filter id="${attr(id)}" data-ovrb="${attr(id)}" color-interpolation-filters="sRGB"`;
  if (layer)
    return `${head} x="0" y="0" width="1" height="1"><feGaussianBlur stdDeviation="${num(sigma, 3)}" data-ovrb-s=""/><feComponentTransfer><feFuncA type="table" tableValues="0 1 1 1 1"/></feComponentTransfer></filter>`;
  if (!spill) {
    const white = '<feFlood flood-color="#fff" result="white"/>';
    return `${head} x="0" y="0" width="1" height="1">${white}${divided({ picture: 'SourceGraphic', white: 'white', name: 'n', sigma })}</filter>`;
  }
  const { pad, bw, bh, x, y, w, h, s2 } = spill;
  const room = rect(-pad, -pad, bw + 2 * pad, bh + 2 * pad);
  const area = `${room} data-ovrr=""`;
  const cut = `${rect(x, y, w, h)} data-ovrc=""`;
  const from = { picture: 'cut', white: 'white', area };
  return (
    `${head} filterUnits="userSpaceOnUse"${room}>` +
    `<feOffset in="SourceGraphic" dx="0" dy="0" result="cut"${cut}/>` +
    `<feFlood flood-color="#fff" result="white"${cut}/>` +
    divided({ ...from, name: 'n', sigma }) +
    divided({
      ...from,
      name: 'o',
      sigma: Math.max(sigma, s2),
      mark: ` data-ovrb-s2="${num(s2, 3)}"`,
    }) +
    `<feMerge${area}><feMergeNode in="o"/><feMergeNode in="n"/></feMerge></filter>`
  );
}

/** The hidden definitions of blur filters; "" for none. */
export const blurDefs = (filters) => hiddenSvg('ovrb-defs', filters.join(''));

const BLURS = ['data-ovrb-s', 'data-ovrb-s2'];

/**
 * Changes a filter that stands in the page: the blur, and of a soft edge the drawn rectangle and the
 * wide blur.
 */
export function updateBlur(filter, sigma, spill) {
  for (const part of filter.children) {
    const wide = part.hasAttribute(BLURS[1]);
    if (wide && spill) part.setAttribute(BLURS[1], num(spill.s2, 3));
    const least = wide ? Number(part.getAttribute(BLURS[1])) : 0;
    if (wide || part.hasAttribute(BLURS[0]))
      part.setAttribute('stdDeviation', num(Math.max(sigma, least), 3));
    if (spill && part.hasAttribute('data-ovrc')) {
      part.setAttribute('x', num(spill.x));
      part.setAttribute('y', num(spill.y));
      part.setAttribute('width', num(spill.w));
      part.setAttribute('height', num(spill.h));
    }
  }
}

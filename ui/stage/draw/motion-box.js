// Motion presets on whole items: each moves a wrapper of its own, so that it never fights the
// item's keys, crop or mask.
import { valueAt } from '../keyframes.js';
import { fitLayout, pictureBox } from '../model/fit.js';
import { isNeutral, motionOf, motionStateAt, stateCss } from '../motion.js';
import { putStyle } from './clock.js';
import { isCropped, unitOf } from './css.js';
import { num } from './markup.js';

const REST = { transform: '', opacity: '', 'clip-path': '', filter: '', 'transform-origin': '' };

/** The rectangle in px of the layer that an item fills at `local`; `box` when it is no footage. */
function drawnRect(P, item, local, box) {
  const { width: W, height: H } = P.canvas;
  const at = (prop) => valueAt(item, prop, local);
  const scale = at('scale');
  const from = box
    ? { x: (W - box.w) / 2, y: (H - box.h) / 2, w: box.w, h: box.h }
    : pictureBox(P, item, local);
  let { w, h } = from;
  let cx = from.x + w / 2 + at('x') * W;
  let cy = from.y + h / 2 + at('y') * H;
  const fit = fitLayout(P, item, local);
  if (isCropped(item) && (!fit || fit.pans)) {
    const [l, t, r, b] = ['l', 't', 'r', 'b'].map((side) => at(`crop.${side}`));
    cx += ((l - r) / 2) * w * scale;
    cy += ((t - b) / 2) * h * scale;
    w *= Math.max(0, 1 - l - r);
    h *= Math.max(0, 1 - t - b);
  }
  w *= scale;
  h *= scale;
  return { x: cx - w / 2, y: cy - h / 2, w, h, W, H };
}

let ghostFilters = 0;

/** Shifted, fainter copies under the drawing itself, as an SVG filter of the element. */
export function ghostFilter(el) {
  const doc = el.ownerDocument;
  const svg = doc.createElementNS('http://www.w3.org/2000/svg', 'svg');
  const filter = doc.createElementNS('http://www.w3.org/2000/svg', 'filter');
  const id = `ovrmo-g-${(ghostFilters += 1)}`;
  svg.setAttribute('style', 'position:absolute;width:0;height:0;');
  svg.setAttribute('aria-hidden', 'true');
  const place = { id, x: '-50%', y: '-10%', width: '200%', height: '120%' };
  for (const name in place) filter.setAttribute(name, place[name]);
  filter.setAttribute('color-interpolation-filters', 'sRGB');
  svg.append(filter);
  el.append(svg);
  let last = '';
  return (ghosts, width) => {
    const n = ghosts.n;
    let copies = '';
    let merge = '';
    for (let k = 0; k < n; k += 1) {
      const u = n > 1 ? (2 * k) / (n - 1) - 1 : 0;
      const slope = num(ghosts.opacity * (1 - 0.8 * Math.abs(u)), 4);
      copies += `<feOffset in="SourceGraphic" dx="${num(u * ghosts.spread * width)}" dy="0"/><feComponentTransfer result="c${k}"><feFuncA type="linear" slope="${slope}"/></feComponentTransfer>`;
      merge += `<feMergeNode in="c${k}"/>`;
    }
    const text = `${copies}<feMerge>${merge}<feMergeNode in="SourceGraphic"/></feMerge>`;
    if (text !== last) filter.innerHTML = last = text;
    return `url(#${id})`;
  };
}

/**
 * Lets an item's Motion drive its wrapper `el`. `box` is the item's box {w, h} when it is a shape
 * or a component; footage finds its own.
 */
export function moveItem(clock, P, item, el, box) {
  const motion = motionOf(item);
  const { width: frameW, height: frameH } = P.canvas;
  let ghosts = null;
  const draw = (local) => {
    const { state } = motionStateAt(item, item.start + local, { motion, text: false });
    if (isNeutral(state)) {
      putStyle(el, REST);
      return;
    }
    const rect = drawnRect(P, item, local, box);
    const css = stateCss(state, {
      w: rect.w,
      h: rect.h,
      frameW,
      frameH,
      blurScale: unitOf(P) / 1080,
      box: rect,
    });
    let filter = css.filter;
    if (state.ghosts) {
      ghosts ??= ghostFilter(el);
      filter = `${ghosts(state.ghosts, rect.w)} ${filter}`.trim();
    }
    putStyle(el, {
      transform: css.transform,
      opacity: css.opacity,
      'clip-path': css.clipPath,
      filter,
      'transform-origin': `${num(rect.x + rect.w / 2)}px ${num(rect.y + rect.h / 2)}px`,
    });
  };
  clock.during(item.start, item.start + item.duration, { draw });
}

// Where an item stands and how much of it shows, as CSS: the same in preview and film.
import { hasKeys, valueAt } from '../keyframes.js';
import { cleanBlurEdge, cleanBlurEdgeDir } from '../model/clean-members.js';
import { BLUR_EDGE_MAX } from '../model/limits.js';
import { clamp } from '../model/numbers.js';
import { fitLayout } from '../model/fit.js';
import { putStyle } from './clock.js';
import { num } from './markup.js';
import { maskImage } from './masks.js';

export const CARD_RADIUS = 36;

const CROPS = ['crop.l', 'crop.t', 'crop.r', 'crop.b'];
const SPILL_ROOM = { in: 0, both: 0.75, out: 1.25 };

/** The short side of the frame: what text and motion are measured by. */
export const unitOf = (P) => Math.min(P.canvas.width, P.canvas.height);

/** The box in px that a video-layer item fills before its own move, scale and turn. */
export function modeBox(P, mode) {
  const { width: w, height: h } = P.canvas;
  if (mode === 'card') return { w: 0.84 * w, h: 0.34 * h };
  return { w, h: mode === 'top' ? h / 2 : h };
}

/** Whether an item is blurred at some time. */
export const isBlurred = (item) =>
  !item.nest &&
  !item.disabled &&
  (item.blur > 0 || (hasKeys(item, 'blur') && item.keys.blur.some((key) => key.v > 0)));

/** Whether an item is cropped at some time. */
export const isCropped = (item) => !!item.crop || CROPS.some((prop) => hasKeys(item, prop));

/**
 * The mask of a text, whose element is a line without height: {mask, at, room}. `text` is the box of the
 * text, `at` the place of the mask's picture {x, y, w, h}, and `room` the border that makes the element
 * as large. Around the text there is place for its effects, and around a hole for letters that fly in.
 */
function textMask(P, { mask }, { x, y, w, h }, at) {
  const pad = Math.ceil(mask.invert ? Math.max(P.canvas.width, P.canvas.height) : h);
  const room = Math.ceil(h / 2) + pad;
  const place = { x: x + room - pad, y: y + room - pad, w: w + 2 * pad, h: h + 2 * pad };
  return { mask: maskImage(mask, w, h, at, { pad }), at: place, room };
}

/**
 * What a card shows of its picture when that is enlarged, as the shares [l, t, r, b] that are cut off: the card keeps its
 * size, and goes along only when the picture would leave it bare.
 */
function cutByCard({ w, h }, { x, y, turn, scale }) {
  const [cos, sin] = [Math.cos(turn), Math.sin(turn)];
  const spare = (1 - 1 / scale) / 2;
  const cut = (moved, side) => {
    const off = clamp(moved / scale / side, -spare, spare);
    return [spare - off, spare + off];
  };
  const [l, r] = cut(x * cos + y * sin, w);
  const [t, b] = cut(y * cos - x * sin, h);
  return [l, t, r, b];
}

/**
 * An item's CSS at `local` seconds from its start: {transform, opacity, clipPath, mask, top, fit,
 * soft, spill, se}. `box` is the item's own box when it does not fill the frame, `radius` the
 * corners of a cropped card, `title` for text items, whose height is `top`; a mask on them needs the
 * box of the drawn `text`.
 */
export function itemCss(
  P,
  item,
  local,
  { title = false, text = null, box = null, radius = 0 } = {},
) {
  const { width: W, height: H } = P.canvas;
  const at = (prop) => valueAt(item, prop, local);
  const css = {
    opacity: clamp(at('opacity'), 0, 1),
    clipPath: '',
    mask: '',
    soft: false,
    spill: false,
  };
  const fit = title ? undefined : fitLayout(P, item, local);
  // What a move takes back leaves it before the browser rounds both.
  const back = fit?.pans ? fit : { x: 0, y: 0 };
  const [x, y] = [at('x') * W + back.x, title ? 0 : at('y') * H + back.y];
  css.transform = `translate(${num(x)}px, ${num(y)}px) rotate(${num(at('rotation'))}deg) scale(${num(at('scale'), 3)})`;
  if (title) {
    css.top = clamp(at('y'), 0, 1) * H;
    return item.mask && text?.w ? { ...css, ...textMask(P, item, text, at) } : css;
  }
  if (fit !== undefined) css.fit = fit?.pans ? { ...fit, x: 0, y: 0 } : fit;
  const bw = fit ? fit.w : (box?.w ?? W);
  const bh = fit ? fit.h : (box?.h ?? H);
  const shown = { x: 0, y: 0, w: bw, h: bh };
  const soft = isBlurred(item) ? cleanBlurEdge(item.blurEdge) : 0;
  const side = cleanBlurEdgeDir(item.blurEdgeDir);
  const room = Math.min(box?.w ?? W, box?.h ?? H);
  const pad = soft ? Math.ceil(SPILL_ROOM[side] * soft * BLUR_EDGE_MAX * room) : 0;
  if ((!fit || fit.pans) && (radius || isCropped(item))) {
    // One that is cropped, masked or fades out around itself is enlarged as a whole.
    const scale = isCropped(item) || item.mask || pad ? 1 : Math.max(1, at('scale'));
    const [l, t, r, b] = isCropped(item)
      ? CROPS.map((prop) => clamp(at(prop), 0, 0.95))
      : cutByCard(shown, { x, y, turn: (at('rotation') * Math.PI) / 180, scale });
    const round = radius ? ` round ${num(radius / scale)}px` : '';
    css.clipPath = `inset(${[t, r, b, l].map((side) => `${num(side * 100)}%`).join(' ')}${round})`;
    Object.assign(shown, {
      x: l * bw,
      y: t * bh,
      w: Math.max(0, 1 - l - r) * bw,
      h: Math.max(0, 1 - t - b) * bh,
    });
  }
  const fadeNow = soft && at('blur') > 0 ? soft * BLUR_EDGE_MAX * Math.min(shown.w, shown.h) : 0;
  css.soft = soft > 0;
  const edge = { ...shown, fade: fadeNow, side, pad };
  const mask = maskImage(item.mask, bw, bh, at, edge);
  if (!pad) {
    css.mask = mask;
    return css;
  }
  css.spill = true;
  css.clipPath = '';
  const s2 = 0.6 * soft * BLUR_EDGE_MAX * Math.min(shown.w, shown.h);
  css.se = { pad, bw, bh, ...shown, s2, mask };
  return css;
}

const px = (value) => `${num(value)}px`;

/** A mask covers its element, or lies `at` {x, y, w, h}. */
function maskValues(mask, at) {
  const size = at ? `${px(at.w)} ${px(at.h)}` : '100% 100%';
  const values = {
    'mask-image': mask,
    'mask-size': mask && size,
    'mask-repeat': mask && 'no-repeat',
    'mask-position': mask && at ? `${px(at.x)} ${px(at.y)}` : '',
  };
  for (const [name, value] of Object.entries(values)) values[`-webkit-${name}`] = value;
  return values;
}

/** The CSS values of an item record, by name; "" where a value has nothing to say. */
export function cssValues(css) {
  const values = {
    transform: css.transform,
    opacity: num(css.opacity, 3),
    // Only texts are placed by their top; other boxes keep the one in their markup.
    ...(css.top === undefined
      ? {}
      : {
          top: px(css.top),
          border: css.room ? `${px(css.room)} solid transparent` : '',
          margin: css.room ? px(-css.room) : '',
        }),
    'clip-path': css.clipPath,
    '-webkit-clip-path': css.clipPath,
    ...maskValues(css.mask, css.at),
  };
  if (css.fit === undefined) return values;
  const { x, y, w, h, crop } = css.fit ?? {};
  const placed = { left: '', top: '', width: '', height: '', overflow: '' };
  Object.assign(placed, { '--ovr-pl': '', '--ovr-pt': '', '--ovr-pw': '', '--ovr-ph': '' });
  if (css.fit) {
    Object.assign(placed, { left: px(x), top: px(y), width: px(w), height: px(h) });
    if (crop) {
      const pw = w / Math.max(0.05, 1 - crop.l - crop.r);
      const ph = h / Math.max(0.05, 1 - crop.t - crop.b);
      placed.overflow = css.spill ? '' : 'hidden';
      placed['--ovr-pl'] = px(-crop.l * pw);
      placed['--ovr-pt'] = px(-crop.t * ph);
      placed['--ovr-pw'] = px(pw);
      placed['--ovr-ph'] = px(ph);
    }
  }
  return Object.assign(values, placed);
}

/** CSS values as the text of a style attribute (still to be escaped). */
export const styleText = (values) =>
  Object.entries(values)
    .filter(([, value]) => value !== '' && value !== undefined)
    .map(([name, value]) => `${name}:${value};`)
    .join('');

/** An item record as the text of a style attribute. */
export const itemStyle = (css) => styleText(cssValues(css));

/** The spill's outer element, which carries the mask of a soft edge that fades outwards. */
export const spillValues = (css) => ({ inset: px(-css.se.pad), ...maskValues(css.se.mask) });

/** The inner element of the spill: the item's box again. */
export const spillInner = (css) => ({ inset: px(css.se.pad) });

/** What the blur of a spilling edge reads: pad, drawn rectangle and the wide blur. */
export const spillText = ({ se }) =>
  [se.pad, se.x, se.y, se.w, se.h, se.s2].map((n) => num(n)).join(' ');

/**
 * Puts an item record on its element. `swap(el, url, put)` may hold a new mask back until its
 * picture is loaded (the preview's mask swapper).
 */
export function applyItemCss(el, css, swap) {
  const values = cssValues(css);
  const spill = css.spill ? el.querySelector('.ovr-se') : null;
  const target = spill ?? el;
  const mask = spill ? css.se.mask : css.mask;
  if (spill) el.setAttribute('data-ovrse', spillText(css));
  if (!swap) {
    putStyle(el, values);
    if (spill) putStyle(spill, maskValues(mask));
    return;
  }
  for (const name of Object.keys(maskValues(''))) delete values[name];
  putStyle(el, values);
  swap(target, mask, (url) => putStyle(target, maskValues(url, css.at)));
}

/**
 * Lets an item's keys drive its element while it is on screen: for its own time, or for `shown`
 * {start, end} when it is seen for longer.
 */
export function keyItem(
  clock,
  P,
  item,
  el,
  { start = item.start, length, shown, swapper, ...opts },
) {
  if (!(length > 0) || !hasKeys(item)) return;
  const at = (local) => itemCss(P, item, local, opts);
  const draw = swapper
    ? (local) => swapper.update(el, at, local, length)
    : (local) => applyItemCss(el, at(local));
  const time = shown ?? { start, end: start + length };
  clock.during(time.start, time.end, { draw, own: { start, length } });
}

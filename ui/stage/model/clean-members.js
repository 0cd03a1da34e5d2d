// Cleaners of single members of an item or a caption: what a file may hold, made safe to use.
import { BLUR_EDGE_DIRS, CUTOUT_KINDS, MASK_SHAPES, TEXT_FX } from './catalog.js';
import { cleanField } from './item-fields.js';
import { CAPTION_SHIFT_MAX } from './limits.js';
import { clampNum, isPlain, roundMs, roundTo } from './numbers.js';

const isText = (v) => typeof v === 'string' && v.trim() !== '';
/** A text on one line, without spare spaces. */
export const fold = (text) => text.trim().replace(/\s+/g, ' ');

/** The name of a built-in sound effect, or null. */
export const cleanSfxName = (v) =>
  typeof v === 'string' && /^[A-Za-z0-9_-]{1,64}$/.test(v) ? v : null;

/** A colour as it is safe in a style: "#RRGGBB", else `other`. The file keeps what it holds. */
export const safeColor = (v, other) =>
  typeof v === 'string' && /^#[0-9a-f]{6}$/i.test(v) ? v : other;

export const cleanBlur = (v) => cleanField('blur', v);
export const cleanBlurEdge = (v) => cleanField('blurEdge', v);
export const cleanBlurEdgeDir = (v) => (BLUR_EDGE_DIRS.includes(v) ? v : 'in');

/** How much is cut from each side; null when nothing is. */
export function normalizeCrop(crop) {
  if (!isPlain(crop)) return null;
  const [l, t, r, b] = ['l', 't', 'r', 'b'].map((side) => cleanField(`crop.${side}`, crop[side]));
  if (!l && !t && !r && !b) return null;
  return {
    l,
    t,
    r: l + r > 0.95 ? Math.max(0, 0.95 - l) : r,
    b: t + b > 0.95 ? Math.max(0, 0.95 - t) : b,
  };
}

const PAN_MOST = 10; // widths or heights of the frame

/** How far a clip's picture was moved behind its crop or mask, in shares of the frame; null when it was not. */
export function cleanPan(pan) {
  if (!isPlain(pan)) return null;
  const [x, y] = [pan.x, pan.y].map((v) => clampNum(v, -PAN_MOST, PAN_MOST, 0));
  return pan.keyed ? { x, y, keyed: true } : { x, y };
}

/** The numbers of a mask, each a row "mask.…" of the table of fields. */
export const MASK_NUMBERS = ['x', 'y', 'w', 'h', 'radius', 'rotation', 'feather'];

export function normalizeMask(mask) {
  if (!isPlain(mask)) return null;
  return {
    shape: MASK_SHAPES.includes(mask.shape) ? mask.shape : 'rect',
    ...Object.fromEntries(
      MASK_NUMBERS.map((name) => [name, cleanField(`mask.${name}`, mask[name])]),
    ),
    invert: !!mask.invert,
  };
}

/** Remove background; each step of 0.1 is a see-through copy of its own. */
export function normalizeCutout(cutout) {
  if (!isPlain(cutout)) return null;
  const out = {
    on: cutout.on !== false,
    kind: CUTOUT_KINDS.includes(cutout.kind) ? cutout.kind : 'person',
  };
  const edge = roundTo(clampNum(cutout.edge, -1, 1, 0), 1);
  const feather = roundTo(clampNum(cutout.feather, 0, 1, 0), 1);
  if (edge) out.edge = edge;
  if (feather) out.feather = feather;
  if (cutout.pop) out.pop = true;
  return out;
}

function cleanTextEffect(name, fx) {
  const out = {};
  for (const [member, { def, min, max }] of Object.entries(TEXT_FX[name])) {
    const v = fx[member];
    if (member !== 'color') out[member] = roundTo(clampNum(v, min, max, def), 4);
    else {
      const hex = typeof v === 'string' && v.trim().match(/^#?([0-9a-f]{6})$/i);
      out.color = hex ? `#${hex[1].toUpperCase()}` : def;
    }
  }
  return out;
}

/** Shadow, glow and outline of a text item; null when there is none. */
export function cleanTextFx(fx) {
  if (!isPlain(fx)) return null;
  const names = Object.keys(TEXT_FX).filter((name) => isPlain(fx[name]));
  if (!names.length) return null;
  return Object.fromEntries(names.map((name) => [name, cleanTextEffect(name, fx[name])]));
}

/** What a person changed on one caption; null when nothing valid is left. */
export function normalizeCaptionLine(line) {
  if (!isPlain(line)) return null;
  const out = {};
  if (isText(line.text)) out.text = fold(line.text);
  for (const side of ['x', 'y'])
    if (Number.isFinite(line[side])) out[side] = clampNum(line[side], 0, 1);
  for (const time of ['shift', 'startBy', 'endBy']) {
    const v = clampNum(line[time], -CAPTION_SHIFT_MAX, CAPTION_SHIFT_MAX, 0);
    if (Math.abs(v) >= 0.0005) out[time] = roundMs(v);
  }
  if (isText(line.track)) out.track = line.track.trim();
  return Object.keys(out).length ? out : null;
}

/** Translated captions, by the id of a caption's first word. */
export function normalizeTranslation(t) {
  if (!isPlain(t)) return null;
  const lines = isPlain(t.lines) ? Object.entries(t.lines) : [];
  return {
    lang: typeof t.lang === 'string' ? t.lang.trim() : '',
    show: t.show !== false,
    lines: Object.fromEntries(
      lines.filter(([, text]) => isText(text)).map(([id, text]) => [id, fold(text)]),
    ),
  };
}

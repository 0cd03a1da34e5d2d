// The box in which a text of the picture is typed.

const LIGHT = '#F2F4F8';
const DARK = 0.38; // of full brightness
const EDGE = 4; // px from the sides of the layer
const LEAST = 8; // px of letters that can be read

const words = (text) =>
  String(text ?? '')
    .split(/\s+/)
    .filter(Boolean)
    .join(' ');

export const canRetype = ({ editable }) => editable.includes('text');

/** What to write after `typed` stood in the box; null when nothing changed. */
export function textResult(it, typed) {
  const text = words(typed);
  return text === words(it.text) ? null : text;
}

/** The page's colour where it can be read on a dark box. */
export function readableColor(css) {
  const parts = (/^rgba?\(([^)]+)\)/.exec(css)?.[1] ?? '').split(/[\s,/]+/);
  const [r, g, b, alpha = 1] = parts.map(parseFloat);
  const light = (0.2126 * r + 0.7152 * g + 0.0722 * b) / 255;
  return light >= DARK && alpha > 0 ? css : LIGHT;
}

const SIDES = { center: 'center', right: 'right', left: 'left', start: 'left', end: 'right' };

/** The styles of the box: the page's `computed` look at the scale `k`. */
export function textBoxStyle(cs, k) {
  const size = Math.max(LEAST, (parseFloat(cs.fontSize) || 0) * k);
  const spacing = parseFloat(cs.letterSpacing);
  return {
    fontFamily: cs.fontFamily,
    fontWeight: cs.fontWeight,
    fontStyle: cs.fontStyle,
    letterSpacing: spacing ? `${spacing * k}px` : 'normal',
    textTransform: cs.textTransform,
    textAlign: SIDES[cs.textAlign] ?? 'center',
    fontSize: `${size}px`,
    lineHeight: `${size * 1.25}px`,
    color: readableColor(cs.color),
  };
}

/** Where the box stands over a text `r` in a layer of W × H: {left, top, width, maxHeight}. */
export function textBoxPlace(r, W, H, minW = 140, pad = 24) {
  const width = Math.min(W - 2 * EDGE, Math.max(r.w + pad, minW));
  const left = Math.max(EDGE, Math.min(r.l + r.w / 2 - width / 2, W - EDGE - width));
  const top = Math.max(EDGE, Math.min(r.t - EDGE, H - 40));
  return { left, top, width, maxHeight: H - 8 - top };
}

// Outline, glow and shadow of text items as one list of text shadows, which every browser draws alike.
import { clamp } from '../model/numbers.js';
import { num } from './markup.js';

/** How much wider a made-up bold is, in em, and how far a made-up italic leans, in degrees. */
export const FAKE_BOLD_EM = 0.02;
export const FAKE_SLANT_DEG = 12;

const STYLE_SHADOWS = new Map([
  ['hook', '0 0.05em 0 rgba(0,0,0,0.45), 0 0.1em 0.4em rgba(0,0,0,0.55)'],
  ['quote', '0 0.06em 0.35em rgba(0,0,0,0.6)'],
]);

const em = (v) => `${num(v, 4)}em`;

/** "#RRGGBB" at an alpha. */
export function colorAt(hex, alpha) {
  const [r, g, b] = [1, 3, 5].map((i) => parseInt(hex.slice(i, i + 2), 16));
  return `rgba(${r}, ${g}, ${b}, ${num(clamp(alpha, 0, 1), 3)})`;
}

const around = (count, radius, color) =>
  Array.from({ length: count }, (_, i) => {
    const a = (i / count) * 2 * Math.PI;
    return `${em(Math.cos(a) * radius)} ${em(Math.sin(a) * radius)} 0 ${color}`;
  });

const steps = (least, most, px) =>
  Math.min(most, Math.max(least, Math.ceil((2 * Math.PI * px) / 1.6)));

/** A closed outline of `width` em made of sharp shadows, for a font of `fs` px. */
export function ring(width, color, fs) {
  const px = width * (fs || 100);
  const shadows = around(steps(12, 48, px), width, color);
  if (px > 3) shadows.push(...around(steps(8, 32, px * 0.55), 0.55 * width, color));
  return shadows;
}

/** Glow and shadow, which letters and the bars under them share. */
export function softShadows(fx) {
  const list = [];
  const { glow, shadow } = fx ?? {};
  if (glow?.size > 0 && glow.strength > 0) {
    list.push(
      `0 0 ${em(0.4 * glow.size)} ${colorAt(glow.color, Math.min(1, 1.2 * glow.strength))}`,
    );
    list.push(`0 0 ${em(glow.size)} ${colorAt(glow.color, glow.strength)}`);
  }
  if (shadow?.opacity > 0)
    list.push(
      `${em(shadow.x)} ${em(shadow.y)} ${em(shadow.blur)} ${colorAt(shadow.color, shadow.opacity)}`,
    );
  return list;
}

/** The text shadow of a title's effects over that of its style; "" without effects. */
export function textFxShadow(fx, style, fs) {
  if (!fx) return '';
  const list = fx.outline?.width > 0 ? ring(fx.outline.width, fx.outline.color, fs) : [];
  list.push(...softShadows(fx));
  if (!list.length) return '';
  if (!fx.shadow && STYLE_SHADOWS.has(style)) list.push(STYLE_SHADOWS.get(style));
  return list.join(', ');
}

/** The style's own shadow, for whoever puts something in front of it. */
export const styleShadow = (style) => STYLE_SHADOWS.get(style) ?? '';

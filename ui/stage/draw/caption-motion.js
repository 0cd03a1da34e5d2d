// How captions come in and go out: the look of an element at each moment of its motion.
import { clamp } from '../model/numbers.js';
import { num } from './markup.js';

const EASES = {
  out: 'power3.out',
  inOut: 'power2.inOut',
  back: 'back.out(2.2)',
  spring: 'elastic.out(1, 0.5)',
  bounce: 'bounce.out',
  linear: 'none',
};

/** The GSAP names of a caption ease, coming in and going out: nothing swings on its way out. */
export const captionEase = (ease) => [
  EASES[ease] ?? EASES.out,
  ease === 'linear' ? 'none' : 'power2.in',
];

const FLICKER = [
  [0, 1],
  [0.12, 0],
  [0.24, 1],
  [0.38, 0.15],
  [0.5, 1],
  [0.66, 0.3],
  [0.8, 1],
];

/** The brightness of a neon sign that is switched on, at `f` of its way. */
export function flickerAt(f) {
  let value = 0;
  for (const [from, level] of FLICKER) if (f >= from) value = level;
  return value;
}

const mix = (away, rest, q) => away + (rest - away) * q;

const FILTERS = {
  blur: (fs, q) => `blur(${num(mix(clamp(0.22 * fs, 4, 30), 0, q))}px)`,
  glow: (fs, q, highlight) => `drop-shadow(0px 0px ${num(mix(0.45 * fs, 0, q))}px ${highlight})`,
  flash: (fs, q) => `brightness(${num(mix(2.6, 1, q), 3)})`,
};

/**
 * The CSS of an element with the font size `fs` on its way: `q` is the eased progress (0 away, 1 at
 * rest), `f` the plain one, `out` whether it leaves. `distance` is a share of the font size.
 */
export function captionState(motion, { fs, q, f, out, distance, highlight }) {
  const d = distance * fs;
  const dir = out ? -1 : 1;
  let transform = '';
  if (motion.type === 'rise') transform = `translate(0px, ${num(mix(dir * d, 0, q))}px)`;
  else if (motion.type === 'drop') transform = `translate(0px, ${num(mix(-dir * d, 0, q))}px)`;
  else if (motion.type === 'left') transform = `translate(${num(mix(-1.5 * d, 0, q))}px, 0px)`;
  else if (motion.type === 'right') transform = `translate(${num(mix(1.5 * d, 0, q))}px, 0px)`;
  else if (motion.type === 'zoom')
    transform = `scale(${num(mix(Math.max(0.05, 1 - distance), 1, q), 4)})`;
  const fx = motion.fx ?? [];
  if (fx.includes('tilt')) transform += ` rotate(${num(mix(-8 * dir, 0, q))}deg)`;
  const css = { transform: transform.trim(), filter: '', 'clip-path': '', opacity: '' };
  css.filter = ['blur', 'glow', 'flash']
    .filter((name) => fx.includes(name))
    .map((name) => FILTERS[name](fs, q, highlight))
    .join(' ');
  if (fx.includes('wipe')) {
    const side = num(mix(100, -40, q));
    css['clip-path'] = out ? `inset(-40% -40% -40% ${side}%)` : `inset(-40% ${side}% -40% -40%)`;
  }
  if (fx.includes('flicker')) {
    const level = flickerAt(f);
    css.opacity = num(out ? (f >= 0.8 ? 0 : 1 - level) : level, 3);
  } else if (motion.fade) css.opacity = num(clamp(q, 0, 1), 3);
  return css;
}

/** An element at rest. */
export const REST = { transform: '', filter: '', 'clip-path': '', opacity: '' };

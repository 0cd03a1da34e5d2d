// Looks (halftone, CRT stripes, duotone) as numbers: what the film's SVG filter, the preview's WebGL
// pass and the pixels of the gallery cards all work with.
import { clamp, clampNum, roundTo } from '../model/numbers.js';
import { cleanVlook, vfxKeyParam, vfxKeyProps } from '../vfx.js';
import { LUMA, mix, rgbOf } from './colour-grade.js';
import { rand01, stepAt } from './random.js';

const unit = (v) => clamp(v, 0, 1);

// --- Settings that move -------------------------------------------------------------------------

/**
 * The time at which a keyed setting is read: film edges and dust change once a step, except how
 * dark and how strong they are.
 */
export function vfxSampleTime(spec, key, time) {
  const stepped = spec.id === 'film-edge' || spec.id === 'dust';
  if (!stepped || key === 'opacity' || key === 'vignette') return time;
  return stepAt(time, spec.fps) / spec.fps;
}

/**
 * A look or overlay as it is `time` seconds into its item. `valueOf(prop, time)` gives the value of
 * a keyed property, or null without keys. The same object when nothing changes.
 */
export function vfxAt(spec, time, valueOf) {
  let out = spec;
  for (const prop of vfxKeyProps(spec.id)) {
    const key = prop.slice(prop.indexOf('.') + 1);
    const value = valueOf(prop, vfxSampleTime(spec, key, time));
    if (value === null || value === undefined) continue;
    const { min, max } = vfxKeyParam(spec, prop);
    const held = roundTo(clampNum(value, min, max, spec[key]), 4);
    if (held !== out[key]) out = { ...out, [key]: held };
  }
  return out;
}

/** How far the gate weave of a film edge moves the picture: [dx, dy] in px. */
export function weaveAt(over, time, u) {
  if (over?.id !== 'film-edge' || !(over.weave > 0)) return [0, 0];
  const step = stepAt(time, over.fps);
  const sway = (part, px) =>
    roundTo((rand01(over.seed, step, part) * 2 - 1) * px * over.weave * u, 4);
  return [sway(101, 2.5), sway(102, 4)];
}

/** The parts of a look that move by themselves: the halftone's offset and the flicker. */
export function lookDyn(look, time, u) {
  const dyn = { ox: 0, oy: 0, phi: 1 };
  if (look?.id === 'halftone' && look.boil > 0) {
    const step = stepAt(time, look.boil);
    dyn.ox = roundTo(rand01(look.seed, step, 1) * look.size * u, 4);
    dyn.oy = roundTo(rand01(look.seed, step, 2) * look.size * u, 4);
  }
  if (look?.id === 'crt') {
    const flicker = rand01(look.seed, stepAt(time, look.rate), 7);
    dyn.phi = roundTo(1 - 0.5 * look.flicker * flicker, 4);
  }
  return dyn;
}

// --- Numbers ------------------------------------------------------------------------------------

const PARTS = {
  halftone(look, { u, dyn, strength }) {
    const P = Math.max(1, look.size * u);
    return {
      P,
      angle: (look.angle * Math.PI) / 180,
      G: Math.max(1, P / Math.SQRT2),
      k: 1 + 2 * look.contrast,
      ox: dyn.ox,
      oy: dyn.oy,
      ink: rgbOf(look.ink),
      paper: rgbOf(look.paper),
      mix: look.mix * strength,
    };
  },
  crt(look, { u, dyn, strength }) {
    const gains = rgbOf(look.tint).map((v) => 1 + look.tintAmount * (2 * v - 1) * 0.6);
    const slopes = gains.map((g) => g / (1 - look.crush));
    return {
      vertical: look.dir === 'vertical',
      // Red, green and blue take a whole number of pixels each, or one of them tints the film.
      S: 3 * Math.max(1, Math.round((look.width * u) / 3)),
      F: Math.round(6 * look.fringe * u),
      phi: dyn.phi,
      slopes, // at full brightness
      cuts: slopes.map((slope) => -slope * look.crush),
      bloom: 1.2 * look.bloom,
      sigma: 12 * u * (0.5 + look.bloom),
      dim: 1 - look.mask,
      gain: 1 + 0.5 * look.mask,
      mix: strength,
    };
  },
  duotone(look, { strength }) {
    const colours = [look.shadows, ...(look.useMid ? [look.mid] : []), look.highlights];
    return { colours: colours.map(rgbOf), mix: look.strength * strength };
  },
};

/** SVG filters move pictures by whole pixels only, so everything that draws a look does. */
export const wholeMoves = ({ weave, dyn }) => ({
  weave: weave.map(Math.round),
  dyn: { ...dyn, ox: Math.round(dyn.ox), oy: Math.round(dyn.oy) },
});

/**
 * The numbers of a clean look: {id, weave, mix, …}; without a look only the picture is moved. `u` is
 * the px of a frame 1080 px wide, `strength` that of an adjustment item.
 */
export function lookParts(look, { u = 1, dyn, weave = [0, 0], strength = 1 } = {}) {
  const now = wholeMoves({ weave, dyn: { ox: 0, oy: 0, phi: 1, ...dyn } });
  if (!look) return { id: '', weave: now.weave, mix: 1 };
  const numbers = PARTS[look.id](look, { u, dyn: now.dyn, strength: unit(strength) });
  return { id: look.id, weave: now.weave, ...numbers };
}

/** A look and what moves it, as the text that the preview's box carries for the WebGL pass. */
export const lookAttr = (look, weave, dyn, u, strength) =>
  JSON.stringify({ look, w: weave, d: dyn, u: roundTo(u, 4), s: roundTo(strength, 4) });

/** The look numbers out of such a text; null when it holds none. */
export function partsFromAttr(text) {
  let v;
  try {
    v = JSON.parse(text);
  } catch {
    return null;
  }
  const look = cleanVlook(v?.look);
  const number = (n, def) => clampNum(n, -1e5, 1e5, def);
  const weave = [number(v?.w?.[0], 0), number(v?.w?.[1], 0)];
  if (!look && !weave[0] && !weave[1]) return null;
  const dyn = { ox: number(v.d?.ox, 0), oy: number(v.d?.oy, 0), phi: number(v.d?.phi, 1) };
  return lookParts(look, { u: number(v.u, 1), dyn, weave, strength: number(v.s, 1) });
}

/** Whether a look changes by itself while it plays. */
export const lookMoves = (look) =>
  (look?.id === 'halftone' && look.boil > 0) || (look?.id === 'crt' && look.flicker > 0);

// --- The same in pixels, for cards --------------------------------------------------------------

const luma = (c) => LUMA[0] * c[0] + LUMA[1] * c[1] + LUMA[2] * c[2];

/** Two or three colours by brightness. */
export function duotoneMap(colours, light) {
  const at = unit(light) * (colours.length - 1);
  const i = Math.min(colours.length - 2, Math.floor(at));
  return mix(colours[i], colours[i + 1], at - i);
}

/** The dot screen at a point of the box: 1 in the middle of a dot, 0 between the dots. */
export function halftoneScreen({ P, angle, ox, oy }, x, y) {
  const [px, py] = [(x - ox) / P, (y - oy) / P];
  const across = px * Math.cos(angle) + py * Math.sin(angle);
  const down = py * Math.cos(angle) - px * Math.sin(angle);
  const f = Math.hypot(across - Math.floor(across) - 0.5, down - Math.floor(down) - 0.5);
  return unit(1 - f * Math.SQRT2);
}

/** How much ink lies on a point with that screen value and brightness. */
export const halftoneInk = ({ G, k }, screen, light) =>
  unit(G * (unit(0.5 + k * (0.5 - light)) + screen - 1) + 0.5);

/** How much of red, green and blue the stripes let through at a point. */
export function crtMask({ vertical, S, dim }, x, y) {
  const along = (vertical ? x : y) / S;
  const third = Math.min(2, Math.floor((along - Math.floor(along)) * 3));
  return [0, 1, 2].map((c) => (c === third ? 1 : dim));
}

/** How far the colours are apart at x in a box W px wide: 0 in the middle, 1 at both sides. */
export const crtEdge = (x, W) => unit((Math.abs((2 * x) / W - 1) - 0.4) / 0.6);

// Running mean over `r` pixels to both sides; three of them are close to a Gaussian blur.
function smear(from, to, w, h, r, dx, dy) {
  const [lines, length] = dx ? [h, w] : [w, h];
  const step = dx || dy * w;
  for (let line = 0; line < lines; line += 1) {
    const start = dx ? line * w : line;
    let sum = 0;
    for (let i = 0; i < Math.min(r, length); i += 1) sum += from[start + i * step];
    for (let i = 0; i < length; i += 1) {
      if (i + r < length) sum += from[start + (i + r) * step];
      if (i - r - 1 >= 0) sum -= from[start + (i - r - 1) * step];
      to[start + i * step] = sum / (2 * r + 1);
    }
  }
}

function blurred(values, w, h, sigma) {
  const r = Math.max(1, Math.round((Math.sqrt(4 * sigma * sigma + 1) - 1) / 2));
  let [a, b] = [values, new Float32Array(values.length)];
  for (let round = 0; round < 3; round += 1) {
    smear(a, b, w, h, r, 1, 0);
    smear(b, a, w, h, r, 0, 1);
  }
  return a;
}

/**
 * Draws a look over pixels: `src` and `out` are RGBA bytes of w × h pixels that show a box of W × H
 * px; `parts` are the look's numbers.
 */
export function lookPixels(src, out, w, h, parts, W = w, H = h) {
  const [sx, sy] = [W / w, H / h];
  const read = (x, y, c) => src[(y * w + x) * 4 + c] / 255;
  const inside = (x, y) => x >= 0 && y >= 0 && x < w && y < h;
  const moved = (x, y, dx, dy, c) => {
    const [fx, fy] = [Math.round(x - dx / sx), Math.round(y - dy / sy)];
    return inside(fx, fy) ? read(fx, fy, c) : read(x, y, c);
  };
  const [wx, wy] = parts.weave;
  const picture = (x, y) => [0, 1, 2].map((c) => moved(x, y, wx, wy, c));
  const crt = parts.id === 'crt' ? crtPixels(parts, { w, h, W, H, picture, moved }) : null;
  for (let y = 0; y < h; y += 1)
    for (let x = 0; x < w; x += 1) {
      const at = y * w + x;
      const [px, py] = [(x + 0.5) * sx, (y + 0.5) * sy];
      const c = picture(x, y);
      let now = c;
      if (crt) now = crt(at, px, py);
      else if (parts.id === 'halftone') {
        const ink = halftoneInk(parts, halftoneScreen(parts, px, py), luma(c));
        now = mix(parts.paper, parts.ink, ink);
      } else if (parts.id === 'duotone') now = duotoneMap(parts.colours, luma(c));
      mix(c, now, parts.mix).forEach((v, i) => (out[at * 4 + i] = Math.round(unit(v) * 255)));
      out[at * 4 + 3] = src[at * 4 + 3];
    }
}

function crtPixels(parts, { w, h, W, H, picture, moved }) {
  const { F, phi, slopes, cuts, bloom, sigma, gain, weave } = parts;
  const colour = [0, 1, 2].map(() => new Float32Array(w * h));
  const light = [0, 1, 2].map(() => new Float32Array(w * h));
  for (let y = 0; y < h; y += 1)
    for (let x = 0; x < w; x += 1) {
      const c = picture(x, y);
      const screen = (v, i) => unit(phi * (slopes[i] * v + cuts[i]));
      c.forEach((v, i) => (light[i][y * w + x] = unit(2.5 * bloom * (screen(v, i) - 0.6))));
      const px = ((x + 0.5) * W) / w;
      const e = px > F && px < W - F ? crtEdge(px, W) : 0;
      c[0] += (moved(x, y, weave[0] + F, weave[1], 0) - c[0]) * e;
      c[2] += (moved(x, y, weave[0] - F, weave[1], 2) - c[2]) * e;
      c.forEach((v, i) => (colour[i][y * w + x] = screen(v, i)));
    }
  const glow = bloom > 0 ? light.map((values) => blurred(values, w, h, (sigma * w) / W)) : light;
  return (at, px, py) =>
    crtMask(parts, px, py).map((m, i) => unit(unit(colour[i][at] + glow[i][at]) * m * gain));
}

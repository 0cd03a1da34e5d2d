// The light leak: a veil of colour that hides the cut, and a glow that is added to the picture.

import { clamp } from '../model/numbers.js';
import { lightPalette } from '../transitions/light-palettes.js';
import { blob, flood, grain, mix3, rgba } from './transition-canvas.js';
import { dirVec, sides, smooth, trRandom } from './transition-math.js';

const FRAME = 1 / 30; // seconds of the frame that the speeds were chosen for
const { min, max } = Math;

/** How strong veil and glow are; `solid` while the full colour hides the cut. */
export function lightState(t, p, size) {
  const { t: before, q, u, pre, post } = sides(p, size);
  const hold = min(t.hold, 0.4 * (pre + post));
  const s = t.strength;
  const step = Math.floor(20 * u + 1e-6);
  if (u >= -hold / 2 - 1e-6 && u < max(hold / 2, 0.6 * FRAME) - 1e-6)
    return { veil: 1, glow: 0, solid: true, step, after: q !== null, part: '' };
  const after = q !== null;
  // 1 beside the full frame, 0 at the ends.
  const x = after
    ? clamp((post - u) / max(0.0001, post - hold / 2), 0, 1)
    : clamp((u + pre) / max(0.0001, pre - hold / 2), 0, 1);
  const state = { solid: false, step, after, part: '' };

  if (t.mode === 'bloom') {
    const k = 16 + (7 - 16) * t.softness;
    const m = 0.72 + (0.52 - 0.72) * t.softness;
    const f = (v) => 1 / (1 + Math.exp(-(v - m) * k));
    const e = (f(x) - f(0)) / (f(1) - f(0));
    const veil = clamp(e * (0.6 + 0.4 * min(1, s)), 0, 0.985);
    return { ...state, veil, glow: Math.sqrt(e) * min(1, s) * 0.55 };
  }
  if (t.mode === 'white-out') {
    if (!after)
      return { ...state, veil: 0.86 * min(1.1, s) * x ** 0.75, glow: 0.8 * s * Math.sqrt(x) };
    const w = 1 - x;
    const bump = w < 0.4 ? smooth(w / 0.4) : 1 - smooth((w - 0.4) / 0.6);
    return { ...state, veil: 0.42 * s * bump, glow: 0.45 * s * bump };
  }
  // The light is gone when the transition ends, however short that side is.
  const wave = after ? max(0.12, 0.9 * post) : max(0.12, min(0.5 * pre, 0.2));
  const fade = max(0.0001, min(wave, (after ? post : pre) - hold / 2));
  const rise = clamp(1 - (Math.abs(u) - hold / 2) / fade, 0, 1);
  const early = !after && pre > 0.26 ? max(0, 1 - Math.abs(before - 0.22) / 0.2) : 0;
  const veil = max(rise ** 1.5 * (after ? 0.72 : 0.8), 0.5 * early) * min(1.15, s);
  const part = early > 0 && rise < 0.1 ? 'early' : after && rise < 0.55 ? 'tail' : '';
  return { ...state, veil: clamp(veil, 0, 0.96), glow: max(rise, 0.8 * early) * 0.85 * s, part };
}

function colours(t) {
  const palette = lightPalette(t.palette);
  return t.peak ? { ...palette, peak: t.peak, peak2: null } : palette;
}

/** A run of colour from the side that the light comes from: `stop(z)` for z from there onwards. */
function fromSide(g, t, w, h, stop) {
  let light;
  let reach = 1;
  if (t.dir === 'all') {
    const at = [0.5 * w, 0.42 * h];
    light = g.createRadialGradient(...at, 0, ...at, 0.56 * Math.hypot(w, h));
    reach = 0.6;
  } else {
    const [vx, vy] = dirVec(t.dir);
    const k = vx && vy ? Math.SQRT1_2 : 1;
    const half = ((Math.abs(vx) * w + Math.abs(vy) * h) / 2) * k;
    const [dx, dy] = [vx * k * half, vy * k * half];
    light = g.createLinearGradient(w / 2 + dx, h / 2 + dy, w / 2 - dx, h / 2 - dy);
  }
  for (let i = 0; i <= 10; i++) light.addColorStop(i / 10, stop((i / 10) * reach));
  return light;
}

function paintVeil(g, t, p, { w, h }, state) {
  const C = colours(t);
  const { veil, solid, after, part } = state;
  if (solid || (veil > 0.97 && C.split)) {
    const alpha = solid ? 1 : veil;
    flood(g, w, h, rgba(C.peak, alpha));
    if (!C.peak2) return;
    if (!C.split) {
      flood(
        g,
        w,
        h,
        fromSide(g, t, w, h, (z) => rgba(C.peak2, alpha * (1 - z))),
      );
      return;
    }
    // The second colour stands in a wide soft arc on the side that the light runs to.
    const [vx, vy] = t.dir === 'all' ? [0, -1] : dirVec(t.dir);
    const far = Math.hypot(w, h);
    const at = [w / 2 + vx * far * 0.55, h / 2 + vy * far * 0.55];
    const radius = far * 0.62;
    const arc = g.createRadialGradient(...at, radius * 0.94, ...at, radius * 1.04);
    arc.addColorStop(0, rgba(C.peak2, 0));
    arc.addColorStop(1, rgba(C.peak2, alpha));
    flood(g, w, h, arc);
    return;
  }
  if (veil <= 0.002) return;
  const wave = after && t.mode === 'white-out';
  const spread = 1.5 + (0.7 - 1.5) * t.softness;
  const colour = (z, i) => {
    if (part === 'early') return mix3(C.deep, C.mid, 0.12);
    if (part === 'tail') return mix3(C.deep, C.mid, z);
    if (wave) return mix3(C.deep, C.mid, 0.45);
    const at = t.mode === 'bloom' ? i : 0.98 * i;
    return mix3(mix3(C.deep, C.mid, at / 0.55), C.peak, (at - 0.55) / 0.4);
  };
  const stop = (z) => {
    const i = wave
      ? veil * (1.15 - 0.3 * z)
      : clamp(veil + veil * (1 - veil) * 2 * spread * (0.45 - z), 0, 1);
    return rgba(colour(z, i), i);
  };
  flood(g, w, h, fromSide(g, t, w, h, stop));
}

function paintHaze(g, t, p, { w, h }, state) {
  const random = trRandom(t.seed, 0, 31);
  const C = colours(t);
  const [vx, vy] = t.dir === 'all' ? [0, -1] : dirVec(t.dir);
  const strength = max(state.veil, 0.75 * Math.sin(Math.PI * p) ** 1.4) * 0.34;
  const side = min(w, h);
  g.save();
  g.globalAlpha = min(1, t.haze);
  for (let i = 0; i < 46; i++) {
    const [a, b, c, d, e] = [random(), random(), random(), random(), random()];
    const drift = (0.35 + 0.5 * e) * (p - 0.5);
    const x = (a * 1.3 - 0.15 - vx * drift) * w;
    const y = (b * 1.3 - 0.15 - vy * drift) * h;
    const radius = side * (0.12 + 0.34 * c);
    const lit = 0.55 + 0.45 * clamp(0.5 + vx * (x / w - 0.5) + vy * (y / h - 0.5), 0, 1);
    blob(g, x + radius * 0.15, y + radius * 0.3, radius, C.deep, strength * 0.35 * d);
    blob(g, x, y, radius, mix3(C.mid, C.peak, 0.4 + 0.6 * d), strength * lit);
  }
  g.restore();
}

function paint(g, t, p, size) {
  const state = lightState(t, p, size);
  const { w, h } = size;
  paintVeil(g, t, p, size, state);
  if (t.haze > 0 && !state.solid) paintHaze(g, t, p, size, state);
  if (t.grain > 0 && (state.veil > 0.01 || state.glow > 0.01)) {
    const move = trRandom(t.seed, state.step, 5);
    const alpha = t.grain * 0.4 * min(1, 0.35 + state.veil);
    grain(g, w, h, alpha, trRandom(7, 1, 1), [move(), move()]);
  }
}

function paintGlow(g, t, p, size) {
  const { glow, solid, step } = lightState(t, p, size);
  if (solid || glow <= 0.004) return;
  const { w, h } = size;
  const C = colours(t);
  const [vx, vy] = dirVec(t.dir === 'all' ? '' : t.dir);
  const still = trRandom(t.seed, 0, 21);
  const jumps = trRandom(t.seed, step, 22);
  const leak = t.mode === 'leak';
  const base = (0.6 * min(w, h) + 0.4 * max(w, h)) * (0.75 + 0.6 * t.softness);
  for (let i = 0; i < 5; i++) {
    const [a, b, c] = [still(), still(), still()];
    const [ja, jb, jc] = leak ? [jumps(), jumps(), jumps()] : [0.5, 0.5, 1];
    // Along the light's side; without one, anywhere around the middle.
    const along = a * 1.1 - 0.05 + (ja - 0.5) * 0.25;
    const depth = (b - 0.35) * 0.3 + (jb - 0.5) * 0.12;
    const x = vx ? 0.5 + vx * (0.5 - depth) + (vy ? (along - 0.5) * 0.6 : 0) : along;
    const y = vy ? 0.5 + vy * (0.5 - depth) - (vx ? (along - 0.5) * 0.6 : 0) : vx ? along : b;
    const colour = i === 0 ? mix3(C.mid, C.peak, 0.5) : i % 2 ? C.mid : mix3(C.mid, C.deep, 0.5);
    const alpha = glow * (leak ? 0.65 + 0.35 * jc : 0.85);
    blob(g, x * w, y * h, base * (0.3 + 0.32 * c), colour, alpha);
  }
}

export const LIGHT_LEAK = { paint, paintGlow };

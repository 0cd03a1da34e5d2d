// The film burn between two main clips, painted on a 2D canvas.
import { clamp } from '../model/numbers.js';
import { BURN_PALETTES } from '../vfx.js';
import { mix, rgbOf } from './colour-grade.js';
import { rgba } from './looks-overlay.js';
import { rngOf } from './random.js';

/**
 * Where a clean burn of D seconds is at `t` seconds: {phase, step, u, cover, full}. `phase` is
 * "none", "before", "hold" or "after" the change of clips, `cover` the covered part of the way.
 */
export function burnPhase(t, D, burn) {
  const c = burn.cut;
  const fps = Math.max(burn.fps, 8 / D);
  const step = Math.floor((t - c * D) * fps + 0.5 + 1e-6);
  const u = clamp(c + step / (fps * D), 0, 1);
  if (t < 0 || t > D) return { phase: 'none', step, u, cover: null, full: false };
  const half = Math.min(0.5 * Math.min(c, 1 - c), Math.max(0.03, 1.25 / (fps * D)));
  // The frames on both sides of the cut are always covered, the first and the last one never are.
  if (Math.abs(u - c) <= half || (Math.abs(step) <= 1 && u > 0 && u < 1))
    return { phase: 'hold', step, u, cover: [0, 1], full: true };
  if (u < c) {
    const e = 1.25 * clamp(u / (c - half), 0, 1) ** 1.6;
    return { phase: 'before', step, u, cover: [0, Math.min(1, e)], full: e >= 1.08 };
  }
  const e = 1.3 * clamp((u - c - half) / (1 - c - half), 0, 1) ** 1.2 - 0.15;
  return { phase: 'after', step, u, cover: [Math.max(0, e), 1], full: e <= -0.08 };
}

/** What a burn paints at `t`: its phase, jagged edge, streaks and specks. */
export function burnState(burn, t, D) {
  const now = burnPhase(t, D, burn);
  const r = rngOf(Math.round(1000 * burn.cut), now.step, 41);
  const edge = Array.from({ length: 17 }, () => (r() * 2 - 1) * 0.025 * burn.texture);
  const streaks = [];
  const specks = [];
  if (now.u > 0.12 && now.u < 0.92) {
    const glow = Math.sin(Math.PI * clamp((now.u - 0.12) / 0.8, 0, 1));
    const count = Math.round(burn.texture * 7 * (0.5 + 0.5 * r()));
    for (let i = 0; i < count; i += 1)
      streaks.push({
        at: r(),
        thick: 0.04 + 0.12 * r(),
        tilt: (r() * 2 - 1) * 0.35,
        color: ['hot', 'mid', 'flash'][Math.floor(r() * 3)],
        alpha: glow * (0.25 + 0.45 * r()),
      });
  }
  if (now.phase === 'hold' || now.phase === 'after') {
    const count = Math.round(burn.texture * 26 * (0.5 + r()));
    for (let i = 0; i < count; i += 1)
      specks.push({ x: r(), y: r(), radius: 0.8 + 2.6 * r() * r(), alpha: 0.4 + 0.6 * r() });
  }
  return { ...now, edge, streaks, specks };
}

// The burn runs along x; the frame is turned for the other directions.
const TURNS = {
  right: (W, H) => ({ A: W, L: H, turn: [1, 0, 0, 1, 0, 0] }),
  left: (W, H) => ({ A: W, L: H, turn: [-1, 0, 0, 1, W, 0] }),
  down: (W, H) => ({ A: H, L: W, turn: [0, 1, 1, 0, 0, 0] }),
  up: (W, H) => ({ A: H, L: W, turn: [0, -1, 1, 0, 0, H] }),
};

function paintCovered(ctx, { cover, phase, edge }, colours, A, L) {
  const before = phase === 'before';
  const at = (before ? cover[1] : cover[0]) * A;
  const inwards = before ? -1 : 1;
  // The glow ahead begins a little inside, so that nothing shows between it and the jagged edge.
  const inner = at + inwards * 0.03 * A;
  const ahead = at - inwards * 0.12 * A;
  const glow = ctx.createLinearGradient(at, 0, ahead, 0);
  glow.addColorStop(0, rgba(colours.hot, 0.75));
  glow.addColorStop(1, rgba(colours.hot, 0));
  ctx.fillStyle = glow;
  ctx.fillRect(Math.min(inner, ahead), 0, 0.15 * A, L);
  const fill = ctx.createLinearGradient(at, 0, at + inwards * 0.45 * A, 0);
  fill.addColorStop(0, rgba(colours.flash, 1));
  fill.addColorStop(0.06, rgba(colours.hot, 1));
  fill.addColorStop(0.3, rgba(colours.mid, 1));
  fill.addColorStop(1, rgba(colours.dark, 1));
  const far = before ? -A : 2 * A;
  ctx.beginPath();
  ctx.moveTo(far, 0);
  edge.forEach((off, i) => ctx.lineTo(at + off * A, (i / (edge.length - 1)) * L));
  ctx.lineTo(far, L);
  ctx.fillStyle = fill;
  ctx.fill();
}

function paintFull(ctx, colours, A, L) {
  const fill = ctx.createRadialGradient(A / 2, L / 2, 0, A / 2, L / 2, Math.hypot(A, L) / 2);
  fill.addColorStop(0, rgba(colours.dark, 1));
  fill.addColorStop(0.62, rgba(mix(colours.dark, colours.mid, 0.35), 1));
  fill.addColorStop(1, rgba(mix(colours.mid, colours.hot, 0.45), 1));
  ctx.fillStyle = fill;
  ctx.fillRect(0, 0, A, L);
}

/** Draws a clean burn of D seconds at `t` on W × H px. */
export function drawBurn(ctx, burn, t, D, W, H) {
  ctx.clearRect(0, 0, W, H);
  const state = burnState(burn, t, D);
  if (state.phase === 'none') return;
  const palette = BURN_PALETTES[burn.palette];
  const colours = Object.fromEntries(
    ['dark', 'mid', 'hot', 'flash'].map((name) => [name, rgbOf(palette[name])]),
  );
  const { A, L, turn } = TURNS[burn.dir](W, H);
  const short = Math.min(W, H);
  ctx.save();
  ctx.transform(...turn);
  if (state.full) paintFull(ctx, colours, A, L);
  else if (state.cover[1] - state.cover[0] > 0.001) paintCovered(ctx, state, colours, A, L);
  for (const { at, thick, tilt, color, alpha } of state.streaks) {
    const wide = thick * short;
    ctx.save();
    ctx.translate(at * A, L / 2);
    ctx.rotate(tilt);
    const band = ctx.createLinearGradient(-wide / 2, 0, wide / 2, 0);
    band.addColorStop(0, rgba(colours[color], 0));
    band.addColorStop(0.5, rgba(colours[color], alpha));
    band.addColorStop(1, rgba(colours[color], 0));
    ctx.fillStyle = band;
    ctx.fillRect(-wide / 2, -A - L, wide, 2 * (A + L));
    ctx.restore();
  }
  for (const { x, y, radius, alpha } of state.specks) {
    ctx.fillStyle = rgba(colours.flash, alpha);
    ctx.beginPath();
    ctx.arc(x * A, y * L, (radius * short) / 1080, 0, 2 * Math.PI);
    ctx.fill();
  }
  ctx.restore();
}

// Overlays (film edge, dust, light leak), painted on a 2D canvas: the same code in preview, cards and
// film. Everything that moves depends on the item's own time and its seed.
import { clamp } from '../model/numbers.js';
import { mix, rgbOf } from './colour-grade.js';
import { num } from './markup.js';
import { rngOf, stepAt } from './random.js';

const TAU = 2 * Math.PI;
const smooth = (x) => {
  const t = clamp(x, 0, 1);
  return t * t * (3 - 2 * t);
};

/** A colour [r, g, b] of shares as CSS. */
export const rgba = (c, alpha) =>
  `rgba(${c.map((v) => Math.round(clamp(v, 0, 1) * 255)).join(',')},${num(clamp(alpha, 0, 1), 4)})`;

const times = (count, make) => Array.from({ length: Math.max(0, Math.round(count)) }, make);

/** A soft disc: `stops` are [place, alpha] from the middle outwards. */
function disc(ctx, x, y, radius, stops) {
  const paint = ctx.createRadialGradient(x, y, 0, x, y, radius);
  for (const [at, color, alpha] of stops) paint.addColorStop(at, rgba(color, alpha));
  ctx.fillStyle = paint;
  ctx.fillRect(x - radius, y - radius, 2 * radius, 2 * radius);
}

// --- Film edge ----------------------------------------------------------------------------------

/** The dark corners of a film edge as {background, opacity}; null without any. */
export const vignetteCss = (over) =>
  over.id === 'film-edge' && over.vignette > 0
    ? {
        background:
          'radial-gradient(farthest-corner at 50% 50%,#ffffff 38%,#a8a39c 72%,#3a3530 100%)',
        opacity: num(over.vignette, 4),
      }
    : null;

/** A film edge in a frame whose x runs `across` px from its side inwards and y `along` px. */
export function filmEdgeState(over, time, across, along, u) {
  const step = stepAt(time, over.fps);
  const r = rngOf(over.seed, step, 11);
  const bright = 0.78 + 0.22 * r();
  const glow = over.glowWidth * across;
  const blobs = times(3, () => {
    return { y: r() * along, radius: glow * (0.6 + 0.7 * r()), alpha: bright * (0.35 + 0.4 * r()) };
  });
  const strip = 0.075 * Math.min(across, along);
  const hole = { w: 0.46 * strip, h: 0.78 * 0.46 * strip, x: 0.27 * strip };
  const pitch = 2.25 * hole.h;
  const first = (step * pitch * 0.37 + r() * pitch * 0.08) % pitch;
  const scratches = times(over.scratches * 7 * (0.4 + 0.6 * r()), () => {
    const length = r() < 0.45 ? along : along * (0.05 + 0.25 * r());
    return {
      length,
      x: r() * across,
      y: r() * (along - length),
      bend: (r() * 2 - 1) * 18 * u,
      width: (0.6 + 1.1 * r()) * u,
      alpha: 0.25 + 0.5 * r(),
    };
  });
  return { bright, glow, blobs, strip, hole, pitch, first, scratches };
}

const SIDES = {
  left: (W, H) => ({ across: W, along: H, turn: [1, 0, 0, 1, 0, 0] }),
  right: (W, H) => ({ across: W, along: H, turn: [-1, 0, 0, 1, W, 0] }),
  top: (W, H) => ({ across: H, along: W, turn: [0, 1, 1, 0, 0, 0] }),
  bottom: (W, H) => ({ across: H, along: W, turn: [0, -1, 1, 0, 0, H] }),
};

function drawFilmEdge(ctx, over, time, W, H, u) {
  const { across, along, turn } = SIDES[over.side](W, H);
  const s = filmEdgeState(over, time, across, along, u);
  const glow = rgbOf(over.glow);
  const hot = mix(glow, [1, 0.97, 0.9], 0.55);
  ctx.transform(...turn);
  const light = ctx.createLinearGradient(0, 0, s.glow, 0);
  light.addColorStop(0, rgba(hot, s.bright));
  light.addColorStop(0.12, rgba(glow, 0.85 * s.bright));
  light.addColorStop(0.5, rgba(glow, 0.32 * s.bright));
  light.addColorStop(1, rgba(glow, 0));
  ctx.fillStyle = light;
  ctx.fillRect(0, 0, s.glow, along);
  for (const { y, radius, alpha } of s.blobs)
    disc(ctx, 0, y, radius, [
      [0, hot, alpha],
      [1, glow, 0],
    ]);
  if (over.holes) {
    ctx.fillStyle = rgba([0, 0, 0], 0.85);
    ctx.fillRect(0, 0, s.strip, along);
    ctx.fillStyle = rgba(mix(hot, [1, 1, 1], 0.4), 0.92);
    ctx.beginPath();
    for (let y = s.first - s.pitch; y < along; y += s.pitch)
      ctx.roundRect(s.hole.x, y, s.hole.w, s.hole.h, 0.22 * s.hole.h);
    ctx.fill();
  }
  ctx.lineCap = 'round';
  for (const { x, y, length, bend, width, alpha } of s.scratches) {
    ctx.strokeStyle = `rgba(255,250,240,${num(alpha, 4)})`;
    ctx.lineWidth = width;
    ctx.beginPath();
    ctx.moveTo(x, y);
    ctx.quadraticCurveTo(x + bend, y + length / 2, x, y + length);
    ctx.stroke();
  }
}

// --- Dust ---------------------------------------------------------------------------------------

export function dustState(over, time, W, H, u) {
  const r = rngOf(over.seed, stepAt(time, over.fps), 21);
  const z = over.size * u;
  const specks = times(over.density * 60 * (0.6 + 0.8 * r()), () => {
    const radius = (0.7 + 3.3 * r() * r()) * z;
    return {
      x: r() * W,
      y: r() * H,
      radius,
      second: radius * (0.55 + 0.45 * r()),
      turn: r() * Math.PI,
      alpha: 0.55 + 0.45 * r(),
    };
  });
  const hairs = times(over.density * 6 * r(), () => {
    return {
      x: r() * W,
      y: r() * H,
      length: (18 + 70 * r()) * z,
      turn: r() * TAU,
      bend: r() * 2 - 1,
      width: (0.8 + 0.9 * r()) * z,
      alpha: 0.6 + 0.35 * r(),
    };
  });
  const count = r() < over.lines ? (r() < 0.3 ? 2 : 1) : 0;
  const lines = times(count, () => {
    return {
      x: (0.05 + 0.9 * r()) * W,
      width: (1 + 1.6 * r()) * u,
      alpha: 0.35 + 0.4 * r(),
      sway: [(r() * 2 - 1) * 6 * u, (r() * 2 - 1) * 6 * u],
    };
  });
  return { specks, hairs, lines };
}

function drawDust(ctx, over, time, W, H, u) {
  const color = over.color === 'dark' ? [0.03, 0.025, 0.02] : [1, 0.97, 0.92];
  const { specks, hairs, lines } = dustState(over, time, W, H, u);
  for (const { x, y, radius, second, turn, alpha } of specks) {
    ctx.fillStyle = rgba(color, alpha);
    ctx.beginPath();
    ctx.ellipse(x, y, radius, second, turn, 0, TAU);
    ctx.fill();
  }
  ctx.lineCap = 'round';
  for (const { x, y, length, turn, bend, width, alpha } of hairs) {
    const [dx, dy] = [Math.cos(turn) * length, Math.sin(turn) * length];
    ctx.strokeStyle = rgba(color, alpha);
    ctx.lineWidth = width;
    ctx.beginPath();
    ctx.moveTo(x, y);
    ctx.quadraticCurveTo(x + dx / 2 - dy * bend, y + dy / 2 + dx * bend, x + dx, y + dy);
    ctx.stroke();
  }
  for (const { x, width, alpha, sway } of lines) {
    ctx.strokeStyle = rgba(color, alpha);
    ctx.lineWidth = width;
    ctx.beginPath();
    ctx.moveTo(x, 0);
    ctx.bezierCurveTo(x + sway[0], H / 3, x + sway[1], (2 * H) / 3, x, H);
    ctx.stroke();
  }
}

// --- Light leak ---------------------------------------------------------------------------------

// How far a leak is through its life, 0 to 1.
function leakProgress(over, time, span) {
  const length = Math.max(0.05, over.loop ? Math.min(over.cycle, span) : span);
  const t = Math.max(0, time);
  return over.loop ? (t % length) / length : Math.min(1, t / length);
}

/** The discs of a light leak and the wash over the whole picture. */
export function lightLeakState(over, time, span, W, H) {
  const p = leakProgress(over, time, span);
  const rise = p < over.peak;
  const env = rise ? smooth(p / over.peak) : 1 - smooth((p - over.peak) / (1 - over.peak));
  const colours = [over.c1, over.c2, over.c3].map(rgbOf);
  const colourAt = (x) => {
    const at = clamp(x, 0, 1) * 2;
    return at < 1 ? mix(colours[0], colours[1], at) : mix(colours[1], colours[2], at - 1);
  };
  const big = Math.hypot(W, H) * over.size;
  const r = rngOf(over.seed, 0, 31); // one pattern per item: the light moves smoothly
  const d = 0.18 + 0.5 * p;
  const place = (x, y) => ({
    x: over.corner[1] === 'r' ? W - x : x,
    y: over.corner[0] === 'b' ? H - y : y,
  });
  const discs = [
    {
      ...place(d * 0.55 * W, d * 0.45 * H),
      radius: big * (0.22 + 0.62 * env),
      color: colourAt(p),
      alpha: env * over.intensity,
    },
  ];
  for (let i = 0; i < 3; i += 1) {
    const [ox, oy, size, phase] = [r(), r(), r(), r()];
    const sway = 0.05 * W * Math.sin(TAU * (p + phase));
    discs.push({
      ...place(d * (0.2 + 0.9 * ox) * W + sway, d * (0.1 + 0.9 * oy) * H),
      radius: big * (0.1 + 0.22 * size) * (0.4 + 0.6 * env),
      color: colourAt(p + 0.25 * (phase - 0.5)),
      alpha: env * over.intensity * (0.35 + 0.3 * size),
    });
  }
  return { p, env, discs, wash: { color: colourAt(p), alpha: env * env * 0.38 * over.intensity } };
}

function drawLightLeak(ctx, over, time, span, W, H) {
  const { discs, wash } = lightLeakState(over, time, span, W, H);
  if (wash.alpha > 0.002) {
    ctx.fillStyle = rgba(wash.color, wash.alpha);
    ctx.fillRect(0, 0, W, H);
  }
  for (const { x, y, radius, color, alpha } of discs)
    if (alpha > 0.002 && radius > 0.5)
      disc(ctx, x, y, radius, [
        [0, color, alpha],
        [0.45, color, 0.6 * alpha],
        [1, color, 0],
      ]);
}

// --- Any overlay --------------------------------------------------------------------------------

/** Draws a clean overlay `time` seconds into an item `span` seconds long, on W × H px. */
export function drawOverlay(ctx, over, time, span, W, H, u) {
  ctx.clearRect(0, 0, W, H);
  ctx.save();
  if (over.id === 'film-edge') drawFilmEdge(ctx, over, time, W, H, u);
  else if (over.id === 'dust') drawDust(ctx, over, time, W, H, u);
  else drawLightLeak(ctx, over, time, span, W, H);
  ctx.restore();
}

/** Changes exactly when an overlay with the same settings looks different. */
export const overlayKey = (over, time, span) =>
  over.id === 'light-leak'
    ? `ll:${leakProgress(over, time, span).toFixed(4)}`
    : `${over.id}:${stepAt(time, over.fps)}`;

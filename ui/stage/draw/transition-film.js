// The newer styles of the film burn: a ragged burning edge, and film that slips in its gate. Their
// picture changes in steps, and a new step begins exactly at the cut.

import { clamp } from '../model/numbers.js';
import { BURN_PALETTES } from '../vfx.js';
import { blob, flood, grain, mix3, rgba } from './transition-canvas.js';
import { dirVec, sides, smooth, stepped, trRandom } from './transition-math.js';

const { min, max, sin, PI } = Math;
const POINTS = 91; // of a ragged line

const paletteOf = (t) => BURN_PALETTES[t.palette] ?? BURN_PALETTES.warm;
const steps = (t) => clamp(t.fps, 4, 30);

/** Smooth seeded noise in -0.5..0.5 along a line. */
function noiseLine(random, cells) {
  const values = Array.from({ length: cells + 2 }, () => random() - 0.5);
  return (at) => {
    const x = clamp(at, 0, 1) * cells;
    const i = Math.floor(x);
    return values[i] + (values[i + 1] - values[i]) * smooth(x - i);
  };
}

/** How far a torn edge stands out at each of its points. */
function raggedLine(random, rough) {
  const layers = [
    [noiseLine(random, 5), 0.5],
    [noiseLine(random, 17), 0.3],
    [noiseLine(random, 60), 0.2],
  ];
  return Array.from(
    { length: POINTS },
    (_, i) =>
      layers.reduce((sum, [noise, part]) => sum + noise(i / (POINTS - 1)) * part, 0) * rough,
  );
}

/** Turns the canvas so that z (0..1) runs the way the fire moves and c across it. */
function inFireWay(g, t, w, h, draw) {
  const [vx, vy] = dirVec(t.dir);
  g.save();
  if (vx) {
    if (vx < 0) g.transform(-1, 0, 0, 1, w, 0);
    draw(w, h);
  } else {
    g.transform(0, vy < 0 ? -1 : 1, 1, 0, 0, vy < 0 ? h : 0);
    draw(h, w);
  }
  g.restore();
}

/** Fills from the start of the way up to a ragged edge that stands at z. */
function burnt(g, long, wide, z, line, style) {
  g.beginPath();
  g.moveTo(-2, -2);
  line.forEach((out, i) => g.lineTo((z + out) * long, (i / (POINTS - 1)) * wide));
  g.lineTo(-2, wide + 2);
  g.closePath();
  g.fillStyle = style;
  g.fill();
}

function paintRagged(g, t, p, { w, h, ...size }) {
  const C = paletteOf(t);
  const { step, p: held } = stepped(p, size, steps(t));
  // The first step of a short burn can begin before the transition does.
  const at = sides(p < size.cut ? clamp(held, 0.001, size.cut - 0.001) : held, size);
  const way = ['left', 'right', 'up', 'down'].indexOf(t.dir);
  const random = trRandom(3 + way, step, 71);
  const line = raggedLine(random, 0.22 + 0.2 * t.texture);
  const fine = raggedLine(random, 0.1 + 0.1 * t.texture);
  inFireWay(g, t, w, h, (long, wide) => {
    if (at.q === null) {
      const z = 0.2 + 0.46 * smooth(1.1 * at.t);
      const glow = g.createLinearGradient((z - 0.1) * long, 0, (z + 0.34) * long, 0);
      glow.addColorStop(0, rgba(C.hot, 0.9));
      glow.addColorStop(0.4, rgba(C.hot, 0.45));
      glow.addColorStop(1, rgba(C.hot, 0));
      flood(g, long, wide, glow);
      const zones = [
        [0, mix3(C.dark, C.mid, 0.3)],
        [0.03, C.mid],
        [0.075, C.hot],
        [0.13, mix3(C.hot, C.flash, 0.55)],
        [0.2, C.flash],
      ];
      zones.forEach(([behind, colour], i) => {
        const edge = line.map((v, k) => v + fine[k] * i * 0.25);
        burnt(g, long, wide, z - behind, edge, rgba(colour, 1));
      });
    } else {
      const left = (1 - at.q) ** 1.2;
      const light = g.createLinearGradient(0, 0, long, 0);
      light.addColorStop(0, rgba(C.flash, left * max(0, 1 - 1.6 * at.q)));
      light.addColorStop(0.55, rgba(mix3(C.hot, C.flash, 0.6), left));
      light.addColorStop(1, rgba(C.flash, min(1, left * 1.25)));
      flood(g, long, wide, light);
      g.save();
      g.transform(-1, 0, 0, 1, long, 0);
      burnt(g, long, wide, 0.4 * left - 0.12, line, rgba('#FFFFFF', 0.9 * left));
      g.restore();
    }
    sparks(g, t, long, wide, random, C, at.q === null ? 1 : 1 - at.q);
  });
}

function sparks(g, t, long, wide, random, C, force) {
  const unit = min(long, wide) / 1080;
  for (let i = Math.round(26 * t.texture * 1.6); i > 0; i--) {
    const [x, y, size, hot] = [random(), random(), random(), random()];
    g.beginPath();
    g.arc(x * long, y * wide, (1.2 + 6 * size * size) * unit, 0, PI * 2);
    g.fillStyle = rgba(mix3(C.hot, C.flash, hot), (0.35 + 0.65 * hot) * force);
    g.fill();
  }
}

/** How far the picture has slipped in the gate, and how much it smears while it does. */
function slipAt(t, { t: before, q }) {
  const k = t.slip;
  const s = t.dir === 'up' ? -1 : 1;
  if (q === null)
    return {
      y:
        s *
        k *
        (0.19 * sin(PI * clamp(before / 0.6, 0, 1)) ** 1.5 + 0.09 * smooth((before - 0.62) / 0.38)),
      smear: 0.1 * k * smooth((before - 0.45) / 0.55),
    };
  return {
    y: 0.26 * s * k * sin(PI * clamp(q / 0.32 + 0.22, 0, 1)),
    smear: 0.1 * k * (1 - smooth(q / 0.3)),
  };
}

function slipFrame(t, p, size) {
  const { p: held } = stepped(p, size, steps(t));
  const at = sides(held, size);
  const { y, smear } = slipAt(t, at);
  const cam = { a: { y: y - smear / 2 }, b: { y: y + smear / 2 }, edge: 'wrap', gap: 0.012 };
  const layer = { cam, scale: 1 + 2 * Math.abs(y), y, blur: 120 * smear };
  return { [at.q === null ? 'out' : 'in']: layer };
}

function paintSlip(g, t, p, { w, h, ...size }) {
  const C = paletteOf(t);
  const { step, p: held } = stepped(p, size, steps(t));
  const { t: before, q } = sides(held, size);
  const random = trRandom(11, step, 81);
  const unit = min(w, h);
  const ends = min(1, 6 * p, 6 * (1 - p)); // what lies on the film comes and goes softly

  const haze = q === null ? smooth(before) : (1 - q) ** 1.5;
  flood(g, w, h, rgba(mix3(C.mid, C.hot, 0.5), 0.28 * haze));
  if (q === null) {
    const near = smooth((before - 0.35) / 0.65);
    const x = (1.25 - 0.6 * near) * w;
    blob(g, x, 0.45 * h, unit * (0.35 + 0.75 * near), mix3(C.hot, C.flash, near), near);
    const burst = smooth((before - 0.8) / 0.2);
    flood(g, w, h, rgba(C.flash, burst));
  } else {
    flood(g, w, h, rgba(C.flash, max(0, 1 - 3.2 * q) ** 1.2));
    blob(g, 0.85 * w, 0.5 * h, unit * 1.1, C.hot, 0.5 * (1 - q) ** 2);
  }

  const band = g.createLinearGradient(w, 0, w - 0.14 * unit, 0);
  band.addColorStop(0, rgba(C.flash, 0.85 * ends));
  band.addColorStop(0.35, rgba(C.hot, 0.5 * ends));
  band.addColorStop(1, rgba(C.hot, 0));
  flood(g, w, h, band);

  g.lineCap = 'round';
  for (let i = Math.round(7 * t.texture); i > 0; i--) {
    const x = random() * w;
    g.lineWidth = (0.0008 + 0.0016 * random()) * unit;
    g.strokeStyle = rgba('#FFFAF0', (0.2 + 0.4 * random()) * ends);
    g.beginPath();
    g.moveTo(x, -2);
    g.quadraticCurveTo(x + (random() - 0.5) * 0.03 * unit, h / 2, x, h + 2);
    g.stroke();
  }
  if (random() < t.texture) hair(g, w, h, unit, random, ends);
  if (t.marks) penMarks(g, w, h, unit, step, ends);
  if (t.texture > 0)
    grain(g, w, h, 0.22 * t.texture * ends, trRandom(7, 1, 1), [random(), random()]);
}

function hair(g, w, h, unit, random, alpha) {
  const [x, y] = [random() * w, random() * h];
  const bend = () => (random() - 0.5) * 0.25 * unit;
  g.strokeStyle = rgba('#140C08', 0.7 * alpha);
  g.lineWidth = 0.0022 * unit;
  g.beginPath();
  g.moveTo(x, y);
  g.bezierCurveTo(x + bend(), y + bend(), x + bend(), y + bend(), x + bend(), y + bend());
  g.stroke();
}

/** Three quick strokes and an arrow, as an editor draws them on the film. */
function penMarks(g, w, h, unit, step, alpha) {
  const random = trRandom(5, step, 82);
  const shake = () => (random() - 0.5) * 0.012 * unit;
  const stroke = (points) => {
    g.beginPath();
    points.forEach(([x, y], i) => {
      const at = [x * w + shake(), y * h + shake()];
      if (i) g.lineTo(...at);
      else g.moveTo(...at);
    });
    g.stroke();
  };
  g.strokeStyle = rgba('#FFFFFF', 0.9 * alpha);
  g.lineJoin = 'round';
  g.lineWidth = 0.008 * unit;
  for (let i = 0; i < 3; i++)
    stroke([
      [0.16 + 0.05 * i, 0.22],
      [0.12 + 0.05 * i, 0.34],
    ]);
  stroke([
    [0.34, 0.74],
    [0.5, 0.68],
    [0.64, 0.72],
  ]);
  stroke([
    [0.59, 0.67],
    [0.64, 0.72],
    [0.58, 0.76],
  ]);
}

const isSlip = (t) => t.style === 'slip';

export const BURN_DRAWING = {
  frame: (t, p, size) => (isSlip(t) ? slipFrame(t, p, size) : {}),
  paint: (g, t, p, size) => (isSlip(t) ? paintSlip : paintRagged)(g, t, p, size),
};

// Painting on the canvases that transitions share: drawing commands, soft lights and colours.

import { clamp } from '../model/numbers.js';
import { rgbOf } from './colour-grade.js';
import { rgba as cssColour } from './looks-overlay.js';

const sharesOf = (color) => (typeof color === 'string' ? rgbOf(color) : color);

/** Two colours ("#RRGGBB" or shares of 1) mixed; k of the second one. */
export function mix3(a, b, k) {
  const to = sharesOf(b);
  return sharesOf(a).map((v, i) => v + (to[i] - v) * clamp(k, 0, 1));
}

export const rgba = (color, alpha) => cssColour(sharesOf(color), alpha);

/** A soft round light. */
export function blob(g, x, y, radius, color, alpha) {
  if (!(alpha > 0.003) || !(radius > 0)) return;
  const run = g.createRadialGradient(x, y, 0, x, y, radius);
  for (let i = 0; i <= 6; i++)
    run.addColorStop(i / 6, rgba(color, alpha * (1 - (i / 6) ** 2) ** 2));
  g.fillStyle = run;
  g.fillRect(x - radius, y - radius, radius * 2, radius * 2);
}

/** Fills the whole canvas. */
export function flood(g, w, h, style) {
  g.fillStyle = style;
  g.fillRect(0, 0, w, h);
}

/** Runs of colour along an angle (0 = upwards) across a box: stops are [at, color, opacity]. */
function run(g, angle, x, y, w, h, stops) {
  const rad = (angle * Math.PI) / 180;
  const [dx, dy] = [Math.sin(rad), -Math.cos(rad)];
  const half = (Math.abs(dx) * w + Math.abs(dy) * h) / 2;
  const [cx, cy] = [x + w / 2, y + h / 2];
  const gradient = g.createLinearGradient(
    cx - dx * half,
    cy - dy * half,
    cx + dx * half,
    cy + dy * half,
  );
  for (const [at, color, opacity = 1] of stops)
    gradient.addColorStop(clamp(at, 0, 1), rgba(color, opacity));
  return gradient;
}

function trace(g, points, w, h) {
  g.beginPath();
  points.forEach(([x, y], i) => (i ? g.lineTo(x * w, y * h) : g.moveTo(x * w, y * h)));
}

// Places are 0..1 of the frame; radii, widths and rounding are parts of its short side s.
const COMMANDS = {
  rect(g, c, w, h, s) {
    const [rw, rh] = [c.w * w, c.h * h];
    g.translate(c.x * w + rw / 2, c.y * h + rh / 2);
    if (c.rotate) g.rotate((c.rotate * Math.PI) / 180);
    g.beginPath();
    if (c.round > 0 && g.roundRect) g.roundRect(-rw / 2, -rh / 2, rw, rh, c.round * s);
    else g.rect(-rw / 2, -rh / 2, rw, rh);
    g.fill();
  },
  circle(g, c, w, h, s) {
    g.beginPath();
    g.arc(c.x * w, c.y * h, c.r * s, 0, Math.PI * 2);
    if (c.width) {
      g.lineWidth = c.width * s;
      g.stroke();
    } else g.fill();
  },
  poly(g, c, w, h) {
    trace(g, c.points, w, h);
    g.closePath();
    g.fill();
  },
  line(g, c, w, h, s) {
    g.lineWidth = c.width * s;
    if (c.round) g.lineCap = g.lineJoin = 'round';
    trace(g, c.points, w, h);
    g.stroke();
  },
  glow(g, c, w, h, s) {
    const core = clamp(c.core ?? 0, 0, 0.98);
    const light = g.createRadialGradient(0, 0, 0, 0, 0, 1);
    light.addColorStop(0, rgba(c.color ?? '#FFFFFF', 1));
    for (let i = 0; i <= 8; i++) {
      const u = i / 8;
      light.addColorStop(core + (1 - core) * u, rgba(c.color ?? '#FFFFFF', (1 - u * u) ** 2));
    }
    g.translate(c.x * w, c.y * h);
    if (c.rotate) g.rotate((c.rotate * Math.PI) / 180);
    g.scale(c.rx * s, (c.ry ?? c.rx) * s);
    g.fillStyle = light;
    g.fillRect(-1, -1, 2, 2);
  },
  fade(g, c, w, h) {
    const box = [(c.x ?? 0) * w, (c.y ?? 0) * h, (c.w ?? 1) * w, (c.h ?? 1) * h];
    g.fillStyle = run(g, c.angle, ...box, c.stops);
    g.fillRect(...box);
  },
};

/** Carries out a frame's drawing commands, in order. */
export function drawCommands(g, list, w, h) {
  for (const command of list) {
    const opacity = clamp(command.opacity ?? 1, 0, 1);
    if (!opacity) continue;
    g.save();
    g.globalAlpha = opacity;
    if (command.blend) g.globalCompositeOperation = command.blend;
    g.fillStyle = g.strokeStyle = command.color ?? '#FFFFFF';
    COMMANDS[command.type](g, command, w, h, Math.min(w, h));
    g.restore();
  }
}

const grains = new WeakMap();

/** Lays film grain over what is painted; `move` are two numbers in 0..1 that shift it. */
export function grain(g, w, h, alpha, random, move) {
  const doc = g.canvas.ownerDocument;
  if (!grains.has(doc)) {
    const tile = doc.createElement('canvas');
    tile.width = tile.height = 160;
    const ink = tile.getContext('2d');
    const picture = ink.createImageData(160, 160);
    for (let i = 0; i < picture.data.length; i += 4) {
      const v = random();
      picture.data.fill(v < 0.5 ? 20 : 240, i, i + 3);
      picture.data[i + 3] = Math.abs(v - 0.5) * 2 * 255;
    }
    ink.putImageData(picture, 0, 0);
    grains.set(doc, tile);
  }
  const scale = Math.max(0.5, Math.min(w, h) / 620);
  g.save();
  g.globalAlpha = clamp(alpha, 0, 1);
  g.scale(scale, scale);
  g.translate(-move[0] * 160, -move[1] * 160);
  g.fillStyle = g.createPattern(grains.get(doc), 'repeat');
  g.fillRect(0, 0, w / scale + 160, h / scale + 160);
  g.restore();
}

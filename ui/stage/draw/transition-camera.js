// Camera moves with real motion blur, and glitches. The picture pass draws their `cam`; the plain
// values beside it are what is seen without the pass.

import { clamp } from '../model/numbers.js';
import { dirVec, sides, stepped, trRandom } from './transition-math.js';

const FRAME = 1 / 30; // seconds of the frame that the speeds were chosen for
const { min, max, abs, exp, sin, cos, PI } = Math;

/** The plain stand-in of a pose: enlarged until no empty corner shows. */
const covering = ({ w, h }) => {
  const aspect = max(w / h, h / w);
  return ({ x = 0, y = 0, scale = 1, rotate = 0 }) => {
    const r = (rotate * PI) / 180;
    const turn = r ? min(Math.hypot(1, aspect), abs(cos(r)) + aspect * abs(sin(r))) : 1;
    return { x, y, rotate, scale: max(1, scale) * turn * (1 + 2 * max(abs(x), abs(y))) };
  };
};

/** A move away from the old picture (`out`, 0..1) and onto the new one (`into`, 0..1). */
function moved(p, size, blur, out, into) {
  const { t, q, pre, post } = sides(p, size);
  const open = blur * FRAME * 0.75; // seconds that the shutter stays open
  const before = q === null;
  const a = before ? out(t) : into(q);
  const b = before ? out(max(0, t - open / pre)) : into(min(1, q + open / post));
  const { x = 0, y = 0, scale = 1, rotate = 0 } = a;
  const shift = Math.hypot(x - (b.x ?? 0), y - (b.y ?? 0));
  const zoom = abs(Math.log(scale / (b.scale ?? 1)));
  const far = 900 * shift + 320 * zoom + 5 * abs(rotate - (b.rotate ?? 0));
  const layer = { cam: { a, b }, ...covering(size)(a) };
  if (far > 1) layer.blur = min(40, 0.28 * far);
  return { [before ? 'out' : 'in']: layer };
}

function pan(t, p, size) {
  const v = dirVec(t.dir);
  const d = t.distance * (v[0] && v[1] ? Math.SQRT1_2 : 1);
  const at = (k) => ({ x: v[0] * k, y: v[1] * k });
  return moved(
    p,
    size,
    t.blur,
    (x) => at(d * 0.55 * x * x),
    (x) => at(-d * (1 - x) ** 3),
  );
}

function zoomThrough(t, p, size) {
  const { strength: s, bend: k } = t;
  const pose = (power, bend) => ({ scale: exp(power), bend });
  if (t.dir === 'out')
    return moved(
      p,
      size,
      t.blur,
      (x) => pose(-0.36 * min(1.2, s) * x ** 3.4, 0.4 * k * x * x),
      (x) => pose(1.25 * s * (1 - x) ** 2.45, k * (1 - x) ** 1.8),
    );
  return moved(
    p,
    size,
    t.blur,
    (x) => pose(1.08 * s * x ** 2.7, k * x ** 1.8),
    (x) => pose(-0.223 * min(1.5, s) * (1 - x) ** 3.3, 0.4 * k * (1 - x) ** 2),
  );
}

function spinThrough(t, p, size) {
  const sign = t.dir === 'cw' ? 1 : -1;
  const z = t.zoom;
  const k = t.angle / 145;
  const a = sign * k * (145 + (28 - 145) * z);
  const b = sign * k * (72 + (86 - 72) * z);
  return moved(
    p,
    size,
    t.blur,
    (x) => ({ rotate: a * x * x, scale: 1 - 0.13 * z * x ** 1.6 }),
    (x) => ({ rotate: -b * (1 - x) ** 3, scale: exp(0.975 * z * (1 - x) ** 2.7) }),
  );
}

/** Where a hand-held camera looks u seconds from the cut, when it shakes with force e. */
function shakeAt(t, u, e) {
  const random = trRandom(t.seed, 0, 41);
  const [r1, r2, r3, r4, r5, r6] = Array.from({ length: 6 }, random);
  const dir = r1 < 0.5 ? -1 : 1;
  const f1 = 2.7 + 0.8 * r2;
  const f2 = 1.9 + 0.7 * r3;
  const wave = 0.8 * cos(2 * PI * f1 * u + r4 - 0.5) + 0.2 * cos(2 * PI * (1.9 * f1 * u + r5));
  const main = 0.115 * e * dir * wave * t.strength;
  const cross = 0.05 * e * sin(2 * PI * f2 * u + 3 * (r6 - 0.2)) * t.strength;
  const [x, y] = t.axis === 'vertical' ? [cross, 0.75 * main] : [main, cross];
  return {
    x,
    y,
    scale: 1 + 0.15 * e ** 2.4 * min(1.5, t.strength),
    bend: 0.32 * t.bend * e ** 1.6,
  };
}

function cameraShake(t, p, size) {
  const { pre, post } = sides(p, size);
  return moved(
    p,
    size,
    t.blur,
    (x) => shakeAt(t, (x - 1) * pre, x ** 1.7),
    (x) => shakeAt(t, x * post, (1 - x) ** 2.1),
  );
}

/** Torn parts of the frame, [x0, y0, x1, y1, dx, dy]: wide bands first, thin lines after them. */
export function tearsAt(t, step, force, bands = t.bands) {
  const random = trRandom(t.seed, step, 51);
  const n = min(40, Math.round(bands));
  const wide = clamp(Math.round(0.3 * n), 1, 7);
  return Array.from({ length: n }, (_, i) => {
    const [at, long, part, from, far, sign, cross, side] = Array.from({ length: 8 }, random);
    const band = i < wide;
    const size = band ? 0.08 + 0.2 * long : 0.003 + 0.018 * long;
    const y0 = at * (1 - size);
    const width = part < 0.4 ? 0.25 + 0.6 * part * 2 : 1;
    const x0 = from * (1 - width);
    const shift = (band ? 0.04 + 0.11 * far : 0.02 + 0.09 * far) * force * (sign < 0.5 ? -1 : 1);
    const across = band && cross < 0.35 ? (side - 0.5) * 0.12 * force : 0;
    const [a, b] = [x0, x0 + width];
    if (t.axis === 'vertical') return [y0, a, y0 + size, b, across, shift];
    return [a, y0, b, y0 + size, shift, across];
  });
}

function tear(t, p, size) {
  const { step, p: held } = stepped(p, size, t.fps);
  const { t: before, q } = sides(held, size);
  const f = t.strength * (q === null ? 0.6 + 0.15 * before : 1 - 0.68 * q);
  const bands = q === null ? t.bands : max(3, Math.round(t.bands * (1 - 0.6 * q)));
  const cam = {
    tears: tearsAt(t, step, f, bands),
    teeth: 0.07 * f,
    split: t.split * f,
    step,
    seed: t.seed,
  };
  const jump = ((((step % 3) + 3) % 3) - 1) * 0.03 * f;
  return { [q === null ? 'out' : 'in']: { cam, x: jump, scale: 1.08 } };
}

const BLACK = 9; // as a shift: the part is a black bar

/** Shifted strips and black bars with jagged ends; never more than 40 parts. */
export function barsAt(t, step, part) {
  const random = trRandom(t.seed, step, 61);
  const parts = [];
  for (let i = 0; i < 3; i++) {
    const y = random() * 0.96;
    parts.push([0, y, 1, y + 0.008 + 0.03 * random(), (random() - 0.5) * 0.24, 0]);
  }
  const n = min(12, Math.round(t.bars * part));
  for (let i = 0; i < n; i++) {
    const h = 0.015 + 0.07 * random();
    const y = random() * (1 - h);
    const w = 0.2 + 0.6 * random();
    const x = random() * (1 - w);
    const end = 0.02 + 0.08 * random();
    parts.push([x, y, x + w, y + h, BLACK, 0]);
    parts.push([max(0, x - end), y + h * 0.5, x, y + h, BLACK, 0]);
    parts.push([x + w, y, min(1, x + w + end), y + h * 0.5, BLACK, 0]);
  }
  return parts;
}

function code(t, p, size) {
  const { step, p: held } = stepped(p, size, t.fps);
  const { t: before, q } = sides(held, size);
  const full = q === null ? before > 0.68 : q < 0.52;
  const part = q === null ? 0.6 + 0.4 * before : 1 - 0.35 * q;
  const cam = {
    tears: full ? [] : barsAt(t, step, part),
    code: { amount: full ? 1 : 0.04, colour: t.colour, cell: t.size, step, seed: t.seed },
  };
  return { [q === null ? 'out' : 'in']: { cam, brightness: full ? 0.12 : 0.6 } };
}

export const CAMERA_KINDS = {
  pan: { frame: pan },
  'zoom-through': { frame: zoomThrough },
  'spin-through': { frame: spinThrough },
  'camera-shake': { frame: cameraShake },
  tear: { frame: tear },
  code: { frame: code },
};

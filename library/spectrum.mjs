// What a sound looks like, and how different two sounds are.
import { RATE } from './kit.mjs';

/** Turns samples into the loudness of their pitches, in place. */
function fourier(re, im) {
  const n = re.length;
  for (let i = 1, j = 0; i < n; i++) {
    let bit = n >> 1;
    for (; j & bit; bit >>= 1) j ^= bit;
    j ^= bit;
    if (i < j) [re[i], re[j]] = [re[j], re[i]];
  }
  for (let size = 2; size <= n; size *= 2) {
    const half = size / 2;
    for (let k = 0; k < half; k++) {
      const [c, s] = [Math.cos((-2 * Math.PI * k) / size), Math.sin((-2 * Math.PI * k) / size)];
      for (let i = k; i < n; i += size) {
        const j = i + half;
        const r = re[j] * c - im[j] * s;
        const m = re[j] * s + im[j] * c;
        re[j] = re[i] - r;
        im[j] = im[i] - m;
        re[i] += r;
        im[i] += m;
      }
    }
  }
}

/** A column each `step` seconds: dB for `size / 2` pitches from 0 to 24 kHz. */
export function spectrum([left, right], { step = 0.02, size = 1024 } = {}) {
  const columns = [];
  for (let t = 0; t * RATE < left.length; t += step) {
    const start = Math.round(t * RATE) - size / 2;
    const re = Float64Array.from({ length: size }, (_, i) => {
      const window = 0.5 - 0.5 * Math.cos((2 * Math.PI * i) / size);
      return (((left[start + i] ?? 0) + (right[start + i] ?? 0)) / 2) * window;
    });
    const im = new Float64Array(size);
    fourier(re, im);
    const power = (i) => (re[i] ** 2 + im[i] ** 2) / (size / 8) ** 2;
    columns.push(
      Float32Array.from({ length: size / 2 }, (_, i) => 10 * Math.log10(power(i) + 1e-10)),
    );
  }
  return columns;
}

const BANDS = [0, 2, 4, 7, 11, 17, 26, 40, 62, 96, 148, 230, 350];
const prints = new WeakMap();
function print(sound) {
  if (!prints.has(sound)) {
    const bands = spectrum(sound).map((column) =>
      BANDS.slice(1).map((to, i) => {
        const part = column.slice(BANDS[i], to);
        return 10 * Math.log10(part.reduce((sum, dB) => sum + 10 ** (dB / 10), 0));
      }),
    );
    const top = Math.max(...bands.flat());
    prints.set(
      sound,
      bands.map((row) => row.map((dB) => Math.max(-45, dB - top))),
    );
  }
  return prints.get(sound);
}

/** How many dB two sounds differ on average, wherever one of them is heard. */
export function distance(a, b) {
  const [x, y] = [print(a), print(b)];
  let sum = 0;
  let count = 0;
  for (let i = 0; i < Math.max(x.length, y.length); i++)
    for (let j = 0; j < BANDS.length - 1; j++) {
      const [p, q] = [x[i]?.[j] ?? -45, y[i]?.[j] ?? -45];
      if (Math.max(p, q) <= -40) continue;
      sum += Math.abs(p - q);
      count++;
    }
  return sum / Math.max(1, count);
}

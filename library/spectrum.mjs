// What a sound looks like, and how different two sounds are.
import { RATE } from './kit.mjs';

const tables = new Map();
/** The window of a size, and the turns that its transform needs. */
function tableOf(size) {
  if (!tables.has(size)) {
    const angles = Float64Array.from({ length: size }, (_, i) => (2 * Math.PI * i) / size);
    const [cos, sin] = [angles.map(Math.cos), angles.map(Math.sin)];
    tables.set(size, { cos, sin, window: cos.map((c) => 0.5 - 0.5 * c) });
  }
  return tables.get(size);
}

/** The Fourier transform, in place. */
function fourier(re, im, { cos, sin }) {
  const n = re.length;
  for (let i = 1, j = 0; i < n; i++) {
    let bit = n >> 1;
    for (; j & bit; bit >>= 1) j ^= bit;
    j ^= bit;
    if (i < j) [re[i], re[j]] = [re[j], re[i]];
  }
  for (let size = 2; size <= n; size *= 2) {
    const half = size / 2;
    const step = n / size;
    for (let k = 0; k < half; k++) {
      const c = cos[k * step];
      const s = -sin[k * step];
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

/** A column each `step` seconds: the power of `size / 2` pitches from 0 to 24 kHz. */
export function spectrum([left, right], { step = 0.02, size = 1024 } = {}) {
  const columns = [];
  const table = tableOf(size);
  const [re, im] = [new Float64Array(size), new Float64Array(size)];
  for (let t = 0; t * RATE < left.length; t += step) {
    const start = Math.round(t * RATE) - size / 2;
    for (let i = 0; i < size; i++) {
      const at = start + i;
      re[i] = at < 0 || at >= left.length ? 0 : ((left[at] + right[at]) / 2) * table.window[i];
    }
    im.fill(0);
    fourier(re, im, table);
    const column = new Float32Array(size / 2);
    for (let i = 0; i < column.length; i++)
      column[i] = (re[i] * re[i] + im[i] * im[i]) / (size / 8) ** 2;
    columns.push(column);
  }
  return columns;
}

export const decibel = (power) => 10 * Math.log10(power + 1e-10);

const BANDS = [0, 2, 4, 7, 11, 17, 26, 40, 62, 96, 148, 230, 350];
const FLOOR = -45; // dB below the loudest band
const prints = new WeakMap();

function print(sound) {
  if (!prints.has(sound)) {
    const bands = spectrum(sound, { step: 0.03 }).map((column) =>
      BANDS.slice(1).map((to, n) => {
        let sum = 0;
        for (let i = BANDS[n]; i < to; i++) sum += column[i];
        return decibel(sum);
      }),
    );
    const top = Math.max(...bands.flat());
    prints.set(
      sound,
      bands.map((row) => row.map((dB) => Math.max(FLOOR, dB - top))),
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
      const [p, q] = [x[i]?.[j] ?? FLOOR, y[i]?.[j] ?? FLOOR];
      if (Math.max(p, q) <= FLOOR + 5) continue;
      sum += Math.abs(p - q);
      count++;
    }
  return sum / Math.max(1, count);
}

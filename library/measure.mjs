// What can be measured of a sound, and the last steps of making one.
import { RATE, draw, drive, filter } from './kit.mjs';

const HOP = RATE / 200; // all times are steps of 5 ms
const WINDOW = 10; // steps: 50 ms

/** The mean power of each step. */
function powers(x) {
  const out = [];
  for (let i = 0; i < x[0].length; i += HOP) {
    let sum = 0;
    for (let j = i; j < Math.min(x[0].length, i + HOP); j++) sum += x[0][j] ** 2 + x[1][j] ** 2;
    out.push(sum / HOP / 2);
  }
  return out;
}

/** The loudest 50 ms: {at: their last step, power}. */
function loudest(power) {
  let best = { at: 0, power: 0 };
  let sum = 0;
  power.forEach((p, at) => {
    sum += p - (power[at - WINDOW] ?? 0);
    if (sum / WINDOW > best.power) best = { at, power: sum / WINDOW };
  });
  return best;
}

const decibel = (power) => 10 * Math.log10(power + 1e-12);

/** How loud the loudest 50 ms are to people, who hear little of the depths and more of the heights. */
export function loudness(x) {
  const heard = x.map((c) => {
    const high = filter(c, 'high', 1700);
    return filter(c, 'high', 60).map((v, i) => v + 0.55 * high[i]);
  });
  return decibel(loudest(powers(heard)).power);
}

/** How far the 50 ms around a time are below the loudest, in dB. */
export function below(x, time) {
  const power = powers(x);
  const middle = Math.round((time * RATE) / HOP);
  const part = power.slice(Math.max(0, middle - WINDOW / 2), middle + WINDOW / 2);
  return decibel(loudest(power).power) - decibel(part.reduce((sum, p) => sum + p, 0) / WINDOW);
}

/**
 * Length, the loudest moment, where sound begins and ends (54 dB below the loudest step), in seconds; and the
 * highest sample of the loudest 50 ms in dBFS.
 */
export function measure(x, silence = 4e-6) {
  const n = x[0].length;
  const power = powers(x);
  const { at } = loudest(power);
  const floor = Math.max(1e-9, silence * power.reduce((most, p) => Math.max(most, p), 0));
  const heard = (p) => p > floor;
  let peak = 1e-6;
  for (const c of x)
    for (let i = Math.max(0, at - WINDOW + 1) * HOP; i < Math.min(n, (at + 1) * HOP); i++)
      peak = Math.max(peak, Math.abs(c[i]));
  return {
    length: n / RATE,
    loudest: (Math.max(0, at - WINDOW / 2 + 1) * HOP) / RATE,
    first: (Math.max(0, power.findIndex(heard)) * HOP) / RATE,
    last: Math.min(n, (power.findLastIndex(heard) + 1) * HOP) / RATE,
    peak: 20 * Math.log10(peak),
  };
}

/** Stretches a sound so that its first, loudest and last moments come to lie where they are wanted. */
function stretch(x, length, [loudestAt, first, last]) {
  const own = measure(x, 1e-4); // so that it is still heard where it ends
  const from = (t) =>
    t < loudestAt
      ? own.first + ((t - first) / (loudestAt - first)) * (own.loudest - own.first)
      : own.loudest + ((t - loudestAt) / (last - loudestAt)) * (own.last - own.loudest);
  const width = 0.15 * (last - first);
  return x.map((c) =>
    draw(length, (t) => {
      if (t < first || t >= last) return 0;
      const at = from(t) * RATE;
      const i = Math.floor(at);
      const v = (c[i] ?? 0) + (at - i) * ((c[i + 1] ?? 0) - (c[i] ?? 0));
      const hill = 0.4 + 0.6 * Math.exp(-(((t - loudestAt) / width) ** 2));
      return v * hill * Math.min(1, (t - first) / 0.002, (last - t) / 0.015);
    }),
  );
}

/** Shapes a sound until length, loudest moment, first and last sound and level are those given. */
export function fit(x, [length, ...wanted]) {
  const level = wanted.pop();
  const aim = [...wanted];
  let out;
  for (let turn = 0; turn < 4; turn++) {
    // The level is that of single samples: rounded peaks make the sound as loud as its neighbours.
    out = stretch(x, length, aim);
    out = drive(out, 1.6 / 10 ** (measure(out).peak / 20));
    const { loudest, first, last } = measure(out);
    [loudest, first, last].forEach((is, n) => (aim[n] += wanted[n] - is));
    aim[1] = Math.max(0, aim[1]);
    aim[2] = Math.min(length, aim[2]);
  }
  const gain = 10 ** ((level - measure(out).peak) / 20);
  return out.map((c) => c.map((v) => v * gain));
}

const TOP = 0.8; // MP3 files overshoot a little
const KNEE = 0.65;
const LEAST = 0.15; // seconds; a shorter item is hard to grab on the timeline

/** Ready for a film: no rumble, no silence around it, no clicks at its ends, as loud as its group. */
export function finish(x, { loud = -14, front = 0.002, end = 0.03 } = {}) {
  let out = x.map((c) => filter(c, 'high', 28));
  const { first, last } = measure(out);
  // 8 ms of silence in front: a hard hit on the first sample becomes a click in an MP3 file.
  const lead = Math.round(0.008 * RATE);
  const start = Math.round(first * RATE);
  out = out.map((c) => {
    const part = c.subarray(Math.max(0, start - lead), Math.ceil(last * RATE));
    const whole = new Float32Array(part.length + Math.max(0, lead - start));
    whole.set(part, whole.length - part.length);
    return whole;
  });
  const highest = out.reduce((most, c) => c.reduce((m, v) => Math.max(m, Math.abs(v)), most), 1e-9);
  const gain = Math.min(10 ** ((loud - loudness(out)) / 20), (2.2 * TOP) / highest);
  // Peaks above the ceiling are rounded off softly instead of making the whole sound quieter.
  const round = (v) => {
    const a = Math.abs(v) / TOP;
    return a < KNEE
      ? v
      : Math.sign(v) * TOP * (KNEE + (1 - KNEE) * Math.tanh((a - KNEE) / (1 - KNEE)));
  };
  const n = out[0].length;
  const faded = (v, i) =>
    round(v * gain) * Math.min(1, i / (front * RATE), (n - 1 - i) / (end * RATE));
  return out.map((c) => {
    const whole = new Float32Array(Math.max(n, LEAST * RATE));
    whole.set(c.map(faded));
    return whole;
  });
}

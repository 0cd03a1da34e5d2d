// Random numbers that are the same for the same seed: preview and film draw the same dust.

/** A well mixed 32-bit number from another. */
export function hash32(value) {
  let x = value >>> 0;
  x = Math.imul(x ^ (x >>> 16), 0x7feb352d);
  x = Math.imul(x ^ (x >>> 15), 0x846ca68b);
  return (x ^ (x >>> 16)) >>> 0;
}

/** A number from 0 to 1 that depends on all parts. */
export function rand01(...parts) {
  let h = 0x2545f491;
  for (const part of parts) h = hash32(h ^ Math.imul(Math.floor(part) + 0x632be5ab, 0x9e3779b1));
  return h / 2 ** 32;
}

/** A generator of numbers from 0 to 1 that begins at a 32-bit state. */
export function generator(start) {
  let state = start | 0;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let t = Math.imul(state ^ (state >>> 15), 1 | state);
    t = (t + Math.imul(t ^ (t >>> 7), 61 | t)) ^ t;
    return ((t ^ (t >>> 14)) >>> 0) / 2 ** 32;
  };
}

/** A generator that depends on all parts. */
export const rngOf = (...parts) => generator(Math.floor(rand01(...parts) * 2 ** 32));

/** The running number of the step at a time, with so many steps a second. */
export const stepAt = (time, perSecond) =>
  perSecond > 0 ? Math.floor(Math.max(0, time) * perSecond + 1e-6) : 0;

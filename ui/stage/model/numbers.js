/** `v` kept within a..b; `d` when it is missing, empty or not a finite number. */
export function clampNum(v, a, b, d) {
  if (v === null || v === undefined || v === '') return d;
  const n = Number(v);
  return Number.isFinite(n) ? Math.min(b, Math.max(a, n)) : d;
}

/** Rounds to `places` decimals; never answers -0. */
export function roundTo(v, places) {
  const k = 10 ** places;
  return Math.round(v * k) / k || 0;
}

/** Rounds seconds to whole milliseconds, as every edit stores them. */
export const roundMs = (v) => roundTo(v, 3);

/** Whether `v` is an object that is no list. */
export const isPlain = (v) => !!v && typeof v === 'object' && !Array.isArray(v);

export const clamp = (v, lo, hi) => Math.min(hi, Math.max(lo, v));

/** The members that have a value. */
export const present = (fields) =>
  Object.fromEntries(Object.entries(fields).filter(([, v]) => v !== undefined && v !== null));

/** 0.5 as "50%". */
export const percent = (v) => `${Math.round(v * 100)}%`;

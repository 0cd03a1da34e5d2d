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

export const MINUS = '−';

/**
 * The number that somebody typed: "1,000,000", "1.234,5", "4,75", "−3 %"; NaN for none. `fits` tells
 * whether a number can be meant, where "1,250" may be either; `group` is the sign that may part thousands there.
 */
export function typedNumber(text, fits = () => true, group = ',') {
  const signs = text.replaceAll(MINUS, '-').replace(/[^\d.,-]/g, '');
  const marks = signs.match(/[.,]/g) ?? [];
  const groups = signs.split(/[.,]/);
  const last = marks.at(-1);
  let decimals = '';
  if (marks.indexOf(last) === marks.length - 1 && marks.length) {
    const couldGroup = last === group && marks.length === 1 && /^-?[1-9]\d{0,2}.\d{3}$/.test(signs);
    if (!couldGroup || !fits(Number(groups.join('')))) decimals = groups.pop();
  }
  const whole = groups.join('');
  if (groups.slice(1).some((digits) => digits.length !== 3) || !/\d/.test(whole + decimals))
    return NaN;
  return Number(`${whole}.${decimals}`);
}

// What every counter shares: how far its count has come, and how numbers are written.
import { easeValue } from '../../motion.js';
import { clamp, clampNum, roundTo } from '../../model/numbers.js';

const option = ([value, label]) => ({ value, label });

const EASE_ROWS = [
  ['smooth', 'Smooth finish', 'cubic-out'],
  ['soft', 'Soft start and finish', 'sine-in-out'],
  ['fast', 'Fast, then slow', 'expo-out'],
  ['even', 'Even', 'linear'],
  ['slow', 'Slow start', 'cubic-in-out'],
];
export const COUNT_EASES = EASE_ROWS.map(option);
const CURVES = new Map(EASE_ROWS.map(([id, , curve]) => [id, curve]));

/** The eased value of a progress; an unknown easing is the smooth one. */
export const countEase = (id, u) => easeValue(CURVES.get(id) ?? 'cubic-out', u);

const SEPARATOR_ROWS = [
  ['none', 'None', ''],
  ['comma', 'Comma (1,234)', ','],
  ['dot', 'Dot (1.234)', '.'],
  ['space', 'Space (1 234)', ' '],
  ['apostrophe', "Apostrophe (1'234)", "'"],
];
export const SEPARATORS = SEPARATOR_ROWS.map(option);
const SIGNS = new Map(SEPARATOR_ROWS.map(([id, , sign]) => [id, sign]));

/** The signs of a number format: {group, point}. */
export const numberSigns = (sep) => ({
  group: SIGNS.get(sep) ?? '',
  point: sep === 'dot' ? ',' : '.',
});

/**
 * The clock of a count. `tm` are the parts of the item: a count that goes back when the item leaves
 * does so in its out part.
 */
export const clockOf = (v, tm, extra) => ({
  delay: v.delay ?? 0,
  countTime: v.countTime ?? 1,
  ease: v.ease ?? 'smooth',
  stagger: v.stagger ?? 0,
  exit: v.exit === true,
  exitAt: tm?.holdEnd ?? 1e9,
  exitTime: tm?.O ?? 0,
  ...extra,
});

/** How far the way out has come, 0 to 1. */
export function exitAmount(c, lt) {
  if (!c.exit) return 0;
  if (!(c.exitTime > 0)) return lt >= c.exitAt ? 1 : 0;
  const x = clamp((lt - c.exitAt) / c.exitTime, 0, 1);
  return x * x * (3 - 2 * x);
}

/** The progress of part `rank` of `n` before any easing, 0 to 1. */
export function partProgress(c, lt, rank = 0, n = 1) {
  const time = Math.max(0.001, c.countTime);
  const gap = c.stagger > 0 && n > 1 ? Math.min(c.stagger, (0.7 * time) / (n - 1)) : 0;
  const span = Math.max(0.001, time - gap * (n - 1));
  return clamp((lt - c.delay - gap * rank) / span, 0, 1);
}

/** How far a count has come, 0 to 1; `rank` of `n` is a column that follows the ones before it. */
export const shownAt = (c, lt, rank = 0, n = 1) =>
  countEase(c.ease, partProgress(c, lt, rank, n)) * (1 - exitAmount(c, lt));

/** 1 while a count stands or goes forwards, -1 while it goes back. */
export const movingAt = (c, lt) => (shownAt(c, lt + 0.004) >= shownAt(c, lt - 0.004) ? 1 : -1);

/** How many decimals a number has, up to four. */
export const decimalsNeeded = (value) =>
  [0, 1, 2, 3].find((places) => Math.abs(roundTo(value, places) - value) < 1e-5) ?? 4;

const decimalsOf = (decimals) => Math.round(clampNum(decimals, 0, 4, 0));

/** Whole digits with the sign between groups of three. */
export const grouped = (digits, sign) =>
  sign ? digits.replace(/\B(?=(?:\d{3})+$)/g, () => sign) : digits;

/** A number as people read it, the same on every machine: {decimals, sep}. */
export function formatNumber(value, { decimals, sep } = {}) {
  const places = decimalsOf(decimals);
  const { group, point } = numberSigns(sep);
  const scaled = Math.round(Math.abs(Number(value) || 0) * 10 ** places);
  const digits = BigInt(scaled)
    .toString()
    .padStart(places + 1, '0');
  const whole = grouped(digits.slice(0, digits.length - places), group);
  const minus = value < 0 && scaled > 0 ? '\u2212' : '';
  return minus + whole + (places ? point + digits.slice(-places) : '');
}

/**
 * The entries of a typed list, which line breaks, commas and the signs of `more` part. The comma of a number
 * ("1,500 users") parts nothing where something else does.
 */
export function entriesOf(text, more = '') {
  const list = String(text ?? '').trim();
  const marks = `\\n${more}`;
  const clear = new RegExp(`[${marks}]|,\\s`).test(list);
  return list
    .split(new RegExp(clear ? `[${marks}]|,(?!\\d)|(?<!\\d),` : `[${marks},]`))
    .map((entry) => entry.trim())
    .filter(Boolean);
}

/** About how wide a text is, in its own letter size; bold letters of a usual face. */
export function textWidth(text) {
  let width = 0;
  for (const sign of String(text ?? ''))
    if (/[\u1100-\uffef\u{1f300}-\u{3ffff}]/u.test(sign)) width += 1.05;
    else if (/[ .,:;'’!|ijlI1\-()]/.test(sign)) width += 0.34;
    else if (/[MWmw%@—×]/.test(sign)) width += 0.92;
    else width += /\p{Lu}/u.test(sign) ? 0.7 : 0.6;
  return width;
}

/** The letter size at which something `ems` wide fits into `room` pixels. */
export const fitSize = (size, ems, room) => (ems > 0 ? Math.min(size, room / ems) : size);

// What each counter shows at a moment, as plain numbers and texts. `v` are the values of its controls,
// `lt` the item's own time, `tm` its parts.
import { clamp, clampNum, roundTo } from '../../model/numbers.js';
import {
  clockOf,
  decimalsNeeded,
  entriesOf,
  exitAmount,
  formatNumber,
  movingAt,
  numberSigns,
  shownAt,
} from './count.js';

const mod = (a, n) => ((a % n) + n) % n;
const whole = (value, lo, hi, usual) => Math.round(clampNum(value, lo, hi, usual));
const between = (a, b, k) => a + (b - a) * k;
/** A value on its way from the start number to the last one. */
const counted = (v, shown) => between(v.countFrom ?? 0, v.value ?? 0, shown);

// ---- Timer -------------------------------------------------------------------------------------

export const TIME_FORMATS = [
  { value: 'm-ss', label: 'M:SS' },
  { value: 'mm-ss', label: 'MM:SS' },
  { value: 'h-mm-ss', label: 'H:MM:SS' },
  { value: 'ss-t', label: 'SS.t' },
];

/** Seconds of "45", "1:30", "1:02:03", "0:07.5" or "0:07,5"; null when it is no time. */
export function parseTime(text) {
  const parts = String(text ?? '')
    .trim()
    .replace(',', '.')
    .split(':');
  const last = parts.pop();
  if (parts.length > 2 || !/^\d+(?:\.\d*)?$|^\.\d+$/.test(last)) return null;
  if (!parts.every((part) => /^\d+$/.test(part))) return null;
  return [...parts, last].reduce((sum, part) => 60 * sum + Number(part), 0);
}

const two = (n) => String(n).padStart(2, '0');

/** `n` units (tenths for SS.t, else seconds) as a clock shows them; `width`: digits of its first group. */
function clockText(n, format, width = 1) {
  const first = (value, least) => String(value).padStart(Math.max(width, least), '0');
  if (format === 'ss-t') return `${first(Math.floor(n / 10), 2)}.${n % 10}`;
  const seconds = two(n % 60);
  const minutes = Math.floor(n / 60);
  if (format === 'h-mm-ss')
    return `${first(Math.floor(minutes / 60), 1)}:${two(minutes % 60)}:${seconds}`;
  return `${first(minutes, format === 'mm-ss' ? 2 : 1)}:${seconds}`;
}

const formatOf = (id) => (TIME_FORMATS.some(({ value }) => value === id) ? id : 'm-ss');
const unitsIn = (format) => (format === 'ss-t' ? 10 : 1);

/** A time in seconds as text. */
export function formatTime(seconds, format) {
  const known = formatOf(format);
  return clockText(Math.floor(seconds * unitsIn(known) + 1e-6), known);
}

/** Where a digit's strip stands on the way from `a` to `b`: the turn from 9 to 0 goes on upwards. */
function rolled(a, b, direction, r) {
  if (a === b) return a;
  const from = direction < 0 && b > a ? a + 10 : a;
  const to = direction > 0 && b < a ? b + 10 : b;
  return between(from, to, r);
}

/** {text, slots: [{sign} or {p, hidden}], bar, from, to}; `p` is a place on the strip of digits. */
export function timerState(v, lt, tm) {
  const format = formatOf(v.format);
  const from = Math.max(0, parseTime(v.from) ?? 0);
  const to = Math.max(0, parseTime(v.to) ?? 5);
  const clock = clockOf(v, tm, { ease: 'even', stagger: 0 });
  const time = between(from, to, shownAt(clock, lt));
  const direction = movingAt(clock, lt) * (Math.sign(to - from) || 1);
  const units = unitsIn(format);
  const x = roundTo(time * units, 6);
  const n = Math.max(0, direction > 0 ? Math.floor(x) : Math.ceil(x));
  const next = Math.max(0, n + direction);
  // A count that ends inside a unit never reaches the next one: its digits stay whole.
  const reached =
    next <= roundTo(Math.max(from, to) * units, 6) &&
    next >= roundTo(Math.min(from, to) * units, 6);
  const f = Math.abs(x - n);
  const u = format === 'ss-t' ? f : clamp((f - 0.65) / 0.35, 0, 1);
  const r = reached ? 1 - (1 - u) ** 3 : 0;

  const most = clockText(Math.floor(Math.max(from, to) * units + 1e-6), format);
  const width = /^\d+/.exec(most)[0].length;
  const now = clockText(n, format, width);
  const then = clockText(next, format, width);
  const padded = format === 'mm-ss' || format === 'ss-t';
  let leading = !padded;
  const slots = [...now].map((sign, i) => {
    if (!/\d/.test(sign)) return { sign };
    leading &&= i < width - 1 && sign === '0' && then[i] === '0';
    return { p: rolled(Number(sign), Number(then[i]), direction, r), hidden: leading };
  });
  const bar = from === to ? 1 : clamp((time - from) / (to - from), 0, 1);
  const [start, end] = [from, to].map((seconds) => formatTime(seconds, format));
  return { text: clockText(n, format), slots, bar, from: start, to: end };
}

// ---- Number roll -------------------------------------------------------------------------------

/** {text, minus, slots: [{sign, gone} or {p, gone}]}; `gone`: how far a digit not needed has left. */
export function rollState(v, lt, tm) {
  const decimals = whole(v.decimals, 0, 4, 0);
  const { group, point } = numberSigns(v.sep);
  const clock = clockOf(v, tm);
  const ends = [v.countFrom ?? 0, v.value ?? 0].map((n) =>
    Math.round(Math.abs(n) * 10 ** decimals),
  );
  const widths = ends.map((n) => Math.max(1, String(Math.floor(n / 10 ** decimals)).length));
  const digits = Math.max(...widths);
  const n = digits + decimals;
  const down = v.dir === 'down';
  const turns = 10 * whole(v.turns, 0, 6, 0);
  const slots = [];
  for (let m = n - 1; m >= 0; m -= 1) {
    const shown = shownAt(clock, lt, n - 1 - m, n);
    const [a, b] = ends.map((end) => Math.floor(end / 10 ** m) % 10);
    const way = (down ? mod(a - b, 10) : mod(b - a, 10)) + turns;
    const place = m - decimals; // of the whole digits, from the right
    const gone = place >= widths[1] ? clamp((shown - 0.6) / 0.4, 0, 1) : 0;
    slots.push({ p: mod(a + (down ? -way : way) * shown, 10), gone });
    if (place > 0 && place % 3 === 0 && group) slots.push({ sign: group, gone });
    if (place === 0 && decimals) slots.push({ sign: point, gone: 0 });
  }
  const value = counted(v, shownAt({ ...clock, stagger: 0 }, lt));
  const text = formatNumber(value, { decimals, sep: v.sep });
  return { text, minus: text.startsWith('\u2212'), slots };
}

// ---- Word reel ---------------------------------------------------------------------------------

const REEL_LISTS = {
  months: `January February March April May June July August September October November December`,
  weekdays: 'Monday Tuesday Wednesday Thursday Friday Saturday Sunday',
  numbers: '1 2 3 4 5 6 7 8 9 10',
};
export const REEL_PRESETS = Object.fromEntries(
  Object.entries(REEL_LISTS).map(([id, words]) => [id, words.split(' ')]),
);
export const REEL_MAX = 60;

/** The entries that a reel turns through; there is always one. */
export function reelList(v) {
  if (Object.hasOwn(REEL_PRESETS, v.preset)) return REEL_PRESETS[v.preset];
  const own = entriesOf(v.list);
  return own.length ? own.slice(0, REEL_MAX) : ['Item'];
}

/** {text, size, row (its height), rows: [{text, d, opacity, scale}]}; `d`: rows from the middle. */
export function reelState(v, lt, tm) {
  const list = reelList(v);
  const n = list.length;
  const start = mod(whole(v.countFrom, 1, REEL_MAX, 1) - 1, n);
  const target = mod(whole(v.target, 1, REEL_MAX, 1) - 1, n);
  const way = mod(target - start, n) + whole(v.spins, 0, 12, 0) * n;
  const pos = start + way * shownAt(clockOf(v, tm), lt);
  const size = clampNum(v.size, 20, 200, 84);
  const middle = Math.round(pos);
  const rows = Array.from({ length: 7 }, (_, i) => {
    const k = middle - 3 + i;
    const d = k - pos;
    const far = Math.abs(d);
    const look = { opacity: Math.exp(-0.8 * far), scale: 1 - 0.08 * Math.min(far, 2) };
    return { text: list[mod(k, n)], d, ...look };
  });
  return { text: list[mod(middle, n)], size, row: Math.round(1.3 * size), rows };
}

// ---- Ruler number ------------------------------------------------------------------------------

export const RULER_HALF = 380; // px from the pointer to the ruler's ends

/** The ticks that a ruler of `half` px to both sides shows around a value: [{t, x, long, label}]. */
export function tickLayout(value, { perTick, spacing, major }, half = RULER_HALF) {
  const per = Math.max(0.000001, perTick || 0);
  const gap = Math.max(1, spacing || 0);
  const every = Math.max(1, Math.round(major) || 1);
  const at = value / per;
  const reach = half / gap + 1;
  const ticks = [];
  for (let t = Math.floor(at - reach); t <= Math.ceil(at + reach); t += 1) {
    const long = t % every === 0;
    const label = long ? formatNumber(t * per, { decimals: decimalsNeeded(per) }) : '';
    ticks.push({ t: t || 0, x: (t - at) * gap, long, label });
  }
  return ticks;
}

export function rulerState(v, lt, tm) {
  const value = counted(v, shownAt(clockOf(v, tm), lt));
  return { value, text: formatNumber(value, v), ticks: tickLayout(value, v) };
}

// ---- Pictogram ---------------------------------------------------------------------------------

/** How much of icon i of `count` is filled at `percent`, 0 to 1. */
export const fillOf = (percent, count, i) => clamp(roundTo((percent / 100) * count - i, 9), 0, 1);

const backOut = (x) => 1 + 2.7 * (x - 1) ** 3 + 1.7 * (x - 1) ** 2;

/** {percent, text, cell (px), columns, rows, icons: [{fill, scale}]} */
export function pictoState(v, lt, tm) {
  const count = whole(v.count, 1, 60, 10);
  const columns = whole(v.columns, 1, 20, 10);
  const clock = clockOf(v, tm, { stagger: 0 });
  const ends = [v.countFrom, v.value].map((n) => clampNum(n, 0, 100, 0));
  const percent = between(...ends, shownAt(clock, lt));
  const left = 1 - exitAmount(clock, lt);
  const icons = Array.from({ length: count }, (_, i) => {
    const u = clamp((lt - 0.05 - (v.stagger ?? 0) * i) / 0.35, 0, 1);
    return { fill: fillOf(percent, count, i), scale: Math.max(0, backOut(u)) * left };
  });
  const text = `${Math.round(percent)}%`;
  const cell = Math.round(Math.min(110, 820 / columns));
  return { percent, text, cell, columns, rows: Math.ceil(count / columns), icons };
}

// ---- Bar counter and Ring gauge ----------------------------------------------------------------

/** {value, text, fraction} of a count against a full measure. */
export function barState(v, lt, tm) {
  const value = counted(v, shownAt(clockOf(v, tm), lt));
  const fraction = clamp(value / Math.max(1e-9, v.max ?? 100), 0, 1);
  return { value, text: formatNumber(value, v), fraction };
}

const point = (radius, degrees) => {
  const a = (degrees * Math.PI) / 180;
  return [200 + radius * Math.cos(a), 200 + radius * Math.sin(a)];
};

/** A bar's state and its ring in a box of 400 × 400: {thickness, radius, length, ends, large}. */
export function ringState(v, lt, tm) {
  const sweep = clampNum(v.sweep, 1, 359.9, 270);
  const thickness = clampNum(v.thickness, 2, 120, 34);
  const radius = 200 - thickness / 2 - 6;
  const start = 90 + (360 - sweep) / 2;
  const ends = [point(radius, start), point(radius, start + sweep)];
  const length = (radius * sweep * Math.PI) / 180;
  return { ...barState(v, lt, tm), thickness, radius, length, ends, large: sweep > 180 };
}

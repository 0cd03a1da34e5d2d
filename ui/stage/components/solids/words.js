// Numbers, ratios and lists as the scenes of solids write them.
import { typedNumber } from '../../model/numbers.js';
import { decimalsNeeded, entriesOf, fitSize, formatNumber, textWidth } from '../counters/count.js';

export const BARS_MAX = 8;
export const STEPS_MAX = 5;

/** How many decimals a number is shown with; "auto" shows it as typed, up to four. */
export function decimalsFor(choice, value) {
  if (choice !== 'auto' && choice !== undefined) return Number(choice) || 0;
  return decimalsNeeded(value);
}

/** "953 MB", "72%": a number with its unit. */
export function valueText(value, unit, decimals = 0, sep = 'comma') {
  const number = formatNumber(value, { decimals, sep });
  if (!unit) return number;
  return unit === '%' ? `${number}%` : `${number} ${unit}`;
}

/** A ratio as people say it: two digits from 100 up, whole from 10, one decimal below. */
export function ratioNumber(r) {
  if (!Number.isFinite(r)) return r;
  if (r < 9.95) return Math.round(r * 10) / 10;
  if (r < 99.5) return Math.round(r);
  const step = 10 ** (Math.floor(Math.log10(r)) - 1);
  return Math.round(r / step) * step;
}

/**
 * How b compares with a: {ratio, text}. `o`: {text (the wording, with {n}, {word}, {a} and {b}),
 * smaller, larger, same, a, b (names), sep}.
 */
export function ratioWords(a, b, o = {}) {
  const [small, large] = [Math.min(a, b), Math.max(a, b)].map((n) => Math.max(0, n));
  const ratio = small === large ? 1 : large / small;
  const shown = ratioNumber(ratio);
  if (shown <= 1) return { ratio, text: o.same ?? 'About the same size' };
  const decimals = shown % 1 ? 1 : 0;
  const words = {
    n: Number.isFinite(shown) ? formatNumber(shown, { decimals, sep: o.sep ?? 'comma' }) : '∞',
    word: b < a ? (o.smaller ?? 'smaller') : (o.larger ?? 'larger'),
    a: o.a ?? 'A',
    b: o.b ?? 'B',
  };
  const text = (o.text || '{n}× {word}').replace(/\{(n|word|a|b)\}/g, (_, name) => words[name]);
  return { ratio, text };
}

/** Entries of a typed list. */
export const listOf = (text, max = STEPS_MAX) => entriesOf(text, ';').slice(0, max);

// The value is what follows the first comma or colon behind which only a number stands, and maybe its unit.
const ENTRY =
  /^(.*?)\s*[,:]\s*((?:[-+−]?\s?\p{Sc}?|\p{Sc}\s?[-+−]?)\s?[.,]?\d+(?:[.,'’]\d+|\s\d{3}(?!\d))*)(?:[^\d,:]|(?<=\p{L})\d)*$/u;
const DOT_PARTS = /\..*[.,]|,(?!\d{3}$)\d+$/; // "1.234.567", "350,50"

/**
 * Entries "label, value" or "label: value", one a line or separated by ";": [{label, value}]. In "1.500" the
 * dot parts thousands when `sep` says so, or another value of the list.
 */
export function parseData(text, max = BARS_MAX, sep = 'comma') {
  const found = String(text ?? '')
    .split(/[\n;]/)
    .flatMap((line) => {
      const [, label, value] = ENTRY.exec(line.trim()) ?? [];
      return value ? [{ label, value }] : [];
    });
  const dots = sep === 'dot' || found.some(({ value }) => DOT_PARTS.test(value));
  return found
    .map(({ label, value }) => ({ label, value: typedNumber(value, undefined, dots ? '.' : ',') }))
    .filter(({ value }) => Number.isFinite(value))
    .map(({ label, value }) => ({ label, value: Math.max(0, value) }))
    .slice(0, max);
}

/** Words in at most `n` lines of about the same length. */
export function broken(text, n) {
  const most = textWidth(text) / n;
  const lines = [''];
  for (const word of text.split(' ')) {
    const longer = `${lines.at(-1)} ${word}`.trim();
    const full = textWidth(longer) > most + 0.5 * textWidth(word);
    if (lines.at(-1) && lines.length < n && full) lines.push(word);
    else lines[lines.length - 1] = longer;
  }
  return { lines, width: Math.max(1, ...lines.map(textWidth)) };
}

/**
 * The texts of a row in as many lines as let them be largest, all of one size: {size, rows: [[line]]}.
 * Each has `room` pixels.
 */
export function rowLines(size, texts, room) {
  const made = [1, 2, 3].map((n) => texts.map((text) => broken(text, n)));
  const fitted = made.map((row) => Math.min(...row.map(({ width }) => fitSize(size, width, room))));
  const best = fitted.reduce((at, one, i) => (one > 1.1 * fitted[at] ? i : at), 0);
  const fits = ({ width }) => width * fitted[best] <= room + 0.01;
  return {
    size: fitted[best],
    rows: texts.map((_, i) => made.map((row) => row[i]).find(fits).lines),
  };
}

// Writing HTML, SVG and CSS safely: texts, attributes and numbers.

const ENTITIES = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };

/** A text as markup shows it, safe between tags and inside quotes. */
export function esc(value) {
  const text = value === null || value === undefined ? '' : String(value);
  return /[&<>"']/.test(text) ? text.replace(/[&<>"']/g, (sign) => ENTITIES[sign]) : text;
}

// Signs that make a written SVG unreadable wherever they stand.
// eslint-disable-next-line no-control-regex
const CONTROL = /[\u0000-\u0008\u000b\u000c\u000e-\u001f\ufffe\uffff]/g;

/** The value of an attribute, to stand between quotes. Every attribute is written with this. */
export function attr(value) {
  return esc(value)
    .replace(CONTROL, '\ufffd')
    .replace(/[\t\n\r]/g, (sign) => `&#${sign.charCodeAt(0)};`);
}

/** A number as CSS and SVG read it: at most `places` decimals, never "-0", an exponent or NaN. */
export function num(value, places = 2) {
  const n = Number(value);
  if (!Number.isFinite(n)) return '0';
  const text = Math.abs(n) < 1e21 ? n.toFixed(places) : n < 0 ? '-999999999' : '999999999';
  const short = text.includes('.') ? text.replace(/\.?0+$/, '') : text;
  return short === '-0' ? '0' : short;
}

/** Markup that is ready to be written; only `html` and `raw` make it. */
export class Markup {
  constructor(text) {
    this.text = text;
  }
  toString() {
    return this.text;
  }
}

/** Tells, on words that a component draws itself, which of its controls they come from. */
export const wordOf = (id) => id && html`data-word="${id}"`;

/** Marks a text as finished markup. Only for markup that this program has built or cleaned. */
export function raw(text) {
  return new Markup(String(text ?? ''));
}

function piece(value) {
  if (value instanceof Markup) return value.text;
  if (Array.isArray(value)) return value.map(piece).join('');
  if (value === null || value === undefined || value === false) return '';
  return attr(value);
}

/**
 * A template whose values are escaped, in text and in quoted attributes alike:
 * html`<b title="${name}">${name}</b>`. Lists are joined; null, undefined and false write nothing;
 * what `html` and `raw` made stays as it is. The answer is Markup; String(answer) is its text.
 */
export function html(parts, ...values) {
  let text = parts[0];
  for (let i = 0; i < values.length; i += 1) text += piece(values[i]) + parts[i + 1];
  return new Markup(text);
}

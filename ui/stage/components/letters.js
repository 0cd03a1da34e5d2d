// Texts of components: cleaned as a control asks, and cut into the pieces that motion moves.
import { boxesOf, graphemes, inReadingOrder, JOINED_SCRIPT, textDirection } from '../motion.js';
import { markupText } from './markup-write.js';

const GAPS = /([ \t\u00a0\u2000-\u200a\u202f\u205f\u3000]+)/;

/** The first `max` letters of a text. */
function firstLetters(text, max) {
  if (text.length <= max) return text;
  return graphemes(text.slice(0, 50 * max))
    .slice(0, max)
    .join('');
}

/** A text as a control keeps it; `max` is its most letters, `lines` its most lines. */
export function cleanText(value, { max, lines = 1, case: letterCase }) {
  const list = value
    .toWellFormed()
    .normalize('NFC')
    .replace(/\r\n?/g, '\n')
    .replace(/(?!\n)\p{Cc}/gu, '')
    .split('\n');
  const rest = list.splice(lines - 1).filter((line) => line.trim());
  if (rest.length) list.push(rest.join(' '));
  const text = firstLetters(list.join('\n').replace(/\n+$/, ''), max);
  if (letterCase === 'upper') return text.toUpperCase();
  return letterCase === 'lower' ? text.toLowerCase() : text;
}

const direction = (text) => (textDirection(text) === 'rtl' ? ' dir="rtl"' : '');

/** The words and gaps of a line; a word that is read in two directions can be several. */
const boxesIn = (line) => boxesOf(line.split(GAPS).filter(Boolean), textDirection(line));

/**
 * Cuts a text into pieces for motion: {html, count, pieces}. `mode` is "letter", "word" or "line",
 * `layers` the classes of the stacked copies of each piece.
 */
export function splitText(text, mode, { layers = [] } = {}) {
  const pieces = [];
  const piece = (words, more = '', dir = '') => {
    const shown = markupText(words);
    const inner = layers.length
      ? layers.map((name) => `<span class="ovrcl ${name}">${shown}</span>`).join('')
      : shown;
    pieces.push(words);
    return `<span class="ovrcp${more}" data-pi="${pieces.length - 1}"${dir}>${inner}</span>`;
  };
  const word = (letters, dir) => {
    // Letters that join lose their form when they stand alone.
    const parts = JOINED_SCRIPT.test(letters) ? [letters] : graphemes(letters);
    const made = boxesOf(parts, dir).map(({ text, depth }) => ({ depth, html: () => piece(text) }));
    return `<span class="ovrcw">${inReadingOrder(made, dir)}</span>`;
  };
  const line = (words) => {
    const parts = boxesIn(words).map(({ text, depth }) => ({
      depth,
      html(dir) {
        if (GAPS.test(text)) return markupText(text);
        return mode === 'letter' ? word(text, dir) : piece(text);
      },
    }));
    const made = inReadingOrder(parts, textDirection(words));
    const dir = direction(words);
    return dir ? `<span${dir}>${made}</span>` : made;
  };
  const lines = text.replace(/\r\n?/g, '\n').split('\n');
  const html =
    mode === 'line'
      ? lines.map((words) => piece(words || ' ', ' ovrcp-l', direction(words))).join('')
      : lines.map(line).join('<br>');
  return { html, count: pieces.length, pieces };
}

/** How many pieces a text is cut into, and how many elements that adds: {pieces, elements}. */
export function countPieces(text, mode, layers) {
  const lines = text.replace(/\r\n?/g, '\n').split('\n');
  const made = (pieces, more = 0) => ({ pieces, elements: pieces * (1 + layers) + more });
  if (mode === 'line') return made(lines.length);
  const words = lines.flatMap((one) =>
    boxesIn(one).flatMap(({ text: token }) => (GAPS.test(token) ? [] : [token])),
  );
  if (mode === 'word') return made(words.length);
  const count = (one) => (JOINED_SCRIPT.test(one) ? 1 : graphemes(one).length);
  return made(
    words.reduce((sum, one) => sum + count(one), 0),
    words.length,
  );
}

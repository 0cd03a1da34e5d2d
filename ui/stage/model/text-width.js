// How wide a text is, from tables measured once. The preview and the film break and size lines
// with these numbers, so they agree whatever browser draws them.
import { WIDTHS } from './text-width-tables.js';

const FIRST = 32;
const LAST = 126;
const ALIKE = new Map([
  ['“', '"'],
  ['”', '"'],
  ['„', '"'],
  ['‘', "'"],
  ['’', "'"],
  ['–', '-'],
  ['—', 'M'],
  ['…', '_'],
  ['\u00a0', ' '],
]);

// The letter of the tables that a character is as wide as.
function measured(char) {
  const plain = char.charCodeAt(0);
  if (plain >= FIRST && plain <= LAST) return plain - FIRST;
  const alike = ALIKE.get(char) ?? char;
  for (const c of [alike, alike.normalize('NFD')]) {
    const code = c.charCodeAt(0);
    if (code >= FIRST && code <= LAST) return code - FIRST;
  }
  return 'n'.charCodeAt(0) - FIRST;
}

/** The width of a text in em, with `spacing` em after each character. */
export function textEm(text, face, spacing = 0) {
  const widths = WIDTHS[face];
  let sum = 0;
  for (const char of text) sum += widths[measured(char)] / 1000 + spacing;
  return sum;
}

export const spaceEm = (face) => WIDTHS[face][0] / 1000;

// Small things that every check of a component needs: lines, quoted words and problems.

/** Where line breaks stand in a text, read once: a function from a position to its line number. */
export function lineCounter(text) {
  const starts = [0];
  for (let at = text.indexOf('\n'); at >= 0; at = text.indexOf('\n', at + 1)) starts.push(at + 1);
  return (position) => {
    let low = 0;
    let high = starts.length - 1;
    while (low < high) {
      const middle = (low + high + 1) >> 1;
      if (starts[middle] <= position) low = middle;
      else high = middle - 1;
    }
    return low + 1;
  };
}

export const collapse = (text) => text.replace(/\s+/g, ' ').trim();

/** A piece of the input as a sentence quotes it: on one line, at most 60 characters. */
export function shown(text) {
  const line = collapse(text.slice(0, 2000));
  return line.length > 60 ? `${line.slice(0, 57).toWellFormed()}...` : line;
}

/** A problem as one text: its place, a colon and its sentence. */
export const problemText = ({ where, message }) => (where ? `${where}: ${message}` : message);

const encoder = new TextEncoder();
/** The size of a text in bytes of UTF-8. */
export const byteLength = (text) => encoder.encode(text).length;

/** Signs that no XML reader accepts; a browser shows nothing for them either. */
// eslint-disable-next-line no-control-regex
export const UNREADABLE = /[\u0000-\u0008\u000b\u000c\u000e-\u001f\u007f\ufffe\uffff]/g;

/** A cache of at most `most` entries that is emptied when it is full. */
export function smallCache(most) {
  const map = new Map();
  return (key, make) => {
    if (map.has(key)) return map.get(key);
    const made = make();
    if (map.size >= most) map.clear();
    map.set(key, made);
    return made;
  };
}

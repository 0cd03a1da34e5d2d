// Reads the markup of a component: a template, or one of its SVG pictures. What the parser does not
// know never comes out of it.
import { allowedTag, ENTITY_NAMES, PHRASING, RAW_TEXT, tagReason, VOID_TAGS } from './allowed.js';
import { LIMITS } from './basics.js';
import { attributeReader } from './markup-attributes.js';
import { lineCounter, shown, UNREADABLE } from './texts.js';

/** The most elements of a picture, which may be as large as a drawing program makes it. */
export const PICTURE_ELEMENTS = 20000;

// eslint-disable-next-line no-control-regex
const CONTROL = /[\u0000-\u0008\u000b\u000e-\u001f\u007f]/;
const TAG_NAME = /[A-Za-z][^\s/>"'<=]*/y;
const SPACE = /\s+/y;
const ATTRIBUTE = /[^\s"'<>/=]+/y;
const BARE_VALUE = /[^\s"'=<>`]+/y;
const REFERENCE = /^(?:#(\d{1,8})|#[xX]([0-9A-Fa-f]{1,7})|([A-Za-z][A-Za-z0-9]*));?/;

const NOTES = ['title', 'desc', 'metadata'];
const PROBLEMS_MAX = 200;

function fromCode(code) {
  const bad = code === 0 || code > 0x10ffff || (code >= 0xd800 && code <= 0xdfff);
  return bad ? '\ufffd' : String.fromCodePoint(code).replace(UNREADABLE, '\ufffd');
}

/** Thrown when the rest of a file can not be understood; its problem is already noted. */
class Stop extends Error {}

/**
 * Reads `text`. `problems` gets what is wrong as {where, message}; `files` is the set of the
 * component's files when it is known; `picture` reads an SVG file. Answers {root, ids, parts, count,
 * depth, refers}, or null when reading stopped early; `refers` says that elements name each other.
 * Elements are {tag, svg, attrs, kids, line}, texts {text}.
 */
export function parseMarkup(text, file, problems, { files = null, picture = false } = {}) {
  const control = CONTROL.exec(text);
  if (control) {
    const message = 'the file holds control characters (such as NUL). Remove them.';
    problems.push({ where: file, message });
    return null;
  }
  const lineOf = lineCounter(text);
  const ids = new Map();
  const parts = new Map();
  const named = []; // what href and url(#…) name, to be looked up at the end
  const stack = [];
  const most = picture ? PICTURE_ELEMENTS : LIMITS.elements;
  let root = null;
  let count = 0;
  let depth = 0;
  let inSvg = 0;
  let inP = 0;
  let at = 0;

  // Places are written out only when something is wrong there: pictures hold a great many of them.
  const place = (position, tag = '', more = '') => ({ position, tag, more });
  const placeText = ({ position, tag, more }) =>
    `${file} line ${lineOf(position)}${tag && ` <${shown(tag)}>`}${more}`;
  const problem = (where, message) => {
    if (problems.length >= PROBLEMS_MAX) throw new Stop();
    const text = typeof where === 'string' ? where : placeText(where);
    problems.push({ where: text, message });
  };
  const stop = (where, message) => {
    problem(where, message);
    throw new Stop();
  };
  const take = (pattern) => {
    pattern.lastIndex = at;
    const found = pattern.exec(text)?.[0] ?? '';
    at += found.length;
    return found;
  };

  const decode = (value, where) => {
    if (!value.includes('&')) return value;
    const [first, ...rest] = value.split('&');
    let decoded = first;
    for (const piece of rest) {
      // By far the most references are plain names, and quick to find.
      const end = piece.indexOf(';');
      const plain = end > 0 && end < 8 ? ENTITY_NAMES.get(piece.slice(0, end)) : undefined;
      decoded += plain ? plain + piece.slice(end + 1) : decodeOne(piece, where);
    }
    return decoded;
  };

  /** A piece of text that stood after an "&". */
  const decodeOne = (piece, where) => {
    const [whole, decimal, hex, name] = REFERENCE.exec(piece) ?? [];
    if (!whole) return `&${piece}`;
    const rest = piece.slice(whole.length);
    if (decimal) return fromCode(Number.parseInt(decimal, 10)) + rest;
    if (hex) return fromCode(Number.parseInt(hex, 16)) + rest;
    const sign = ENTITY_NAMES.get(name);
    if (sign) return sign + rest;
    if (!whole.endsWith(';')) return `&${piece}`; // as in "AT&T"
    problem(where, `"&${shown(name)};" is not a known character name. Write the character itself.`);
    return rest;
  };

  // ---- attributes ----

  const readAttribute = attributeReader({ ids, parts, named, files, picture, problem });

  /** The attributes up to ">" : {attrs, closed}. `el` is null for an element that is left out. */
  const readAttributes = (tag, el, start) => {
    const where = place(start, tag.tag);
    const attrs = [];
    const seen = new Set();
    for (;;) {
      const space = take(SPACE);
      const sign = text[at];
      if (sign === undefined) stop(where, 'a ">" is missing.');
      if (sign === '>') {
        at += 1;
        return { attrs, closed: false };
      }
      if (sign === '/') {
        at += 1;
        if (text[at] !== '>') continue;
        at += 1;
        return { attrs, closed: true };
      }
      const from = at;
      const name = take(ATTRIBUTE);
      if (!name)
        stop(
          place(from, tag.tag),
          sign === '<' ? 'a ">" is missing.' : `${sign} is not expected here.`,
        );
      if (!space && text[from - 1] !== '/')
        stop(place(from, tag.tag), 'attributes need a space between them.');
      let value = '';
      const mark = at;
      take(SPACE);
      if (text[at] === '=') {
        at += 1;
        take(SPACE);
        const quote = text[at];
        if (quote === '"' || quote === "'") {
          const end = text.indexOf(quote, at + 1);
          if (end < 0) stop(place(from, tag.tag), `the value of "${shown(name)}" is not closed.`);
          value = text.slice(at + 1, end);
          at = end + 1;
        } else {
          value = take(BARE_VALUE);
          if (!value) stop(place(from, tag.tag), `"${shown(name)}" has no value after "=".`);
        }
      } else at = mark;
      if (!el) continue;
      const here = place(from, tag.tag);
      const lower = name.toLowerCase();
      if (seen.has(lower)) problem(here, `"${shown(name)}" is written twice.`);
      else {
        const made = readAttribute(tag, el, name, decode(value, here), here);
        if (made && !attrs.some(([known]) => known === made[0])) attrs.push(made);
      }
      seen.add(lower);
    }
  };

  // ---- elements ----

  /** Passes over what an element that is left out holds. */
  const skipElement = (name, where) => {
    const open = [name];
    while (open.length) {
      const start = text.indexOf('<', at);
      if (start < 0) stop(where, `<${shown(name)}> is not closed.`);
      at = start + 1;
      if (text.startsWith('<!--', start)) {
        readComment(start);
        continue;
      }
      const closing = text[at] === '/';
      if (closing) at += 1;
      const inner = take(TAG_NAME);
      if (!inner) stop(place(start), 'a "<" in text is written &lt;.');
      if (!closing) {
        if (!readAttributes({ tag: inner }, null, start).closed) open.push(inner);
        continue;
      }
      if (open.pop() !== inner) stop(where, `<${shown(name)}> is not closed.`);
      take(SPACE);
      if (text[at] !== '>') stop(place(start), `</${shown(inner)}> is not complete.`);
      at += 1;
    }
  };

  const refuseElement = (name, start) => {
    const where = place(start);
    const lower = name.toLowerCase();
    problem(where, `<${shown(name)}> is not allowed. ${tagReason(name)}`);
    const { closed } = readAttributes({ tag: name }, null, start);
    if (closed) return;
    if (RAW_TEXT.has(lower)) {
      const end = new RegExp(`</${lower}(?=[\\s/>])[^>]*>`, 'gi');
      end.lastIndex = at;
      const hit = end.exec(text);
      at = hit ? end.lastIndex : text.length;
    } else throw new Stop();
  };

  const checkPlace = (tag, where) => {
    const name = tag.tag;
    if (!stack.length && root)
      stop(
        where,
        `there is a second root element. Wrap everything in one <div>${picture ? ' (or one <svg>)' : ''}.`,
      );
    if (picture && !stack.length && name !== 'svg')
      stop(where, 'an SVG file must start with <svg>.');
    if (tag.svg && !inSvg) stop(where, `<${name}> can only stand inside an <svg>.`);
    if (name === 'svg' && inSvg)
      stop(where, 'an <svg> can not stand inside an <svg>. Use <g> or <symbol>.');
    if (!tag.svg && inSvg)
      stop(where, `<${name}> can not stand inside an <svg>. Close the <svg> first.`);
    if (inP && !tag.svg && !PHRASING.has(name))
      stop(
        where,
        `<${name}> can not stand inside a <p>: the browser would move it. Use a <div> instead of the <p>.`,
      );
  };

  const openElement = (start) => {
    const name = take(TAG_NAME);
    const tag = allowedTag(name);
    const note = NOTES.includes(name.toLowerCase()) || name.includes(':');
    if (picture && note && stack.length) {
      const { closed } = readAttributes({ tag: name }, null, start);
      if (!closed) skipElement(name, place(start));
      return;
    }
    if (!tag) {
      refuseElement(name, start);
      return;
    }
    const where = place(start, tag.tag);
    checkPlace(tag, where);
    count += 1;
    if (count > most) stop(file, `${file} has more than ${most} elements.`);
    const el = {
      tag: tag.tag,
      svg: tag.svg || tag.tag === 'svg',
      attrs: [],
      kids: [],
      line: lineOf(start),
    };
    const { attrs, closed } = readAttributes(tag, el, start);
    el.attrs = attrs;
    if (stack.length) stack.at(-1).kids.push(el);
    else root = el;
    depth = Math.max(depth, stack.length + 1);
    if (depth > LIMITS.depth) stop(where, `elements are nested more than ${LIMITS.depth} deep.`);
    if (VOID_TAGS.has(tag.tag)) return;
    if (closed) {
      if (!el.svg)
        stop(where, `<${tag.tag}/> does not close itself. Write <${tag.tag}></${tag.tag}>.`);
      return;
    }
    stack.push(el);
    if (tag.tag === 'svg') inSvg += 1;
    if (tag.tag === 'p') inP += 1;
  };

  const closeElement = (start) => {
    const name = take(TAG_NAME);
    const where = place(start);
    const written = `</${shown(name)}>`;
    take(SPACE);
    if (text[at] !== '>') stop(where, `${written} is not complete.`);
    at += 1;
    const last = stack.at(-1);
    if (!last || VOID_TAGS.has(name.toLowerCase()))
      stop(where, `${written} closes an element that is not open.`);
    if (last.tag.toLowerCase() !== name.toLowerCase())
      stop(
        where,
        `${written} does not match the open <${last.tag}>. Close elements in the order they were opened.`,
      );
    stack.pop();
    if (last.tag === 'svg') inSvg -= 1;
    if (last.tag === 'p') inP -= 1;
  };

  const readComment = (start) => {
    const short = /^<!--(?:-?>)/.exec(text.slice(start, start + 6));
    if (short) {
      at = start + short[0].length;
      return;
    }
    const end = text.indexOf('-->', start + 4);
    if (end < 0) stop(place(start), 'a comment is not closed.');
    at = end + 3;
  };

  const readDeclarationOf = (start) => {
    const end = text.indexOf('>', start);
    const whole = end < 0 ? text.slice(start, start + 200) : text.slice(start, end + 1);
    const allowed = /^<\?xml\b[^>]*\?>$/i.test(whole) || /^<!doctype\b[^[]*>$/i.test(whole);
    if (whole.startsWith('<![CDATA['))
      stop(place(start), 'CDATA is not allowed. Write the text itself, with &lt; for "<".');
    if (!picture || !allowed) stop(place(start), `"${shown(whole)}" is not allowed.`);
    at = end + 1;
  };

  const readText = (value, start) => {
    const parent = stack.at(-1);
    const blank = !/\S/.test(value);
    if (!parent) {
      if (!blank)
        stop(
          place(start + value.search(/\S/)),
          'text stands outside. Put everything inside one root element.',
        );
      return;
    }
    const drawn = !parent.svg || parent.tag === 'text' || parent.tag === 'tspan';
    if (drawn) parent.kids.push({ text: decode(value, place(start)) });
    else if (!blank)
      problem(
        place(start + value.search(/\S/)),
        `"${shown(value)}" is not drawn. Put SVG text inside <text>.`,
      );
  };

  try {
    while (at < text.length) {
      const start = at;
      if (text[at] !== '<') {
        const end = text.indexOf('<', at);
        at = end < 0 ? text.length : end;
        readText(text.slice(start, at), start);
      } else if (text.startsWith('<!--', at)) readComment(start);
      else if (text[at + 1] === '!' || text[at + 1] === '?') readDeclarationOf(start);
      else {
        const closing = text[at + 1] === '/';
        at += closing ? 2 : 1;
        if (!/[A-Za-z]/.test(text[at] ?? '')) stop(place(start), 'a "<" in text is written &lt;.');
        if (closing) closeElement(start);
        else openElement(start);
      }
    }
    if (stack.length) {
      const last = stack.at(-1);
      stop(`${file} line ${last.line} <${last.tag}>`, `<${last.tag}> is not closed.`);
    }
    if (!root) stop(file, `${file} is empty. It needs one root element.`);
    for (const { where, id } of named)
      if (!ids.has(id)) problem(where, `"#${id}" is not an id of this file.`);
  } catch (error) {
    if (error instanceof Stop) return null;
    throw error;
  }
  return { root, ids, parts, count, depth, refers: named.length > 0 };
}

/** The value of an attribute of a parsed element, or undefined. */
export const attrOf = (el, name) => el.attrs.find(([known]) => known === name)?.[1];

/** All of an element's own text. */
export const textOf = (node) =>
  node.text !== undefined
    ? node.text
    : node.kids.map((kid) => (kid.tag === 'br' ? '\n' : textOf(kid))).join('');

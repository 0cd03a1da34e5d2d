// Selectors of a component's style sheet: read into parts, written again with the names that a drawn
// copy uses, and matched against a template.
import { allowedTag } from './allowed.js';
import { shown } from './texts.js';

const NAME = /-?[A-Za-z_][\w-]*/y;
const SPACE = /[ \t\n\r\f]*/y;
const PART = /\[\s*([\w-]+)\s*(?:=\s*(?:"([^"\]]*)"|'([^'\]]*)'|([\w-]+))\s*)?\]/y;
const NTH = /\(\s*(odd|even|[+-]?\d+|[+-]?\d*n(?:\s*[+-]\s*\d+)?)\s*\)/iy;
const DEPTH = 8;

const PSEUDO_ELEMENTS = ['before', 'after', 'first-letter', 'first-line'];
const PLAIN = ['first-child', 'last-child', 'only-child', 'first-of-type', 'last-of-type'];
const PSEUDO_CLASSES = [...PLAIN, 'only-of-type', 'empty'];
const WITH_LIST = ['not', 'is', 'where', 'has'];
const WITH_COUNT = ['nth-child', 'nth-last-child', 'nth-of-type', 'nth-last-of-type'];

class Refused extends Error {}
const refuse = (sentence) => {
  throw new Refused(sentence);
};

/**
 * Reads a selector list: {list, problem}. Each selector is a list of {join, tag, classes, ids, part,
 * more}: how it is joined to the one before ("", " ", ">", "+", "~"), and `more` is what follows as
 * texts and inner lists.
 */
export function readSelectors(text) {
  let at = 0;
  const take = (pattern) => {
    pattern.lastIndex = at;
    const found = pattern.exec(text);
    if (found) at += found[0].length;
    return found;
  };

  function compound(join, depth) {
    const made = { join, tag: '', classes: [], ids: [], part: undefined, more: [] };
    const from = at;
    if (text[at] === '*') {
      at += 1;
      made.tag = '*';
    } else {
      const name = take(NAME)?.[0];
      if (name) {
        if (/^(html|body|head)$/i.test(name))
          refuse(`names "${name}", which is outside the component.`);
        const known = allowedTag(name);
        if (!known) refuse(`names "${shown(name)}", which is not an element a component can hold.`);
        made.tag = known.tag;
      }
    }
    for (;;) {
      const sign = text[at];
      if (sign === '.' || sign === '#') {
        at += 1;
        const name = take(NAME)?.[0] ?? refuse(`has a "${sign}" with no name after it.`);
        (sign === '.' ? made.classes : made.ids).push(name);
      } else if (sign === '[') {
        const [, name, ...values] =
          take(PART) ?? refuse('holds an attribute selector that is not understood.');
        if (name.toLowerCase() !== 'data-part')
          refuse('can only use [data-part] as an attribute selector.');
        const value = values.find((one) => one !== undefined);
        if (value !== undefined && !/^[A-Za-z0-9-]{1,40}$/.test(value))
          refuse(`names "${shown(value)}", which is not a part name.`);
        made.part = value ?? '';
        made.more.push(value === undefined ? '[data-part]' : `[data-part="${value}"]`);
      } else if (sign === ':') made.more.push(...pseudo(depth));
      else break;
    }
    if (at === from)
      refuse(
        at < text.length
          ? `holds "${shown(text.slice(at, at + 80))}", which is not understood.`
          : 'ends too early.',
      );
    return made;
  }

  function pseudo(depth) {
    const element = text.startsWith('::', at);
    at += element ? 2 : 1;
    const name = (take(NAME)?.[0] ?? refuse('has a ":" with no name after it.')).toLowerCase();
    if (element) {
      if (!PSEUDO_ELEMENTS.includes(name))
        refuse(`uses ::${name}, a pseudo-element that can not be used in a component.`);
      return [`::${name}`];
    }
    if (['root', 'scope', 'host'].includes(name))
      refuse(`uses :${name}, which is outside the component.`);
    if (PSEUDO_CLASSES.includes(name)) return [`:${name}`];
    if (WITH_COUNT.includes(name)) {
      const count =
        take(NTH) ??
        refuse(`uses :${name}() without "odd", "even", a number, or a pattern like 2n+1.`);
      return [`:${name}(${count[1].toLowerCase()})`];
    }
    if (!WITH_LIST.includes(name) || text[at] !== '(')
      refuse(`uses :${name}, a pseudo-class that can not be used in a component.`);
    if (depth >= DEPTH) refuse(`nests :${name}() too deep.`);
    at += 1;
    const inner = selectorList(depth + 1, name === 'has');
    if (text[at] !== ')') refuse(`uses :${name}( and does not close it.`);
    at += 1;
    return [`:${name}(`, inner, ')'];
  }

  function selector(depth, relative) {
    const made = [];
    take(SPACE);
    let join = '';
    if (relative && '>+~'.includes(text[at] ?? ' ')) {
      join = text[at];
      at += 1;
      take(SPACE);
    }
    for (;;) {
      made.push(compound(join, depth));
      const space = take(SPACE)[0];
      const sign = text[at];
      if (sign === '>' || sign === '+' || sign === '~') {
        at += 1;
        take(SPACE);
        if (at >= text.length || text[at] === ',' || text[at] === ')')
          refuse(`ends with "${sign}".`);
        join = sign;
      } else if (space && at < text.length && sign !== ',' && sign !== ')') join = ' ';
      else return made;
    }
  }

  function selectorList(depth, relative) {
    const list = [];
    for (;;) {
      list.push(selector(depth, relative));
      if (text[at] !== ',') return list;
      at += 1;
    }
  }

  try {
    const list = selectorList(0, false);
    if (at < text.length)
      refuse(`holds "${shown(text.slice(at, at + 80))}", which is not understood.`);
    for (const [first] of list)
      if (first.tag === '*' && !first.classes.length && !first.ids.length && !first.more.length)
        refuse('may not start with "*" alone.');
    return { list, problem: '' };
  } catch (error) {
    if (error instanceof Refused) return { list: [], problem: error.message };
    throw error;
  }
}

const same = (name) => name;

function writeCompound({ join, tag, classes, ids, more }, change) {
  const joined = join === '' || join === ' ' ? join : join === '>' ? ' > ' : ` ${join} `;
  const names = classes.map((name) => `.${(change.cls ?? same)(name)}`);
  const own = ids.map((name) => `#${(change.id ?? same)(name)}`);
  const rest = more.map((one) => (typeof one === 'string' ? one : writeSelectors(one, change)));
  return joined + tag + names.join('') + own.join('') + rest.join('');
}

const writeSelector = (selector, change) =>
  selector
    .map((compound) => writeCompound(compound, change))
    .join('')
    .trim();

/** Writes a selector list; `change` may rename {cls(name), id(name)} and put `before` in front. */
export const writeSelectors = (list, change = {}) =>
  list
    .map((selector) => (change.before ?? '') + writeSelector(selector, { ...change, before: '' }))
    .join(', ');

/** Every id that a selector list names. */
export const idsOfSelectors = (list) =>
  list
    .flat()
    .flatMap(({ ids, more }) => [
      ...ids,
      ...more.flatMap((one) => (typeof one === 'string' ? [] : idsOfSelectors(one))),
    ]);

const fits = ({ tag, classes, ids, part }, { el }) =>
  (!tag || tag === '*' || tag === el.tag) &&
  classes.every((name) => el.classes.has(name)) &&
  ids.every((name) => name === el.id) &&
  (part === undefined || (part ? part === el.part : !!el.part));

/**
 * Which elements a selector may match. `rows` are the elements in document order as {el: {tag, id,
 * part, classes}, parent, before} (places in the list, -1 for none). Pseudo-classes count as true.
 */
export function matching(selector, rows) {
  let now = null;
  for (const compound of selector) {
    const reach = new Uint8Array(rows.length); // elements that the next compound may stand on
    const last = now;
    rows.forEach(({ parent, before }, i) => {
      if (!last) reach[i] = 1;
      else if (compound.join === ' ')
        reach[i] = parent >= 0 && (last[parent] || reach[parent]) ? 1 : 0;
      else if (compound.join === '>') reach[i] = parent >= 0 ? last[parent] : 0;
      else if (compound.join === '+') reach[i] = before >= 0 ? last[before] : 0;
      else reach[i] = before >= 0 && (last[before] || reach[before]) ? 1 : 0;
    });
    now = reach.map((can, i) => (can && fits(compound, rows[i]) ? 1 : 0));
  }
  return rows.filter((_, i) => now[i]);
}

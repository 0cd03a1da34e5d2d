// How many elements a browser draws for a picture or a template. A few lines of markup that use each
// other again and again would draw without end.
import { matching } from './css-selector.js';
import { plainRules } from './css-sheet.js';
import { attrOf } from './markup-read.js';

const REFERENCE = /url\(\s*["']?#([\w-]+)["']?\s*\)/g;
const DRAWN_AGAIN = new Set(['mask', 'pattern', 'clipPath']); // gradients are only colours
const PAINTS = 40; // on one element; more is no picture but an attack on the page
const DEEP = 1000; // parts that use parts that use parts
const INHERITED = /^(fill|stroke|--.*)$/;

const idsIn = (text) => [...text.matchAll(REFERENCE)].map(([, id]) => id);

/** The elements of a tree in document order, with the places of their parent and elder sibling. */
function rowsOf(root) {
  const rows = [];
  const add = (node, parent, before) => {
    const at = rows.length;
    const classes = new Set((attrOf(node, 'class') ?? '').split(' '));
    const el = { tag: node.tag, id: attrOf(node, 'id'), part: attrOf(node, 'data-part'), classes };
    rows.push({ node, el, parent, before, paints: new Set(), own: new Set() });
    let last = -1;
    for (const kid of node.kids) if (kid.tag) last = add(kid, at, last);
    return at;
  };
  add(root, -1, -1);
  return rows;
}

/**
 * The number of elements that are drawn, each as often as `use` repeats it, and with those of masks,
 * patterns and clip paths: {used, painted}. Infinity when something is drawn inside itself. `rules`
 * are those of the style sheet, `moved` is [part, property, value] of what motion sets.
 */
export function drawnSize({ root, ids, count: written, refers }, rules = [], moved = []) {
  if (!refers && !rules.length && !moved.length) return { used: written, painted: written };
  const rows = rowsOf(root);
  const refer = (row, name, found) => {
    for (const id of found)
      if (DRAWN_AGAIN.has(ids.get(id)?.tag)) (INHERITED.test(name) ? row.paints : row.own).add(id);
  };
  for (const row of rows)
    for (const [name, value] of row.node.attrs) {
      if (!value.includes('url(')) continue;
      if (name !== 'style') refer(row, name, idsIn(value));
      else
        for (const one of value.split(';'))
          refer(row, one.slice(0, one.indexOf(':')).trim(), idsIn(one));
    }
  for (const { selectors, declarations } of plainRules(rules)) {
    const named = declarations.filter((one) => one.ids.length);
    if (!named.length) continue;
    for (const row of new Set(selectors.flatMap((selector) => matching(selector, rows))))
      for (const one of named) refer(row, one.name, one.ids);
  }
  for (const [part, name, value] of moved) {
    const row = rows.find(({ el }) => (part === 'root' ? el === rows[0].el : el.part === part));
    if (row) refer(row, name, idsIn(value));
  }
  for (const row of rows) {
    if (row.parent >= 0) for (const id of rows[row.parent].paints) row.paints.add(id);
    if (row.paints.size + row.own.size > PAINTS) return { used: Infinity, painted: Infinity };
  }

  const rowOf = new Map(rows.map((row) => [row.node, row]));
  const count = (paint) => {
    const known = new Map();
    const sizeOf = (node, depth) => {
      if (known.has(node)) return known.get(node);
      if (depth > DEEP) return Infinity;
      known.set(node, Infinity); // whoever asks again before it is done is inside it
      const row = rowOf.get(node);
      let size = 1;
      for (const kid of node.kids) if (kid.tag) size += sizeOf(kid, depth + 1);
      const target = node.tag === 'use' && ids.get((attrOf(node, 'href') ?? '').slice(1));
      if (target) size += sizeOf(target, depth + 1);
      if (paint)
        for (const id of [...row.own, ...row.paints]) size += sizeOf(ids.get(id), depth + 1);
      known.set(node, size);
      return size;
    };
    return sizeOf(root, 0);
  };
  return { used: count(false), painted: count(true) };
}

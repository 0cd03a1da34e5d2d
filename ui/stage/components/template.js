// The template of a definition that was checked before, and how its texts are cut for motion.
import { LIMITS } from './basics.js';
import { countPieces } from './letters.js';
import { parseMarkup, textOf } from './markup-read.js';
import { smallCache } from './texts.js';

const cached = smallCache(100);

/** A stored template, parsed once; null when it can not be drawn. */
export const templateOf = (def) =>
  cached(def?.html ?? '', () => {
    const problems = [];
    const parsed = parseMarkup(def?.html ?? '', 'template.html', problems);
    return problems.length ? null : parsed;
  });

/** All of a template's own text. */
export function templateText(def) {
  const template = templateOf(def);
  const texts = [];
  const walk = (node) => {
    if (node.text !== undefined) texts.push(node.text);
    else node.kids.forEach(walk);
  };
  if (template) walk(template.root);
  return texts.join(' ').replace(/\s+/g, ' ').trim();
}

/** The parts that are not drawn when `hidden` parts are left out, with all that is inside these. */
export function partsInside(template, hidden) {
  const gone = new Set();
  if (!hidden.size) return gone;
  const walk = (node, inside) => {
    if (node.text !== undefined) return;
    const part = node.attrs.find(([name]) => name === 'data-part')?.[1];
    const out = inside || hidden.has(part);
    if (out && part) gone.add(part);
    for (const kid of node.kids) walk(kid, out);
  };
  walk(template.root, false);
  return gone;
}

/** How parts are split, by the first step that splits each: part -> {split, layers}. */
export function splitsOf(motion) {
  const splits = new Map();
  for (const { part, split, layers = [] } of motion?.steps ?? [])
    if (split && !splits.has(part)) splits.set(part, { split, layers });
  return splits;
}

/**
 * The split parts of a drawn copy: part -> {split, layers, text, pieces, elements}, and how many
 * elements are drawn in all. `texts` gives the texts that controls put into parts.
 */
export function measureSplits(template, splits, texts, gone = new Set()) {
  const parts = new Map();
  let elements = template.count;
  for (const [part, { split, layers }] of splits) {
    const el = template.parts.get(part);
    if (!el || gone.has(part)) continue;
    const text = texts.get(part) ?? textOf(el);
    const cost = countPieces(text, split, layers.length);
    parts.set(part, { split, layers, text, ...cost });
    elements += cost.elements;
  }
  return { parts, elements };
}

/** The same with at most 600 elements: the costliest parts stay whole until the rest fits. */
export function fitSplits(template, splits, texts, gone) {
  const measured = measureSplits(template, splits, texts, gone);
  const byCost = [...measured.parts].sort(([, a], [, b]) => b.elements - a.elements);
  for (const [part, { elements }] of byCost) {
    if (measured.elements <= LIMITS.elements) break;
    measured.parts.delete(part);
    measured.elements -= elements;
  }
  return measured.parts;
}

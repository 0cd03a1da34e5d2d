// Writes parsed markup again: the only way in which a component's markup reaches a page or a file.
import { VOID_TAGS } from './allowed.js';
import { UNREADABLE } from './texts.js';

const clean = (text) => (text.search(UNREADABLE) < 0 ? text : text.replace(UNREADABLE, '\ufffd'));

/** A text between tags, as a stored template keeps it. */
export const markupText = (text) =>
  clean(text).replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
/** The value of an attribute in double quotes. */
export const markupValue = (text) => markupText(text).replaceAll('"', '&quot;');

/**
 * Writes a node. `change` may leave elements out (`skip(el)`), write other attributes
 * (`attrs(el)`: [[name, value]]) or give an element other content (`inner(el)`: finished markup, or
 * null for its own).
 */
export function writeMarkup(node, change = {}) {
  if (node.text !== undefined) return markupText(node.text);
  if (change.skip?.(node)) return '';
  const attrs = change.attrs?.(node) ?? node.attrs;
  let text = `<${node.tag}`;
  for (const [name, value] of attrs) text += ` ${name}="${markupValue(value)}"`;
  if (VOID_TAGS.has(node.tag)) return `${text}>`;
  const inner = change.inner?.(node) ?? node.kids.map((kid) => writeMarkup(kid, change)).join('');
  return `${text}>${inner}</${node.tag}>`;
}

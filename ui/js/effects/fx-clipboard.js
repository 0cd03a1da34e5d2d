// The copied effects of one item, for as long as the page runs, and the words that go with copying
// and pasting them.
import { PART_KEYS, PART_LABELS } from '../../stage/effectset/parts.js';
import { Emitter } from '../emitter.js';

const changes = new Emitter();
let held = null; // {set, name, parts}

/** A copy of the held set, or null. */
export const get = () => (held ? structuredClone(held.set) : null);
export const has = () => held !== null;

/** Holds a set; `name` is the item it came from, `parts` are [{key, label, summary}]. */
export function set(value, { name = '', parts = [] } = {}) {
  held = value ? { set: structuredClone(value), name, parts: structuredClone(parts) } : null;
  changes.emit('change');
}
export const clear = () => set(null);

/** Tells of every change; answers the function that ends it. */
export const onChange = (fn) => changes.on('change', fn);

const keysOf = (setOrKeys) => {
  const keys = Array.isArray(setOrKeys) ? setOrKeys : Object.keys(setOrKeys?.parts ?? {});
  return PART_KEYS.filter((key) => keys.includes(key));
};

/** What is held: {from, name, count, parts}, or null. */
export function describe() {
  if (!held) return null;
  const parts = keysOf(held.set).map((key) => ({
    key,
    label: PART_LABELS[key],
    summary: '',
    ...held.parts.find((part) => part.key === key),
  }));
  return { from: held.set.from, name: held.name, count: parts.length, parts };
}

// --- Words --------------------------------------------------------------------------------------

export const HINT = {
  nothingToCopy: 'Nothing to copy',
  copyFirst: 'Copy effects first',
  nothingToSave: 'Nothing to save',
  pickItem: 'Pick an item first.',
  copyFirstToast: 'Copy effects first.',
};

const count = (n, one) => (n === 1 ? `1 ${one}` : `${n} ${one}s`);

export const effectCount = (n) => count(n, 'effect');
export const itemCount = (n) => count(n, 'item');
export const copiedText = (n, name) => `Copied ${effectCount(n)} from "${name}".`;
export const pasteLabel = (n) => (n > 1 ? `Paste effects to ${itemCount(n)}` : 'Paste effects');

const KINDS = new Map([
  ['title', 'Text'],
  ['caption', 'Captions'],
  ['shape', 'Shape'],
  ['comp', 'Component'],
  ['sound', 'Sound'],
  ['adjust', 'Adjustment'],
]);
export const kindWord = (from) => KINDS.get(from) ?? 'Clip';

const SHORT = { anim: 'Animation', style: 'Text look', fades: 'Fades' };

/** The names of the parts in one line, such as "Crop, Mask and 3 more". */
export function partsLine(setOrKeys, max = 4) {
  const names = keysOf(setOrKeys).map((key) => SHORT[key] ?? PART_LABELS[key]);
  if (names.length <= max) return names.join(', ');
  const shown = names.slice(0, max - 1);
  return `${shown.join(', ')} and ${names.length - shown.length} more`;
}

/** The keys of the parts that are ticked at first. */
export const defaultTicks = (parts) =>
  parts.map((part) => part.key ?? part).filter((key) => key !== 'cutout');
export const partNote = (key) => (key === 'cutout' ? 'Takes a while for each clip.' : '');

// --- Where effects come from and go to ----------------------------------------------------------

const TYPES = ['clip', 'overlay', 'title', 'shape', 'comp', 'audio', 'sound', 'adjust', 'caption'];

/** One key for each item; all captions are one. */
export const refKey = ({ type, id }) => (type === 'caption' ? 'caption' : `${type}:${id}`);

const isRef = (ref) => TYPES.includes(ref?.type) && typeof ref.id === 'string' && ref.id !== '';

function refsOf(list) {
  const found = new Map();
  for (const ref of list ?? [])
    if (isRef(ref) && !found.has(refKey(ref)))
      found.set(refKey(ref), { type: ref.type, id: ref.id });
  return [...found.values()];
}

/** Where a paste goes: the item under the pointer, or all picked ones when it is one of them. */
export function pickTargets(selection, under) {
  const picked = refsOf(selection);
  const [one] = refsOf([under]);
  if (!one) return picked;
  return picked.length > 1 && picked.some((ref) => refKey(ref) === refKey(one)) ? picked : [one];
}

/** What is copied from: the item under the pointer, else the first picked one; null without any. */
export const pickSource = (selection, under) => refsOf([under])[0] ?? refsOf(selection)[0] ?? null;

export const SHAPE_NAMES = {
  rect: 'Rectangle',
  ellipse: 'Ellipse',
  triangle: 'Triangle',
  rounded: 'Rounded rectangle',
};

function firstLine(text) {
  const letters = [
    ...String(text ?? '')
      .trim()
      .split('\n')[0]
      .trim(),
  ];
  return letters.length > 30 ? `${letters.slice(0, 30).join('')}…` : letters.join('');
}

/**
 * An item's name as people know it. `env` answers mediaName(id), nestName(id), clipNumber(id),
 * compName(item) and soundLabel(sfx), each empty when there is none.
 */
export function itemName(type, item, env = {}) {
  if (type === 'caption') return 'Captions';
  if (!item) return 'This item';
  const ask = (name, ...args) => env[name]?.(...args) || '';
  const media = () => ask('mediaName', item.media);
  if (type === 'clip') {
    if (item.nest) return ask('nestName', item.nest) || 'Sequence';
    const n = ask('clipNumber', item.id);
    return n ? `Clip ${n}` : 'Clip';
  }
  if (type === 'overlay') return (item.nest ? ask('nestName', item.nest) : media()) || 'Picture';
  if (type === 'title') return firstLine(item.text) || 'Text';
  if (type === 'shape') return SHAPE_NAMES[item.kind] ?? 'Shape';
  if (type === 'adjust') return 'Adjustment';
  if (type === 'comp') return ask('compName', item) || 'Component';
  if (item.kind !== 'sfx') return media() || 'Music';
  return ask('soundLabel', item.sfx) || item.sfx || 'Sound effect';
}

// --- What a paste did ---------------------------------------------------------------------------

const CHOOSE = {
  clipboard: 'Remove background was not pasted. Use "Paste effects…" and tick it.',
  preset: 'Remove background takes a while, so a preset leaves it out.',
};

/**
 * The message after a paste: {text, kind, list, hasList}. `nameOf(ref)` names an item, `source` is
 * "clipboard" or "preset"; `list` groups what was left out as [{why, code, parts, items}].
 */
export function summarizePaste(res, { nameOf, source = 'clipboard' }) {
  const got = new Set(res.applied.map(refKey));
  const groups = new Map();
  for (const skip of res.skipped) {
    // What an item of that kind never takes is no news once it got something else.
    if (skip.code === 'kind' && got.has(refKey(skip))) continue;
    const why = skip.code === 'choose' ? (CHOOSE[source] ?? CHOOSE.clipboard) : skip.why;
    if (!groups.has(why))
      groups.set(why, { why, code: skip.code, parts: new Set(), items: new Set() });
    const group = groups.get(why);
    if (skip.part) group.parts.add(PART_LABELS[skip.part]);
    group.items.add(nameOf(skip));
  }
  const list = [...groups.values()].map((group) => {
    return { ...group, parts: [...group.parts], items: [...group.items] };
  });
  const toShow = list.filter(({ code }) => code !== 'choose');
  const hasList = toShow.length > 0;
  if (!res.applied.length) {
    const first = list.find(({ code }) => code !== 'kind') ?? list[0];
    return { text: first?.why ?? 'Nothing was pasted.', kind: 'info', list, hasList };
  }
  const n = res.applied.length;
  let text = 'Nothing changed. It already looks like this.';
  if (res.changed)
    text = n === 1 ? `Pasted to "${nameOf(res.applied[0])}".` : `Pasted to ${itemCount(n)}.`;
  if (res.changed && res.applied.some(({ type }) => type === 'caption'))
    text += ' The look of all captions was changed.';
  if (hasList) text += ' Some parts did not fit.';
  else if (list.length) text += ` ${list[0].why}`;
  return { text, kind: res.changed ? 'ok' : 'info', list, hasList };
}

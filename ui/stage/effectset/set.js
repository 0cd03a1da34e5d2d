// The effect set: plain JSON that is safe to keep and to carry into another project.
import { isPlain } from '../model/numbers.js';
import { cleanPart, PART_KEYS } from './parts.js';

export const EFFECT_SET_VERSION = 1;
export const EFFECT_SET_MAX_BYTES = 64 * 1024;
export const ITEM_KINDS = [
  'clip',
  'overlay',
  'title',
  'shape',
  'sound',
  'adjust',
  'caption',
  'comp',
];

export const jsonBytes = (value) => new TextEncoder().encode(JSON.stringify(value)).length;

/** A set with only what is valid in it; null when nothing is, or when it is too large. */
export function cleanEffectSet(raw) {
  if (!isPlain(raw) || !isPlain(raw.parts)) return null;
  try {
    if (jsonBytes(raw) > EFFECT_SET_MAX_BYTES) return null;
  } catch {
    return null;
  }
  const parts = PART_KEYS.filter((key) => Object.hasOwn(raw.parts, key))
    .map((key) => [key, cleanPart(key, raw.parts[key])])
    .filter(([, data]) => data);
  if (!parts.length) return null;
  const set = {
    v: EFFECT_SET_VERSION,
    from: ITEM_KINDS.includes(raw.from) ? raw.from : 'clip',
    // What is kept shares nothing with the item that it came from.
    parts: structuredClone(Object.fromEntries(parts)),
  };
  return jsonBytes(set) > EFFECT_SET_MAX_BYTES ? null : set;
}

// Numbers that look random, but are the same for the same seed in preview and film.
import { generator } from '../draw/random.js';

/** FNV-1a of a text, as an unsigned 32-bit number. */
export function hashString(text) {
  let hash = 0x811c9dc5;
  for (let i = 0; i < text.length; i += 1) hash = Math.imul(hash ^ text.charCodeAt(i), 0x01000193);
  return hash >>> 0;
}

/** A number from 0 to 1 that depends on all parts. */
export const seededRandom = (...parts) => generator(hashString(parts.join('\u0001')))();

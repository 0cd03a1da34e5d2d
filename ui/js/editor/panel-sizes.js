// The sizes that a person gave the panels of a workspace. Wide films have their own width of the player.
import { getSetting, setSetting } from '../settings.js';

const KEYS = ['left', 'tl', 'pv', 'pvWide'];

export const isWide = ({ width, height }) => width > height;
const playerKey = (canvas) => (isWide(canvas) ? 'pvWide' : 'pv');

const stored = (id) => {
  const saved = getSetting(`layout.${id}`) ?? {};
  return Object.fromEntries(
    KEYS.filter((key) => Number.isFinite(saved[key])).map((key) => [key, saved[key]]),
  );
};

/** {left, tl, pv}, as far as they were changed by hand. */
export function readSizes(id, canvas) {
  const { left, tl, ...players } = stored(id);
  return { left, tl, pv: players[playerKey(canvas)] };
}

/** Remembers changed sizes, and which groups are folded; with null the usual sizes come back. */
export function saveSizes(id, canvas, changed, collapsed = {}) {
  const { pv, ...sizes } = changed ?? {};
  const all = changed && { ...stored(id), ...sizes, ...(pv && { [playerKey(canvas)]: pv }) };
  setSetting(`layout.${id}`, { ...all, collapsed });
}

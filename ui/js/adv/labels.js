import { LABEL_COLORS } from '../../stage/model/catalog.js';

const COLORS = LABEL_COLORS.map((entry, index) => ({ index, ...entry }));

/** The twelve label colours as {index, name, color}. */
export const labelColors = () => COLORS;

/** The colour of an item's label, or null. */
export function labelOf(item) {
  return COLORS[item?.label]?.color ?? null;
}

/** A #RRGGBB colour with transparency. */
export function hexA(hex, a) {
  const n = Number.parseInt(String(hex).slice(1), 16) || 0;
  return `rgba(${n >> 16}, ${(n >> 8) & 255}, ${n & 255}, ${a})`;
}

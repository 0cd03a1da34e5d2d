import { M } from '../stage-api.js';

const FALLBACK = [
  ['Red', '#E5484D'],
  ['Orange', '#F76B15'],
  ['Amber', '#FFB224'],
  ['Yellow', '#F5D90A'],
  ['Lime', '#99D52A'],
  ['Green', '#30A46C'],
  ['Teal', '#12A594'],
  ['Cyan', '#05A2C2'],
  ['Blue', '#3E63DD'],
  ['Violet', '#8E4EC6'],
  ['Pink', '#D6409F'],
  ['Brown', '#AD7F58'],
].map(([name, color], index) => ({ index, name, color }));

/** The twelve label colours as {index, name, color}. */
export function labelColors() {
  const own = M?.LABEL_COLORS;
  if (own?.length !== 12) return FALLBACK;
  return own.map((entry, index) =>
    typeof entry === 'string'
      ? { index, name: FALLBACK[index].name, color: entry }
      : { index, ...entry },
  );
}

/** The colour of an item's label, or null. */
export function labelOf(item) {
  const label = item?.label;
  return Number.isInteger(label) && label >= 0 && label < 12 ? labelColors()[label].color : null;
}

/** A #RRGGBB colour with transparency. */
export function hexA(hex, a) {
  const n = Number.parseInt(String(hex).slice(1), 16) || 0;
  return `rgba(${n >> 16}, ${(n >> 8) & 255}, ${n & 255}, ${a})`;
}

// What several picked items have in common.

/** Fields that can be changed for several at once, in the panel's order. */
export const SHARED = [
  ['color', 'Colour'],
  ['fontSize', 'Size'],
  ['weight', 'Weight'],
  ['fontFamily', 'Font'],
  ['italic', 'Italic'],
  ['uppercase', 'Capitals'],
  ['opacity', 'Opacity'],
  ['scale', 'Size'],
  ['volume', 'Volume'],
];

/** {fields: keys that every item can change, time: whether all can move in time}. */
export function sharedFields(items) {
  const all = (key) => items.length > 1 && items.every(({ editable }) => editable.includes(key));
  return { fields: SHARED.map(([key]) => key).filter(all), time: all('start') };
}

export const sameNumber = (a, b) => Math.abs(a - b) <= 1e-6;
export const sameColor = (a, b) =>
  String(a).trim().toLowerCase() === String(b).trim().toLowerCase();

/** {value, mixed}: what `get(item)` tells of all, or that they differ. */
export function mergeValue(items, get, same = Object.is) {
  const [value, ...more] = items.map(get);
  const mixed = more.some((other) => other !== value && !same(value, other));
  return { value: mixed ? null : value, mixed };
}

/** One edit for each item that has the field. */
export const applyField = (items, key, value) =>
  items
    .filter(({ editable }) => editable.includes(key))
    .map(({ id }) => ({ target: id, set: { [key]: value } }));

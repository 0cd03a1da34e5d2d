// What the checks of a project share: naming places and collecting problems.
import { ITEM } from '../model/items.js';
import { isPlain } from '../model/numbers.js';

/**
 * Collects problems: `add(where, message)` and `add.when(bad, where, message)`. A place can be a
 * function, which is asked only for a problem.
 */
export function report() {
  const problems = [];
  const add = (where, message) =>
    problems.push({ where: typeof where === 'function' ? where() : where, message });
  add.when = (bad, where, message) => bad && add(where, message);
  return { problems, add };
}

/** "clips[2] c9": an entry of a list by its place and its id. */
export const placeOf = (list, index, entry) =>
  `${list}[${index}]${entry?.id === undefined || entry?.id === '' ? '' : ` ${entry.id}`}`;

/** The objects of a list as written, each with its place: `[{item, where}]`. */
export const written = (holder, list, prefix = '') =>
  (Array.isArray(holder[list]) ? holder[list] : [])
    .map((item, index) => ({ item, where: prefix + placeOf(list, index, item) }))
    .filter(({ item }) => isPlain(item));

/** The same for items of some kinds, each with its type. */
export const writtenItems = (holder, types, prefix) =>
  types.flatMap((type) =>
    written(holder, ITEM[type].list, prefix).map((entry) => ({ type, ...entry })),
  );

/** Sentences name the kinds of items so. */
export const LABELS = {
  clip: 'Clip',
  overlay: 'B-roll',
  title: 'Text',
  shape: 'Shape',
  sound: 'Sound',
  comp: 'Component',
  adjust: 'Adjustment layer',
};

export const given = (v) => v !== undefined && v !== null;
export const isNumber = (v, low = -Infinity, high = Infinity) =>
  Number.isFinite(v) && v >= low && v <= high;
export const hasId = (list, id) => list.some((entry) => entry.id === id);

// Joining two versions of a value that were both made from a third: what only one side changed is taken
// from that side.
import { isPlain } from './numbers.js';

/** Whether two JSON values say the same, whatever the order of their members. */
export function equal(a, b) {
  if (a === b) return true;
  if (!a || !b || typeof a !== 'object' || typeof b !== 'object') return false;
  if (Array.isArray(a) !== Array.isArray(b)) return false;
  if (Array.isArray(a)) return a.length === b.length && a.every((one, i) => equal(one, b[i]));
  const names = Object.keys(a).filter((name) => a[name] !== undefined);
  return (
    names.every((name) => equal(a[name], b[name])) &&
    names.length === Object.keys(b).filter((name) => b[name] !== undefined).length
  );
}

/** The parts of a value by their names or places; things in a list by their ids, with what each follows. */
function partsOf(value) {
  const parts = new Map();
  for (const [name, part] of Object.entries(value ?? {})) {
    const id = Array.isArray(value) ? part?.id : undefined;
    parts.set(id ?? name, part);
    if (id !== undefined) parts.set(`before ${id}`, value[name - 1]?.id);
  }
  return parts;
}

/**
 * Whether `value` is more like `b` (above 0) or like `a` (below 0), by the parts in which these two differ. What
 * is like neither, as somebody changed it since, tells nothing.
 */
export function leaning(a, b, value) {
  if (equal(a, b)) return 0;
  const whole = equal(value, b) - equal(value, a);
  if (whole || !value || typeof value !== 'object') return whole;
  const [was, now, found] = [a, b, value].map(partsOf);
  const names = new Set([...was.keys(), ...now.keys()]);
  // Each counts once, however much is in it: a new layer of both sides is the same in many places.
  return Math.sign(
    [...names].reduce(
      (sum, name) => sum + leaning(was.get(name), now.get(name), found.get(name)),
      0,
    ),
  );
}

/** `clash(mine, theirs)` answers what counts where both sides changed the same. */
export function joinValue(base, mine, theirs, clash) {
  if (equal(theirs, base) || equal(mine, theirs)) return mine;
  return equal(mine, base) ? theirs : clash(mine, theirs);
}

/**
 * Joins objects member by member. `rules` has a function like `joinValue` for members that are joined in
 * another way; `clash` is told the member's name first.
 */
export function joinMembers(base, mine, theirs, rules, clash) {
  const out = {};
  for (const name of new Set([...Object.keys(mine), ...Object.keys(theirs)])) {
    const join = (Object.hasOwn(rules, name) && rules[name]) || joinValue;
    const both = (a, b) => clash(name, a, b);
    const value = join(base?.[name], mine[name], theirs[name], both);
    if (value !== undefined) out[name] = value;
  }
  return out;
}

/** The rule for a member whose own members are joined one by one. */
export const byMember =
  (rules = {}) =>
  (base, mine, theirs, clash) =>
    isPlain(mine) && isPlain(theirs)
      ? joinMembers(isPlain(base) ? base : {}, mine, theirs, rules, (name, a, b) => clash(a, b))
      : joinValue(base, mine, theirs, clash);

/** The rule for what nobody needs to be asked about: mine counts. */
export const quietly = (base, mine, theirs) => joinValue(base, mine, theirs, (own) => own);

/**
 * Joins maps of things by id. What one side took away stays when the other changed it, as `changed` says,
 * or added it.
 */
export function joinMaps(base, mine, theirs, join, changed = (a, b) => !equal(a, b)) {
  const out = new Map();
  for (const id of new Set([...mine.keys(), ...theirs.keys()])) {
    const [was, own, other] = [base.get(id), mine.get(id), theirs.get(id)];
    if (own && other)
      out.set(
        id,
        joinValue(was, own, other, () => join(was, own, other, id)),
      );
    else if (!was || changed(was, own ?? other)) out.set(id, own ?? other);
  }
  return out;
}

// ------------------------------------------------------------ the order of a list

/** The ids that a side left in their order: the longest run that is still in the order of the base. */
function unmoved(base, side) {
  const places = new Map(base.map((id, i) => [id, i]));
  const known = side.filter((id) => places.has(id));
  const ends = []; // the ends of the best runs, by length
  const before = new Map();
  for (const id of known) {
    let [low, high] = [0, ends.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (places.get(ends[middle]) < places.get(id)) low = middle + 1;
      else high = middle;
    }
    before.set(id, ends[low - 1]);
    ends[low] = id;
  }
  const run = new Set();
  for (let id = ends.at(-1); id !== undefined; id = before.get(id)) run.add(id);
  return run;
}

/**
 * The order of the ids in `kept` that follows what each side moved and added: such an id stays behind
 * the one that it follows there. `clash(id)` answers whether mine counts for what both sides moved.
 */
export function joinOrder(base, mine, theirs, kept, clash = () => true) {
  const [old, ...lists] = [base, mine, theirs].map((ids) => ids.filter((id) => kept.has(id)));
  if (lists[0].length === kept.size && equal(...lists)) return lists[0];
  const sides = lists.map((ids) => ({
    ids,
    still: unmoved(old, ids),
    ahead: new Map(ids.map((id, i) => [id, ids[i - 1]])),
  }));
  const known = new Set(old);
  const movedBy = new Map();
  for (const id of kept.keys()) {
    const movers = sides.filter(({ ahead, still }) => ahead.has(id) && !still.has(id));
    const [first, second] = movers;
    const apart = second && known.has(id) && first.ahead.get(id) !== second.ahead.get(id);
    if (first) movedBy.set(id, apart && !clash(id) ? second : first);
  }
  const START = Symbol('start');
  const runs = new Map(); // id that stands still → the runs of ids that follow it, one for each side
  for (const side of sides) {
    let run = [];
    runs.set(START, [...(runs.get(START) ?? []), run]);
    for (const id of side.ids) {
      if (movedBy.get(id) === side) run.push(id);
      else if (!movedBy.has(id)) runs.set(id, [...(runs.get(id) ?? []), (run = [])]);
    }
  }
  // Two runs at one place come in the same order, whichever side is called mine.
  const after = (id) =>
    (runs.get(id) ?? [])
      .filter((run) => run.length)
      .sort((a, b) => (a[0] < b[0] ? -1 : 1))
      .flat();
  const still = old.filter((id) => !movedBy.has(id));
  return [...after(START), ...still.flatMap((id) => [id, ...after(id)])];
}

// Copies of items, which have ids of their own.
import { uid } from './ids.js';
import { ITEM } from './items.js';

/** Gives copied items groups and links of their own, the same for all that shared one. */
export function renewTies(items) {
  const fresh = new Map();
  for (const item of items)
    for (const tie of ['group', 'link']) {
      if (!item[tie]) continue;
      const old = `${tie} ${item[tie]}`;
      if (!fresh.has(old)) fresh.set(old, uid(tie[0]));
      item[tie] = fresh.get(old);
    }
}

/**
 * Copies of `{type, item}` entries, which keep what else they hold; none is in a project yet. A clip
 * whose separated sound is not among them plays its own again.
 */
export function copiesOf(found) {
  const copies = found.map((one) => ({
    ...one,
    item: { ...structuredClone(one.item), id: uid(ITEM[one.type].prefix) },
  }));
  const items = copies.map(({ item }) => item);
  renewTies(items);
  for (const item of items) {
    if (!item.link || items.some((other) => other !== item && other.link === item.link)) continue;
    delete item.link;
    delete item.detached;
  }
  return copies;
}

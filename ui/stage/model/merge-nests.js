// Joining two versions of a project: what one side put into a new sequence while the other worked on it.
import { ITEM_TYPES, eachItem, itemsOf } from './items.js';
import { isTrimmed, piecesOf, placesOf, spanOf, timelineOf } from './merge-places.js';
import { nestItems } from './nest-edit.js';
import { TrackError } from './refuse.js';
import { openNest } from './sequences.js';
import { sequencesOf } from './usage.js';

const opened = (project, seq) => openNest(project, seq === 'main' ? [] : [seq]);

/** The one item of a project that shows a sequence, {item, seq}; undefined when there are more. */
function shownBy(project, nest) {
  const shown = sequencesOf(project).flatMap(({ id: seq, timeline }) =>
    [...eachItem(timeline, ['clip', 'overlay'])]
      .filter(({ item }) => item.nest === nest)
      .map(({ item }) => ({ item, seq })),
  );
  return shown.length === 1 ? shown[0] : undefined;
}

/** What a version of a timeline has of these items of the old one: them and their pieces, by their ids. */
function leftOf(timeline, items, old) {
  const isNew = ({ id }) => !old.has(id);
  return ITEM_TYPES.flatMap((type) => {
    const known = items.filter((one) => old.get(one.id).type === type);
    const wholes = known.filter(({ media, nest }) => media || nest).map(spanOf);
    const pieces = [...piecesOf(wholes, itemsOf(timeline, type), isNew).values()].flat();
    const ids = new Set([...known, ...pieces.map(({ item }) => item)].map(({ id }) => id));
    return itemsOf(timeline, type).filter(({ id }) => ids.has(id));
  }).map(({ id }) => id);
}

/**
 * What one side put into a new sequence is put into it in all three versions, so that what the other side did to it
 * counts there. Where that is refused, all stays as it is.
 */
export function nestAlike(sides) {
  for (const i of [1, 2])
    for (const [id, nest] of Object.entries(sides[i].nests ?? {})) {
      const shown = !sides[0].nests?.[id] && shownBy(sides[i], id);
      if (!shown) continue;
      const old = placesOf(sides[0]);
      const inner = [...eachItem(nest)].filter(({ item }) => old.get(item.id)?.seq === shown.seq);
      const items = inner.map(({ item }) => old.get(item.id).item);
      const isCut = ({ item }, k) => isTrimmed(spanOf(item), spanOf(items[k]));
      const besides = () => leftOf(timelineOf(sides[i], shown.seq), items, old);
      if (!inner.length || (inner.some(isCut) && besides().length)) continue; // only a part is there
      const versions = sides.map((side, k) => (k === i ? side : structuredClone(side)));
      try {
        for (const version of versions.filter((one) => !one.nests?.[id])) {
          const timeline = opened(version, shown.seq);
          const ids = leftOf(timeline, items, old);
          if (!ids.length) continue;
          const made = nestItems(timeline, ids, nest.name, nest.canvas);
          version.nests[id] = { ...version.nests[made.nest], name: nest.name };
          delete version.nests[made.nest];
          Object.assign(made, { id: shown.item.id, nest: id });
        }
      } catch (error) {
        if (error instanceof TrackError) continue;
        throw error;
      }
      sides.splice(0, 3, ...versions);
    }
}

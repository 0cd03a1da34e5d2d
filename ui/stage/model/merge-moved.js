// Joining two versions of a project: what one side put into a new sequence or on another layer is put there in all.
import { idAcross } from './ids.js';
import { ITEM_TYPES, eachItem, itemsOf } from './items.js';
import { clipStarts } from './main-clips.js';
import { isTrimmed, piecesOf, placesOf, spanOf, timelineOf } from './merge-places.js';
import { moveItems } from './move.js';
import { nestItems } from './nest-edit.js';
import { TrackError } from './refuse.js';
import { openNest } from './sequences.js';
import { mainLayout } from './time.js';
import { sequencesOf } from './usage.js';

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
 * Does in the other versions what side `i` did to these `items` of a sequence of the old one: `move` gets that sequence
 * and what is left of them there. Where it is refused, or only a part of them went, all stays as it is.
 */
function moveAlike(sides, i, seq, items, old, move) {
  const moved = placesOf(sides[i]);
  const isCut = (item) => {
    const now = moved.get(item.id) ?? moved.get(idAcross(item.id));
    return !now || isTrimmed(spanOf(now.item), spanOf(item));
  };
  if (!items.length || (items.some(isCut) && leftOf(timelineOf(sides[i], seq), items, old).length))
    return;
  const versions = sides.map((side, k) => (k === i ? side : structuredClone(side)));
  try {
    for (const version of versions.filter((one) => one !== sides[i])) {
      const timeline = openNest(version, seq === 'main' ? [] : [seq]);
      const ids = leftOf(timeline, items, old);
      if (ids.length) move(timeline, ids, version);
    }
    sides.splice(0, 3, ...versions);
  } catch (error) {
    if (!(error instanceof TrackError)) throw error;
  }
}

/** What one side put into a new sequence is put into it in all three versions: what the other side did to it counts there. */
export function nestAlike(sides) {
  for (const i of [1, 2])
    for (const [id, nest] of Object.entries(sides[i].nests ?? {})) {
      const shown = !sides[0].nests?.[id] && shownBy(sides[i], id);
      if (!shown) continue;
      const old = placesOf(sides[0]);
      const inner = [...eachItem(nest)].map(({ item }) => old.get(item.id));
      const items = inner.filter((one) => one?.seq === shown.seq).map(({ item }) => item);
      moveAlike(sides, i, shown.seq, items, old, (timeline, ids, version) => {
        if (version.nests?.[id]) return;
        const made = nestItems(timeline, ids, nest.name, nest.canvas);
        version.nests[id] = { ...version.nests[made.nest], name: nest.name };
        delete version.nests[made.nest];
        Object.assign(made, { id: shown.item.id, nest: id });
      });
    }
}

/** The same with main clips that one side put on another layer, and how far it moved them. */
export function liftAlike(sides) {
  for (const i of [1, 2]) {
    const [old, now] = [sides[0], sides[i]].map(placesOf);
    for (const [id, { type, item, seq }] of old) {
      const lifted = type === 'clip' && !now.has(id) && now.get(idAcross(id));
      if (!lifted || lifted.seq !== seq) continue;
      const dt = lifted.item.start - clipStarts(mainLayout(timelineOf(sides[0], seq))).get(id);
      const { id: there, start, track } = lifted.item;
      moveAlike(sides, i, seq, [item], old, (timeline, ids) => {
        const { tracks } = timeline;
        timeline.tracks = structuredClone(tracks);
        moveItems(timeline, ids, { dt, layerDelta: 1 });
        timeline.tracks = tracks;
        for (const one of itemsOf(timeline, 'overlay'))
          if (ids.includes(idAcross(one.id))) one.track = track;
      });
      const whole = itemsOf(timelineOf(sides[0], seq), 'overlay').find((one) => one.id === there);
      if (whole) whole.start = start;
    }
  }
}

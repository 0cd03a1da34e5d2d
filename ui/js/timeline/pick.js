// Picking items of the film with a rectangle.
import { closure } from '../adv.js';
import { dragMarquee } from '../timescale/marquee.js';

/** A press on empty row space; `add` keeps what is picked already. */
export function pickWithBox(tl, press, { add }) {
  const { S } = tl;
  const kept = add ? S.selection : [];
  let hits = new Map();

  function touch({ from, to, top, bottom }) {
    hits = new Map();
    const all = tl.lanes.boxes();
    for (const row of tl.rows) {
      if (row.track.locked || row.y + row.h <= top || row.y >= bottom) continue;
      for (const data of all.get(row.id) ?? []) {
        if (data.what !== 'item' || data.start >= to || data.end <= from) continue;
        const type = data.type === 'lsound' ? data.of : data.type;
        if (!S.isLocked(type, data.id)) hits.set(data.key, { type, id: data.id });
      }
    }
    tl.lanes.select(new Set([...kept.map(({ type, id }) => `${type} ${id}`), ...hits.keys()]));
  }

  dragMarquee(tl, press, {
    height: tl.rowsHeight,
    touch,
    click({ t }) {
      if (!add) S.clearSelection();
      tl.seek(t);
    },
    drop() {
      const found = [...hits.values()].flatMap((hit) =>
        hit.type === 'caption' ? [hit] : closure(S.project, hit.type, hit.id),
      );
      S.selectMany([...kept, ...found]);
    },
    cancel: () => tl.lanes.select(),
  });
}

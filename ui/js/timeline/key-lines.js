// The keyframes of opened items: a line for each property, below the row.
import { keyName, keyProps } from '../adv.js';
import { el } from '../dom.js';
import { putAt } from '../timescale/view.js';
import { KROW } from './rows.js';

/**
 * `timeOf(id)` answers the element that the items of a row stand in, `diamond(data, t, prop)` the mark of a
 * keyframe.
 */
export function createKeyLines(tl, { timeOf, diamond }) {
  const { S, ctx, things } = tl;
  let lines = [];

  /** The boxes of a row whose lines are open. */
  const opened = (boxes) =>
    ctx.ui.keyOpen.size
      ? (boxes ?? []).filter(
          ({ what, type, id }) => what === 'item' && type !== 'lsound' && ctx.ui.keyOpen.has(id),
        )
      : [];

  function lineOf(row, data, item, prop, i) {
    const line = el('<div class="tl-keyline"><span></span></div>');
    line.firstElementChild.textContent = keyName(item, prop);
    putAt(line, data.start, data.end - data.start);
    line.style.top = `${row.h + i * KROW}px`;
    things.set(line, { what: 'keyline', type: data.type, id: data.id });
    line.append(...item.keys[prop].map((key) => diamond(data, key.t, prop)));
    return line;
  }

  return {
    /** `all`: the boxes of every row by its id. */
    draw(all) {
      for (const line of lines) line.remove();
      lines = [];
      for (const row of tl.rows)
        for (const data of opened(all.get(row.id))) {
          const item = S.itemOf(data.type, data.id);
          const own = keyProps(item).map((prop, i) => lineOf(row, data, item, prop, i));
          timeOf(row.id).append(...own);
          lines.push(...own);
        }
    },
    /** How many lines are open among the boxes of a row. */
    count: (boxes) =>
      Math.max(0, ...opened(boxes).map(({ type, id }) => keyProps(S.itemOf(type, id)).length)),
  };
}

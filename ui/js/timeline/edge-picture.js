// The picture at an edge that is being trimmed. The player keeps what it has loaded: while the edge goes
// inward every picture is in it already, and for all that lies outside it loads one project in which the item is
// as long as it can be.
import { speedOf } from '../adv.js';
import { M } from '../stage-api.js';
import { trial } from '../tl-plan.js';

const FURTHEST = 600; // seconds that something without an end of its own is stretched by

/** Answers {show(), end()}; `limit` is how far the edge `side` ("start" or "end") of the item can go. */
export function edgePicture(tl, id, side, limit) {
  const { S, ctx } = tl;
  /** What the player has: where the item begins in the film and in its file. */
  const inside = (project) => {
    const { type, item } = M.findItem(project, id);
    const start = type === 'clip' ? null : item.start;
    const laid = type === 'clip' && M.layout(project).clips.find(({ clip }) => clip.id === id);
    return { project, start: start ?? laid.start, in: item.in };
  };
  const edge = tl.placeOf(id)[side];
  let loaded = inside(S.project);
  let wide = null;

  function stretched() {
    const copy = trial(S.project);
    const to =
      side === 'start' ? Math.max(limit, edge - FURTHEST) : Math.min(limit, edge + FURTHEST);
    M.trimItem(copy, id, { [side]: to });
    return inside(copy);
  }

  return {
    /** Shows the edge as it is now; `outside` tells that it lies beyond where it was pressed. */
    show(outside) {
      const { start, end } = tl.placeOf(id);
      const item = M.findItem(S.project, id).item;
      if (outside && !wide) loaded = wide = stretched();
      const moved = Number.isFinite(item.in) && (item.in - loaded.in) / speedOf(item);
      const first = moved === false ? start : loaded.start + moved;
      ctx.player?.peek(side === 'start' ? first : end - 1 / S.fps, wide?.project);
    },
    end: () => ctx.player?.peek(null),
  };
}

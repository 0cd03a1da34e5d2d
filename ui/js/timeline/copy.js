// Copying items by dragging them with Alt held, or with Ctrl: some desktops keep Alt for themselves.
import { closure } from '../adv.js';
import { groupById } from '../captions/caption-edit.js';
import { copyItems } from '../ops.js';
import { places, nearestCut } from '../tl-plan.js';
import { dragOnTimeline } from './drag.js';
import { snap } from '../timescale/snap.js';
import { snapTimes } from './snap-times.js';

const CTRL = 8; // px; who picks several items with Ctrl does not hold the pointer still

/**
 * `before`: what was picked before a press with Ctrl, which has added `hit` or taken it out. When the
 * pointer moves, the same is copied as with Alt: all that was picked, if `hit` was, else `hit` alone.
 */
export function dragCopy(tl, press, hit, { before } = {}) {
  const { S, ctx, view, lines } = tl;
  const all = places(S.project);
  const placeOf = ({ type, id }) => {
    if (type !== 'caption') return all.get(id);
    const group = groupById(S, id);
    return group && { ...group, duration: group.end - group.start };
  };
  if (!before && !S.isSelected(hit.type, hit.id)) S.selectWithGroup(hit.type, hit.id);
  const alone = () => (hit.type === 'caption' ? [hit] : closure(S.project, hit.type, hit.id));
  const meant = !before ? S.selection : before.some(({ id }) => id === hit.id) ? before : alone();
  const items = meant.filter(placeOf);
  const clips = items.some(({ type }) => type === 'clip');
  const main = tl.rows.find(({ track }) => track.main && track.kind === 'video')?.id;
  const first = Math.min(...items.map((item) => placeOf(item).start));
  const anchor = placeOf(hit);
  const times = snapTimes(S, { all });
  let dt = 0;

  dragOnTimeline(
    tl,
    press,
    {
      start() {
        ctx.pause?.();
        if (before) S.selectMany(items);
      },
      move({ dt: moved, t }) {
        dt = Math.max(moved, -first);
        if (clips) lines.insert({ at: nearestCut(S.project, main, Math.max(0, t)), track: main });
        else if (ctx.ui.snap) {
          const { by, at } = snap([anchor.start + dt, anchor.end + dt], times, view.pps);
          dt = Math.max(dt + by, -first);
          lines.snap(at);
        }
        lines.ghosts(
          items.map((item) => {
            const { track, start, duration } = placeOf(item);
            return { track, start: Math.max(0, start + dt), duration };
          }),
        );
      },
      // Without moving, Alt picks one item of a group.
      click: () => before || S.select(hit.type, hit.id),
      drop: ({ t }) => copyItems(S, items, { dt, dropT: Math.max(0, t) }),
    },
    { threshold: before ? CTRL : 4, cursor: 'copy' },
  );
}

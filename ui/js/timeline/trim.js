// Dragging the ends of items. The model keeps linked sounds, keyframes and backwards copies right.
import { EDGE_TOL } from '../../stage/model/limits.js';
import { roundMs } from '../../stage/model/numbers.js';
import { clipOfSound, speedOf } from '../adv.js';
import { secs } from '../format.js';
import { M } from '../stage-api.js';
import { places, spansOn } from '../tl-plan.js';
import { edgePicture } from './edge-picture.js';
import { dragEdit } from './live.js';
import { snap } from '../timescale/snap.js';
import { snapTimes } from './snap-times.js';

const MIN = 0.1;
const MIN_COMP = 0.2;
const NEAR = 8; // px to the playhead

/** How far the start and the end of an item can go: {start: [from, to], end: [from, to]}. */
export function trimLimits(S, type, id) {
  const all = places(S.project);
  const place = all.get(id);
  const item = S.itemOf(type, id);
  const speed = speedOf(item);
  const from = Number.isFinite(item.in) ? item.in : Infinity;
  const least = type === 'comp' ? MIN_COMP : MIN;
  const file = item.nest || item.still ? null : S.media(item.media);
  const length =
    item.kind === 'sfx'
      ? S.sfx?.find?.(({ name }) => name === item.sfx)?.duration
      : file && file.kind !== 'image' && file.duration;
  const longest = length ? (length - (item.in ?? 0)) / speed : Infinity;
  const fileStart = place.start - from / speed;
  if (type === 'clip')
    return {
      start: [fileStart, place.end - MIN],
      end: [place.start + MIN, place.start + longest],
    };
  const others = spansOn(S.project, place.track, all).filter((span) => span.id !== id);
  const before = others.findLast((span) => span.end <= place.start + EDGE_TOL)?.end ?? 0;
  const after = others.find((span) => span.start >= place.end - EDGE_TOL)?.start ?? Infinity;
  return {
    start: [Math.max(before, fileStart, 0), place.end - least],
    end: [place.start + least, Math.min(after, place.start + longest)],
  };
}

/**
 * `hit` {type, id} and the pressed `side`, "start" or "end". `click` is what a press without a drag does, and
 * `threshold` how many px make a drag.
 */
export function dragTrim(tl, press, hit, side, { click, threshold = 2 } = {}) {
  const { S, ctx, view, lines } = tl;
  // The sound of a main clip has the clip's ends.
  const owner = hit.type === 'audio' && clipOfSound(S.project, S.itemOf('audio', hit.id));
  const { type, id } = owner ? { type: 'clip', id: owner.id } : hit;
  const place = places(S.project).get(id);
  const clip = type === 'clip';
  const [least, most] = trimLimits(S, type, id)[side];
  const times = clip ? null : snapTimes(S, { without: new Set([id]) });
  const picture = edgePicture(tl, id, side, side === 'start' ? least : most);

  dragEdit(
    tl,
    press,
    {
      label: clip ? 'Trim clip' : 'Trim',
      move(live, { dt, ...pointer }) {
        let t = place[side] + dt;
        let line = null;
        if (clip) {
          const inside = side === 'start' ? S.time < place.end : S.time > place.start;
          if (inside && Math.abs(S.time - t) <= NEAR / view.pps) t = line = S.time;
        } else if (ctx.ui.snap) {
          const near = snap([t], times, view.pps);
          t += near.by;
          line = near.at;
        }
        const to = Math.min(Math.max(t, least), most);
        lines.snap(to === t ? line : null);
        live.step((project) => M.trimItem(project, id, { [side]: roundMs(to) }));
        const now = tl.placeOf(id);
        picture.show(side === 'start' ? to < place.start : to > place.end);
        lines.tip(secs(now.end - now.start, 2), pointer);
      },
      finish: picture.end,
      click,
    },
    { threshold, cursor: 'ew-resize', still: !clip || tl.lanes.manyCaptions() },
  );
}

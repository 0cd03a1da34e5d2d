// Dragging items: in time, to other layers, between other items. What a drag would do is decided by
// tl-plan.js; here it is drawn, and carried out when the pointer is let go.
import { roundMs } from '../../stage/model/numbers.js';
import { applyDragPlan } from '../ops.js';
import {
  SOUND_HINT,
  bounds,
  dragSet,
  kindOf,
  places,
  planIsNoop,
  planMove,
  previewPlan,
} from '../tl-plan.js';
import { toast } from '../ui.js';
import { dragOnTimeline } from './drag.js';
import { snap } from '../timescale/snap.js';
import { snapTimes } from './snap-times.js';

/** `hit`: {type, id, sound?} of the pressed item; `several`: it was one of several picked ones. */
export function dragItems(tl, press, hit, { several }) {
  const { S, ctx, view, lines } = tl;
  const all = places(S.project);
  const set = dragSet(S.project, S.selection, hit, all);
  if (!set) return;
  const block = bounds(set.items);
  const ids = new Set(set.ids);
  const times = snapTimes(S, {
    without: ids,
    playhead: S.time < block.start || S.time > block.end,
    all,
  });
  const { anchor } = set;
  const kind = kindOf(anchor.type);
  let plan = null;
  let seen = null;
  let last = '';
  let told = false;

  function show(dt) {
    const key = JSON.stringify(plan);
    if (key === last) return;
    last = key;
    seen = previewPlan(S.project, set.ids, plan, { dt, all });
    const ghosts = [...seen.ghosts, ...seen.sounds.map((room) => ({ ...room, sound: true }))];
    lines.ghosts(ghosts, { ok: seen.ok, strip: plan.zone });
    lines.layer(plan.mode === 'new' ? plan.zone : null);
    const cut =
      plan.mode === 'insert' && !plan.ins.place
        ? plan.ins
        : plan.mode === 'reorder' && !plan.noop
          ? { at: plan.cut, track: plan.track }
          : null;
    lines.insert(seen.ok ? cut : null);
  }

  dragOnTimeline(tl, press, {
    start() {
      ctx.pause?.();
      tl.lanes.dim(ids);
    },
    move({ x, y, dt: moved, t, event }) {
      let dt = Math.max(moved, -block.start);
      if (ctx.ui.snap) {
        const edges = [anchor.start, anchor.end, block.start, block.end].map((edge) => edge + dt);
        const { by, at } = snap(edges, times, view.pps);
        dt = Math.max(dt + by, -block.start);
        lines.snap(at);
      }
      dt = roundMs(dt);
      const row = view.rowAt(y);
      if (hit.sound && row && row.track.kind === 'audio' && row.id !== tl.rowOfPress && !told) {
        told = true;
        toast(SOUND_HINT);
      }
      const zone = tl.stripAt(y, kind);
      plan = planMove(S.project, set, {
        dt,
        trackId: row?.id,
        zone: zone && { ref: zone.ref, side: zone.side, y: zone.y },
        tp: Math.max(0, t),
        pps: view.pps,
        sound: hit.sound,
        gap: event.altKey,
        all,
      });
      show(dt);
      view.edgeRows(y);
      tl.pointer = { x, y };
    },
    click() {
      if (several) S.selectWithGroup(hit.type, hit.id);
    },
    drop() {
      if (!plan || planIsNoop(plan)) return;
      if (!seen.ok) return toast(seen.why);
      const r = applyDragPlan(S, set.ids, plan);
      if (r && plan.mode === 'new') {
        tl.draw();
        view.showRow(r.track);
      }
    },
    finish: () => tl.lanes.dim(),
  });
}

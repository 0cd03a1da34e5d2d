// Moving what is picked on the picture, by a drag or by the arrow keys: shown in the page at once, and
// written as one step.
import {
  WORDS,
  lockAxis,
  movedBack,
  movePlan,
  pictureDist,
  snapMove,
  unionRect,
} from './zezed-pick.js';

const SNAP = 6; // px of the screen
const SAME_TIME = 0.02; // s
const MANY = 60; // picks that are not asked about ahead

const isWord = ({ kind }) => kind === 'word';

/** Without the things that stand inside others that move too, and go along. */
function outermost(items, descs) {
  const inside = new Map(descs.map((d) => [d.id, d.inside]));
  const moving = new Set(items.map(({ id }) => id));
  return items.filter(({ id }) => {
    let at = inside.get(id);
    while (at && !moving.has(at)) at = inside.get(at);
    return !at;
  });
}

/**
 * `o` as for the layer (zezed-canvas.js). `show`: `hint(text)`, `schedule()` measures the picks again, and
 * `measure(items)` answers what the page tells of them.
 *
 * Answers {begin, nudge, settle, learn, afterReload, destroy}.
 */
export function createMoves(o, show) {
  const { comp, frame, frameMap } = o;
  let facts = new Map(); // what the page tells of the picks, for a step of the keys without waiting
  let nudge = null; // {items, infos, dx, dy, count}
  let drag = null;
  let left = null; // where the last move put things: {time, rects}

  async function ask(items) {
    const infos = await Promise.all(items.map(({ id }) => frame.info(id)));
    return new Map(items.map(({ id }, i) => [id, infos[i]]));
  }

  /** The styles of the page as they were before the move. */
  function putBack({ items, infos }) {
    frame.style(movePlan(items, infos, 0, 0).live);
    frame.keep();
  }

  /** Shows a move; answers its plan. */
  function apply({ items, infos, dx, dy, axes }) {
    const plan = movePlan(items, infos, dx, dy, axes);
    if (plan.live.length) frame.style(plan.live);
    return plan;
  }

  /** Remembers where things lie, to see whether the page's own animation leaves them there. */
  function remember({ items, descs, dx, dy }) {
    const ids = new Set(items.map(({ id }) => id));
    const rects = descs
      .filter(({ id }) => ids.has(id))
      .map((d) => ({ ...d, l: d.l + dx, t: d.t + dy }));
    left = items.every(isWord) ? null : { time: comp.time, rects };
  }

  async function written(move, done) {
    facts = new Map();
    if (!(await done)) putBack(move);
  }

  // --- A drag ------------------------------------------------------------------------------------------------------

  /** Begins a drag of the picked items; `cands` are what they snap to. Answers {move, drop, cancel}. */
  async function begin(picked, descs, cands) {
    const items = outermost(picked, descs);
    const ids = new Set(items.map(({ id }) => id));
    const mine = descs.filter(({ id }) => ids.has(id));
    const box = unionRect(mine);
    // Its own parts move along with a thing.
    const parents = new Map(descs.map((d) => [d.id, d.inside]));
    const goesAlong = (id) => !!id && (ids.has(id) || goesAlong(parents.get(id)));
    const others = cands.filter(({ id }) => !goesAlong(id));
    const move = { items, infos: await ask(items), descs: mine, dx: 0, dy: 0 };
    let plan = null;
    let pressed = null; // whether Ctrl was held when the drag began
    drag = move;

    const end = () => (drag = null);
    return {
      move({ dx, dy, event }) {
        const map = frameMap();
        pressed ??= event.ctrlKey;
        let by = { dx: dx / map.kx, dy: dy / map.ky };
        if (event.shiftKey) by = lockAxis(by.dx, by.dy);
        const locked = event.shiftKey ? by : null;
        let guides = [];
        // Some desktops keep Alt for themselves, so Ctrl held during the drag does the same.
        if (box && !event.altKey && (!event.ctrlKey || pressed)) {
          const near = pictureDist(map, SNAP);
          ({ guides, ...by } = snapMove(box, by.dx, by.dy, others, comp.canvas, near));
          if (locked) {
            const stays = locked.dx ? 'y' : 'x';
            guides = guides.filter(({ axis }) => axis !== stays);
            by[`d${stays}`] = 0;
          }
        }
        move.dx = Math.round(by.dx);
        move.dy = Math.round(by.dy);
        plan = apply(move);
        return { dx: plan.edits.length ? move.dx : 0, dy: plan.edits.length ? move.dy : 0, guides };
      },
      drop() {
        end();
        if (!plan) return;
        plan = apply(move); // the page may be another one since the last step
        if (plan.stuck.length) show.hint(plan.stuck[0].why);
        if (!plan.edits.length || (!move.dx && !move.dy)) return frame.restore();
        frame.keep();
        remember(move);
        const quiet = move.items.every(isWord);
        written(move, comp.edit(plan.edits, 'Move', { quiet }));
      },
      cancel() {
        end();
        frame.restore();
      },
    };
  }

  // --- Arrow keys ----------------------------------------------------------------------------------------------------

  function step(mine) {
    const plan = apply(mine);
    if (!plan.edits.length) {
      if (nudge === mine) nudge = null;
      return show.hint(plan.stuck[0]?.why ?? WORDS.cannotMove);
    }
    if (plan.stuck.length) show.hint(plan.stuck[0].why);
    show.schedule();
    remember(mine);
    const count = (mine.count += 1);
    const quiet = mine.items.every(isWord);
    const done = comp.editSoon('nudge', plan.edits, 'Move', { quiet });
    done.then((worked) => {
      if (mine.count !== count) return; // another key came, and counts instead
      if (nudge === mine) settled();
      if (!worked) putBack(mine);
    });
  }

  /** One press of an arrow key; the steps add up until there is a pause. */
  async function addStep(picked, { dx, dy }) {
    if (!picked.length) return show.hint(WORDS.cannotMove);
    o.pause();
    if (!nudge) {
      const known = picked.every(({ id }) => facts.has(id));
      nudge = { items: picked, infos: known ? facts : null, descs: known ? facts.descs : [] };
      Object.assign(nudge, { dx: 0, dy: 0, count: 0, axes: {} });
      if (known) nudge.items = outermost(picked, nudge.descs);
    }
    const mine = nudge;
    mine.dx += dx;
    mine.dy += dy;
    mine.axes = { x: mine.axes.x || !!dx, y: mine.axes.y || !!dy };
    if (!mine.infos) {
      mine.asked ??= Promise.all([ask(picked), show.measure(picked)]);
      const [infos, descs] = await mine.asked;
      // They may have changed meanwhile.
      const items = picked.map(({ id }) => comp.byId.get(id)).filter(Boolean);
      if (!mine.infos) Object.assign(mine, { infos, descs, items: outermost(items, descs) });
    }
    step(mine);
  }

  /** The next key begins anew. */
  function settled() {
    const { infos } = nudge;
    nudge = null;
    if (!infos) return;
    facts = new Map();
    frame.keep();
  }
  /** What the keys moved is written now. */
  function settle() {
    if (!nudge) return;
    settled();
    comp.flush();
  }

  const end = comp.on('items', ({ reload }) => {
    if (!reload) return;
    // An undo, or another hand: what was moved need not lie there any more.
    left = null;
  });

  return {
    begin,
    nudge: (picked, by) => comp.prepare(addStep(picked, by)),
    settle,
    /** Asks about the picks ahead, so that a key need not wait. */
    async learn(items, descs) {
      if (nudge || drag || o.playing() || items.length > MANY) return;
      const infos = await ask(items);
      if (!nudge && !drag) facts = Object.assign(infos, { descs });
    },
    async afterReload() {
      facts = new Map();
      // The new page stands where the file does; what is being moved goes on from there.
      const move = drag ?? nudge;
      if (drag) {
        // Another hand may have changed them meanwhile, and what is picked.
        const still = drag.items.filter(({ id }) => comp.isSelected(id));
        drag.items = still.map(({ id }) => comp.byId.get(id));
      }
      if (move?.infos) {
        move.infos = await ask(move.items);
        apply(move);
      }
      if (!left || comp.busy || o.loading?.() || o.playing()) return;
      const { time, rects } = left;
      left = null;
      if (Math.abs(comp.time - time) > SAME_TIME) return;
      const now = await show.measure(rects.map(({ id }) => comp.byId.get(id)).filter(Boolean));
      const wanted = new Map(rects.map((rect) => [rect.id, rect]));
      const back = now.find((d) => movedBack(wanted.get(d.id), d));
      if (!back) return;
      const it = comp.byId.get(back.id);
      o.toast(WORDS.stuckBack(it.text || it.label), {
        kind: 'err',
        action: { label: 'Undo', run: o.undo },
      });
    },
    destroy() {
      end();
      settle();
    },
  };
}

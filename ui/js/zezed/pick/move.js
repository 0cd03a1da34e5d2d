// How things move on the picture and in time. `info` is what the page tells of an element (see `info` in
// frame-client.js).
import { rectBottom, rectRight } from './rects.js';
import { WORDS } from './words.js';

const LEAST_SCALE = 0.01;
const BACK = 3; // px

const round = (v, digits) => Math.round(v * 10 ** digits) / 10 ** digits + 0;
const can = ({ editable }, ...keys) => keys.every((key) => editable.includes(key));

/** How an item moves: {by: "translate" or "box"}, or {why} with a sentence. */
export function placement(it, info) {
  const shift = can(it, 'x', 'y') ? { by: 'translate' } : { why: WORDS.cannotMove };
  if (it.kind === 'word' || !info) return shift;
  if (info.display === 'contents') return { why: WORDS.contents };
  const flows = !info.pos || info.pos === 'static' || info.pos === 'sticky';
  if (flows && info.display === 'inline') return { why: WORDS.inline };
  return !flows && can(it, 'left', 'top') ? { by: 'box' } : shift;
}

/** Where `translate` of the file stands: it tells 0 when it has none, and then the page's rules count. */
export function shiftOf({ style }, info) {
  if (style.x || style.y) return { x: style.x ?? 0, y: style.y ?? 0 };
  return { x: info?.sheetX ?? 0, y: info?.sheetY ?? 0 };
}

/**
 * Moves an item by pixels of the picture: {edit, css} for the file and for the page as it is now, which
 * differ where a script animates the element. {why} when it cannot move. Of the file only the `axes` that
 * were touched are changed.
 */
export function moveOne(it, info, dx, dy, axes = { x: !!dx, y: !!dy }) {
  const { by, why } = placement(it, info);
  if (why) return { why };
  const inside = (d, scale) => (scale > LEAST_SCALE ? d / scale : d);
  const [mx, my] = [inside(dx, info?.sx), inside(dy, info?.sy)];

  if (by === 'translate') {
    const from = shiftOf(it, info);
    const set = { x: round(from.x + mx, 1), y: round(from.y + my, 1) };
    // 0 and 0 would leave the place to the page's rules again.
    if (!set.x && !set.y && (info?.sheetX || info?.sheetY)) set.x = 0.01;
    const now = [(info?.tx ?? from.x) + mx, (info?.ty ?? from.y) + my].map((v) => round(v, 2));
    return { edit: { target: it.id, set }, css: { translate: `${now[0]}px ${now[1]}px` } };
  }

  const set = {};
  const css = {};
  const shift = (side, d, touched) => {
    const now = info[side[0]];
    if (touched) set[side] = round((it.style[side] ?? now) + d, 2);
    css[side] = `${round(now + d, 2)}px`;
  };
  const along = (near, far, d, touched) => {
    const both = info.authored[near] && info.authored[far];
    if (both || !info.authored[far]) shift(near, d, touched);
    if (info.authored[far]) shift(far, -d, touched); // the size stays
  };
  along('left', 'right', mx, axes.x);
  along('top', 'bottom', my, axes.y);
  return { edit: { target: it.id, set }, css };
}

/**
 * Moves several at once: {edits, live: [{id, css}], stuck: [{it, why}]}. `infos` is a map by id; things
 * inside others that move go along with them.
 */
export function movePlan(items, infos, dx, dy, axes) {
  const plan = { edits: [], live: [], stuck: [] };
  for (const it of items) {
    const { why, edit, css } = moveOne(it, infos.get(it.id) ?? null, dx, dy, axes);
    if (why) plan.stuck.push({ it, why });
    else {
      plan.edits.push(edit);
      plan.live.push({ id: it.id, css });
    }
  }
  return plan;
}

const WAYS = { ArrowLeft: [-1, 0], ArrowRight: [1, 0], ArrowUp: [0, -1], ArrowDown: [0, 1] };

/** The step {dx, dy} of an arrow key, or null. */
export function nudgeOf(key, shift) {
  const way = Object.hasOwn(WAYS, key) ? WAYS[key] : null;
  const by = shift ? 10 : 1;
  return way && { dx: way[0] * by, dy: way[1] * by };
}

/** The larger way only. */
export const lockAxis = (dx, dy) => (Math.abs(dx) >= Math.abs(dy) ? { dx, dy: 0 } : { dx: 0, dy });

/**
 * Pulls a box that moves by (dx, dy) to the middle of the picture and to the edges and middles of
 * `others`, within `thr` px: {dx, dy, guides: [{axis, at}]}.
 */
export function snapMove(box, dx, dy, others, canvas, thr) {
  const guides = [];
  const pull = (axis, d, edges, lines) => {
    let best = null;
    for (const at of lines) {
      for (const edge of edges) {
        const by = at - (edge + d);
        if (Math.abs(by) <= thr && (!best || Math.abs(by) < Math.abs(best.by))) best = { by, at };
      }
    }
    if (!best) return d;
    guides.push({ axis, at: best.at });
    return d + best.by;
  };
  const across = (r) => [r.l, r.l + r.w / 2, rectRight(r)];
  const down = (r) => [r.t, r.t + r.h / 2, rectBottom(r)];
  return {
    dx: pull('x', dx, across(box), [canvas.width / 2, ...others.flatMap(across)]),
    dy: pull('y', dy, down(box), [canvas.height / 2, ...others.flatMap(down)]),
    guides,
  };
}

/** Whether a box is not where it was left. */
export const movedBack = (want, now, tol = BACK) =>
  Math.abs(want.l - now.l) > tol || Math.abs(want.t - now.t) > tol;

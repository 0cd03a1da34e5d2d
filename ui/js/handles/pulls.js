// What each handle of the frame does while it is pulled, and what the arrow keys do. How the numbers follow
// the pointer stands in drags.js.
import { startDrag } from '../drag.js';
import { findItem, hasKeys, updateItem, val, write } from '../items/item-api.js';
import { M } from '../stage-api.js';
import * as drags from './drags.js';

const ARROWS = { ArrowLeft: [-1, 0], ArrowRight: [1, 0], ArrowUp: [0, -1], ArrowDown: [0, 1] };

const fromPivot = ({ px, py }, { x, y }) => Math.hypot(x - px, y - py);
const angleAt = ({ px, py }, { x, y }) => (Math.atan2(y - py, x - px) * 180) / Math.PI;

/**
 * `env`: target() is the picked item with its pose, or null; companions(item) are those that move with it, with
 * theirs; onCanvas(x, y) a place of the screen in pixels
 * of the canvas, zoom() how many pixels of the screen one of those is, showTip(text, at), and ended().
 *
 * Answers {move(event, click), nudge(event, mode), …}, and one function (event, data, cursor) for each kind
 * of handle; `data` are its data attributes. `click` follows a press that never moved.
 */
export function createPulls(S, { target, companions, onCanvas, zoom, showTip, ended }) {
  /** Writes the values of a handle: into keyframes at the playhead where the item has some. */
  function give(item, t, { values, plain }) {
    Object.assign(item, plain);
    for (const [prop, v] of Object.entries(values))
      if (val(item, prop, t) !== v) write(item, prop, v, t, S.fps);
  }
  /** The same as an edit; `along` are further items, each with its own values `out`. */
  const put = ({ type, id, t }, out, label, { along = [], ...opts } = {}) =>
    updateItem(
      S,
      type,
      id,
      (item, project) => {
        give(item, t, out);
        for (const one of along) give(findItem(project, one.type, one.id), one.t, one.out);
      },
      { label, src: 'picture', ...opts },
    );
  /** How those that move with an item follow it. */
  const following = (others, dx, dy, way) =>
    others.map((one) => ({ ...one, out: drags.move(one.pose, dx, dy, way) }));

  /**
   * Follows a press: `step(pose, way, id)` gives the values for the pointer's way {dx, dy, from, to, shift,
   * alt} in canvas pixels. `click` follows a press that never moved, `end` every one; `others` move along.
   */
  function pull(event, label, step, { cursor, click, end, others = [] } = {}) {
    const item = target();
    if (!item) return;
    const from = onCanvas(event.clientX, event.clientY);
    const pulling = startDrag(
      event,
      {
        start: () => S.begin(label),
        move(at) {
          const to = onCanvas(at.x, at.y);
          const { shiftKey: shift, altKey: alt } = at.event;
          const way = { dx: to.x - from.x, dy: to.y - from.y, from, to, shift, alt };
          const out = step(item.pose, way, item.id);
          const along = following(others, way.dx, way.dy, way);
          if (put(item, out, label, { live: true, along })) showTip(out.tip, at);
          else pulling.cancel();
        },
        drop() {
          end?.();
          S.end();
        },
        cancel() {
          end?.();
          S.abort();
        },
        click,
        finish: ended,
      },
      { threshold: 2, cursor },
    );
  }

  const sizeShape = (event, { sx, sy }, cursor) =>
    pull(
      event,
      'Size',
      (pose, way) => drags.sizeShape(pose, Number(sx), Number(sy), way.dx, way.dy, way),
      { cursor },
    );
  const scale = (event, cursor) =>
    pull(
      event,
      'Scale',
      (pose, way) => {
        const [a, b] = [fromPivot(pose, way.from), fromPivot(pose, way.to)];
        return drags.scale(pose, a, b, 4 / zoom());
      },
      { cursor },
    );

  return {
    /** With Alt, one item of a group moves alone. */
    move(event, click) {
      const now = target();
      const others = now && !event.altKey ? companions(now) : [];
      const step = (pose, way) => drags.move(pose, way.dx, way.dy, way);
      pull(event, 'Move', step, { cursor: 'move', click, others });
    },

    turn(event) {
      let last = null;
      let turned = 0;
      const step = (pose, way) => {
        const angle = angleAt(pose, way.to);
        turned += drags.turnBetween(last ?? angleAt(pose, way.from), angle);
        last = angle;
        return drags.rotate(pose, turned, way);
      };
      pull(event, 'Rotate', step, { cursor: 'grabbing' });
    },

    size(event, data, cursor) {
      if (target()?.type === 'shape') sizeShape(event, data, cursor);
      else scale(event, cursor);
    },

    crop(event, { side }, cursor) {
      // Footage fills the frame anew with what is left of it; what lies over it stays in its place.
      const end = () => {
        const held = target();
        M.holdPicture(null);
        const now = target();
        if (!held?.pose.fitted || held.type !== 'overlay') return;
        if (['x', 'y', 'scale'].some((prop) => hasKeys(held.item, prop))) return;
        put(now, drags.keepPlace(held.pose, now.pose), 'Crop', { live: true });
      };
      const step = (pose, way, id) => {
        M.holdPicture(id, pose.crop);
        return drags.crop(pose, side, way.dx, way.dy);
      };
      pull(event, 'Crop', step, { cursor, end });
    },

    mask: (event) =>
      pull(event, 'Move mask', (pose, way) => drags.moveMask(pose, way.dx, way.dy, way), {
        cursor: 'move',
      }),

    'mask-size': (event, { sx, sy }, cursor) =>
      pull(
        event,
        'Size mask',
        (pose, way) => drags.sizeMask(pose, Number(sx), Number(sy), way.dx, way.dy, way),
        { cursor },
      ),

    feather: (event, _, cursor) =>
      pull(event, 'Mask feather', (pose, way) => drags.feather(pose, way.dx, way.dy), { cursor }),

    /** Moves what the mode is about by a key. */
    nudge(event, modeOf) {
      const way = ARROWS[event.key];
      if (!way || event.metaKey || event.ctrlKey || event.altKey) return;
      const now = target();
      if (!now) return;
      event.preventDefault();
      event.stopPropagation();
      const mode = modeOf(now);
      // Masks and crops are kept in thousandths, which are more than a pixel of a large picture.
      const { mw, mh, scale: size } = now.pose;
      const least = mode === 'transform' ? 1 : Math.max(1, (Math.max(mw, mh) * size) / 1000);
      const [dx, dy] = way.map((v) => v * (event.shiftKey ? Math.max(10, least) : least));
      const { side } = event.target.dataset;
      const [label, out] = {
        mask: () => ['Move mask', now.pose.mask && drags.moveMask(now.pose, dx, dy)],
        crop: () => ['Crop', side && drags.crop(now.pose, side, dx, dy)],
        transform: () => ['Move', drags.move(now.pose, dx, dy)],
      }[mode]();
      const along = mode === 'transform' ? following(companions(now), dx, dy) : [];
      if (out) put(now, out, label, { key: `nudge ${mode} ${now.id}`, along });
    },
  };
}

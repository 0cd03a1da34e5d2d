// Where an item stands, as numbers: by how far it is moved, or by the sides that the page itself gives.
import { textEl } from '../dom.js';
import { moveOne, placement, shiftOf } from './zezed-pick.js';

const RANGE = { min: -4000, max: 4000, unit: ' px', slider: false };
const HINT =
  'Arrow keys move it by 1 px. Hold Shift for 10 px. You can also drag it in the picture.';
const LABELS = {
  x: 'Position X',
  y: 'Position Y',
  left: 'Left',
  right: 'Right',
  top: 'Top',
  bottom: 'Bottom',
};

/** The two fields of a placement. */
function sidesOf(by, info) {
  if (by === 'translate') return ['x', 'y'];
  const { left, top, right, bottom } = info.authored;
  return [right && !left ? 'right' : 'left', bottom && !top ? 'bottom' : 'top'];
}

/**
 * `facts()` answers {info, then}: what the page tells of the item, and the item as it was then. `rows` and
 * `write` are the inspector's. Answers the function that shows the values as they are now.
 */
export function positionRows(body, { comp, id, rows, facts, write }) {
  let drawn = '';
  let updates = [];

  /** A field's value for the item `it`, from what the page showed. */
  function valueAt(side, it) {
    const { info, then } = facts();
    if (side.length === 1) return shiftOf(it, info)[side];
    const shown = info[side[0]];
    return shown + (it.style[side] ?? shown) - (then.style[side] ?? shown);
  }
  const now = (side) => valueAt(side, comp.byId.get(id) ?? facts().then);
  /** How far a value is from the one that the page showed, to the right or down. */
  const way = (side, value) => {
    const by = value - valueAt(side, facts().then);
    return side === 'right' || side === 'bottom' ? -by : by;
  };

  function rowOf(side, other, across) {
    return rows.number(body, {
      label: LABELS[side],
      ...RANGE,
      current: () => now(side),
      write(value, live) {
        const { info, then } = facts();
        const [a, b] = [way(side, value), way(other, now(other))];
        const plain = info && { ...info, sx: 1, sy: 1 }; // pixels of the page, not of the picture
        const { edit, css } = moveOne(then, plain, across ? a : b, across ? b : a, {
          x: across,
          y: !across,
        });
        write([edit], 'Move', { live, css: [{ id, css }] });
      },
    });
  }

  return function update() {
    const { info, then } = facts();
    const { by, why } = placement(then, info);
    const sides = by ? sidesOf(by, info) : [];
    const shape = JSON.stringify([why, sides]);
    if (shape !== drawn) {
      drawn = shape;
      body.replaceChildren();
      const [x, y] = sides;
      updates = by ? [rowOf(x, y, true), rowOf(y, x, false)] : [];
      body.append(textEl('p', why ?? HINT, 'col-hint'));
    }
    updates.forEach((one) => one());
  };
}

// The frame over the picked item: what there is to pull, and where it lies on the screen.
import { el } from '../dom.js';
import { isCut, keptBox, seenBox, turned } from './pose.js';

const STEM = 30; // px from the box to the round handle
const TOP = 12; // px from the player's top that it keeps

const CORNERS = [
  [-1, -1],
  [1, -1],
  [1, 1],
  [-1, 1],
];
const EDGES = [
  [0, -1],
  [1, 0],
  [0, 1],
  [-1, 0],
];
const BARS = { l: [-1, 0], t: [0, -1], r: [1, 0], b: [0, 1] };
const BAR_NAMES = { l: 'Left', t: 'Top', r: 'Right', b: 'Bottom' };
const CURSORS = ['ew-resize', 'nwse-resize', 'ns-resize', 'nesw-resize'];

/** The cursor of a handle that is pulled towards (sx, sy) in a frame turned by `deg`. */
const cursorOf = (sx, sy, deg) => {
  const angle = (Math.atan2(sy, sx) * 180) / Math.PI + deg;
  return CURSORS[((Math.round(angle / 45) % 4) + 4) % 4];
};

const knob = (what, [sx, sy], title) =>
  `<i class="ch-knob ${sx && sy ? 'corner' : 'side'}" data-h="${what}" data-sx="${sx}" data-sy="${sy}" title="${title}"></i>`;
const sideWord = ([sx]) => (sx ? 'width' : 'height');

const GHOST = '<i class="ch-ghost"></i>';
const BOX =
  '<div class="ch-box" data-h="move" tabindex="0" role="group" aria-label="Selected item. Drag to move. Arrow keys nudge it."></div>';

const MARKUP = {
  transform({ type }) {
    const shape = type === 'shape';
    const size = `Drag to change the size${shape ? '. Hold Shift to keep the proportions' : ''}`;
    return [
      GHOST,
      BOX,
      '<i class="ch-stem"></i>',
      ...CORNERS.map((corner) => knob('size', corner, size)),
      ...(shape
        ? EDGES.map((edge) => knob('size', edge, `Drag to change the ${sideWord(edge)}`))
        : []),
      '<i class="ch-knob turn" data-h="turn" title="Drag to turn. Hold Shift to snap to 15 degrees"></i>',
    ].join('');
  },
  crop: () =>
    GHOST +
    '<div class="ch-box kept" title="The part of the picture that stays"></div>' +
    Object.entries(BAR_NAMES)
      .map(
        ([side, name]) =>
          `<i class="ch-bar" data-h="crop" data-side="${side}" tabindex="0" role="slider" aria-label="${name}" aria-valuemin="0" aria-valuemax="95" title="Drag to crop this side"></i>`,
      )
      .join(''),
  mask({ mask }) {
    if (!mask)
      return `${GHOST}<button class="btn sm ch-add" type="button" data-add-mask>Add a mask</button>`;
    const size = 'Drag to size the mask. Hold Shift to keep its shape';
    const side = (edge) => `Drag to change the ${sideWord(edge)} of the mask`;
    return `${GHOST}<div class="ch-mask">
      <svg class="ch-outline"><path class="ring"/><path class="edge"/></svg>
      <div class="ch-body" data-h="mask" tabindex="0" role="group" aria-label="Mask. Drag to move. Arrow keys nudge it." title="Drag to move the mask"></div>
      ${CORNERS.map((corner) => knob('mask-size', corner, size)).join('')}
      ${EDGES.map((edge) => knob('mask-size', edge, side(edge))).join('')}
      <i class="ch-knob soft" data-h="feather" title="Drag to soften the edge of the mask"></i>
    </div>`;
  },
};

/** The outline of a mask of w × h around (0, 0), grown by `by` px, as SVG path data. */
function outline({ shape, radius }, w, h, by = 0) {
  const [a, b] = [w / 2 + by, h / 2 + by];
  if (shape === 'ellipse') return `M${-a} 0A${a} ${b} 0 1 1 ${a} 0A${a} ${b} 0 1 1 ${-a} 0Z`;
  if (shape === 'triangle') return `M0 ${-b}L${a} ${b}L${-a} ${b}Z`;
  const corner = shape === 'rounded' ? Math.min(0.5, Math.max(0, radius)) * Math.min(w, h) : 0;
  const r = corner + (by && corner ? by : 0);
  if (!r) return `M${-a} ${-b}H${a}V${b}H${-a}Z`;
  const arc = (x, y) => `a${r} ${r} 0 0 1 ${x} ${y}`;
  return `M${r - a} ${-b}H${a - r}${arc(r, r)}V${b - r}${arc(-r, r)}H${r - a}${arc(-r, -r)}V${r - b}${arc(r, -r)}Z`;
}

const px = (v) => `${Math.round(v * 100) / 100}px`;
function put(node, x, y, w, h) {
  Object.assign(node.style, { left: px(x), top: px(y) });
  if (w !== undefined) Object.assign(node.style, { width: px(w), height: px(h) });
}

/** Knobs at the corners and sides of a box {x, y, w, h}. */
function putKnobs(root, selector, { x, y, w, h }, deg) {
  for (const node of root.querySelectorAll(selector)) {
    const [sx, sy] = [Number(node.dataset.sx), Number(node.dataset.sy)];
    put(node, x + (w * (sx + 1)) / 2, y + (h * (sy + 1)) / 2);
    node.style.cursor = cursorOf(sx, sy, deg);
  }
}

const PLACE = {
  transform(find, { seen, pose, pivot }) {
    const { x, y, w, h } = seen;
    put(find('.ch-box'), x, y, w, h);
    putKnobs(find(), '[data-h="size"]', seen, pose.rotation);
    const middle = x + w / 2;
    const above = turned(middle, y - STEM, pose.rotation);
    const room = pivot.y + above.y >= TOP;
    // Without room above it hangs inside, or below a box that it would cover, such as a line of text.
    const [turn, stem] = room
      ? [y - STEM, y - STEM]
      : h > 3 * STEM
        ? [y + STEM, y]
        : [y + h + STEM, y + h];
    put(find('.turn'), middle, turn);
    put(find('.ch-stem'), middle, stem, 0, STEM);
  },
  crop(find, { kept, pose }) {
    put(find('.ch-box'), kept.x, kept.y, kept.w, kept.h);
    for (const [side, [sx, sy]] of Object.entries(BARS)) {
      const bar = find(`[data-side="${side}"]`);
      put(bar, kept.x + (kept.w * (sx + 1)) / 2, kept.y + (kept.h * (sy + 1)) / 2);
      bar.style.cursor = cursorOf(sx, sy, pose.rotation);
      bar.style.setProperty('--turn', sx ? '0deg' : '90deg');
      bar.setAttribute('aria-valuenow', Math.round(100 * pose.crop[side]));
    }
  },
  mask(find, { whole, pose }) {
    const { mask } = pose;
    if (!mask) {
      put(find('.ch-add'), whole.x + whole.w / 2, whole.y + whole.h / 2);
      find('.ch-add').style.setProperty('--turn', `${-pose.rotation}deg`);
      return;
    }
    const group = find('.ch-mask');
    put(group, whole.x + mask.x * whole.w, whole.y + mask.y * whole.h);
    group.style.transform = `rotate(${mask.rotation || 0}deg)`;
    const [w, h] = [mask.w * whole.w, mask.h * whole.h];
    const box = { x: -w / 2, y: -h / 2, w, h };
    const soft = (mask.feather * Math.min(whole.w, whole.h)) / 2;
    put(find('.ch-body'), box.x, box.y, w, h);
    putKnobs(group, '[data-h="mask-size"]', box, pose.rotation + (mask.rotation || 0));
    find('.edge').setAttribute('d', outline(mask, w, h));
    find('.ring').setAttribute('d', soft > 1 ? outline(mask, w, h, soft) : '');
    put(find('.soft'), Math.max(soft, 12), 0);
  },
};

/** A frame in `layer`: {draw(pose, mode, view), hide(), el}; made anew when its parts change. */
export function createFrame(layer) {
  const frame = el('<div class="ch-frame" hidden></div>');
  layer.append(frame);
  let built = '';
  return {
    el: frame,
    /** `key` names the item; `view` is the player's {k, left, top}. */
    draw(key, pose, mode, { k, left, top }) {
      const now = `${key} ${mode} ${pose.mask?.shape ?? ''}`;
      if (now !== built) {
        const focused = frame.contains(document.activeElement);
        frame.innerHTML = MARKUP[mode](pose);
        built = now;
        if (focused) frame.querySelector('[tabindex]')?.focus({ preventScroll: true });
      }
      const size = pose.scale * k;
      const scaled = ({ x, y, w, h }) => ({ x: x * size, y: y * size, w: w * size, h: h * size });
      const pivot = { x: left + pose.px * k, y: top + pose.py * k };
      const { dx, dy, mw, mh } = pose;
      const own = { x: dx - mw / 2, y: dy - mh / 2, w: mw, h: mh };
      const [seen, kept, whole] = [seenBox(pose), keptBox(pose), own].map(scaled);
      frame.hidden = false;
      frame.style.transform = `translate(${px(pivot.x)}, ${px(pivot.y)}) rotate(${pose.rotation}deg)`;
      const ghost = frame.querySelector('.ch-ghost');
      put(ghost, whole.x, whole.y, whole.w, whole.h);
      ghost.hidden = mode !== 'mask' && !isCut(pose);
      const find = (selector) => (selector ? frame.querySelector(selector) : frame);
      PLACE[mode](find, { seen, kept, whole, pose, pivot });
    },
    hide: () => (frame.hidden = true),
  };
}

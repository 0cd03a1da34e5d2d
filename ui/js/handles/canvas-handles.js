// Moving, sizing, turning, cropping and masking the picked item right on the picture.
import { ic } from '../../icons/icons.js';
import { el, raf } from '../dom.js';
import { startDrag } from '../drag.js';
import {
  MASK_DEFAULT,
  VISUAL,
  current,
  insideItem,
  localTime,
  updateItem,
  val,
  write,
} from '../items/item-api.js';
import { isPopCopy } from '../cutout/pop-out.js';
import { M } from '../stage-api.js';
import * as drags from './drags.js';
import { createFrame } from './frame.js';
import { itemAt, poseNow } from './pick.js';

export const MODES = [
  { id: 'transform', label: 'Move', title: 'Move, size and turn the item', icon: 'arrows-move' },
  { id: 'crop', label: 'Crop', title: 'Cut the sides off a picture', icon: 'crop' },
  { id: 'mask', label: 'Mask', title: 'Show only part of the item', icon: 'mask' },
];
const CANNOT = 'This item cannot be changed this way';
const AWAY = 'Move the playhead over this item to change it here.';

// A sequence on a video layer has no crop.
const CAN = {
  transform: () => true,
  crop: ({ type, item }) => type === 'clip' || (type === 'overlay' && !item.nest),
  mask: () => true,
};

const ARROWS = { ArrowLeft: [-1, 0], ArrowRight: [1, 0], ArrowUp: [0, -1], ArrowDown: [0, 1] };
const NOT_PICTURE = 'button, a, input, .cv-guide, .capedit';

/**
 * The handles of a player. `view` is its canvas view, `area` the element of the picture. Answers {mode,
 * setMode(m, forItem), refresh(), pickAt(clientX, clientY), el, tools, destroy()}; `tools` are the buttons that
 * choose the mode. The session tells a new mode as "hlmode".
 */
export function createHandles(S, { area, view, ctx }) {
  const layer = el('<div class="pv-ch"></div>');
  const tip = el('<div class="ch-tip" role="status" hidden></div>');
  const hint = el('<div class="ch-hint" hidden></div>');
  hint.textContent = AWAY;
  const frame = createFrame(layer);
  layer.append(hint, tip);
  // Below the guide lines, which can then be taken over any item.
  area.insertBefore(layer, area.querySelector('.pv-guides'));

  const tools = el('<div class="ch-modes" role="group" aria-label="Change on the picture"></div>');
  for (const { id, label, icon } of MODES)
    tools.append(
      el(
        `<button class="ib" type="button" data-mode="${id}" aria-label="${label}">${ic(icon, 16)}</button>`,
      ),
    );

  let wish = 'transform';
  let wishedFor = ''; // the id of the item that the mode is for; any other one is moved again
  let playing = false;
  let hadFocus = false;

  const picked = () => {
    const found = current(S);
    return found && VISUAL.includes(found.type) && !isPopCopy(found.item) ? found : null;
  };
  const modeFor = (found) => (found && !CAN[wish](found) ? 'transform' : wish);

  /** The picked item with its pose at the playhead; null when nothing can be pulled. */
  function target() {
    const found = picked();
    if (!found || playing || !insideItem(S, found.type, found.item)) return null;
    const { type, item } = found;
    return { ...found, t: localTime(S, type, item), pose: poseNow(S, area, type, item) };
  }

  // --- Drawing ----------------------------------------------------------------------------------------

  function paintTools(found) {
    const mode = modeFor(found);
    for (const button of tools.children) {
      const { id, label, title } = MODES.find((one) => one.id === button.dataset.mode);
      const able = !found || CAN[id](found);
      button.disabled = !found || !able;
      button.title = able ? `${label}: ${title}` : CANNOT;
      button.setAttribute('aria-pressed', String(!!found && id === mode));
    }
  }

  function draw() {
    const found = picked();
    paintTools(found);
    const now = target();
    hint.hidden = playing || !found || !!now;
    if (!now) {
      if (playing) hadFocus ||= layer.contains(document.activeElement);
      frame.hide();
      return;
    }
    frame.draw(`${now.type} ${now.id}`, now.pose, modeFor(now), view.geom());
    if (hadFocus) focusFrame();
    hadFocus = false;
  }
  const refresh = raf(draw);
  const drawNow = () => {
    refresh.cancel();
    draw();
  };
  const focusFrame = () => frame.el.querySelector('[tabindex]')?.focus({ preventScroll: true });

  /** `forItem` is the id of the item that is about to be changed so; without it the mode stays. */
  function setMode(mode, forItem = '') {
    wishedFor = forItem;
    if (!CAN[mode] || mode === wish) return;
    wish = mode;
    drawNow();
    S.emit('hlmode', wish);
  }

  function showTip(text, at) {
    const box = area.getBoundingClientRect();
    tip.hidden = false;
    tip.textContent = text;
    const x = Math.min(at.x - box.left + 14, box.width - tip.offsetWidth - 6);
    const y = Math.min(at.y - box.top + 18, box.height - tip.offsetHeight - 6);
    tip.style.transform = `translate(${Math.max(6, x)}px, ${Math.max(6, y)}px)`;
  }

  // --- Changing ----------------------------------------------------------------------------------------

  const onCanvas = (x, y) => {
    const { k, left, top } = view.geom();
    const box = area.getBoundingClientRect();
    return { x: (x - box.left - left) / k, y: (y - box.top - top) / k };
  };

  /** Writes the values of a handle: into keyframes at the playhead where the item has some. */
  const put = ({ type, id, t }, { values, plain }, label, opts) =>
    updateItem(
      S,
      type,
      id,
      (item) => {
        Object.assign(item, plain);
        for (const [prop, v] of Object.entries(values))
          if (val(item, prop, t) !== v) write(item, prop, v, t, S.fps);
      },
      { label, src: 'picture', ...opts },
    );

  /**
   * Follows a press: `step(pose, way)` gives the values for the pointer's way {dx, dy, from, to, shift,
   * alt} in canvas pixels. `click` follows a press that never moved, `end` every one.
   */
  function drag(event, label, step, { cursor, click, end } = {}) {
    const item = target();
    if (!item) return;
    const from = onCanvas(event.clientX, event.clientY);
    const following = startDrag(
      event,
      {
        start: () => S.begin(label),
        move(at) {
          const to = onCanvas(at.x, at.y);
          const { shiftKey: shift, altKey: alt } = at.event;
          const out = step(item.pose, {
            dx: to.x - from.x,
            dy: to.y - from.y,
            from,
            to,
            shift,
            alt,
          });
          if (put(item, out, label, { live: true })) showTip(out.tip, at);
          else following.cancel();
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
        finish() {
          tip.hidden = true;
          drawNow();
        },
      },
      { threshold: 2, cursor },
    );
  }

  const fromPivot = ({ px, py }, { x, y }) => Math.hypot(x - px, y - py);
  const angleAt = ({ px, py }, { x, y }) => (Math.atan2(y - py, x - px) * 180) / Math.PI;

  function turn(event) {
    let last = null;
    let turned = 0;
    drag(
      event,
      'Rotate',
      (pose, way) => {
        const angle = angleAt(pose, way.to);
        turned += drags.turnBetween(last ?? angleAt(pose, way.from), angle);
        last = angle;
        return drags.rotate(pose, turned, way);
      },
      { cursor: 'grabbing' },
    );
  }

  const moveItem = (event, click) =>
    drag(event, 'Move', (pose, way) => drags.move(pose, way.dx, way.dy, way), {
      cursor: 'move',
      click,
    });

  /** What each handle does when it is pressed. */
  const HANDLES = {
    move: pressBox,
    turn,
    size(event, { sx, sy }, cursor) {
      if (picked().type === 'shape')
        drag(
          event,
          'Size',
          (pose, way) => drags.sizeShape(pose, Number(sx), Number(sy), way.dx, way.dy, way),
          { cursor },
        );
      else
        drag(
          event,
          'Scale',
          (pose, way) => {
            const [a, b] = [fromPivot(pose, way.from), fromPivot(pose, way.to)];
            return drags.scale(pose, a, b, 4 / view.geom().k);
          },
          { cursor },
        );
    },
    crop(event, { side }, cursor) {
      const end = () => M.holdPicture(null);
      const step = (pose, way) => {
        M.holdPicture(picked().id, pose.crop);
        return drags.crop(pose, side, way.dx, way.dy);
      };
      drag(event, 'Crop', step, { cursor, end });
    },
    mask: (event) =>
      drag(event, 'Move mask', (pose, way) => drags.moveMask(pose, way.dx, way.dy, way), {
        cursor: 'move',
      }),
    'mask-size': (event, { sx, sy }, cursor) =>
      drag(
        event,
        'Size mask',
        (pose, way) => drags.sizeMask(pose, Number(sx), Number(sy), way.dx, way.dy, way),
        { cursor },
      ),
    feather: (event, _, cursor) =>
      drag(event, 'Mask feather', (pose, way) => drags.feather(pose, way.dx, way.dy), { cursor }),
  };

  // --- Presses -----------------------------------------------------------------------------------------

  const pickAt = (clientX, clientY) => {
    const { x, y } = onCanvas(clientX, clientY);
    return itemAt(S, area, x, y);
  };

  /** Captions lie over everything but text. */
  function captionTakes(event, found) {
    if (found?.type === 'title') return false;
    const group = ctx.captionHandles?.hit(event);
    return !!group && ctx.captionHandles.press(event, group);
  }

  /** The picked item is pulled even below others; what lies over a main clip comes first. */
  function pressBox(event) {
    const own = picked();
    if (captionTakes(event, own)) return;
    const over = pickAt(event.clientX, event.clientY);
    const other = over && over.id !== own.id ? over : null;
    if (other && own.type === 'clip') take(event, other);
    else moveItem(event, () => other && S.select(other.type, other.id));
  }

  function take(event, { type, id }) {
    S.select(type, id);
    drawNow();
    focusFrame();
    if (!playing && modeFor(picked()) === 'transform') moveItem(event);
  }

  let taken = false; // whether the press was for the picture
  function press(event) {
    taken = false;
    layer.classList.remove('by-keys');
    if (event.button !== 0 || event.defaultPrevented || view.hand) return;
    const handle = event.target.closest?.('[data-h]');
    if (handle && layer.contains(handle)) {
      taken = true;
      const keep = handle.hasAttribute('tabindex') ? handle : null;
      if (keep) keep.focus({ preventScroll: true });
      else focusFrame();
      HANDLES[handle.dataset.h](event, handle.dataset, handle.style.cursor);
      return;
    }
    if (event.target.closest?.(NOT_PICTURE)) return;
    const found = pickAt(event.clientX, event.clientY);
    if (captionTakes(event, found)) {
      taken = true;
      return;
    }
    if (!found) return;
    taken = true;
    take(event, found);
  }
  // The browser would move the focus away from what the press has chosen.
  const keepFocus = (event) => taken && event.preventDefault();

  function addMask(event) {
    const now = event.target.closest('[data-add-mask]') && target();
    if (!now) return;
    updateItem(S, now.type, now.id, (item) => (item.mask = { ...MASK_DEFAULT }), {
      label: 'Add mask',
      src: 'picture',
    });
    drawNow();
    focusFrame();
  }

  function keys(event) {
    const way = ARROWS[event.key];
    if (!way || event.metaKey || event.ctrlKey || event.altKey) return;
    const now = target();
    if (!now) return;
    event.preventDefault();
    event.stopPropagation();
    const mode = modeFor(now);
    // Masks and crops are kept in thousandths, which are more than a pixel of a large picture.
    const { mw, mh, scale } = now.pose;
    const least = mode === 'transform' ? 1 : Math.max(1, (Math.max(mw, mh) * scale) / 1000);
    const [dx, dy] = way.map((v) => v * (event.shiftKey ? Math.max(10, least) : least));
    const side = event.target.dataset.side;
    const [label, out] =
      mode === 'mask'
        ? ['Move mask', now.pose.mask && drags.moveMask(now.pose, dx, dy)]
        : mode === 'crop'
          ? ['Crop', side && drags.crop(now.pose, side, dx, dy)]
          : ['Move', drags.move(now.pose, dx, dy)];
    if (out) put(now, out, label, { key: `nudge ${mode} ${now.id}` });
  }

  area.addEventListener('pointerdown', press);
  area.addEventListener('mousedown', keepFocus);
  layer.addEventListener('click', addMask);
  layer.addEventListener('keydown', keys);
  // A ring shows where the keys go, but never after a press.
  layer.addEventListener('keyup', () => layer.classList.add('by-keys'));
  const chooseMode = (event) => {
    const button = event.target.closest('[data-mode]');
    if (button) setMode(button.dataset.mode);
  };
  tools.addEventListener('click', chooseMode);
  const ends = [
    ...['change', 'select', 'time', 'nest'].map((name) => S.on(name, () => refresh())),
    S.on('select', () => {
      const found = wishedFor && picked();
      if (found && found.id !== wishedFor) setMode('transform');
    }),
    S.on('playstate', (on) => {
      playing = on;
      drawNow();
    }),
  ];
  draw();

  return {
    get mode() {
      return wish;
    },
    setMode,
    refresh,
    pickAt,
    el: layer,
    tools,
    destroy() {
      ends.forEach((end) => end());
      refresh.cancel();
      area.removeEventListener('pointerdown', press);
      area.removeEventListener('mousedown', keepFocus);
      layer.remove();
      tools.remove();
    },
  };
}

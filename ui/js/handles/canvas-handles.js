// Moving, sizing, turning, cropping and masking the picked item right on the picture. What is chosen stands
// in modes.js, what a press is for in presses.js, and what the handles do in pulls.js.
import { closure } from '../adv/items.js';
import { isPopCopy } from '../cutout/pop-out.js';
import { el, isWriting, raf } from '../dom.js';
import {
  MASK_DEFAULT,
  VISUAL,
  current,
  insideItem,
  localTime,
  updateItem,
} from '../items/item-api.js';
import { createFrame } from './frame.js';
import { createModes } from './modes.js';
import { itemAt, poseNow } from './pick.js';
import { followPresses } from './presses.js';
import { createPulls } from './pulls.js';

const AWAY = 'Move the playhead over this item to change it here.';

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

  let playing = false;
  let hadFocus = false;

  // --- What can be changed -----------------------------------------------------------------------------

  const picked = () => {
    const found = current(S);
    return found && VISUAL.includes(found.type) && !isPopCopy(found.item) ? found : null;
  };

  /** An item {type, id, item} with its pose at the playhead; null when it is not there. */
  const posed = (found) => {
    const { type, item } = found;
    if (playing || !insideItem(S, type, item)) return null;
    return { ...found, t: localTime(S, type, item), pose: poseNow(S, area, type, item) };
  };
  /** The picked item; null when nothing can be pulled. */
  function target() {
    const found = picked();
    return found && posed(found);
  }
  /** What lies on the picture together with an item and is grouped with it. The footage below stays. */
  const companions = ({ type, id }) =>
    closure(S.project, type, id)
      .filter((one) => one.id !== id && ![type, one.type].includes('clip'))
      .filter((one) => VISUAL.includes(one.type) && !S.isLocked(one.type, one.id))
      .map((one) => ({ ...one, item: S.itemOf(one.type, one.id) }))
      .filter(({ item }) => !isPopCopy(item))
      .map(posed)
      .filter(Boolean);

  const onCanvas = (x, y) => {
    const { k, left, top } = view.geom();
    const box = area.getBoundingClientRect();
    return { x: (x - box.left - left) / k, y: (y - box.top - top) / k };
  };
  const pickAt = (clientX, clientY) => {
    const { x, y } = onCanvas(clientX, clientY);
    return itemAt(S, area, x, y);
  };

  // --- Drawing ----------------------------------------------------------------------------------------

  const modes = createModes((mode) => {
    drawNow();
    S.emit('hlmode', mode);
  });

  function draw() {
    const found = picked();
    modes.paint(found);
    const now = target();
    hint.hidden = playing || !found || !!now;
    if (!now) {
      if (playing) hadFocus ||= layer.contains(document.activeElement);
      frame.hide();
      return;
    }
    frame.draw(`${now.type} ${now.id}`, now.pose, modes.of(now), view.geom());
    if (hadFocus && !isWriting()) focusFrame();
    hadFocus = false;
  }
  const refresh = raf(draw);
  const drawNow = () => {
    refresh.cancel();
    draw();
  };
  const focusFrame = () => frame.el.querySelector('[tabindex]')?.focus({ preventScroll: true });

  function showTip(text, at) {
    const box = area.getBoundingClientRect();
    tip.hidden = false;
    tip.textContent = text;
    const x = Math.min(at.x - box.left + 14, box.width - tip.offsetWidth - 6);
    const y = Math.min(at.y - box.top + 18, box.height - tip.offsetHeight - 6);
    tip.style.transform = `translate(${Math.max(6, x)}px, ${Math.max(6, y)}px)`;
  }

  // --- Presses and keys ----------------------------------------------------------------------------------

  const pulls = createPulls(S, {
    target,
    companions,
    onCanvas,
    zoom: () => view.geom().k,
    showTip,
    ended() {
      tip.hidden = true;
      drawNow();
    },
  });
  const endPresses = followPresses(S, area, {
    layer,
    view,
    picked,
    pickAt,
    captions: () => ctx.captionHandles,
    pulls,
    drawNow,
    focusFrame,
    canMove: () => !playing && modes.of(picked()) === 'transform',
  });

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

  layer.addEventListener('click', addMask);
  layer.addEventListener('keydown', (event) => pulls.nudge(event, modes.of));
  // A ring shows where the keys go, but never after a press.
  layer.addEventListener('keyup', () => layer.classList.add('by-keys'));
  const ends = [
    ...['change', 'select', 'time', 'shown', 'nest'].map((name) => S.on(name, () => refresh())),
    S.on('select', () => modes.keepFor(picked())),
    S.on('playstate', (on) => {
      playing = on;
      drawNow();
    }),
  ];
  // A text has its width only when its letters are there.
  document.fonts.addEventListener('loadingdone', refresh);
  draw();

  return {
    get mode() {
      return modes.chosen;
    },
    setMode: modes.choose,
    refresh,
    pickAt,
    el: layer,
    tools: modes.el,
    destroy() {
      ends.forEach((end) => end());
      document.fonts.removeEventListener('loadingdone', refresh);
      refresh.cancel();
      endPresses();
      layer.remove();
      modes.el.remove();
    },
  };
}

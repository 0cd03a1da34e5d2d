// What a press on the picture is for: a handle, a caption, or the item that lies there.
const NOT_PICTURE = 'button, a, input, .cv-guide, .capedit';

/**
 * Follows the presses on `area` until the answered function is called. `env`: the `layer` of the handles,
 * the canvas `view`, picked(), pickAt(x, y), captions() with the handles of captions where there are any,
 * `pulls` (pulls.js), drawNow(), focusFrame(), and canMove(), whether a press moves what it has just picked.
 */
export function followPresses(S, area, env) {
  const { layer, view, picked, pickAt, captions, pulls, drawNow, focusFrame, canMove } = env;
  let taken = false; // whether the press was for the picture

  /** Captions lie over everything but text. */
  function captionTakes(event, found) {
    if (found?.type === 'title') return false;
    const group = captions()?.hit(event);
    return !!group && captions().press(event, group);
  }

  /** Who misses a handle by a little must not pull away the clip behind it: that one is picked first. */
  function take(event, { type, id }) {
    const missed = type === 'clip' && !!picked();
    S.select(type, id);
    drawNow();
    focusFrame();
    if (canMove() && !missed) pulls.move(event);
  }

  /** The picked item is pulled even below others; what lies over a main clip comes first. */
  function pressBox(event) {
    const own = picked();
    if (captionTakes(event, own)) return;
    const over = pickAt(event.clientX, event.clientY);
    const other = over && over.id !== own.id ? over : null;
    if (other && own.type === 'clip') take(event, other);
    else pulls.move(event, () => other && S.select(other.type, other.id));
  }

  function pressHandle(event, handle) {
    if (handle.hasAttribute('tabindex')) handle.focus({ preventScroll: true });
    else focusFrame();
    const { h: kind } = handle.dataset;
    if (kind === 'move') pressBox(event);
    else pulls[kind](event, handle.dataset, handle.style.cursor);
  }

  function press(event) {
    taken = false;
    layer.classList.remove('by-keys');
    if (event.button !== 0 || event.defaultPrevented || view.hand) return;
    const handle = event.target.closest?.('[data-h]');
    if (handle && layer.contains(handle)) {
      taken = true;
      pressHandle(event, handle);
      return;
    }
    if (event.target.closest?.(NOT_PICTURE)) return;
    const found = pickAt(event.clientX, event.clientY);
    taken = captionTakes(event, found);
    if (taken || !found) return;
    taken = true;
    take(event, found);
  }
  // The browser would move the focus away from what the press has chosen.
  const keepFocus = (event) => taken && event.preventDefault();

  area.addEventListener('pointerdown', press);
  area.addEventListener('mousedown', keepFocus);
  return () => {
    area.removeEventListener('pointerdown', press);
    area.removeEventListener('mousedown', keepFocus);
  };
}

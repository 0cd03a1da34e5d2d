// The hand that moves the picture in its area: chosen, or there while Space is held. A tap on Space plays.
import { isTyping } from '../dom.js';
import { startDrag } from '../drag.js';
import { pressesButton } from '../editor/keyboard.js';
import { hasOverlay } from '../ui.js';

/**
 * `env`: panBy(dx, dy), isOver(), whether the pointer is over the picture, onTap(), and onHand(on). Answers
 * {chosen, active, choose(on), press(event), keyDown(event), keyUp(event), lost()}.
 */
export function createHand(area, { panBy, isOver, onTap, onHand }) {
  let chosen = false;
  let space = null; // {dragged} while the key is held over the picture
  const paint = () => area.classList.toggle('cv-hand', chosen || !!space);

  return {
    get chosen() {
      return chosen;
    },
    get active() {
      return chosen || !!space;
    },
    choose(on) {
      chosen = !!on;
      paint();
      onHand?.(chosen);
    },

    press(event) {
      const pans = event.button === 1 || (event.button === 0 && (chosen || space));
      if (!pans) return;
      event.preventDefault();
      event.stopPropagation();
      let last = { dx: 0, dy: 0 };
      startDrag(
        event,
        {
          move(at) {
            if (space) space.dragged = true;
            panBy(at.dx - last.dx, at.dy - last.dy);
            last = at;
          },
        },
        { threshold: 2, cursor: 'grabbing' },
      );
    },

    keyDown(event) {
      if (event.key !== ' ' || event.ctrlKey || event.metaKey || event.altKey) return;
      if (!space && (!isOver() || isTyping(event.target) || hasOverlay() || pressesButton(event)))
        return;
      // Handled: the editor's own Space must not play as well.
      event.preventDefault();
      if (space || event.repeat) return;
      space = { dragged: false };
      paint();
    },
    keyUp(event) {
      if (event.key !== ' ' || !space) return;
      event.preventDefault();
      const { dragged } = space;
      space = null;
      paint();
      if (!dragged) onTap?.();
    },
    /** The window is left while the key may be held. */
    lost() {
      space = null;
      paint();
    },
  };
}

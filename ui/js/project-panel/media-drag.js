// Drags cards out of panels with plain pointer events: the web view's own drag and drop is not
// reliable in the app window.
import { el } from '../dom.js';
import { startDrag } from '../drag.js';
import { dragging } from '../tracks.js';

const GHOST = 110; // px, the widest picture that follows the pointer
const NOTHING = { media: null, seq: null, comp: null, range: null, take: null, files: null };

function ghostOf({ picture, el: card, ghost: own }) {
  const ghost = el('<div class="drag-ghost" aria-hidden="true"></div>');
  document.body.append(ghost);
  if (own) {
    ghost.append(own);
    return ghost;
  }
  picture ??= card;
  const box = picture.getBoundingClientRect();
  const copy = picture.cloneNode(true);
  copy.removeAttribute('id');
  const scale = Math.min(1, GHOST / (box.width || GHOST));
  Object.assign(copy.style, { width: `${box.width}px`, height: `${box.height}px`, margin: 0 });
  Object.assign(ghost.style, {
    width: `${box.width * scale}px`,
    height: `${box.height * scale}px`,
  });
  copy.style.transform = `scale(${scale})`;
  copy.style.transformOrigin = '0 0';
  ghost.append(copy);
  return ghost;
}

/**
 * Makes the cards inside `root` draggable. `cardOf(target)` answers {el, picture, media, seq, comp,
 * folder, range, take} for a pressed element, or null; `ghost` is an element that follows the pointer
 * in place of the picture. Whoever takes drops listens on the window to
 * "ovr-mdrag": {phase: "move" | "drop" | "end", clientX, clientY, alt, state}; `state.ok = false`
 * marks a place that takes nothing, `state.small = true` one that the picture must not cover. Answers the function that ends it.
 */
export function mediaDrag(root, cardOf) {
  function press(event) {
    if (event.button !== 0 || event.pointerType === 'touch') return;
    if (event.target.closest('button, input, textarea, select')) return;
    const card = cardOf(event.target);
    if (!card || !(card.media || card.seq || card.comp || card.folder)) return;
    const state = { ok: true, folder: card.folder ?? null, cards: card.cards ?? null };
    let ghost = null;
    const tell = (phase, at) =>
      window.dispatchEvent(
        new CustomEvent('ovr-mdrag', {
          detail: { phase, clientX: at?.x, clientY: at?.y, alt: !!at?.event.altKey, state },
        }),
      );
    startDrag(
      event,
      {
        start() {
          for (const key of Object.keys(NOTHING)) dragging[key] = card[key] ?? null;
          ghost = ghostOf(card);
        },
        move(at) {
          Object.assign(state, { ok: true, small: false });
          tell('move', at);
          ghost.style.translate = `${at.x + 14}px ${at.y + 12}px`;
          ghost.classList.toggle('no', state.ok === false);
          ghost.classList.toggle('small', state.small);
        },
        drop: (at) => tell('drop', at),
        finish() {
          if (!ghost) return;
          ghost.remove();
          tell('end');
          Object.assign(dragging, NOTHING);
        },
      },
      { threshold: 5, cursor: 'grabbing' },
    );
  }
  const noNative = (event) => event.preventDefault();
  root.addEventListener('pointerdown', press);
  root.addEventListener('dragstart', noNative);
  return () => {
    root.removeEventListener('pointerdown', press);
    root.removeEventListener('dragstart', noNative);
  };
}

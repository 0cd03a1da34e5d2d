// The keys of the "Open other sequence" box: arrows go from card to card, letters into the search field.
import { $, $$ } from '../dom.js';
import { moveFocus } from './oseq-model.js';

const ARROWS = ['ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown', 'Home', 'End'];

/** Inside the rows of an unfolded project; above the first one is its card. */
function moveInRows(rows, { target, key }, focusCard) {
  const buttons = $$('button', rows);
  const at = buttons.indexOf(target) + (key === 'ArrowDown' ? 1 : -1);
  if (at < 0) focusCard(rows.dataset.rows);
  else buttons[at]?.focus();
}

/** `field` is the search field, `room` holds the cards, `isReady()` tells whether they are there. */
export function followKeys(body, { field, room, isReady, focusCard }) {
  function arrow(event) {
    const rows = event.target.closest('.oseq-rows');
    if (rows && ['ArrowUp', 'ArrowDown'].includes(event.key)) {
      moveInRows(rows, event, focusCard);
      return;
    }
    const all = $$('.pcard-open, .oseq-row button', room)
      .map((node) => ({ node, rect: node.getBoundingClientRect() }))
      .sort((a, b) => a.rect.top - b.rect.top || a.rect.left - b.rect.left);
    const from = all.findIndex(({ node }) => node === event.target);
    const boxes = all.map(({ rect }) => rect);
    const to = moveFocus(boxes, from, event.key);
    if (event.key === 'ArrowUp' && to === from) field.focus();
    else all[to]?.node.focus();
  }

  body.addEventListener('keydown', (event) => {
    if (!isReady() || event.metaKey || event.ctrlKey || event.altKey) return;
    if (event.target === field) {
      if (event.key !== 'ArrowDown') return;
      $('.pcard-open', room)?.focus();
    } else if (ARROWS.includes(event.key)) arrow(event);
    // The typing goes on in the search field.
    else if (event.key.length === 1 && event.key !== ' ') return field.focus();
    else return;
    event.preventDefault();
  });
}

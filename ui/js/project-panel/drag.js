// Cards of the Project panel that are dragged: onto the timeline, and onto folders of the panel.
import { $ } from '../dom.js';
import { elementAt } from '../drag.js';
import { mediaDrag } from './media-drag.js';
import { moveTo } from './pj-actions.js';
import { canDropOn, parseKey } from './pj-model.js';

/**
 * Folder cards and the buttons of the path carry `data-drop`, the folder's id. `cardOf(target)` answers
 * the pressed card, `setOf(key)` what is dragged with it and `filesOf(keys)` the files among that. Answers the function that ends it.
 */
export function dropOnFolders(S, root, { cardOf, setOf, filesOf }) {
  let lit = null;
  const light = (node) => {
    if (node === lit) return;
    lit?.classList.remove('drop');
    lit = node;
    lit?.classList.add('drop');
  };

  const endDrag = mediaDrag(root, (target) => {
    const card = cardOf(target);
    if (!card) return null;
    const { kind, id } = parseKey(card.dataset.key);
    return {
      el: card,
      picture: $('.bc-pic', card) ?? card,
      media: kind === 'media' ? id : null,
      seq: kind === 'seq' && id !== 'main' ? id : null,
      folder: kind === 'folder' ? id : null,
      // Only drags that began here carry cards, so no other one moves anything.
      cards: setOf(card.dataset.key),
      files: filesOf(setOf(card.dataset.key)),
    };
  });

  function drag({ detail: { phase, clientX, clientY, state } }) {
    if (phase === 'end') return light(null);
    const place = state.cards && elementAt(clientX, clientY)?.closest('[data-drop]');
    if (!place || !root.contains(place)) return light(null);
    const folder = place.dataset.drop;
    const ok = canDropOn(S.root, state.cards, folder);
    state.ok = ok;
    light(ok ? place : null);
    if (phase === 'drop' && ok) moveTo(S, state.cards, folder);
  }
  window.addEventListener('ovr-mdrag', drag);
  return () => {
    endDrag();
    window.removeEventListener('ovr-mdrag', drag);
  };
}

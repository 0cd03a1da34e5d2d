/**
 * Keys on the cards of a gallery: `act(card, key)` answers false for those that it does not know. Only who
 * came to a card by keys uses them there; after a click Space plays and arrows step through the film, as
 * everywhere.
 */
export function onCardKeys(host, act) {
  let clicked = null;
  host.addEventListener('pointerdown', ({ target }) => (clicked = target.closest('.trc')));
  host.addEventListener('focusout', () => (clicked = null));
  host.addEventListener('keydown', (event) => {
    const card = event.target;
    if (!card.matches('.trc') || card === clicked) return;
    if (event.ctrlKey || event.metaKey || event.altKey || act(card, event.key) === false) return;
    event.preventDefault();
    event.stopPropagation();
  });
}

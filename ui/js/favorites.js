// The person's favourites: one list of ids a kind of card, and the stars that fill it.
import { ic } from '../icons/icons.js';
import { presetOf, transitionDef } from '../stage/transitions.js';
import { $$, esc, isTyping } from './dom.js';
import { getSetting, setSetting } from './settings.js';

const WORDS = {
  captions: 'caption style',
  motions: 'caption motion',
  transitions: 'transition',
  effects: 'effect',
  filters: 'filter',
  titles: 'text style',
  sfx: 'sound effect',
  shapes: 'shape',
};
export const FAV_KINDS = Object.keys(WORDS);

const listeners = new Set();
let lists = null;

/** Ids of older versions count as what they became. */
const current = (kind, id) =>
  kind !== 'transitions' || presetOf(id) ? id : (transitionDef(id)?.id ?? id);

function all() {
  if (lists) return lists;
  const stored = getSetting('favorites', {});
  const read = (kind) => {
    const ids = Array.isArray(stored?.[kind]) ? stored[kind] : [];
    return new Set(ids.filter((id) => typeof id === 'string').map((id) => current(kind, id)));
  };
  return (lists = new Map(FAV_KINDS.map((kind) => [kind, read(kind)])));
}

const tell = (kind, id) => [...listeners].forEach((fn) => fn(kind, id));

/** The settings were read anew. */
export function reloadFavourites() {
  lists = null;
  tell();
}

const of = (kind) => all().get(kind) ?? new Set();
export const favs = (kind) => [...of(kind)];
export const isFav = (kind, id) => of(kind).has(current(kind, id));
export const favCount = (kind) => of(kind).size;

/** Calls `fn(kind, id)` at every change, without both after a reload; answers the way to end it. */
export function onFavChange(fn) {
  listeners.add(fn);
  return () => listeners.delete(fn);
}

/** Adds or removes an id; answers whether it is a favourite now. */
export function toggleFav(kind, id) {
  const ids = of(kind);
  const key = current(kind, id);
  const on = !ids.delete(key);
  if (on) ids.add(key);
  setSetting('favorites', Object.fromEntries([...all()].map(([name, set]) => [name, [...set]])));
  tell(kind, key);
  return on;
}

/** The list with its favourites first, each part in its own order. */
export function favFirst(kind, list, idOf = (entry) => entry.id) {
  const marked = (entry) => isFav(kind, idOf(entry));
  return [...list.filter(marked), ...list.filter((entry) => !marked(entry))];
}

// --- Stars and chips -----------------------------------------------------------------------------------

const starLabel = (on) => (on ? 'Remove from favourites' : 'Add to favourites');

/** The star of a card, or of a `row`. */
export function starHtml(kind, id, { row = false } = {}) {
  const on = isFav(kind, id);
  const tag = row ? 'button type="button"' : 'span role="button"';
  return `<${tag} class="fav-star ${on ? 'on' : ''}" data-fav-kind="${esc(kind)}" data-fav="${esc(id)}"
    aria-pressed="${on}" aria-label="${starLabel(on)}" title="${starLabel(on)}">${ic('star', row ? 15 : 14)}</${row ? 'button' : 'span'}>`;
}

function paintStar(star, on) {
  star.classList.toggle('on', on);
  star.setAttribute('aria-pressed', String(on));
  star.setAttribute('aria-label', starLabel(on));
  star.title = starLabel(on);
}

/** The filter "Favourites" with its count; hidden while there are none. */
export function favChipHtml(kind, active) {
  const count = favCount(kind);
  return `<button class="chip fav-chip" type="button" data-filter="favs" aria-pressed="${!!active}" ${count ? '' : 'hidden'}>${ic('star', 13)}Favourites<b>${count}</b></button>`;
}

/** "Favourites" and "All" in a row of their own; hidden while there are no favourites. */
export const favRowHtml = (kind, active, cls = '') => `
  <div class="fav-row ${esc(cls)}" role="group" aria-label="Show ${WORDS[kind]}s" ${favCount(kind) ? '' : 'hidden'}>
    ${favChipHtml(kind, active)}
    <button class="chip" type="button" data-filter="all" aria-pressed="${!active}">All</button>
  </div>`;

const starsOf = (root, kind) =>
  $$('.fav-star', root).filter((star) => star.dataset.favKind === kind);

/**
 * Brings a gallery up to date after a star changed, without building it anew, so that running samples
 * run on. `card` selects the cards, `idOf(card)` names one, `order` lists the ids in their natural
 * order, `active` tells that only favourites show. Answers false when "Favourites" became empty and
 * the gallery must go back to "All".
 */
export function syncFlat(root, kind, { card, idOf, order, active }) {
  for (const star of starsOf(root, kind)) paintStar(star, isFav(kind, star.dataset.fav));
  for (const chip of $$('.fav-chip', root)) {
    chip.hidden = !favCount(kind);
    chip.querySelector('b').textContent = favCount(kind);
  }
  for (const row of $$('.fav-row', root)) row.hidden = !favCount(kind);
  if (active && !favCount(kind)) return false;

  const place = new Map(order.map((id, i) => [id, i]));
  const parents = new Map();
  for (const node of $$(card, root)) {
    const fav = isFav(kind, idOf(node));
    node.classList.toggle('fav', fav);
    if (active) node.hidden = !fav;
    else {
      node.hidden = false;
      parents.set(node.parentElement, [...(parents.get(node.parentElement) ?? []), node]);
    }
  }
  for (const [parent, cards] of parents) {
    const natural = cards.toSorted(
      (a, b) => (place.get(idOf(a)) ?? 1e9) - (place.get(idOf(b)) ?? 1e9),
    );
    const wanted = favFirst(kind, natural, idOf);
    if (wanted.every((node, i) => node === cards[i])) continue;
    const focused = document.activeElement;
    const after = cards.at(-1).nextSibling;
    for (const node of wanted) parent.insertBefore(node, after);
    if (parent.contains(focused)) focused.focus({ preventScroll: true });
  }
  return true;
}

/**
 * Listens to the stars of a gallery, and to F on a focused card. `card` selects the cards;
 * `onChange(kind, id, on)` follows a change made here or in another gallery of the kind, and a reload
 * (then without id and state). Answers the function that ends it.
 */
export function wireFavourites(root, kind, { card, onChange }) {
  const starOf = (target) => {
    const star = target.closest?.('.fav-star');
    return star?.dataset.favKind === kind ? star : null;
  };
  function toggle(id, focused) {
    toggleFav(kind, id);
    if (!focused) return;
    // The gallery may have drawn the card again.
    const star = starsOf(root, kind).find((other) => other.dataset.fav === id);
    const again = focused.isConnected ? focused : star?.closest(card);
    again?.focus({ preventScroll: true });
  }
  const focusedCard = () => {
    const node = document.activeElement?.closest?.(card);
    return root.contains(node) ? node : null;
  };
  function press(event) {
    if (starOf(event.target)) event.preventDefault();
  }
  function click(event) {
    const star = starOf(event.target);
    if (!star) return;
    event.preventDefault();
    event.stopPropagation();
    toggle(star.dataset.fav, focusedCard());
  }
  function key(event) {
    const held = event.metaKey || event.ctrlKey || event.altKey || event.shiftKey;
    if (event.key.toLowerCase() !== 'f' || held || isTyping(event.target)) return;
    const node = focusedCard();
    const star = node && starsOf(node, kind)[0];
    if (!star) return;
    event.preventDefault();
    event.stopPropagation();
    if (!event.repeat) toggle(star.dataset.fav, node);
  }
  root.addEventListener('mousedown', press, true);
  root.addEventListener('click', click, true);
  root.addEventListener('keydown', key);
  const stop = onFavChange((changed, id) => {
    if (changed === undefined) onChange?.(kind);
    else if (changed === kind) onChange?.(kind, id, isFav(kind, id));
  });
  return () => {
    stop();
    root.removeEventListener('mousedown', press, true);
    root.removeEventListener('click', click, true);
    root.removeEventListener('keydown', key);
  };
}

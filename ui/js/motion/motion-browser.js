// Every Motion preset as a card that moves: in the Motion tab, and in the popover of the inspector.
import { ic } from '../../icons/icons.js';
import { PRESETS, PRESET_GROUPS, presetById } from '../../stage/motion.js';
import { $, $$, el, esc } from '../dom.js';
import { elementAt, startDrag } from '../drag.js';
import { dirSegHtml, paintDirSeg } from '../items/title-anim-ui.js';
import { reducedMotion } from '../keyframes/ease-try.js';
import { onCardKeys } from '../panels/gallery.js';
import { toast } from '../ui.js';
import { favourites, isFavourite, onFavouriteChange, toggleFavourite } from './motion-api.js';
import { createTilePlayer, pictureHtml } from './motion-preview.js';
import {
  ALL,
  FAVOURITES,
  SIDE_WORD,
  filterPresets,
  groupsOf,
  refusalFor,
} from './motion-ui-model.js';

const SIDE_TITLE = {
  in: 'How it comes in',
  out: 'How it goes out',
  loop: 'Moves all the time while it shows',
};
const LESS = 'Your computer asks for less motion, so previews play only when you click a card.';
const SEEN = 0.2; // of a card, from where it plays by itself
const THRESHOLD = 5; // px before a press is a drag
/** A fresh state of a browser: what is listed. */
export const browserState = (side = 'in') => ({ side, group: ALL, query: '', all: false });

/** What the Motion tab shows; it lives as long as the page. */
export const tabState = browserState();
/** The tab lists what only texts have first, until another group is chosen. */
export const showTextMotions = () =>
  Object.assign(tabState, { group: ALL, query: '', textFirst: true });

/**
 * `o`: `state` (kept by the caller), `fixedSide`, `current(side)` → {id}, where null is "None" and a
 * missing id fits no card; `onPick(preset or null, side, dir, fromDir)`; and where they are wanted
 * `onAdd(preset, side, dir)`, `onDouble` (the same), `onDropOn(ref, preset, side, dir)`, `hint()`,
 * `onRemoveAll()`, and `ctx`, which knows what lies under the pointer.
 */
export function createMotionBrowser({ ctx, state, fixedSide, current, ...on }) {
  if (fixedSide) state.side = fixedSide;
  const sides = Object.entries(SIDE_WORD).map(
    ([side, word]) =>
      `<button type="button" role="tab" data-side="${side}" title="${SIDE_TITLE[side]}">${word}</button>`,
  );
  const root = el(`
    <div class="trl mob">
      <label class="search">${ic('search', 15)}<input class="input" type="search" placeholder="Search motion" aria-label="Search motion" spellcheck="false" /></label>
      ${fixedSide ? '' : `<div class="mob-sides" role="tablist" aria-label="Side">${sides.join('')}</div>`}
      ${on.hint ? '<p class="col-hint" role="status"></p>' : ''}
      <div class="trl-room"><div class="flt-chips" role="group" aria-label="Kind of motion"></div><div class="trc-grid"></div><p class="pane-note" hidden>No motion matches this search.</p></div>
      <footer>
        <label class="mob-all"><input type="checkbox" />Play all previews</label>
        ${on.onRemoveAll ? '<button class="btn sm" type="button" data-do="remove">Remove motion</button>' : ''}
      </footer>
    </div>`);
  const [room, grid, search] = ['.trl-room', '.trc-grid', '.search input'].map((s) => $(s, root));
  const all = $('.mob-all input', root);
  search.value = state.query;
  all.checked = state.all;
  const dirs = new Map(); // preset to the direction picked on its card
  const players = new Map(); // card to its player

  const presetOf = (card) => presetById(card?.dataset.card);
  const dirOf = ({ id }) => dirs.get(id);

  // --- Cards -----------------------------------------------------------------------------------------------

  function cardHtml(preset) {
    const { id, label, text } = preset;
    const { side } = state;
    const star = isFavourite(id);
    return `
      <div class="trc mo" role="button" tabindex="0" data-card="${id}" aria-label="${esc(label)}">
        <div class="trc-pic">${pictureHtml(text)}</div>
        <span class="fav-star ${star ? 'on' : ''}" role="button" data-do="star" aria-pressed="${star}"></span>
        ${on.onAdd ? `<button class="mo-add" type="button" data-do="add" tabindex="-1" title="Add text with ${esc(label)}" aria-label="Add text with ${esc(label)}">${ic('plus', 14)}</button>` : ''}
        <b>${esc(label)}</b>${preset.dirs && side !== 'loop' ? dirSegHtml(side === 'out', dirOf(preset) ?? 'left') : ''}
      </div>`;
  }
  const NONE = `<div class="trc mo" role="button" tabindex="0" data-card="" aria-label="None"><div class="trc-pic">${ic('ban', 22)}</div><b>None</b></div>`;

  function paintStar(star) {
    const set = isFavourite(star.closest('.trc').dataset.card);
    star.innerHTML = ic('star', 14);
    star.classList.toggle('on', set);
    star.setAttribute('aria-pressed', String(set));
    star.title = `${set ? 'Remove from' : 'Add to'} favourites`;
    star.setAttribute('aria-label', star.title);
  }

  function chips() {
    const starred = favourites();
    const groups = groupsOf(PRESETS, state.side, PRESET_GROUPS);
    const some = filterPresets(PRESETS, {
      ...state,
      query: '',
      group: FAVOURITES,
      favourites: starred,
    });
    const names = [ALL, ...(some.length ? [FAVOURITES] : []), ...groups];
    if (!names.includes(state.group)) state.group = ALL;
    // One group alone is the same as all.
    $('.flt-chips', root).hidden = names.length < 3;
    $('.flt-chips', root).innerHTML = names
      .map(
        (name) =>
          `<button class="chip" type="button" data-group="${esc(name)}" aria-pressed="${name === state.group}">${name === FAVOURITES ? ic('star', 13) : ''}${esc(name)}</button>`,
      )
      .join('');
  }

  function fill() {
    watcher.disconnect();
    for (const player of players.values()) player.stop();
    players.clear();
    chips();
    const starred = favourites();
    const { query, group, side } = state;
    let list = filterPresets(PRESETS, { ...state, favourites: starred });
    if (group === ALL && !query.trim())
      list = [
        ...list.filter(({ id }) => starred.includes(id)),
        ...list.filter(({ id }) => !starred.includes(id)),
      ];
    if (state.textFirst) list = [...list].sort((a, b) => !!b.text - !!a.text);
    const word = query.trim().toLowerCase();
    const none = group !== FAVOURITES && 'none'.includes(word);
    grid.innerHTML = (none ? NONE : '') + list.map(cardHtml).join('');
    $('.pane-note', room).hidden = none || list.length > 0;
    for (const star of $$('.fav-star', grid)) paintStar(star);
    for (const card of $$('.trc', grid)) {
      const preset = presetOf(card);
      if (!preset) continue;
      players.set(
        card,
        createTilePlayer(card, () => ({ preset, side, dir: dirOf(preset) })),
      );
      watcher.observe(card);
    }
    for (const tab of $$('[data-side]', root))
      tab.setAttribute('aria-selected', String(tab.dataset.side === side));
    repaint();
  }

  /** Marks the card of the selection, and says what a click does. */
  function repaint() {
    const { id } = current(state.side) ?? {};
    for (const card of $$('.trc', grid))
      card.setAttribute(
        'aria-pressed',
        String(id !== undefined && card.dataset.card === (id ?? '')),
      );
    if (on.hint) $('.col-hint', root).textContent = on.hint();
  }

  // --- Previews --------------------------------------------------------------------------------------------

  const inView = new Set();
  const playsAll = () => state.all && !reducedMotion();
  const wanted = (card) =>
    !reducedMotion() &&
    (card.matches(':hover, :focus-visible') || (playsAll() && inView.has(card)));
  const play = (card) => players.get(card)?.[wanted(card) ? 'start' : 'stop']();
  const watcher = new IntersectionObserver(
    (entries) => {
      for (const { target, intersectionRatio } of entries) {
        inView[intersectionRatio >= SEEN ? 'add' : 'delete'](target);
        if (playsAll()) play(target);
      }
    },
    { root: room, threshold: SEEN },
  );
  for (const type of ['pointerover', 'pointerout', 'focusin', 'focusout'])
    grid.addEventListener(type, ({ target }) => {
      const card = target.closest('.trc');
      // The browser tells of a focus that leaves before it is gone.
      if (card) queueMicrotask(() => play(card));
    });
  all.addEventListener('change', () => {
    state.all = all.checked;
    if (state.all && reducedMotion()) toast(LESS);
    for (const card of players.keys()) play(card);
  });

  // --- Clicks and keys -------------------------------------------------------------------------------------

  function choose(card) {
    const preset = presetOf(card);
    if (preset && reducedMotion()) players.get(card).once();
    on.onPick(preset, state.side, preset && dirOf(preset));
  }
  function turn(card, dir) {
    const preset = presetOf(card);
    dirs.set(preset.id, dir);
    paintDirSeg(card, dir);
    players.get(card).once();
    if (current(state.side)?.id === preset.id) on.onPick(preset, state.side, dir, true);
  }
  function star(card) {
    if (card.dataset.card) toggleFavourite(card.dataset.card);
  }
  grid.addEventListener('click', ({ target, detail }) => {
    const card = target.closest('.trc');
    if (!card) return;
    const what = target.closest('[data-do]')?.dataset.do;
    const dir = target.closest('.dir')?.dataset.dir;
    const preset = presetOf(card);
    if (dir) turn(card, dir);
    else if (what === 'star') star(card);
    else if (what === 'add') on.onAdd(preset, state.side, dirOf(preset));
    else if (detail < 2) choose(card);
  });
  grid.addEventListener('dblclick', ({ target }) => {
    const card = target.closest('.trc');
    const preset = presetOf(card);
    if (preset && !target.closest('[data-do], .dir'))
      on.onDouble?.(preset, state.side, dirOf(preset));
  });
  onCardKeys(grid, (card, key) => {
    const cards = $$('.trc', grid);
    const columns = Math.max(1, Math.round(grid.clientWidth / card.offsetWidth));
    const by = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -columns, ArrowDown: columns }[key];
    if (by) cards[cards.indexOf(card) + by]?.focus();
    else if (key === 'Enter' || key === ' ') choose(card);
    else if (key.toLowerCase() === 'f') star(card);
    else return false;
    return true;
  });
  root.addEventListener('click', ({ target }) => {
    const { side, group, do: what } = target.closest('button')?.dataset ?? {};
    if (group) Object.assign(state, { group, textFirst: false });
    else if (side) state.side = side;
    else return void (what === 'remove' && on.onRemoveAll());
    fill();
    $(`[aria-pressed="true"][data-group], [aria-selected="true"]`, root)?.focus();
  });
  search.addEventListener('input', () => {
    state.query = search.value;
    fill();
  });
  search.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape' || !search.value) return;
    search.value = state.query = '';
    fill();
  });

  // --- Dragging a card onto an item --------------------------------------------------------------------------

  /** The item under a point, on the timeline or in the picture. */
  function itemAt(x, y) {
    const inPicture = elementAt(x, y)?.closest('.pv-area');
    return (inPicture ? ctx.handles?.pickAt(x, y) : ctx.timeline?.hitAt(x, y)) ?? null;
  }
  if (on.onDropOn)
    grid.addEventListener('pointerdown', (event) => {
      const preset = presetOf(event.target.closest('.trc'));
      if (!preset || event.button || event.pointerType === 'touch') return;
      if (event.target.closest('button, .fav-star')) return;
      const ghost = el('<div class="drag-ghost mo-ghost" aria-hidden="true"></div>');
      ghost.textContent = preset.label;
      startDrag(
        event,
        {
          start: () => void document.body.append(ghost),
          move({ x, y }) {
            ghost.style.translate = `${x + 12}px ${y + 12}px`;
            const item = itemAt(x, y);
            const fits = item && !refusalFor(preset, item.type);
            ghost.classList.toggle('no', !!item && !fits);
            ctx.timeline?.outline(fits ? [item] : []);
          },
          drop({ x, y }) {
            const item = itemAt(x, y);
            const why = item && refusalFor(preset, item.type);
            if (why) toast(why);
            else if (item) on.onDropOn(item, preset, state.side, dirOf(preset));
          },
          finish() {
            ghost.remove();
            ctx.timeline?.outline([]);
          },
        },
        { threshold: THRESHOLD, cursor: 'grabbing' },
      );
    });

  const stopStars = onFavouriteChange(() => {
    if (state.group === FAVOURITES) fill();
    else {
      chips();
      for (const one of $$('.fav-star', grid)) paintStar(one);
    }
  });
  fill();
  return {
    el: root,
    repaint,
    destroy() {
      stopStars();
      watcher.disconnect();
      for (const player of players.values()) player.stop();
      root.remove();
    },
  };
}

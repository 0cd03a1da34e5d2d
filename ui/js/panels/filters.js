// The Filters tab: every colour filter as a picture, for the picked clip or the whole video.
import { ic } from '../../icons/icons.js';
import { abs } from '../api.js';
import {
  applyToAll,
  filterTarget,
  removeFilter,
  setFilter,
  setStrength,
} from '../color/filter-ops.js';
import { $, $$, debounce, el, esc } from '../dom.js';
import { favChipHtml, favCount, isFav, starHtml, wireFavourites } from '../favorites.js';
import { txSlider } from '../panel-kit.js';
import { loadFilters, loadStage } from '../stage-api.js';
import { toast } from '../ui.js';

const KIND = 'filters';
const PICTURE = 'img/sample-portrait.jpg';
const AHEAD = 80; // px before a card comes into view
const SHORT = 470; // px below which the search has no room
const REDRAW = 160;

const HINTS = {
  clip: ({ index }) => `Picking a filter changes clip ${index + 1}.`,
  overlay: () => 'Picking a filter changes the selected clip on its video layer.',
  adjust: () => 'Picking a filter changes everything below the selected adjustment layer.',
  video: () => 'No clip is selected, so the filter you pick goes on the whole video.',
};

// Lives as long as the page.
const kept = { show: 'all', q: '' };

/** Answers {el, destroy}. */
export function filtersPanel(S) {
  const root = el(`
    <div class="flt">
      <h2>Filters</h2>
      <p class="flt-hint" role="status"></p>
      <label class="search">${ic('search', 15)}<input class="input" type="search" placeholder="Search filters" aria-label="Search filters" spellcheck="false" /></label>
      <div class="flt-chips" role="group" aria-label="Kind of filter"></div>
      <div class="flt-room"></div>
      <div class="flt-foot">
        <div class="flt-strength"></div>
        <div class="col-buttons">
          <button class="btn sm" type="button" data-do="all" title="Put the filter you see on every clip">Apply to all clips</button>
          <button class="btn sm" type="button" data-do="remove">Remove filter</button>
        </div>
      </div>
    </div>`);
  const find = (selector) => $(selector, root);
  const [room, chips, search] = [find('.flt-room'), find('.flt-chips'), find('.search input')];
  search.value = kept.q;

  let catalogue = null; // {FILTERS, FILTER_GROUPS}
  let draw = null; // the stage's filterSample
  const cards = new Map();

  const strength = txSlider(S, find('.flt-strength'), {
    label: 'Strength',
    min: 0,
    max: 1,
    step: 0.01,
    mul: 100,
    unit: '%',
    value: 1,
    txLabel: 'Change filter strength',
    current: () => shownStrength(filterTarget(S)),
    write: (v, live) => setStrength(S, v, { live }),
    reset: () => setStrength(S, 1),
  });
  const shownStrength = ({ own, current }) => own?.strength ?? current?.strength ?? 1;

  // --- Cards -------------------------------------------------------------------------------------------

  const cardOf = ({ id, name }) => {
    if (!cards.has(id)) {
      cards.set(
        id,
        el(
          `<button class="flt-card" type="button" data-id="${esc(id)}"><span class="flt-pic"></span><span class="flt-name">${esc(name)}</span></button>`,
        ),
      );
    }
    const card = cards.get(id);
    $('.fav-star', card)?.remove();
    card.append(el(starHtml(KIND, id)));
    return card;
  };
  const watcher = new IntersectionObserver(
    (entries) => {
      for (const { target, isIntersecting } of entries) if (isIntersecting) sample(target);
    },
    { root: room, rootMargin: `${AHEAD}px` },
  );
  function sample(card) {
    const box = $('.flt-pic', card);
    if (!draw || box.firstChild || !box.clientWidth) return;
    draw(box, card.dataset.id, { image: abs(PICTURE) });
    watcher.unobserve(card);
  }

  let width = 0;
  const drawAgain = debounce(() => {
    for (const card of cards.values()) $('.flt-pic', card).replaceChildren();
    watchCards();
  }, REDRAW);
  function watchCards() {
    watcher.disconnect();
    for (const card of $$('.flt-card', room))
      if (!$('.flt-pic', card).firstChild) watcher.observe(card);
  }
  const sizes = new ResizeObserver(() => {
    root.classList.toggle('short', root.clientHeight < SHORT);
    const now = $('.flt-pic', room)?.clientWidth ?? 0;
    if (now < 20 || Math.abs(now - width) <= 6) return;
    if (width) drawAgain();
    width = now;
  });

  /** What is listed: [heading, filters]. */
  function groups() {
    const word = kept.q.trim().toLowerCase();
    const all = catalogue.FILTERS.filter(
      ({ id, name }) => id !== 'none' && name.toLowerCase().includes(word),
    );
    const known = catalogue.FILTER_GROUPS;
    const list = known.map(({ id, name }) => [name, all.filter((one) => one.group === id), id]);
    if (kept.show === 'favs') return [['', all.filter(({ id }) => isFav(KIND, id))]];
    if (kept.show !== 'all') return list.filter(([, , id]) => id === kept.show);
    const stray = all.filter(({ group }) => !known.some(({ id }) => id === group));
    const stars = all.filter(({ id }) => isFav(KIND, id));
    const rest = list.map(([name, own]) => [name, own.filter(({ id }) => !isFav(KIND, id))]);
    return [['Favourites', stars], ...rest, ['More', stray.filter(({ id }) => !isFav(KIND, id))]];
  }

  function lay() {
    if (kept.show === 'favs' && !favCount(KIND)) kept.show = 'all';
    const shown = catalogue.FILTER_GROUPS.filter(({ id }) =>
      catalogue.FILTERS.some((one) => one.id !== 'none' && one.group === id),
    );
    const chip = (id, name) =>
      `<button class="chip" type="button" data-filter="${esc(id)}" aria-pressed="${id === kept.show}">${esc(name)}</button>`;
    chips.innerHTML =
      favChipHtml(KIND, kept.show === 'favs') +
      chip('all', 'All') +
      shown.map(({ id, name }) => chip(id, name)).join('');
    const focused = document.activeElement;
    const parts = groups().filter(([, list]) => list.length);
    room.replaceChildren(
      ...parts.flatMap(([name, list]) => {
        const grid = el('<div class="flt-grid"></div>');
        grid.append(...list.map(cardOf));
        if (!name || parts.length < 2) return [grid];
        const heading = el('<h3></h3>');
        heading.textContent = name;
        return [heading, grid];
      }),
    );
    if (!parts.length) say('No filter matches that.');
    if (room.contains(focused)) focused.focus({ preventScroll: true });
    watchCards();
    paint();
  }
  function say(text) {
    const note = el('<p class="pane-note"></p>');
    note.textContent = text;
    room.replaceChildren(note);
  }

  // --- State -------------------------------------------------------------------------------------------

  function paint() {
    const target = filterTarget(S);
    const { type, own, current } = target;
    find('.flt-hint').textContent = HINTS[type](target);
    for (const [id, card] of cards) card.setAttribute('aria-pressed', String(id === current?.id));
    const settable = !!own && own.id !== 'none';
    strength.set(shownStrength(target));
    const row = find('.flt-strength');
    row.classList.toggle('off', !settable);
    row.title = settable ? '' : 'Pick a filter first';
    for (const field of $$('input', row)) field.disabled = !settable;
    find('[data-do="all"]').disabled = !current || type === 'adjust';
    find('[data-do="remove"]').disabled = !current;
  }

  const DO = {
    remove: () => removeFilter(S) && toast('Filter removed. You can undo it.', { timeout: 2400 }),
    all: () =>
      applyToAll(S) &&
      toast('The filter is on every clip now. You can undo it.', { timeout: 2800 }),
  };
  root.addEventListener('click', ({ target }) => {
    const card = target.closest('.flt-card');
    const chip = target.closest('[data-filter]');
    const button = target.closest('[data-do]');
    if (card) setFilter(S, card.dataset.id);
    else if (button) DO[button.dataset.do]();
    else if (chip) {
      kept.show = chip.dataset.filter;
      lay();
      $('[data-filter][aria-pressed="true"]', chips)?.focus();
    }
  });
  search.addEventListener('input', () => {
    kept.q = search.value;
    if (catalogue) lay();
  });

  say('Getting the filters ready…');
  let gone = false;
  Promise.all([loadFilters(), loadStage()]).then(
    ([filters, stage]) => {
      if (gone) return;
      catalogue = filters;
      draw = stage.filterSample;
      lay();
      sizes.observe(room);
    },
    (error) => {
      console.error(error);
      say('Filters are not ready yet. Close the project and open it again.');
    },
  );
  const ends = [
    wireFavourites(root, KIND, { card: '.flt-card', onChange: () => catalogue && lay() }),
    S.on('select', paint),
    S.on('change', ({ live, src } = {}) => (!live || src === 'insp') && paint()),
  ];
  return {
    el: root,
    destroy() {
      gone = true;
      ends.forEach((end) => end());
      watcher.disconnect();
      sizes.disconnect();
      drawAgain.cancel();
      root.remove();
    },
  };
}

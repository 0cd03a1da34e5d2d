// The list "Everything in the video".
import { ic } from '../../icons/icons.js';
import { $, debounce, el, putText, textEl } from '../dom.js';
import { clock, count } from '../format.js';
import { afterPicture } from './after-picture.js';
import { kindIcon, nameOf, placeOf } from './kinds.js';

const FILTERS = [
  ['all', 'All', null],
  ['text', 'Words', ['word', 'text']],
  ['visual', 'Pictures', ['image', 'video', 'clip', 'shape']],
  ['sound', 'Sound', ['audio']],
];
const LEFT_OUT = new Set(['label', 'box']);
const PAUSE = 120; // ms after the last key of a search

export function createItemList(comp, root) {
  const list = el(`
    <div class="zz-items">
      <label class="search">${ic('search', 15)}<input class="input" type="search" placeholder="Search"
        aria-label="Search" spellcheck="false" /></label>
      <div class="seg" role="group" aria-label="What is shown"></div>
      <div class="zz-rows" role="listbox" aria-multiselectable="true" aria-label="Everything in the video"></div>
      <p class="zz-foot muted" role="status"></p>
    </div>`);
  root.append(list);
  const rowsBox = $('.zz-rows', list);
  const search = $('input', list);
  let filter = 'all';
  let rows = new Map(); // id to element, in the order of the list

  for (const [id, label] of FILTERS) {
    const button = textEl('button', label);
    button.type = 'button';
    button.setAttribute('aria-pressed', String(id === filter));
    button.addEventListener('click', () => {
      filter = id;
      for (const other of button.parentElement.children) {
        other.setAttribute('aria-pressed', String(other === button));
      }
      draw();
    });
    $('.seg', list).append(button);
  }

  const listed = () => comp.items.filter(({ kind }) => !LEFT_OUT.has(kind));

  function shown(all) {
    const kinds = FILTERS.find(([id]) => id === filter)[2];
    const wanted = search.value.trim().toLowerCase();
    const words = (it) =>
      `${it.label} ${it.id} ${comp.trackName.get(it.track) ?? ''}`.toLowerCase();
    return all
      .filter((it) => !kinds || kinds.includes(it.kind))
      .filter((it) => !wanted || words(it).includes(wanted))
      .sort((a, b) => a.start - b.start || (a.track ?? -1) - (b.track ?? -1));
  }

  function paint(row, it) {
    putText(row.querySelector('b'), nameOf(it));
    putText(row.querySelector('.muted'), placeOf(comp, it));
    putText(row.querySelector('time'), it.free ? '' : clock(it.start, 1));
  }
  const emptyRows = new Map(); // by kind
  function emptyRow(kind) {
    if (!emptyRows.has(kind)) {
      const row = el(`
        <div class="zz-item" role="option" tabindex="-1">
          ${ic(kindIcon(kind), 15)}
          <span><b class="ellipsis"></b><span class="muted ellipsis"></span></span><time></time>
        </div>`);
      row.dataset.kind = kind;
      emptyRows.set(kind, row);
    }
    return emptyRows.get(kind);
  }
  function rowOf(it) {
    const old = rows.get(it.id);
    if (old?.dataset.kind === it.kind) {
      paint(old, it);
      return old;
    }
    const row = emptyRow(it.kind).cloneNode(true);
    row.dataset.id = it.id;
    paint(row, it);
    return row;
  }

  function mark() {
    for (const [id, row] of rows) row.setAttribute('aria-selected', String(comp.isSelected(id)));
    // The keys reach the list at the picked row, or at the first.
    const at = rows.get(comp.sel) ?? rows.values().next().value;
    for (const row of rows.values()) row.tabIndex = row === at ? 0 : -1;
  }

  function draw() {
    const all = listed();
    const now = shown(all);
    const focused = rowsBox.contains(document.activeElement) && document.activeElement.dataset.id;
    const order = [...rows.keys()].join('\n');
    rows = new Map(now.map((it) => [it.id, rowOf(it)]));
    // Rows that stay where they are are not laid out again.
    if (!now.length || order !== [...rows.keys()].join('\n'))
      rowsBox.replaceChildren(...rows.values());
    if (!now.length) {
      const words = all.length
        ? 'Nothing matches your search.'
        : 'There is nothing in this video yet.';
      rowsBox.append(textEl('p', words, 'pane-note'));
    }
    const total = count(all.length, 'item');
    putText($('.zz-foot', list), now.length < all.length ? `${now.length} of ${total}` : total);
    mark();
    if (focused) rows.get(focused)?.focus({ preventScroll: true });
  }

  function selected() {
    mark();
    if (!rowsBox.contains(document.activeElement)) {
      rows.get(comp.sel)?.scrollIntoView({ block: 'nearest' });
    }
  }
  function changed({ ids, reload }) {
    const items = ids?.map((id) => comp.byId.get(id)).filter(Boolean);
    if (reload || items.some(({ id }) => !rows.has(id))) return draw();
    for (const it of items) paint(rows.get(it.id), it);
    // A new start may be another place in the list.
    const order = shown(listed()).map(({ id }) => id);
    if (order.join('\n') !== [...rows.keys()].join('\n')) draw();
  }

  rowsBox.addEventListener('click', (event) => {
    const id = event.target.closest('.zz-item')?.dataset.id;
    if (!id) return;
    if (event.shiftKey || event.metaKey || event.ctrlKey) comp.toggle(id);
    else comp.select(id, { seek: true });
  });
  rowsBox.addEventListener('keydown', (event) => {
    const way = { ArrowUp: -1, ArrowDown: 1 }[event.key];
    const ids = [...rows.keys()];
    const at = ids.indexOf(event.target.closest('.zz-item')?.dataset.id);
    if (at < 0 || event.metaKey || event.ctrlKey || event.altKey) return;
    if (way || event.key === 'Enter') {
      event.preventDefault();
      const id = ids[at + (way ?? 0)];
      if (!id) return;
      rows.get(id).focus();
      comp.select(id, { seek: true });
    }
  });
  search.addEventListener('input', debounce(draw, PAUSE));
  const ends = [comp.on('select', selected), comp.on('items', changed), afterPicture(comp, draw)];
  return {
    destroy() {
      ends.forEach((end) => end());
      list.remove();
    },
  };
}

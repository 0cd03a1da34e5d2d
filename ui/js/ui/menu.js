import { ic } from '../../icons/icons.js';
import { $$, el, isTab } from '../dom.js';
import { openPopover } from './popover.js';

/** One row of a menu: {label, icon, kbd, disabled, hint, checked} or {sep: true}. */
export function menuRow(item) {
  if (item.sep) return el('<div class="menu-sep" role="separator"></div>');
  const ticked = typeof item.checked === 'boolean';
  const row = el(`
    <button class="menu-item" type="button" role="${ticked ? 'menuitemcheckbox' : 'menuitem'}" tabindex="-1">
      <span class="menu-icon"></span><span class="menu-label"></span><span class="menu-kbd"></span>
    </button>`);
  const icon = ticked ? (item.checked ? 'check' : '') : item.icon;
  if (icon) row.querySelector('.menu-icon').innerHTML = ic(icon, 16);
  row.querySelector('.menu-label').textContent = item.label;
  row.querySelector('.menu-kbd').textContent = item.kbd ?? '';
  if (ticked) row.setAttribute('aria-checked', String(item.checked));
  if (item.danger) row.classList.add('danger');
  // A disabled button shows no tooltip in some browsers, so the row is only marked.
  if (item.disabled) row.setAttribute('aria-disabled', 'true');
  if (item.hint) row.title = item.hint;
  return row;
}

const enabledRows = (box) => $$(':scope > .menu-item:not([aria-disabled="true"])', box);

/** Arrow keys, Home and End among the enabled rows of `box`. */
export function menuKeys(box, event) {
  const rows = enabledRows(box);
  if (!rows.length) return false;
  const at = rows.indexOf(document.activeElement);
  const next = {
    ArrowDown: () => (at + 1) % rows.length,
    ArrowUp: () => (at <= 0 ? rows.length : at) - 1,
    Home: () => 0,
    End: () => rows.length - 1,
  };
  if (!Object.hasOwn(next, event.key)) return false;
  event.preventDefault();
  event.stopPropagation();
  rows[next[event.key]()].focus();
  return true;
}

/** A menu in a popover. Choosing an item closes it, then runs the item. */
export function openMenu(anchor, items, opts = {}) {
  const popover = openPopover(anchor, null, {
    ...opts,
    kind: 'menu',
    className: `menu ${opts.className ?? ''}`,
  });
  const box = popover.el;
  box.setAttribute('role', 'menu');
  for (const item of items) {
    const row = menuRow(item);
    if (!item.sep && !item.disabled) {
      row.addEventListener('click', () => {
        popover.close();
        item.run?.();
      });
      row.addEventListener('pointermove', () => row.focus({ preventScroll: true }));
    }
    box.append(row);
  }
  box.addEventListener('keydown', (event) => {
    if (!menuKeys(box, event) && isTab(event)) {
      event.preventDefault();
      popover.close();
    }
  });
  popover.place();
  (enabledRows(box)[0] ?? box).focus({ preventScroll: true });
  return popover;
}

// A menu at a point of the screen, with flyouts and rows of colours.
import { ic } from '../../icons/icons.js';
import { clamp, el, isTab } from '../dom.js';
import { menuKeys, menuRow } from './menu.js';
import { openPopover } from './popover.js';

const EDGE = 8;

/** Something to hang a popover on where there is no element. */
export const pointAnchor = (x, y) => ({
  isConnected: true,
  getBoundingClientRect: () => new DOMRect(x, y - 4, 0, 0),
  contains: () => false,
  setAttribute: () => {},
});

function swatchRow({ swatches, noneLabel, onNone }, close) {
  const row = el('<div class="menu-swatches" role="group"></div>');
  for (const { name, color, on, run } of swatches) {
    const button = el(
      '<button class="menu-item swatch" type="button" role="menuitemradio"></button>',
    );
    button.style.setProperty('--c', color);
    button.title = name;
    button.setAttribute('aria-label', name);
    button.setAttribute('aria-checked', String(!!on));
    button.addEventListener('click', () => (close(), run()));
    row.append(button);
  }
  const none = menuRow({ label: noneLabel });
  none.addEventListener('click', () => (close(), onNone()));
  return [row, none];
}

/**
 * Items are those of `openMenu`, and besides {title}, {label, sub: [items]} and {label, swatches:
 * [{name, color, on, run}], noneLabel, onNone}. A disabled row shows its `hint` at the right.
 */
export function showMenu(x, y, items, { onClose, className = '' } = {}) {
  const before = document.activeElement;
  const popover = openPopover(pointAnchor(x, y), null, {
    kind: 'menu',
    className: `menu ${className}`,
    onClose() {
      // Back to where the keys were, unless the chosen row has put them elsewhere.
      if (document.activeElement === document.body && before?.isConnected)
        before.focus?.({ preventScroll: true });
      onClose?.();
    },
  });
  const { el: box, close } = popover;
  box.setAttribute('role', 'menu');
  let fly = null; // {row, el}

  function closeFly(focus) {
    if (!fly) return;
    const { row, el: node } = fly;
    fly = null;
    node.remove();
    row.setAttribute('aria-expanded', 'false');
    if (focus) row.focus({ preventScroll: true });
  }

  function openFly(row, item, focus) {
    if (fly?.row !== row) {
      closeFly();
      const node = el('<div class="popover menu fly" role="menu"></div>');
      if (item.swatches) node.append(...swatchRow(item, close));
      else fill(node, item.sub);
      // Inside the menu, so that a press in it is a press in the menu.
      box.append(node);
      fly = { row, el: node };
      row.setAttribute('aria-expanded', 'true');
      const at = row.getBoundingClientRect();
      const { offsetWidth: w, offsetHeight: h } = node;
      const left = at.right + w + 2 > innerWidth - EDGE ? at.left - w - 2 : at.right + 2;
      node.style.left = `${Math.max(EDGE, left)}px`;
      node.style.top = `${clamp(at.top - 5, EDGE, Math.max(EDGE, innerHeight - h - EDGE))}px`;
    }
    if (focus) fly.el.querySelector('.menu-item:not([aria-disabled="true"])')?.focus();
  }

  function fill(into, list) {
    for (const item of list) {
      if (item.title) {
        const title = el('<div class="menu-title"></div>');
        title.textContent = item.title;
        into.append(title);
        continue;
      }
      const hint = item.disabled && item.hint;
      const row = menuRow(hint ? { ...item, kbd: hint, hint: item.tip ?? hint } : item);
      if (item.tip) row.title = item.tip;
      into.append(row);
      if (item.sep) continue;
      row.classList.toggle('hinted', !!hint);
      const more = item.sub || item.swatches;
      if (more) {
        row.querySelector('.menu-kbd').innerHTML = ic('chevron-right', 14);
        row.setAttribute('aria-haspopup', 'menu');
      }
      row.addEventListener('pointermove', () => {
        if (!item.disabled) row.focus({ preventScroll: true });
        if (into !== box) return;
        if (more && !item.disabled) openFly(row, item);
        else closeFly();
      });
      if (item.disabled) continue;
      row.addEventListener('click', () => {
        if (more) return openFly(row, item, true);
        close();
        item.run?.();
      });
      if (more)
        row.addEventListener('keydown', (event) => {
          if (event.key !== 'ArrowRight') return;
          event.preventDefault();
          event.stopPropagation();
          openFly(row, item, true);
        });
    }
  }

  fill(box, items);
  box.addEventListener('keydown', (event) => {
    const inFly = fly?.el.contains(document.activeElement);
    const swatches = inFly && fly.el.querySelector('.menu-swatches');
    if (swatches && ['ArrowLeft', 'ArrowRight'].includes(event.key)) {
      const all = [...swatches.children];
      const at = all.indexOf(document.activeElement) + (event.key === 'ArrowLeft' ? -1 : 1);
      if (all[at]) all[at].focus();
      else closeFly(true);
    } else if (inFly && event.key === 'ArrowLeft') closeFly(true);
    else if (menuKeys(inFly ? fly.el : box, event)) return;
    else if (isTab(event)) close();
    else return;
    event.preventDefault();
    event.stopPropagation();
  });
  popover.place();
  const first = box.querySelector(':scope > .menu-item:not([aria-disabled="true"])');
  (first ?? box).focus({ preventScroll: true });
  return popover;
}

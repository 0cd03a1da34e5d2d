import { clamp, el, esc } from '../dom.js';
import { pushOverlay } from './overlays.js';

const GAP = 6;
const EDGE = 8;
let openOne = null;

/** Closes the open popover or menu. */
export function closePopover() {
  openOne?.close();
}

/**
 * A box beside `anchor` with `content` (an element, or markup of the program's own). One is open at
 * a time. `align` is left, right or center; `above` puts it over the anchor where there is room. `onClose` gets
 * {gaveUp}: whether Escape or a button to cancel has closed it, so that what was typed is not meant.
 */
export function openPopover(
  anchor,
  content,
  { align = 'left', width, className = '', above = false, onClose, kind = 'popover', label } = {},
) {
  closePopover();
  const box = el(`<div class="popover ${esc(className)}" tabindex="-1"></div>`);
  if (label) box.setAttribute('aria-label', label);
  if (width) box.style.width = `${width}px`;
  if (content instanceof Node) box.append(content);
  else if (content) box.innerHTML = content;
  document.getElementById('layer').append(box);

  function place() {
    if (!anchor.isConnected) return;
    const a = anchor.getBoundingClientRect();
    const w = box.offsetWidth;
    const h = box.offsetHeight;
    const left =
      align === 'right' ? a.right - w : align === 'center' ? a.left + (a.width - w) / 2 : a.left;
    const under = a.bottom + GAP;
    const over = a.top - GAP - h;
    const wantsOver = above ? over >= EDGE : under + h > innerHeight - EDGE;
    box.style.left = `${clamp(left, EDGE, Math.max(EDGE, innerWidth - w - EDGE))}px`;
    box.style.top = `${clamp(wantsOver ? over : under, EDGE, Math.max(EDGE, innerHeight - h - EDGE))}px`;
  }

  let open = true;
  const press = (event) => {
    if (!box.contains(event.target) && !anchor.contains(event.target)) close();
  };
  const resize = () => close();
  function close({ gaveUp = false } = {}) {
    if (!open) return;
    open = false;
    if (openOne === popover) openOne = null;
    leaveStack();
    window.removeEventListener('pointerdown', press, true);
    window.removeEventListener('resize', resize);
    const hadFocus = box.contains(document.activeElement);
    box.remove();
    anchor.setAttribute('aria-expanded', 'false');
    if (hadFocus) anchor.focus?.({ preventScroll: true });
    onClose?.({ gaveUp });
  }
  const popover = { el: box, close, place };
  const leaveStack = pushOverlay({ kind, close: () => close({ gaveUp: true }) });
  openOne = popover;
  anchor.setAttribute('aria-expanded', 'true');
  window.addEventListener('pointerdown', press, true);
  window.addEventListener('resize', resize);
  place();
  return popover;
}

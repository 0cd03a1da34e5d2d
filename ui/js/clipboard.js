import { el } from './dom.js';

/** Copies text; where the web view refuses its clipboard, a hidden text area does it. */
export async function copyText(text) {
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    const before = document.activeElement;
    const area = el('<textarea class="sr-only" aria-hidden="true" tabindex="-1"></textarea>');
    area.value = text;
    // Inside the dialog that is open, or its focus would be taken back at once.
    (before?.closest('.modal') ?? document.body).append(area);
    area.select();
    const done = document.execCommand('copy');
    area.remove();
    before?.focus?.({ preventScroll: true });
    return done;
  }
}

const PASTE_TIME = 300; // ms until a press that pastes nothing is over

/**
 * For a key press that pastes while no field has the focus, which web views tell to fields only: hands
 * the text of the clipboard to `take`, or "" when it holds none.
 */
export function catchPaste(take) {
  const before = document.activeElement;
  const area = el('<textarea class="sr-only" aria-hidden="true" tabindex="-1"></textarea>');
  const end = (text) => {
    clearTimeout(timer);
    area.remove();
    before?.focus?.({ preventScroll: true });
    take(text);
  };
  const timer = setTimeout(end, PASTE_TIME, '');
  area.addEventListener('paste', (event) => {
    event.preventDefault();
    end(event.clipboardData?.getData('text/plain') ?? '');
  });
  document.body.append(area);
  area.focus({ preventScroll: true });
}

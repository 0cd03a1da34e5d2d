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

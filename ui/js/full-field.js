// A field that takes no more says so, instead of dropping letters without a word.
import { toast } from './ui.js';

const AGAIN = 4000; // ms

/** Watches every field of the page that has room for a number of characters. */
export function tellFullFields() {
  let told = -Infinity;
  window.addEventListener('beforeinput', ({ target, data, isComposing }) => {
    const { maxLength: most, value, selectionStart: from, selectionEnd: to } = target;
    if (!(most > 0) || !data || isComposing) return;
    if (value.length - (to - from) + data.length <= most) return;
    if (performance.now() - told < AGAIN) return;
    told = performance.now();
    toast(`There is room for ${most} characters here.`, { timeout: AGAIN });
  });
}

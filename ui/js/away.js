// Whoever looks into another window, or into the menu of a text field, comes back to the field and types on. Web views tell
// the field that it was left, and entered anew.
import { isWriting, putWords } from './dom.js';

/**
 * For a field that goes when it is left: then `end()`. As long as the person is only away it stays, and `write()` brings into
 * the film what stands in it so far. Who gives it up gets back its `defaultValue`.
 */
export function whenLeft(field, write, end) {
  field.addEventListener('blur', () => {
    if (document.activeElement !== field) end();
    else if (field.value.trim()) write();
  });
}

let pressed = false; // whether the mouse is
const LET_GO = ['pointerup', 'pointercancel', 'dragend']; // of text that is dragged, the window's web view tells only the last

/**
 * Ends a field whose end draws what stands around it, also what the person has just pressed to leave it: that can be clicked
 * only as long as it is there. `end` may be called twice.
 */
export function endWithClick(end) {
  if (!pressed) return end();
  window.addEventListener('click', end, { capture: true, once: true });
  // The press may become something else.
  for (const name of LET_GO)
    window.addEventListener(name, () => setTimeout(end), { capture: true, once: true });
}

/**
 * Others changed what stands around such a field, which waits for its end. While the person is away, `end()` draws it, and
 * `open()` brings the field back.
 */
export function drawAround(end, open) {
  if (document.hasFocus() || !isWriting()) return;
  const { value, defaultValue, selectionStart, selectionEnd } = document.activeElement;
  end();
  open();
  const field = document.activeElement;
  if (!isWriting(field)) return; // what it named is gone
  const words = field.value;
  if (value !== defaultValue) field.defaultValue = defaultValue;
  field.value = value;
  field.setSelectionRange(selectionStart, selectionEnd);
  if (value.trim()) putWords(field, words);
}

/** A field to which somebody comes back is as it was: fields pick all of their text when they are entered. */
export function keepFields() {
  let left = null; // the field in which the person was before
  const listen = (name, fn) => window.addEventListener(name, fn, true);
  listen('blur', ({ target }) => {
    if (target === window) return;
    left = target === document.activeElement && isWriting(target) ? target : null;
  });
  // A menu that the right button opens keeps its release to itself.
  listen('pointerdown', ({ button }) => (pressed = button === 0));
  for (const name of LET_GO) listen(name, () => (pressed = false));
  for (const name of ['focus', 'focusin'])
    listen(name, (event) => event.target === left && event.stopImmediatePropagation());
}

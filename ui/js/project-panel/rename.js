// A name that becomes a text field.
import { el } from '../dom.js';

/** `done(name)` gets what was typed, or null when the old name stays. Answers {cancel()}. */
export function startRename(place, name, done) {
  const input = el(
    '<input class="input pj-rename" type="text" maxlength="120" aria-label="Name" spellcheck="false" autocomplete="off" />',
  );
  let open = true;
  function end(next) {
    if (!open) return;
    open = false;
    input.blur(); // else the window scrolls to where its cursor was taken away
    done(next !== null && next !== name ? next : null);
  }
  input.value = name;
  place.replaceChildren(input);
  input.addEventListener('keydown', (event) => {
    event.stopPropagation();
    if (event.isComposing) return;
    if (event.key === 'Enter') end(input.value);
    else if (event.key === 'Escape') end(null);
  });
  input.addEventListener('blur', () => end(input.value));
  for (const name of ['click', 'dblclick'])
    input.addEventListener(name, (e) => e.stopPropagation());
  input.focus({ preventScroll: true });
  input.select();
  return {
    cancel() {
      open = false;
    },
  };
}

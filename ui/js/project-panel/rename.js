// A name that becomes a text field.
import { endWithClick, whenLeft } from '../away.js';
import { el } from '../dom.js';

/** `write(name)` is told a new name, and `done()` that the field may go. Answers the function that ends it. */
export function startRename(place, name, { write, done }) {
  const input = el(
    '<input class="input pj-rename" type="text" maxlength="120" aria-label="Name" spellcheck="false" autocomplete="off" />',
  );
  let open = true;
  let written = name;
  function put() {
    if (input.value !== written) write(input.value);
    written = input.value;
  }
  function end() {
    if (!open) return;
    open = false;
    input.blur(); // else the window scrolls to where its cursor was taken away
    put();
    done();
  }
  input.defaultValue = name;
  place.replaceChildren(input);
  input.addEventListener('keydown', (event) => {
    event.stopPropagation();
    if (event.isComposing) return;
    if (event.key === 'Escape') input.value = input.defaultValue;
    if (event.key === 'Enter' || event.key === 'Escape') end();
  });
  whenLeft(input, put, () => {
    put();
    endWithClick(end);
  });
  for (const name of ['click', 'dblclick'])
    input.addEventListener(name, (e) => e.stopPropagation());
  input.focus({ preventScroll: true });
  input.select();
  return end;
}

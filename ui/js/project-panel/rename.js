// A name that becomes a text field.
import { endWithClick, whenLeft } from '../away.js';
import { el } from '../dom.js';

/** `write(name)` is told a new name, and `done()` that the field may go. Answers the function (save) that ends it. */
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
  function end(save) {
    if (!open) return;
    open = false;
    input.blur(); // else the window scrolls to where its cursor was taken away
    if (save) put();
    done();
  }
  input.value = name;
  place.replaceChildren(input);
  input.addEventListener('keydown', (event) => {
    event.stopPropagation();
    if (event.isComposing) return;
    if (event.key === 'Enter') end(true);
    else if (event.key === 'Escape') end(false);
  });
  whenLeft(input, put, () => {
    put();
    endWithClick(() => end(true));
  });
  for (const name of ['click', 'dblclick'])
    input.addEventListener(name, (e) => e.stopPropagation());
  input.focus({ preventScroll: true });
  input.select();
  return end;
}

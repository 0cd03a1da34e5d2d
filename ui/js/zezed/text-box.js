// The box over a text of the picture in which it is typed anew.
import { whenLeft } from '../away.js';
import { el } from '../dom.js';
import { textBoxPlace, textBoxStyle } from './zezed-pick.js';

/**
 * Opens over `rect` of the layer `over`; `look` is the page's computed style, `k` its scale. What was `typed` already
 * takes the place of the `text`. `write(typed)` is told what was typed, and `done()` that the box is gone. Answers
 * {el, close()}.
 */
export function openTextBox(over, { text, typed = '', rect, look, k, write, done }) {
  const box = el(
    '<textarea class="zz-text" rows="1" spellcheck="false" aria-label="Text"></textarea>',
  );
  box.defaultValue = text;
  if (typed) box.value = typed;
  Object.assign(box.style, textBoxStyle(look, k));
  over.append(box);

  // A font that could not be had may need more room for the same line.
  const oneLine = rect.h < 2 * parseFloat(box.style.lineHeight);
  function grow() {
    let { w } = rect;
    if (oneLine) {
      Object.assign(box.style, { whiteSpace: 'pre', width: '0' });
      w = Math.max(w, box.scrollWidth);
      box.style.whiteSpace = '';
    }
    const wide = { ...rect, w, l: rect.l + (rect.w - w) / 2 };
    const { maxHeight, ...place } = textBoxPlace(wide, over.clientWidth, over.clientHeight);
    for (const [name, v] of Object.entries(place)) box.style[name] = `${v}px`;
    box.style.height = 'auto';
    box.style.height = `${Math.min(maxHeight, box.scrollHeight + 3)}px`;
  }
  let open = true;
  function close() {
    if (!open) return;
    open = false;
    const focused = document.activeElement === box;
    box.remove();
    if (focused) over.focus({ preventScroll: true });
    done();
    write(box.value);
  }
  box.addEventListener('input', grow);
  whenLeft(box, () => write(box.value), close);
  // Its keys and presses are its own.
  for (const name of ['keyup', 'pointerdown', 'dblclick']) {
    box.addEventListener(name, (event) => event.stopPropagation());
  }
  box.addEventListener('keydown', (event) => {
    event.stopPropagation();
    if (event.isComposing) return;
    if (event.key === 'Escape') box.value = box.defaultValue;
    if (event.key === 'Enter' || event.key === 'Escape') {
      event.preventDefault();
      close();
    }
  });
  grow();
  box.focus({ preventScroll: true });
  if (!typed) box.select();
  return { el: box, close };
}

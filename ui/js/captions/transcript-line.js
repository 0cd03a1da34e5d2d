// A line of the transcript, and the box in which a word of it is corrected.
import { ic } from '../../icons/icons.js';
import { endWithClick, whenLeft } from '../away.js';
import { el } from '../dom.js';
import { clock } from '../format.js';

/**
 * A line of the transcript. `timeOf(word)` tells when a word is seen, `nodes` gets the button of each word by its
 * id, and `isLast` says that there is no line after it to join it with.
 */
export function drawLine(line, { timeOf, nodes, isLast }) {
  const start = line.group?.start ?? timeOf(line.words[0]);
  const element = el('<div class="trs-line"><time></time><p></p></div>');
  // As the card and the timeline say it: a caption comes a little before its first word.
  element.firstElementChild.textContent =
    start === null ? 'cut' : clock(line.group?.start ?? start);
  const text = element.lastElementChild;
  for (const word of line.words) {
    const button = document.createElement('button');
    button.type = 'button';
    button.className = 'w';
    button.dataset.w = word.id;
    button.textContent = word.text;
    button.classList.toggle('off', !!word.off);
    button.classList.toggle('cut', timeOf(word) === null);
    button.classList.toggle('keyw', !!word.key);
    nodes.set(word.id, button);
    text.append(button, ' ');
  }
  if (line.group && !isLast) {
    const join = el(
      `<button class="ib trs-join" type="button" title="Join with the next line" aria-label="Join with the next line">${ic('link', 13)}</button>`,
    );
    join.dataset.join = line.group.id;
    element.append(join);
  }
  return element;
}

/**
 * Puts a box to type in where a word stands. `write(text)` is told a new word, and `done()` that the box is gone. Answers
 * the function that ends it.
 */
export function typeOver(node, { write, done }) {
  const input = el(
    '<input class="input trs-fix" type="text" aria-label="Word" spellcheck="false" />',
  );
  input.defaultValue = node.textContent;
  const fit = () => (input.style.width = `${Math.max(4, input.value.length + 2)}ch`);
  fit();
  node.replaceWith(input);
  input.scrollIntoView({ block: 'nearest' }); // it is higher than the word
  input.select();
  let open = true;
  let written = input.value;
  function put() {
    const text = input.value.trim().toWellFormed();
    if (!text || text === written) return;
    written = text;
    write(text);
  }
  function end() {
    if (!open) return;
    open = false;
    input.blur(); // else the window scrolls to where its cursor was taken away
    input.replaceWith(node);
    put();
    done();
  }
  input.addEventListener('input', fit);
  whenLeft(input, put, () => {
    put();
    endWithClick(end);
  });
  input.addEventListener('keydown', (event) => {
    event.stopPropagation();
    if (event.isComposing || !['Enter', 'Escape'].includes(event.key)) return;
    event.preventDefault();
    if (event.key === 'Escape') input.value = input.defaultValue;
    end();
  });
  return end;
}

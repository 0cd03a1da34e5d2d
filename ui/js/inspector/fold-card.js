// A card of the inspector that folds, with buttons in its heading.
import { ic } from '../../icons/icons.js';
import { el, putText } from '../dom.js';
import { rowsOnce } from '../panel-kit.js';

/** A small button that only shows a picture. */
export const iconButton = (icon, title, run) => {
  const button = el(`<button class="ib sm" type="button">${ic(icon, 15)}</button>`);
  Object.assign(button, { title, ariaLabel: title });
  button.addEventListener('click', run);
  return button;
};

/**
 * A card that folds; `kept.folded` remembers which ones are, and `rows(body)` writes what stands in it: not
 * before it is open. Answers its {head, body}.
 */
export function foldCard(host, kept, { id, title, summary, rows }) {
  const root = el(`
    <section class="fxc">
      <header><button class="fxc-fold" type="button">${ic('chevron-right', 14)}<b></b><span></span></button></header>
      <div class="sec-body"></div>
    </section>`);
  root.dataset.fx = id;
  const [head, body] = root.children;
  const fold = head.firstElementChild;
  fold.querySelector('b').textContent = title;
  const paint = () => {
    fold.setAttribute('aria-expanded', String(!kept.folded.has(id)));
    body.hidden = kept.folded.has(id);
  };
  fold.addEventListener('click', () => {
    if (!kept.folded.delete(id)) kept.folded.add(id);
    paint();
    if (!body.hidden) fill(true);
  });
  paint();
  host.append(root);
  const line = fold.querySelector('span');
  const fill = rowsOnce(body, rows);
  if (!body.hidden) fill();
  return { head, body, update: () => putText(line, summary?.() ?? '') };
}

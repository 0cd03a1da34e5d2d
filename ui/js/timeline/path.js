// Where one is inside opened sequences, and the way back.
import { ic } from '../../icons/icons.js';
import { el } from '../dom.js';
import { nameOf } from '../sequences.js';

export function createPath(S) {
  const bar = el('<nav class="tl-path" aria-label="Opened sequences"></nav>');
  function draw() {
    const path = S.nestPath;
    bar.hidden = !path.length;
    bar.replaceChildren(
      ...['main', ...path].flatMap((id, depth) => {
        const step = el('<button class="btn sm ghost" type="button"></button>');
        step.textContent = nameOf(S.root, id);
        if (depth === path.length) step.setAttribute('aria-current', 'true');
        step.addEventListener('click', () => S.closeNest(depth));
        return depth ? [el(`<span>${ic('chevron-right', 13)}</span>`), step] : [step];
      }),
    );
  }
  draw();
  return { el: bar, draw };
}

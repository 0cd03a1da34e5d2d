// The Captions tab: every caption of the film in order, to go to and to read through.
import { groups, plainText } from '../captions/caption-edit.js';
import { openTypeCaption } from '../captions/caption-free.js';
import { $, $$, el, esc } from '../dom.js';
import { duration } from '../format.js';

const lineHtml = (group) => `
  <button class="capl" type="button" data-id="${esc(group.id)}">
    <time>${duration(group.start)}</time><span>${esc(plainText(group))}</span>
  </button>`;

/** Answers {el, destroy}. */
export function captionsPanel(S, ctx) {
  const root = el(`
    <div class="txt">
      <button class="btn" type="button" data-do="type">Type a caption</button>
      <div class="capl-list"></div>
    </div>`);
  const list = $('.capl-list', root);
  let drawn = '';

  function paint() {
    const html = groups(S).map(lineHtml).join('') || '<p class="col-hint">No captions yet.</p>';
    if (html !== drawn) list.innerHTML = drawn = html;
    for (const line of $$('.capl', list))
      line.setAttribute('aria-pressed', String(S.isSelected('caption', line.dataset.id)));
  }
  root.addEventListener('click', ({ target }) => {
    const button = target.closest('[data-do]');
    if (button) return openTypeCaption(S, button);
    const line = target.closest('.capl');
    const group = line && groups(S).find(({ id }) => id === line.dataset.id);
    if (!group) return;
    ctx.pause?.();
    S.select('caption', group.id);
    S.seek(group.start + 0.001);
  });
  function picked() {
    paint();
    $('[aria-pressed="true"]', list)?.scrollIntoView({ block: 'nearest' });
  }
  picked();
  const ends = [S.on('change', paint), S.on('select', picked)];
  return {
    el: root,
    destroy() {
      ends.forEach((end) => end());
      root.remove();
    },
  };
}

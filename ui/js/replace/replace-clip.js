// The "Replace clip" box: the picked items get a file of the disk or one of the project.
import { ic } from '../../icons/icons.js';
import { $, $$, el, esc } from '../dom.js';
import { kindOf, lengthOf, mediaPic } from '../project-panel/bin-cards.js';
import { isMissing } from '../project-panel/media-status.js';
import { lazyThumbs } from '../thumbs.js';
import { openDialog, toast } from '../ui.js';
import { W, projectChoices } from './replace-model.js';
import { applyToItems, replaceItemsFromMac, replaceableOf } from './replace-ops.js';

const choice = (id, icon, label, hint) => `
  <button class="rc-choice" type="button" data-from="${id}">
    <span class="rc-icon">${ic(icon, 18)}</span><span><b>${esc(label)}</b><small>${esc(hint)}</small></span>
  </button>`;

/** `list` is what is picked: [{type, id, item}]. */
export function openReplaceClip(S, ctx, list) {
  const items = replaceableOf(list);
  if (!items.length) {
    toast('Select a clip, picture or sound first.');
    return null;
  }
  const lead =
    items.length > 1
      ? `${items.length} items get a new file. Each keeps its place on the timeline and its length, effects and speed.`
      : 'The clip keeps its place on the timeline and its length, effects and speed.';
  const body = el(`
    <div class="rc">
      <p class="modal-text">${esc(lead)}</p>
      ${choice('mac', 'file-plus', W.fromComputer, W.fromMacHint)}
      ${choice('project', 'folder', W.fromProject, W.fromProjectHint)}
      <div class="rc-files" hidden>
        <label class="search">${ic('search', 15)}<input class="input" type="search"
          placeholder="${esc(W.searchPlaceholder)}" aria-label="${esc(W.searchPlaceholder)}" spellcheck="false" /></label>
        <div class="rc-list" role="listbox" aria-label="${esc(W.fromProject)}"></div>
      </div>
    </div>`);
  const field = $('input', body);
  const room = $('.rc-list', body);
  const thumbs = lazyThumbs(S.id, room);
  let chosen = '';

  function use() {
    const media = S.media(chosen);
    if (!media) return false;
    dialog.close();
    applyToItems(S, ctx, items, media);
    return true;
  }
  const dialog = openDialog({
    title: W.replaceTitle,
    body,
    width: 440,
    buttons: [
      { label: 'Cancel' },
      { label: W.useFile, kind: 'primary', disabled: true, keepOpen: true, onClick: use },
    ],
  });
  const button = dialog.buttons[1];
  button.hidden = true;

  function paint() {
    const files = projectChoices(S.root.media, items, field.value);
    if (!files.some(({ id }) => id === chosen)) chosen = '';
    room.innerHTML =
      files
        .map((media) => {
          const facts = media.kind === 'image' ? 'Picture' : lengthOf(media) || kindOf(media).label;
          return `
            <button class="rc-row" type="button" role="option" data-id="${esc(media.id)}" aria-selected="${media.id === chosen}">
              <span class="bc-pic">${mediaPic(media)}</span><span class="ellipsis">${esc(media.name)}</span>
              <small class="muted">${esc(facts)}${isMissing(media.id) ? ' · missing' : ''}</small>
            </button>`;
        })
        .join('') ||
      `<p class="pj-none muted">${esc(field.value.trim() ? W.noMatch : W.noFit)}</p>`;
    thumbs.watch(room);
    button.disabled = !chosen;
  }

  body.addEventListener('click', ({ target }) => {
    const from = target.closest('[data-from]')?.dataset.from;
    const id = target.closest('[data-id]')?.dataset.id;
    if (from === 'mac') {
      dialog.close();
      replaceItemsFromMac(S, ctx, items);
    } else if (from) {
      $('.rc-files', body).hidden = false;
      button.hidden = false;
      paint();
      field.focus();
    } else if (id) {
      chosen = id;
      button.disabled = false;
      for (const row of $$('.rc-row', room))
        row.setAttribute('aria-selected', String(row.dataset.id === id));
    }
  });
  room.addEventListener('dblclick', ({ target }) => target.closest('[data-id]') && use());
  field.addEventListener('input', paint);
  dialog.done.then(thumbs.stop);
  return dialog;
}

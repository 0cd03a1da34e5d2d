// The note that an assistant can make a composition editable, and the sentence that asks for it.
import { $, el, textEl } from '../dom.js';
import { getSetting, setSetting } from '../settings.js';
import { openDialog, toast } from '../ui.js';
import { WORDS, askSentence, noteHidden, noteKey } from './zezed-editable-model.js';

const button = (words, kind, tip = '') => {
  const node = textEl('button', words, `btn sm ${kind}`);
  node.type = 'button';
  node.title = tip;
  return node;
};

/** The dialog with the sentence; `onHide()` when the note shall not come again. */
export function openEditableBox(comp, { onHide } = {}) {
  const body = el(`
    <div class="zz-ask">
      <p class="modal-text"></p>
      <ol><li></li><li></li></ol>
      <p class="zz-sentence selectable" tabindex="0"></p>
      <div class="zz-row"></div>
      <label class="check"><input type="checkbox" /><span></span></label>
    </div>`);
  $('.modal-text', body).textContent = WORDS.intro;
  const [connect, give] = body.querySelectorAll('li');
  connect.textContent = WORDS.connect;
  give.textContent = WORDS.give;
  const sentence = $('.zz-sentence', body);
  sentence.textContent = askSentence(comp);
  $('.check span', body).textContent = WORDS.hideHere;

  const copy = button('Copy', 'primary');
  copy.addEventListener('click', async () => {
    try {
      await navigator.clipboard.writeText(sentence.textContent);
      toast(WORDS.copied, { kind: 'ok' });
    } catch {
      getSelection().selectAllChildren(sentence);
      toast(WORDS.notCopied);
    }
  });
  const settings = button(WORDS.settings, 'ghost');
  $('.zz-row', body).append(copy, settings);
  const dialog = openDialog({
    title: WORDS.title,
    body,
    width: 440,
    buttons: [{ label: 'Close' }],
  });
  settings.addEventListener('click', async () => {
    dialog.close();
    (await import('../settings/settings-window.js')).openSettings('llm');
  });
  dialog.done.then(() => {
    if (!$('input', body).checked) return;
    setSetting(noteKey(comp.id), true);
    onHide?.();
  });
  return dialog;
}

/** The note at the top of `host`; null when it was hidden for this composition. */
export function mountEditableNote(host, comp) {
  if (noteHidden(getSetting, comp.id)) return null;
  const note = el('<div class="zz-editable" role="status"><p></p><div class="zz-row"></div></div>');
  $('p', note).textContent = WORDS.note;
  const open = button(WORDS.open, 'tint', WORDS.openTip);
  const hide = button(WORDS.hide, 'ghost', WORDS.hideTip);
  $('.zz-row', note).append(open, hide);
  const destroy = () => note.remove();
  open.addEventListener('click', () => openEditableBox(comp, { onHide: destroy }));
  hide.addEventListener('click', () => {
    setSetting(noteKey(comp.id), true);
    destroy();
  });
  host.prepend(note);
  return { el: note, destroy };
}

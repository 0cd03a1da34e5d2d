// The line over the picture that tells how the prepared copies of see-through videos come along.
import { api } from '../api.js';
import { el, textEl } from '../dom.js';
import { toolButton } from '../preview/player-tools.js';
import { createPreviewWatch, previewStep } from './zezed-preview.js';

const ASK = { again: 1000, failed: 3000 }; // ms until the program is asked again

/** `reload()` is called when new copies can be seen. Answers a function that ends it. */
export function followCopies(comp, line, reload) {
  const watch = createPreviewWatch(comp.preview);
  let asking = 0;
  let hidden = ''; // the note that the person has closed

  function show(now) {
    const { note, reload: fresh, again } = previewStep(watch, now);
    line.hidden = !note || note.text === hidden;
    line.className = `zz-note ${note?.kind ?? ''}`;
    line.replaceChildren(textEl('span', note?.text ?? ''));
    if (note?.kind === 'err') {
      const close = el(toolButton('', 'x', 'Hide this note', 14));
      close.addEventListener('click', () => {
        hidden = note.text;
        line.hidden = true;
      });
      line.append(close);
    }
    if (fresh) reload();
    clearTimeout(asking);
    if (again) asking = setTimeout(ask, ASK.again);
  }
  async function ask() {
    try {
      show(await api('hf.previewStatus', { id: comp.id }));
    } catch {
      asking = setTimeout(ask, ASK.failed);
    }
  }

  const end = comp.on('preview', show);
  show(comp.preview);
  return () => {
    end();
    clearTimeout(asking);
  };
}

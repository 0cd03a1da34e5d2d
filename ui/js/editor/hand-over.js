// "Hand over to an AI assistant": a copy of the project as a composition.
import { api } from '../api.js';
import { $, cutText, el } from '../dom.js';
import { trackJob } from '../jobs.js';
import { openDialog, toast } from '../ui.js';

const NAME_MAX = 80;
const FAILED = 'The copy could not be made.';

/** Follows the job, which can take minutes and does not mind further edits. */
async function follow(job) {
  try {
    const { id } = await trackJob(job, { title: 'Making the copy…' });
    toast('The copy is ready.', {
      kind: 'ok',
      timeout: 12000,
      action: { label: 'Open it', run: () => (location.hash = `#/c/${encodeURIComponent(id)}`) },
    });
  } catch (error) {
    if (!error.cancelled) toast(error.message || FAILED, { kind: 'err' });
  }
}

export function handOver(S) {
  const body = el(`
    <div class="pop-form">
      <p class="modal-text">The assistant gets a copy of this video as a composition. Your project stays as it is.</p>
      <label class="field"><span>Name of the copy</span>
        <input class="input" type="text" maxlength="${NAME_MAX}" data-autofocus spellcheck="false" autocomplete="off" /></label>
      <p class="banner err" role="alert" hidden></p>
    </div>`);
  const input = $('input', body);
  const problem = $('.banner', body);
  input.value = cutText(S.root.name, NAME_MAX);

  async function make(button, dialog) {
    problem.hidden = true;
    dialog.lock(true);
    button.disabled = true;
    try {
      await S.flush();
      if (S.unsaved) {
        throw new Error(`Your project could not be saved first. ${S.saveError}`.trim());
      }
      const name = input.value.trim() || S.root.name;
      const { job } = await api('project.toComposition', { projectId: S.id, name });
      dialog.lock(false);
      dialog.close();
      follow(job);
    } catch (error) {
      problem.textContent = error.message || FAILED;
      problem.hidden = false;
      button.disabled = false;
      dialog.lock(false);
    }
    return false;
  }

  return openDialog({
    title: 'Hand over to an AI assistant',
    body,
    buttons: [{ label: 'Cancel' }, { label: 'Make the copy', kind: 'primary', onClick: make }],
  });
}

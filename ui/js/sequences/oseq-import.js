// The one sequence that the "Open other sequence" box brings in at a time, and how that is stopped.
import { el } from '../dom.js';
import { openDialog } from '../ui.js';
import { bringIn } from './oseq-flow.js';
import { WORDS, alreadyText } from './oseq-model.js';

function askAlready({ name, project }) {
  const body = el('<p class="modal-text"></p>');
  body.textContent = `${alreadyText(name, project)} You can go to that copy, or bring in a fresh one next to it.`;
  return openDialog({
    title: WORDS.alreadyTitle,
    body,
    width: 440,
    buttons: [
      { label: 'Cancel' },
      { label: WORDS.alreadyFresh, value: 'fresh' },
      { label: WORDS.alreadyGo, kind: 'primary', value: 'go' },
    ],
  }).done;
}

/**
 * `env` is what the box hands to `bringIn`. `on`: isOpen() tells whether somebody still waits in the box,
 * started() when the program works on it, progress(job), and ended(result, action), which only an open box
 * is told. Answers {busy, start(action), stop()}.
 */
export function createImport(S, env, on) {
  let busy = false;
  let job = null; // its id while the program works on it

  function stop() {
    if (job) env.api('jobs.cancel', { id: job }).catch(() => {});
  }

  async function start(action) {
    busy = true;
    const src = { projectId: action.id, projectName: action.project, sequenceId: action.sequence };
    const result = await bringIn(S, src, {
      ...env,
      askAlready,
      onJob(id) {
        job = id;
        if (on.isOpen()) on.started();
        else stop(); // closed between the click and the answer
      },
      onProgress: on.progress,
      wanted: on.isOpen,
    });
    busy = false;
    job = null;
    if (on.isOpen()) on.ended(result, action);
  }

  return {
    get busy() {
      return busy;
    },
    start,
    stop,
  };
}

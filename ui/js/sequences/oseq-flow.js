// Bringing a sequence of another project into this one; what touches the page is handed in.
import { WORDS, doneText, findImported, mergeNotes } from './oseq-model.js';

const LABEL = 'Open other sequence';

/**
 * `src` is {projectId, projectName, sequenceId}. `deps` gives api, track(job, opts), toast, M (the
 * model), show(id), askAlready({id, name, project}) → "go", "fresh" or nothing, onJob(id),
 * onProgress(job) and wanted() → whether anybody still waits. Answers {status: "done" | "went" |
 * "cancelled" | "error", …}.
 */
export async function bringIn(S, src, deps, { fresh = false } = {}) {
  const { projectId, projectName, sequenceId } = src;
  const failed = (message) => ({ status: 'error', message: message || WORDS.nothingBack });
  const known = !fresh && findImported(S.root, projectId, sequenceId);
  if (known) {
    const answer = await deps.askAlready({ ...known, project: projectName });
    if (answer === 'go') {
      deps.show(known.id);
      return { status: 'went', id: known.id };
    }
    if (answer !== 'fresh') return { status: 'cancelled' };
  }
  if (!deps.M.addImportedSequence)
    return failed('This version of Ovrel can not bring in sequences yet.');

  let result;
  try {
    const args = { projectId: S.id, from: projectId, sequence: sequenceId };
    const { job } = await deps.api('sequence.import', args);
    deps.onJob(job);
    result = await deps.track(job, { quiet: true, onProgress: deps.onProgress });
  } catch (error) {
    return error.cancelled ? { status: 'cancelled' } : failed(error.message);
  }
  if (!deps.wanted()) return { status: 'cancelled' };
  const payload = result?.payload;
  if (!payload || typeof payload !== 'object') return failed();

  let made = null;
  try {
    // The model adds it to the main project, whichever sequence is open.
    S.edit(LABEL, (project) => (made = deps.M.addImportedSequence(project, payload)));
  } catch (error) {
    return failed(error.message);
  }
  if (!made?.id) return failed();
  deps.show(made.id);
  const notes = mergeNotes(payload.notes, made.notes);
  deps.toast(doneText(made.name, projectName, notes), {
    kind: 'ok',
    timeout: notes.length ? 14000 : 8000,
  });
  return { status: 'done', id: made.id, name: made.name, notes };
}

// Removing one background after the other, as work for the queue of copies.
import { wantedGroups } from './groups.js';
import { WORDS } from './words.js';

const BUSY = /already being removed/i;
const NOT_ON_DISK = /Nothing on the timeline uses Remove background/i;
const BUSY_MAX = 200;
const BUSY_WAIT = 3000;

/**
 * What Remove background needs made in a project. `deps`: flush() → whether the project is saved,
 * status({mediaId, kind}) and prepare(…) of the program, apply(media, kind, copies), sleep(ms), and
 * failed(kind, message), which is told of failures.
 */
export const cutoutWork = (project, deps) =>
  wantedGroups(project).map((group) => ({
    ...group,
    type: 'cutout',
    label: WORDS.chip,
    unfinished: WORDS.unfinished,
    make: (steps) =>
      make(group, steps, deps).catch((error) => {
        deps.failed(group.kind, error.message);
        throw error;
      }),
  }));

async function make({ media, kind }, { goOn, phase, follow, wanted }, deps) {
  const ask = { mediaId: media, kind };
  const finish = (answer) => deps.apply(media, kind, answer?.copies ?? []);
  const save = async () => {
    if (!(await deps.flush())) throw new Error(WORDS.notSaved);
    goOn();
  };
  await save();
  let busy = 0;
  let savedAgain = false;
  while (wanted()) {
    phase('asking');
    const status = await deps.status(ask);
    goOn();
    if (status.state === 'ready') return finish(status);
    let { job } = status;
    if (status.state !== 'making') {
      try {
        const answer = await deps.prepare(ask);
        if (answer.ready) return finish(answer);
        job = answer.job ?? answer.jobId;
      } catch (error) {
        if (BUSY.test(error.message) && ++busy <= BUSY_MAX) {
          phase('waiting');
          await deps.sleep(BUSY_WAIT);
          goOn();
          continue;
        }
        if (NOT_ON_DISK.test(error.message) && !savedAgain) {
          savedAgain = true;
          await save();
          continue;
        }
        throw error;
      }
    }
    if (!job) throw new Error(WORDS.unfinished);
    // Copies that are made anew are gone until then.
    deps.apply(media, kind, status.copies ?? []);
    return finish(await follow(job));
  }
}

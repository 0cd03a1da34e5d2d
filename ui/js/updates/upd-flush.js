export const BEFORE_RESTART = 'ovr-before-restart';
const FAILED = 'Your work could not be saved first, so the app did not restart. Please try again.';

/**
 * Asks everything to save and waits for it. Listeners of the event add promises to `detail.wait`;
 * `extra` are functions to run as well. Fails with the sentence of what could not be saved.
 */
export async function flushBeforeRestart(target = globalThis.window, extra = []) {
  const wait = [];
  target?.dispatchEvent?.(new CustomEvent(BEFORE_RESTART, { detail: { wait } }));
  const work = [...wait, ...extra.map(async (run) => run())];
  const failed = (await Promise.allSettled(work)).find(({ status }) => status === 'rejected');
  if (failed) throw new Error(failed.reason?.message || FAILED);
}

// The one way to install an update from the page: the work is saved first.
import { updateInstall } from '../api.js';
import { readyToLeave } from '../editor/leave.js';

/** Fails, and restarts nothing, when something could not be saved. `restarting` comes in between. */
export async function saveAndInstall(restarting = () => {}) {
  await readyToLeave();
  restarting();
  return updateInstall();
}

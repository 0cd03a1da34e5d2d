// Says in one line what a tab will hold that is not built yet.
import { el } from '../dom.js';

/** "Effects are not available yet in this version of Ovrel." */
export const notYet = (what) => `${what} not available yet in this version of Ovrel.`;

/** `instead` tells where the same can be done meanwhile. */
export function createPending(host, what, instead = '') {
  const line = el('<p class="pane-note"></p>');
  line.textContent = `${notYet(what)} ${instead}`;
  host.append(line);
  return { destroy() {} };
}

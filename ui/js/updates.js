/** Draws the "Updates" page into `page`; answers {stop, ready}. */
export function mountUpdates() {
  throw new Error('Updates are not available yet in this version of Ovrel.');
}

import { el } from '../dom.js';

/** Draws the "Updates" page into `page`. */
export function mountUpdates(page) {
  page.append(
    el('<h2>Updates</h2>'),
    el('<p class="set-lead">Updates are not available yet in this version of Ovrel.</p>'),
  );
}

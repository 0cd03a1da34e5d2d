// The line that says that files are not where they were, and finds them again.
import { ic } from '../../icons/icons.js';
import { esc } from '../dom.js';
import { missingText } from '../replace/replace-model.js';
import { locateAll } from '../replace/replace-ops.js';
import { missingCount, refreshMissing } from './media-status.js';

const lineHtml = (n) =>
  n
    ? `${ic('alert-triangle', 15)}<span>${esc(missingText(n))} · </span><button type="button"
        title="Pick a file for the first missing one. The folder of that file is searched for the others.">Locate…</button>`
    : '';

/** Keeps `line` right and calls `changed` when other files are missing, until what it answers is called. */
export function followMissing(S, ctx, line, changed) {
  function paint() {
    line.hidden = !missingCount();
    line.innerHTML = lineHtml(missingCount());
  }
  const look = () => refreshMissing(S);
  const status = () => {
    paint();
    changed();
  };
  line.addEventListener('click', ({ target }) => {
    if (target.closest('button')) locateAll(S, ctx);
  });
  window.addEventListener('focus', look);
  window.addEventListener('ovr-media-status', status);
  paint();
  look();
  return () => {
    window.removeEventListener('focus', look);
    window.removeEventListener('ovr-media-status', status);
  };
}

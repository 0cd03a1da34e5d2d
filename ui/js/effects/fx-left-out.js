// The dialog that tells which copied effects an item could not take.
import { el, textEl } from '../dom.js';
import { openDialog } from '../ui.js';

const MOST = 8; // names told before "and 3 more"

/** `groups` are those of `summarizePaste`. */
export function showLeftOut(groups) {
  const body = el('<div class="fxd"></div>');
  for (const { why, parts, items } of groups) {
    const names = items.slice(0, MOST).join(', ');
    const more = items.length > MOST ? ` and ${items.length - MOST} more` : '';
    const group = el('<section></section>');
    group.append(textEl('p', why));
    if (parts.length) group.append(textEl('p', `Left out: ${parts.join(', ')}`, 'muted'));
    group.append(textEl('p', names + more, 'muted'));
    body.append(group);
  }
  openDialog({ title: 'What did not fit', body, buttons: [{ label: 'OK', kind: 'primary' }] });
}

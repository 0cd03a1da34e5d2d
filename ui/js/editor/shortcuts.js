// The list of keyboard shortcuts.
import { el, textEl } from '../dom.js';
import { SHORTCUTS, capsOf } from '../keys.js';
import { openDialog } from '../ui.js';

function keys(combos) {
  const cell = el('<span class="sc-keys"></span>');
  for (const combo of combos) {
    const press = el('<span class="sc-press"></span>');
    for (const part of combo.split(' ')) {
      for (const cap of capsOf(part)) {
        const key = el('<kbd class="kbd"></kbd>');
        key.textContent = cap;
        press.append(key);
      }
    }
    cell.append(press);
  }
  return cell;
}

/** `shortcuts` are like those of the editor; `words` tell what no key does. */
export function openShortcuts(shortcuts = SHORTCUTS) {
  const list = el('<div class="shortcuts"></div>');
  for (const { label, keys: combos = {}, note = [], words } of shortcuts) {
    const row = el('<div class="sc-row"><span class="sc-label"></span></div>');
    row.firstChild.textContent = label;
    row.append(words ? textEl('span', words, 'muted') : keys([...Object.keys(combos), ...note]));
    list.append(row);
  }
  return openDialog({ title: 'Keyboard shortcuts', body: list, width: 920 });
}

// The dialogs of copied effects: what to paste, and the saved styles.
import { ic } from '../../icons/icons.js';
import { $$, el, textEl } from '../dom.js';
import { openDialog, toast } from '../ui.js';
import * as held from './fx-clipboard.js';
import { applySet, removePresetFlow, renamePresetFlow } from './fx-ops.js';
import { onPresetsChange, savedPresets } from './fx-presets.js';

/** Asks which of the copied effects go onto the items. */
export async function choosePaste(S, targets) {
  const copied = held.describe();
  if (!copied) return toast(held.HINT.copyFirstToast);
  if (!targets.length) return toast(held.HINT.pickItem);
  const onto = targets.length > 1 ? ` onto ${held.itemCount(targets.length)}` : '';
  const body = el('<div class="fxd"></div>');
  body.append(textEl('p', `Copied from "${copied.name}". Tick what to paste${onto}.`));
  const ticked = held.defaultTicks(copied.parts);
  for (const { key, label, summary } of copied.parts) {
    const row = el('<label class="fxd-part"><input type="checkbox" /><span></span></label>');
    const [box, words] = row.children;
    box.value = key;
    box.checked = ticked.includes(key);
    words.append(textEl('b', label), textEl('small', summary));
    if (held.partNote(key)) words.append(textEl('small', held.partNote(key)));
    body.append(row);
  }
  const chosen = () => $$('input:checked', body).map(({ value }) => value);
  const dialog = openDialog({
    title: 'Choose what to paste',
    body,
    buttons: [{ label: 'Cancel' }, { label: 'Paste', kind: 'primary', value: true }],
  });
  const paint = () => (dialog.buttons[1].disabled = !chosen().length);
  body.addEventListener('change', paint);
  paint();
  if (await dialog.done) applySet(S, held.get(), targets, { parts: chosen() });
}

/** The saved styles in a list, each with a new name and away. */
export function managePresets() {
  const body = el('<div class="fxd"></div>');
  const button = (icon, label, run) => {
    const node = el(`<button class="ib" type="button">${ic(icon, 16)}</button>`);
    Object.assign(node, { title: label, ariaLabel: label });
    node.addEventListener('click', run);
    return node;
  };
  function fill() {
    const presets = savedPresets();
    body.replaceChildren(
      ...presets.map((preset) => {
        const row = el('<div class="fxd-preset"><div></div></div>');
        const about = `${held.kindWord(preset.from)} · ${held.partsLine(preset.set)}`;
        row.firstChild.append(textEl('b', preset.name), textEl('small', about));
        row.append(
          button('pencil', `Rename "${preset.name}"`, () => renamePresetFlow(preset)),
          button('trash', `Remove "${preset.name}"`, () => removePresetFlow(preset)),
        );
        return row;
      }),
    );
    if (!presets.length)
      body.append(
        textEl('p', 'No presets yet. Right-click an item and choose "Save as preset…".', 'muted'),
      );
  }
  fill();
  const stop = onPresetsChange(fill);
  openDialog({ title: 'My presets', body, buttons: [{ label: 'Done' }] }).done.then(stop);
}

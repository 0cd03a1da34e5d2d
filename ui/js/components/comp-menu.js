// The component part of the right-click menu of items on the timeline.
import { compState } from '../../stage/model/comp-values.js';
import { canPaste, paste } from '../items/clipboards.js';
import { expectUpdates, libraryState, saveFlow, updateFlow } from './comp-lib.js';
import { LW, menuRows } from './comp-lib-model.js';
import { KEYS, copy, duplicate, heldCopy, pasteSettings, separate } from './comp-ops.js';
import { WORDS } from './words.js';

const LIST_AGE = 30; // seconds for which the library is not read again

const row = (label, icon, run, why = '', kbd = '') => ({
  label,
  icon,
  run,
  kbd,
  disabled: !!why,
  hint: why,
});

/** The rows for the picked items {type, id, item}, all of them components. */
export function compMenuRows(S, items) {
  // The list was read with the project; a version that was saved since then is known the next time.
  expectUpdates(S.project, LIST_AGE);
  const { save, settings, update } = menuRows(S.project, items, heldCopy(), libraryState().answer);
  const broken = items.some(({ item }) => !compState(S.project, item.def).ok);
  const alone = items.length !== 1 ? WORDS.pickOne : broken ? WORDS.hasProblem : '';
  const rows = [
    row(WORDS.copy, 'copy', () => copy(S), '', KEYS.copy),
    row(WORDS.paste, 'clipboard', () => paste(S), canPaste() ? '' : WORDS.copyFirst, KEYS.paste),
    row(WORDS.duplicate, 'copy-plus', () => duplicate(S)),
    row(WORDS.separate, 'unlink', () => separate(S), alone),
    { sep: true },
    row(LW.menu.save, 'bookmark', () => saveFlow(S), save.hint),
    row(LW.menu.pasteSettings, 'clipboard', () => pasteSettings(S), settings.hint),
  ];
  if (update.show) rows.push(row(LW.update.label, 'refresh', () => updateFlow(S)));
  return rows;
}

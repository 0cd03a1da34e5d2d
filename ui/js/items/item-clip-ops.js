// The clipboard of timeline items. It lives as long as the page, so it survives switching sequences.
import { roundMs } from '../../stage/model/numbers.js';
import { count } from '../format.js';
import { keysText } from '../keys.js';
import { step } from '../ops/step.js';
import { toast } from '../ui.js';
import { copyPayload, countOf, pasteItems, seqOf } from './item-clip.js';

let held = null;
let time = 0;

export const KEYS = { copy: keysText('copy'), paste: keysText('paste') };
export const hasClipboard = () => !!held;
/** When it was filled, to tell which of several clipboards is the latest. */
export const copiedAt = () => time;
export const heldCopy = () => held;
export const heldFrom = () => held?.from ?? '';
export const canCopy = (S) => S.selection.some(({ type }) => type !== 'caption');

const items = (n) => count(n, 'item');

export function copy(S) {
  const payload = copyPayload(S.project, S.selection, S.id, seqOf(S.nestPath));
  if (!payload) {
    toast('Pick something on the timeline first.');
    return false;
  }
  held = payload;
  time = Date.now();
  toast(`Copied ${items(countOf(held))}.`, { timeout: 2500 });
  return true;
}

/** Pastes at the playhead. */
export function paste(S) {
  let made = null;
  const at = roundMs(S.time);
  const change = (project) => (made = pasteItems(project, held, at, { projectId: S.id }));
  if (!step(S, 'Paste', change)) return false;
  S.selectMany(made.ids);
  for (const note of made.notes) toast(note);
  toast(`Pasted ${items(made.ids.length)}.`, { timeout: 2500 });
  S.emit(
    'reveal',
    made.ids.map(({ id }) => id),
  );
  return true;
}

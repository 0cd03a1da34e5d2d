import { lookup } from '../adv/items.js';
import { M } from '../stage-api.js';
import { toast } from '../ui.js';
import { step } from './step.js';

function pick(S, id) {
  const found = lookup(S.project, id);
  if (found) S.select(found.type, id);
}

/** Puts the picked items into a new sequence, which takes their place. */
export function nestSelection(S, items) {
  const ids = items.filter(({ type }) => type !== 'caption').map(({ id }) => id);
  if (!ids.length) {
    toast('Select the items to put in a sequence.');
    return null;
  }
  let made = null;
  const { width, height, fps } = S.project.canvas;
  const done = step(S, 'Nest into a new sequence', (project) => {
    made = M.nestItems(project, ids, '', { width, height, fps });
  });
  if (!done) return null;
  pick(S, made.id);
  const note = M.silentNote(S.project, made);
  if (note) toast(note);
  return made;
}

/** Puts what a sequence shows back in its place. */
export function unNestItem(S, id) {
  const nest = lookup(S.project, id)?.item.nest;
  const name = nest && S.root.nests?.[nest]?.name;
  const own = nest && M.sequenceCanvas(S.root, nest);
  const here = S.project.canvas;
  let ids = [];
  if (!step(S, 'Take apart', (project) => (ids = M.unNest(project, id)))) return false;
  S.selectMany(ids.map((one) => lookup(S.project, one)).filter(Boolean));
  const what = name ? `"${name}"` : 'The sequence';
  const fitted =
    own && (own.width !== here.width || own.height !== here.height)
      ? ` Its frame was ${own.width}×${own.height}, so the items were fitted to this ${here.width}×${here.height} frame.`
      : '';
  toast(`Taken apart. ${what} is still in the Project panel.${fitted}`);
  return true;
}

/** Places a sequence at `at`, on `where.track` or a new layer (`where.newLayer`). */
export function placeSequenceAt(S, seqId, at, where = {}, { taken = false } = {}) {
  let made = null;
  const done = step(S, 'Add sequence', (project) => {
    const layer = where.newLayer ? M.addTrack(project, 'video', where.newLayer).id : where.track;
    const track = layer ?? S.trackOf('clip');
    made = M.placeSequence(project, seqId, { start: Math.max(0, at), track });
  });
  if (!done) return null;
  S.activeTrack = made.track ?? S.trackOf('clip');
  pick(S, made.id);
  if (taken) toast('A new layer was added because that spot was taken.');
  return made;
}

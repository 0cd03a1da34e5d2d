// The operation that copies the effects of one item onto others.
import { copyEffects, effectPartsOf, PART_KEYS, pasteEffects } from '../effectset.js';
import * as M from '../model.js';
import { isPlain } from '../model/numbers.js';
import { fail, itemFor, op } from './args.js';

const CAPTIONS = 'captions';
const NEXT =
  'Remove background was pasted: the app makes the see-through copies (cutout_prepare for each file, then job_wait).';

/** What the effect set calls it: all captions share one look. */
function refOf(project, id) {
  if (id === CAPTIONS) return { type: 'caption', id: CAPTIONS };
  return { type: M.findItem(project, id)?.type ?? 'clip', id };
}

const named = (entries) =>
  entries.map(({ type, id, ...rest }) => ({ id: type === 'caption' ? CAPTIONS : id, ...rest }));

function paste(project, a) {
  const parts = a.parts ?? undefined;
  if (parts && !(Array.isArray(parts) && parts.every((key) => PART_KEYS.includes(key))))
    fail(`"parts" is a list of: ${PART_KEYS.join(', ')}.`);
  const to = [a.to ?? []].flat().map((ref) => (isPlain(ref) ? ref.id : ref));
  if (!to.length)
    fail('Give "to": a list of item ids (or "captions" for the look of all captions).');
  if (a.from !== CAPTIONS) itemFor(project, a.from);
  const from = refOf(project, a.from);
  const set = copyEffects(project, from.type, from.id, { parts });
  if (!set)
    fail(
      parts ? 'That item has none of those parts to copy.' : 'That item has no effects to copy.',
    );
  const done = pasteEffects(
    project,
    set,
    to.map((id) => refOf(project, id)),
    { parts },
  );
  return {
    from: a.from,
    parts: Object.keys(set.parts),
    changed: done.changed,
    applied: named(done.applied),
    skipped: named(done.skipped),
    needsCutout: named(done.needsCutout),
    ...(done.needsCutout.length && { next: NEXT }),
  };
}

export const pasteOps = { 'paste-effects': op('from to parts', paste) };

/** What the description of a project does not name among the parts: every item has them. */
const ALWAYS = ['style', 'motion', 'shape'];

/** The keys of the parts that can be copied from an item. */
export const effectKeysOf = (project, type, id) =>
  effectPartsOf(project, type, id)
    .map(({ key }) => key)
    .filter((key) => !ALWAYS.includes(key));

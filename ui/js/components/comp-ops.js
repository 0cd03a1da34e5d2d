// What a person does with the picked components: copying, pasting, duplicating, separating, and
// choosing a picture for one of their parts.
import { compDefs, putCompDef, separateComp } from '../../stage/compitems.js';
import { compState } from '../../stage/model/comp-values.js';
import { roundMs } from '../../stage/model/numbers.js';
import { refuse } from '../../stage/model/refuse.js';
import { api } from '../api.js';
import { lookup } from '../adv.js';
import { step } from '../ops/step.js';
import { toast } from '../ui.js';
import { flushQuietly } from './comp-lib.js';
import {
  applyPasteSettings,
  pasteImported,
  pastePlan,
  planPasteSettings,
  settingsDoneText,
} from './comp-lib-model.js';
import { applyRow, pictureGroups, pictureTarget } from './card-rules.js';
import { copyPayload, duplicateComps, pasteComps } from './copy-rules.js';
import { KEYS, WORDS } from './words.js';

export { KEYS };

const STRUCT = { src: 'insp-struct' };
const SHORT = { timeout: 2500 };

let held = null;
let time = 0;

export const hasClipboard = () => !!held;
export const heldCopy = () => structuredClone(held);
/** When it was filled, to tell which of several clipboards is the latest. */
export const copiedAt = () => time;

export const pickedComps = (S) => S.selection.filter(({ type }) => type === 'comp');
const refsOf = (S, ids) => ids.map((id) => lookup(S.project, id)).filter(Boolean);

/** Fills the clipboard without a word; answers how many components were picked. */
export function hold(S, now = Date.now()) {
  const payload = copyPayload(S.project, S.selection, S.id);
  if (!payload) return 0;
  held = payload;
  time = now;
  return held.items.length;
}

export function copy(S) {
  const n = hold(S);
  toast(n ? WORDS.copied(n) : WORDS.pickToCopy, SHORT);
  return n > 0;
}

/** Definitions of another project come with their files first; the answer of that request. */
async function bringDefs(S, { from, keys, defs }) {
  await flushQuietly(S);
  const asked = { projectId: S.id, from, keys, defs, write: false };
  return api('component.import', asked);
}

/** Pastes at the playhead, also what was copied in another project. */
export async function paste(S) {
  const payload = heldCopy();
  const at = roundMs(S.time);
  const plan = pastePlan(S.project, payload, S.id);
  let answer = null;
  try {
    if (plan.error) throw new Error(plan.error);
    if (plan.mode === 'import') answer = await bringDefs(S, plan);
  } catch (error) {
    toast(error.message || WORDS.importMissing);
    return false;
  }
  if (S.closed) return false;
  let ids = [];
  const change = (project) => {
    const made = answer
      ? pasteImported(project, payload, at, S.id, answer)
      : pasteComps(project, payload, at, S.id);
    if (made.error) refuse(made.error);
    ({ ids } = made);
  };
  if (!step(S, 'Paste component', change, STRUCT)) return false;
  S.selectMany(refsOf(S, ids));
  S.emit('reveal', ids);
  const alone = ids.every((id) => S.itemOf('comp', id));
  toast(WORDS[alone ? 'pasted' : 'itemsPasted'](ids.length), SHORT);
  return true;
}

/** Gives the picked components the words, colours and timing of the copied one. */
export function pasteSettings(S) {
  const ids = pickedComps(S).map(({ id }) => id);
  const plan = planPasteSettings(S.project, held, ids, S.id);
  if (plan.error) {
    toast(plan.error);
    return false;
  }
  let done = 0;
  const change = (project) => (done = applyPasteSettings(project, plan));
  if (!step(S, 'Paste component settings', change, STRUCT)) return false;
  toast(settingsDoneText(done, ids.length), { timeout: 3500 });
  return true;
}

export function duplicate(S) {
  const picked = pickedComps(S);
  if (!picked.length) {
    toast(WORDS.pickOneFirst);
    return false;
  }
  let ids = [];
  const change = (project) => ({ ids } = duplicateComps(project, picked));
  if (!step(S, 'Duplicate component', change, STRUCT)) return false;
  S.selectMany(refsOf(S, ids));
  S.emit('reveal', ids);
  toast(WORDS.duplicated(ids.length), SHORT);
  return true;
}

/** The picked component gets a definition of its own. */
export function separate(S) {
  const picked = pickedComps(S);
  if (picked.length !== 1) {
    toast(WORDS.pickOneFirst);
    return false;
  }
  const [{ id }] = picked;
  const { name } = compState(S.project, lookup(S.project, id).item.def);
  const change = (project) => separateComp(project, id);
  if (!step(S, 'Make component separate', change, STRUCT)) return false;
  toast(WORDS.separated(name), { timeout: 5000 });
  return true;
}

// --- Pictures -------------------------------------------------------------------------------------

/** Copies a picture into the folder of a component; one that lies there already is used as it is. */
async function bring(S, { key }, from) {
  const folder = { projectId: S.id, key };
  const { files } = await api('component.files', folder);
  const { path, error } = pictureTarget(
    from,
    files.map((file) => file.path),
  );
  if (error) throw new Error(error);
  const made = await api('component.putFile', { ...folder, path, fromPath: from });
  const twin = files.find(({ sha }) => sha === made.sha);
  if (!twin) return { path: made.path, bytes: made.bytes, sha: made.sha };
  await api('component.removeFiles', { ...folder, paths: [path] }).catch(() => {});
  return twin;
}

/** Puts a file on the list of a component and shows it in a row of the items. */
export function usePictureFile(project, { def: key, ids }, rowId, file) {
  const def = compDefs(project)[key];
  const others = (def.files ?? []).filter(({ path }) => path !== file.path);
  putCompDef(project, def, { key, files: [...others, file] });
  return applyRow(project, ids, rowId, 'picture', file.path);
}

/** Asks for a picture and shows it in the part of a row {id, label}; false when nothing changed. */
export async function choosePicture(S, ids, row) {
  try {
    const { paths = [] } = (await api('app.pickFiles', { kind: 'image', multiple: false })) ?? {};
    if (!paths.length || S.closed) return false;
    await flushQuietly(S);
    const groups = pictureGroups(S.project, ids, row.id);
    if (!groups.length) throw new Error(WORDS.gone);
    const files = new Map();
    for (const group of groups) files.set(group.def, await bring(S, group, paths[0]));
    if (S.closed) return false;
    const now = pictureGroups(S.project, ids, row.id).filter(({ def }) => files.has(def));
    if (!now.length) throw new Error(WORDS.gone);
    const change = (project) =>
      now.forEach((group) => usePictureFile(project, group, row.id, files.get(group.def)));
    const label = `Change ${row.label.toLowerCase()}`;
    if (!step(S, label, change, { src: 'insp' })) return false;
    toast(WORDS.pictureChanged(row.label), { kind: 'ok', timeout: 2500 });
    return true;
  } catch (error) {
    const why = error.message || WORDS.notCopied;
    toast(/<style/.test(why) ? `${why} ${WORDS.svgStyle}` : why, { kind: 'err' });
    return false;
  }
}

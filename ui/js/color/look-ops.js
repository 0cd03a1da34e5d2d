// Look files on clips and on the whole video, and the prepared copies of footage that show them or
// have less noise.
import { cleanGrade, cleanLut, preparedTag, resolveLut } from '../../stage/grade.js';
import { gradeToCubeGently, mixCube, parseCubeGently } from '../../stage/look-file.js';
import { listFor } from '../adv/items.js';
import { ApiError, api, lutExport, lutImport, lutRead, lutRemove } from '../api.js';
import { trackJob } from '../jobs.js';
import { tryEdit } from '../panel-kit.js';
import { M } from '../stage-api.js';

const FOOTAGE = ['clip', 'overlay'];

// --- Prepared copies ----------------------------------------------------------------------------------

/**
 * What has to be prepared before the items can take noise level `denoise` and look file `lut` (their own
 * when left out): [{mediaId, name, denoise, lut}], one for each file, level and look file.
 */
export function copiesFor(S, items, { denoise, lut: look } = {}) {
  const needs = new Map();
  for (const item of items) {
    const media = S.media(item.media);
    if (!media) continue;
    const drawn = M.drawnItem(look === undefined ? item : { ...item, lut: look });
    const lut = media.kind === 'audio' ? null : resolveLut(S.project, drawn);
    const level = denoise === undefined ? drawn.denoise : denoise;
    const clean = level && level !== 'off' ? level : '';
    const tag = preparedTag(clean, lut?.id, lut?.strength);
    if (!tag) continue;
    needs.set(`${media.id} ${tag}`, {
      mediaId: media.id,
      name: media.name,
      denoise: clean || 'off',
      lut: lut ? { id: lut.id, strength: lut.strength } : null,
    });
  }
  return [...needs.values()];
}

/**
 * Makes the copies one after the other. `run` holds `pct` (0 to 1), `jobId` and `cancelled`; `tick()`
 * is called whenever it changed.
 */
export async function prepareCopies(S, combos, run, tick = () => {}) {
  const stop = () => {
    if (run.cancelled) throw new ApiError('Cancelled.', { cancelled: true });
  };
  for (const [i, { mediaId, name, denoise, lut }] of combos.entries()) {
    stop();
    const args = { projectId: S.id, mediaId, name, denoise };
    const answer = await api('media.prepare', lut ? { ...args, lut } : args);
    stop();
    if (!answer?.ready) {
      const job = answer?.jobId || answer?.job;
      if (!job) throw new ApiError('This could not be finished. Please try again.');
      run.jobId = job;
      await trackJob(job, {
        quiet: true,
        title: 'Applying look…',
        onProgress(state) {
          run.pct = (i + (state.progress || 0)) / combos.length;
          tick();
        },
      });
      run.jobId = null;
    }
    run.pct = (i + 1) / combos.length;
    tick();
  }
  stop();
}

// --- What can be coloured ----------------------------------------------------------------------------
//
// A target is "project" (the whole video) or {type, id} of a clip, a video-layer item or an adjustment.

export const targetKey = (target) =>
  target === 'project' ? 'project' : `${target.type}:${target.id}`;

const itemOf = (project, target) =>
  target === 'project'
    ? null
    : (listFor(project, target.type).find(({ id }) => id === target.id) ?? null);

/** Whether a target can have a grade and a look file: {grade, look}. */
export function abilities(S, target) {
  if (target === 'project') return { grade: true, look: true };
  const item = itemOf(S.project, target);
  if (item && target.type === 'adjust') return { grade: true, look: false };
  const kind = item && !item.nest && S.media(item.media)?.kind;
  const able = FOOTAGE.includes(target.type) && !!kind && kind !== 'audio';
  return { grade: able, look: able };
}

/** The picked items that can have a grade, as targets. */
export const colourTargets = (S, refs = S.selection) =>
  refs.map(({ type, id }) => ({ type, id })).filter((target) => abilities(S, target).grade);

const lookOf = (project) => (project.root ?? project).look ?? {};
const lutsOf = (project) => (project.root ?? project).luts ?? [];

/** A target's own grade, or null when it follows the whole video. */
export const ownGrade = (project, target) =>
  cleanGrade((target === 'project' ? lookOf(project) : itemOf(project, target))?.grade);

export const shownGrade = (project, target) =>
  ownGrade(project, target) ??
  (target.type === 'adjust' ? null : cleanGrade(lookOf(project).grade));

/** The look file set on a target, when the project still has it. */
export function ownLut(project, target) {
  const holder = target === 'project' ? lookOf(project) : itemOf(project, target);
  const lut = cleanLut(holder?.lut);
  return lut && (lut.id === 'none' || lutsOf(project).some(({ id }) => id === lut.id)) ? lut : null;
}
export const shownLut = (project, target) =>
  ownLut(project, target) ?? (target.type === 'adjust' ? null : ownLut(project, 'project'));

// --- Look files ---------------------------------------------------------------------------------------

/** The look that is being applied: {keys, pct, shown, jobId, cancelled, value}; null while none is. */
export let lookRun = null;
/** What went wrong last: {keys, msg}. */
export let lookError = null;

const tell = (S) => S.emit('look', lookRun);

export function clearLookError(S) {
  if (!lookError) return;
  lookError = null;
  tell(S);
}
function fail(S, targets, error, usual) {
  if (error.cancelled) return;
  lookError = { keys: targets.map(targetKey), msg: error.message || usual };
  tell(S);
}

export function cancelLook() {
  if (!lookRun) return;
  lookRun.cancelled = true;
  if (lookRun.jobId) api('jobs.cancel', { id: lookRun.jobId }).catch(() => {});
}

/** The footage that shows the look file of the targets. */
function reached(S, targets) {
  if (!targets.includes('project')) return targets.map((target) => itemOf(S.project, target));
  const timelines = [S.root, ...Object.values(S.root.nests ?? {})];
  return timelines
    .flatMap((timeline) => FOOTAGE.flatMap((type) => listFor(timeline, type)))
    .filter((item) => !cleanLut(item.lut));
}

/** Adds a look file to the project's list; no undo takes it away, as its file is there. */
export function addLutEntry(S, entry) {
  S.edit('Add look file', (project) => putEntry(project, entry), { history: false });
}
function putEntry(project, { id, name, size }) {
  const main = project.root ?? project;
  main.luts = [...(main.luts ?? []).filter((one) => one.id !== id), { id, name, size }];
}

/**
 * Sets a look file on the targets: {id, strength}, "none", or null for none of their own. First the
 * copies that show it are made; then all targets change in one step. Answers whether it was set.
 */
export async function applyLook(
  S,
  targets,
  value,
  { entry, label = 'Change look file', footage } = {},
) {
  if (lookRun) return false;
  const list = [targets].flat();
  const real = value && value !== 'none' ? cleanLut({ strength: 1, ...value }) : null;
  lookError = null;
  const run = { keys: list.map(targetKey), pct: 0, shown: false, jobId: null, cancelled: false };
  run.value = real ?? value;
  if (real) {
    lookRun = run;
    tell(S);
    try {
      const needs = copiesFor(S, (footage ?? reached(S, list)).filter(Boolean), { lut: real });
      await prepareCopies(S, needs, run, () => {
        run.shown = true;
        tell(S);
      });
    } catch (error) {
      lookRun = null;
      fail(S, list, error, 'This could not be finished. Please try again.');
      tell(S);
      return false;
    }
    lookRun = null;
  }
  const there = list.filter((target) => target === 'project' || itemOf(S.project, target));
  const done =
    there.length > 0 &&
    tryEdit(
      S,
      label,
      (project) => {
        if (entry) putEntry(project, entry);
        const covered = !!ownLut(project, 'project');
        for (const target of there) {
          const none = value === 'none' && target !== 'project' && covered ? { id: 'none' } : null;
          M.setLut(project, target, real ?? none);
        }
      },
      { src: 'insp' },
    );
  tell(S);
  return done;
}

export function applyLookToAll(S, value) {
  const targets = FOOTAGE.flatMap((type) =>
    listFor(S.project, type).map(({ id }) => ({ type, id })),
  ).filter((target) => abilities(S, target).look);
  return applyLook(S, targets, value, { label: 'Apply look file to all clips' });
}

/**
 * The program wrote the project file itself. When it was the one that the page knows, its new stamp is
 * ours; otherwise somebody else changed it before, which is asked about as always.
 */
async function takeStamp(S, { modified, modifiedBefore }) {
  if (!modified) return;
  if (modifiedBefore === S.root.modified) S.root.modified = modified;
  else await S.guard?.();
}

/** Asks for a look file and sets it on the targets: "ok", "cancelled" or "failed". */
export async function importLook(S, targets, strength = 1) {
  const list = [targets].flat();
  lookError = null;
  try {
    const answer = await lutImport({ projectId: S.id });
    if (!answer || answer.cancelled) return 'cancelled';
    await takeStamp(S, answer);
    const entry = { id: answer.id, name: answer.name, size: answer.size };
    addLutEntry(S, entry);
    const value = { id: entry.id, strength };
    const done = await applyLook(S, list, value, { entry, label: 'Import look file' });
    return done ? 'ok' : 'failed';
  } catch (error) {
    fail(S, list, error, 'The look file could not be imported.');
    return 'failed';
  }
}

/** Takes a look file out of the project for good; answers "" or what went wrong. */
export async function removeLook(S, id) {
  try {
    await takeStamp(S, await lutRemove({ projectId: S.id, id }));
  } catch (error) {
    return error.message || 'The look file could not be removed.';
  }
  const without = (holder) => {
    if (holder?.lut?.id === id) delete holder.lut;
  };
  S.edit(
    'Remove look file',
    (project) => {
      const main = project.root ?? project;
      main.luts = (main.luts ?? []).filter((entry) => entry.id !== id);
      without(main.look);
      for (const timeline of [project, main, ...Object.values(main.nests ?? {})])
        for (const type of FOOTAGE) listFor(timeline, type).forEach(without);
    },
    { history: false },
  );
  S.clearHistory();
  return '';
}

// --- Saving a look --------------------------------------------------------------------------------------

/** Saves the colour that a target shows as a look file: {path}, or {cancelled}. */
export async function saveLookFile(S, target, { name = 'My look', size = 33 } = {}) {
  const grade = shownGrade(S.project, target) ?? {};
  const shown = target.type === 'adjust' ? null : shownLut(S.project, target);
  let lut = null;
  let title = name;
  if (shown && shown.id !== 'none' && shown.strength > 0) {
    const file = await lutRead({ projectId: S.id, id: shown.id });
    lut = mixCube(await parseCubeGently(file.text), shown.strength);
    title = `${file.name} edited`;
  }
  const text = await gradeToCubeGently(grade, { size, title, lut });
  return lutExport({ projectId: S.id, name: title, text });
}

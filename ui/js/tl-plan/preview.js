// What a plan would look like, tried on a copy: {ok, why, ghosts, sounds, notes, r}.
import { trialCopy } from '../../stage/model/trial.js';
import { M } from '../stage-api.js';
import { addAt, applyPlan, reorderMain } from './apply.js';
import { kindOf, places } from './places.js';
import { REFUSED } from './words.js';

/** A copy of the project to try an edit of the timeline on. */
export const trial = trialCopy;

const sentence = (error) => {
  if (error instanceof M.TrackError) return error.message || REFUSED;
  throw error;
};

/** Where the items would be if they simply followed the pointer. */
function refused(project, ids, { dt = 0, toTrack }, why, all) {
  const row = toTrack && M.trackById(project, toTrack);
  const ghosts = ids
    .map((id) => all.get(id))
    .filter(Boolean)
    .map(({ id, type, track, start, duration }, i) => ({
      id,
      from: id,
      type,
      start: Math.max(0, start + dt),
      duration,
      track: i === 0 && row?.kind === kindOf(type) ? toTrack : track,
      newTrack: false,
      fromTrack: track,
    }));
  return { ok: false, why, ghosts, sounds: [], notes: [], r: null };
}

/** Runs `change` on a copy and answers where `ids` are afterwards. */
function tried(project, ids, change, opts, all = places(project)) {
  const copy = trial(project);
  let r;
  try {
    r = change(copy);
  } catch (error) {
    return refused(project, ids, opts, sentence(error), all);
  }
  const known = new Set(project.tracks.map(({ id }) => id));
  const now = places(copy);
  const from = new Map(Object.entries(r.map ?? {}).map(([old, id]) => [id, old]));
  const ghosts = r.ids
    .map((id) => now.get(id))
    .filter(Boolean)
    .map(({ id, type, track, start, duration }) => ({
      id,
      from: from.get(id) ?? id,
      type,
      track,
      start,
      duration,
      newTrack: !known.has(track),
      fromTrack: all.get(from.get(id) ?? id)?.track,
    }));
  const moved = new Set(r.ids);
  const sounds = M.linkedSounds(copy)
    .filter((room) => room.track && moved.has(room.id))
    .map(({ id, track, start, duration, muted }) => ({
      of: id,
      track,
      start,
      duration,
      muted,
      newTrack: !known.has(track),
    }));
  return { ok: true, why: '', ghosts, sounds, notes: r.notes ?? [], r };
}

/** A move with the model's options; `prep(copy)` may add a layer and give more of them. */
export const previewMove = (project, ids, opts, prep, all) =>
  tried(project, ids, (copy) => M.moveItems(copy, ids, { ...opts, ...prep?.(copy) }), opts, all);

export const previewInsert = (project, ids, track, at, all) =>
  tried(project, ids, (copy) => M.insertItems(copy, ids, track, at), { toTrack: track }, all);

export const previewReorder = (project, ids, k, all) =>
  tried(project, ids, (copy) => reorderMain(copy, ids, k), {}, all);

/** The same for any plan; a refused one shows the items `dt` seconds on. */
export function previewPlan(project, ids, plan, { dt = 0, all } = {}) {
  if (plan.mode === 'new') {
    const prep = (copy) => ({ toTrack: addAt(copy, plan.kind, plan.zone).id });
    return previewMove(project, ids, plan.opts, prep, all);
  }
  const toTrack = plan.toTrack ?? plan.ins?.track;
  return tried(project, ids, (copy) => applyPlan(copy, ids, plan), { dt, toTrack }, all);
}

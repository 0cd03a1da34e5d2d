import { followClips, setGap } from '../../stage/model/main-clips.js';
import { roundMs } from '../../stage/model/numbers.js';
import { refuse } from '../../stage/model/refuse.js';
import { refusalOf } from '../../stage/model/trial.js';
import { withoutCutSounds } from '../../stage/transition-sound.js';
import { M } from '../stage-api.js';
import { mainLock, mainTrackOf } from '../tracks.js';
import { NUDGE_AFTER, NUDGE_BEFORE, NUDGE_START } from './words.js';

const NOTHING = 0.0005;

/** Adds a layer of a kind before or after the row of a "New layer" strip {ref, side}. */
export const addAt = (project, kind, { ref, side }) => M.addTrack(project, kind, { [side]: ref });

/** Puts the picked main clips in at cut `k` of the clips that stay. */
export const reorderMain = (project, picked, k) =>
  withoutCutSounds(project, picked, (ids) => reorder(project, ids, k));

function reorder(project, ids, k) {
  const lock = mainLock(project);
  if (lock) refuse(lock);
  const picked = new Set(ids);
  const before = M.layout(project).clips;
  const startOf = new Map(before.map(({ clip, start }) => [clip.id, start]));
  const block = before.filter(({ clip }) => picked.has(clip.id));
  if (!block.length) refuse(M.PICK_FIRST);
  const rest = before.filter(({ clip }) => !picked.has(clip.id)).map(({ clip }) => clip);

  // Whatever is linked or grouped with the clips goes along, and must have room where it lands.
  const others = ids.filter((id) => !startOf.has(id));
  const length = block.reduce((sum, { start, end }) => sum + end - start, 0);
  const next = rest[k];
  block.forEach(({ clip, index }, i) => {
    if (i === 0 || block[i - 1].index !== index - 1) delete clip.gap;
  });
  if (next?.gap) {
    const { start, index } = before.find(({ clip }) => clip === next);
    setGap(next, start - (before[index - 1]?.end ?? 0) - length);
  }
  project.clips = [...rest.slice(0, k), ...block.map(({ clip }) => clip), ...rest.slice(k)];
  followClips(project, startOf, { skip: new Set(ids), gentle: true });

  const first = block[0].clip.id;
  const start = M.layout(project).clips.find(({ clip }) => clip.id === first).start;
  const by = start - startOf.get(first);
  if (others.length && Math.abs(by) > NOTHING) {
    for (const id of others) {
      const { item } = M.openItem(project, id);
      item.start = roundMs(Math.max(0, item.start + by));
    }
    for (const id of others) {
      const { item } = M.findItem(project, id);
      if (!M.freeSpot(project, item.track, item.start, item.duration, id)) {
        refuse(`That spot on "${M.trackLabel(M.trackById(project, item.track))}" is taken.`);
      }
    }
  }
  return {
    id: ids[0],
    ids: [...ids],
    map: {},
    track: mainTrackOf(project, 'video').id,
    start,
    dropped: [],
    captions: false,
    notes: [],
  };
}

const MODES = new Map([
  ['reorder', (p, ids, plan) => reorderMain(p, ids, plan.k)],
  [
    'new',
    (p, ids, plan) => {
      const track = addAt(p, plan.kind, plan.zone);
      return M.moveItems(p, ids, { ...plan.opts, toTrack: track.id });
    },
  ],
  ['insert', (p, ids, { ins }) => M.insertItems(p, ids, ins.track, ins.at)],
  ['move', (p, ids, plan) => M.moveItems(p, ids, plan.opts)],
]);

/** Carries out a drag's plan on the project; answers as the model's move does. */
export const applyPlan = (project, ids, plan) => MODES.get(plan.mode)(project, ids, plan);

/** Whether the picked items can move by `dt` seconds: {ok, why}. */
export function nudgeCheck(project, ids, dt) {
  if (!ids.length) return { ok: false, why: M.PICK_FIRST };
  const places = (p, list) =>
    list.map((id) => ({ start: M.itemStart(p, id), track: M.itemTrack(p, id) }));
  let old = [];
  let moved = false;
  const why = refusalOf(project, (copy) => {
    old = places(copy, ids);
    const { map } = M.moveItems(copy, ids, { dt });
    const now = places(
      copy,
      ids.map((id) => map[id] ?? id),
    );
    moved = now.some(
      ({ start, track }, i) => Math.abs(start - old[i].start) > NOTHING || track !== old[i].track,
    );
  });
  if (why) return { ok: false, why };
  if (moved) return { ok: true, why: '' };
  if (dt > 0) return { ok: false, why: NUDGE_AFTER };
  return { ok: false, why: old.some(({ start }) => start <= NOTHING) ? NUDGE_START : NUDGE_BEFORE };
}

// What a card from a panel would do where it is held: {ok, make, …} or {ok: false, why}.
//   make "overlay" | "music" | "sequence" | "comp"   a new item at `at` on `where` {track | newLayer}
//   make "insert"   `item` goes in at the cut `at` of `track`; `line`: between others
// `taken`: a layer was added because the spot is taken.
import { roundMs } from '../../stage/model/numbers.js';
import { M } from '../stage-api.js';
import { lockMessage, mainLock } from '../tracks.js';
import { insertAtPointer, joinsOn, nearestCut } from './cuts.js';
import { mediaGhosts, mediaLength, newMediaItem, newSequenceItem, usableRange } from './media.js';

const VIDEO_ONLY = 'Drop it on a video layer.';
const AUDIO_ONLY = 'Drop it on an audio layer.';
const COMP_TAKEN =
  'There is something there already. Drop it on a free spot, or on the main layer to use the first free layer above it.';

const no = (why) => ({ ok: false, why });
const layers = (project, kind) => M.tracksOfKind(project, kind);
const lockOf = (project, row) =>
  row.main ? mainLock(project) : row.locked ? lockMessage(project, row.id) : '';

/** What is said when a card is dropped beside the rows. */
export const beside = (sound) => (sound ? AUDIO_ONLY : VIDEO_ONLY);

/** Into a layer at a joint, onto its free spot, or onto a new layer beside it. */
function onLayer(project, row, { t, length, make, item, pps }) {
  const lock = lockOf(project, row);
  if (lock) return no(lock);
  const cut = insertAtPointer(project, row.id, t, { pps });
  if (cut) return { ok: true, make: 'insert', item, track: row.id, at: cut.at, line: true };
  if (M.freeSpot(project, row.id, t, length))
    return { ok: true, make, at: t, where: { track: row.id } };
  const side = row.kind === 'audio' ? 'after' : 'before';
  return { ok: true, make, at: t, where: { newLayer: { [side]: row.id } }, taken: true };
}

/** Into the main video layer: at the joint under the pointer, else where it fits near by. */
function onMain(project, row, { t, length, item, pps, gap }) {
  const lock = mainLock(project);
  if (lock) return no(lock);
  const cut = insertAtPointer(project, row.id, t, { pps });
  const near = cut?.at ?? roundMs(nearestCut(project, row.id, t, undefined, length, t));
  const { clips, mainEnd } = M.layout(project);
  const at = gap || near < mainEnd ? near : joinsOn(mainEnd, near, pps);
  const free = !clips.some(
    ({ start, end }) => Math.min(end, at + length) - Math.max(start, at) > 0.001,
  );
  return { ok: true, make: 'insert', item, track: row.id, at, line: !free };
}

const topVideo = (project, make, t) => ({
  ok: true,
  make,
  at: t,
  where: { newLayer: { before: layers(project, 'video')[0].id } },
});

// A sound dropped on a row of pictures or on the main audio layer looks for the nearest free layer.
function soundElsewhere(project, row, t, length) {
  const make = 'music';
  const audio = layers(project, 'audio').filter((track) => !track.main);
  const free = audio.find((track) => !track.locked && M.freeSpot(project, track.id, t, length));
  if (free) return { ok: true, make, at: t, where: { track: free.id } };
  const after = row.main && row.kind === 'audio' ? row.id : layers(project, 'audio').at(-1).id;
  return { ok: true, make, at: t, where: { newLayer: { after } }, taken: audio.length > 0 };
}

function planMedia(project, { media, range, take }, at) {
  const { row, zone, t, pps, left, gap } = at;
  const sound = media.kind === 'audio' || take === 'audio';
  if (!row && !zone) return no(beside(sound));
  const length = roundMs(mediaLength(media, sound ? { kind: 'audio' } : row, left, range));
  const make = sound ? 'music' : 'overlay';
  if (zone)
    return { ok: true, make, at: t, where: { newLayer: { [zone.side]: zone.ref } }, length };
  const args = { t, length, make, pps, gap };
  const withLength = (plan) => ({ ...plan, length });
  if (sound) {
    if (row.kind === 'audio' && !row.main) {
      const item = newMediaItem(media, row, range, take);
      item.item.duration = length;
      return withLength(onLayer(project, row, { ...args, item }));
    }
    if (row.kind === 'audio' || take === 'audio')
      return withLength(soundElsewhere(project, row, t, length));
    return no(AUDIO_ONLY);
  }
  if (row.kind === 'audio') return no(VIDEO_ONLY);
  if (row.kind !== 'video') return withLength(topVideo(project, make, t));
  const item = newMediaItem(media, row, range, take);
  return withLength((row.main ? onMain : onLayer)(project, row, { ...args, item }));
}

function planSequence(project, { seq }, { row, zone, t, pps, gap }) {
  let nest;
  try {
    nest = M.canPlaceSequence(project, seq);
  } catch (error) {
    return no(error.message);
  }
  const length = roundMs(nest.duration || 0);
  if (!(length > 0)) return no('This sequence is empty. Put something in it first.');
  const make = 'sequence';
  const withLength = (plan) => ({ ...plan, length });
  if (zone)
    return { ok: true, make, at: t, where: { newLayer: { [zone.side]: zone.ref } }, length };
  if (!row || row.kind === 'audio') return no(VIDEO_ONLY);
  if (row.kind !== 'video') return withLength(topVideo(project, make, t));
  const item = newSequenceItem(seq, length, row);
  const args = { t, length, make, pps, item, gap };
  return withLength((row.main ? onMain : onLayer)(project, row, args));
}

function planComp(project, { comp }, { row, t }) {
  if (row?.kind !== 'video') return no(VIDEO_ONLY);
  const length = Math.max(0.2, comp.length || 2);
  if (row.main) return { ok: true, make: 'comp', at: t, where: {}, length };
  const lock = lockOf(project, row);
  if (lock) return no(lock);
  if (!M.freeSpot(project, row.id, t, length)) return no(COMP_TAKEN);
  return { ok: true, make: 'comp', at: t, where: { track: row.id }, length };
}

/**
 * `card` is {media (its record), range, take}, {seq} or {comp}; `at` is {row (the layer), zone, t, pps, left:
 * seconds from there to the end of the film}.
 */
export function planCard(project, card, at) {
  const place = { ...at, t: roundMs(Math.max(0, at.t)) };
  if (card.comp) return planComp(project, card, place);
  if (card.seq) return planSequence(project, card, place);
  return planMedia(project, { ...card, range: usableRange(card.media, card.range) }, place);
}

/** The boxes that show what a plan would make. */
export function cardGhosts(project, card, plan) {
  const track = plan.track ?? plan.where?.track;
  const span = { start: plan.at, duration: plan.length };
  if (!track) return { ghosts: [{ ...span, track: '', newTrack: true }], sounds: [] };
  if (!card.media) return { ghosts: [{ ...span, track }], sounds: [] };
  const audioRow = M.trackById(project, track).kind === 'audio';
  return mediaGhosts(project, card.media, track, span.start, span.duration, {
    audioRow,
    take: card.take,
  });
}

// Copying items of a timeline and pasting them, also into another sequence. No page is touched here.
import { copiesOf } from '../../stage/model/copies.js';
import { ITEM } from '../../stage/model/items.js';
import { muteAgain, mutedIds, soundsOf } from '../../stage/model/muted.js';
import { roundMs } from '../../stage/model/numbers.js';
import { spotFinder } from '../../stage/model/places.js';
import { refuse } from '../../stage/model/refuse.js';
import { hostId } from '../../stage/model/sequences.js';
import { addNamedSounds, namingCutSounds } from '../../stage/transition-sound.js';
import { pageType } from '../adv/items.js';
import { M } from '../stage-api.js';
import { nearestCut, places } from '../tl-plan.js';

const COMP_GONE = 'A component of the copied items is not in this project any more.';
const FILE_GONE = 'A file of the copied items is not in this project any more.';
const ELSEWHERE =
  'These items were copied in another project. Copy and paste works inside one project.';

/** The id of the sequence on show, from the path of opened ones. */
export const seqOf = (path) => path?.at(-1) ?? 'main';
export const countOf = (payload) => payload?.items.length ?? 0;

/** The picked items with their groups and links, or null when there is nothing to copy. */
export function copyPayload(project, selection, projectId, seq) {
  const ids = new Set();
  for (const { type, id } of selection)
    if (type !== 'caption') for (const member of M.groupMembers(project, id)) ids.add(member);
  const all = places(project);
  // What was muted beside something heard stays so in another sequence. Alone it is heard there.
  const silent = mutedIds(project);
  const isHeard = soundsOf(project).some(({ id }) => ids.has(id) && !silent.has(id));
  const items = [...ids]
    .map((id) => {
      const { type, item } = M.findItem(project, id);
      const muted = isHeard && silent.has(id);
      return { type, item: structuredClone(item), start: all.get(id).start, muted };
    })
    .sort((a, b) => a.start - b.start);
  if (!items.length) return null;
  return { kind: 'ovr-items', from: projectId, seq, items: namingCutSounds(project, items) };
}

function check(P, payload, projectId) {
  if (payload?.kind !== 'ovr-items') refuse('Copy something on the timeline first.');
  if (payload.from !== projectId) refuse(ELSEWHERE);
  for (const { type, item } of payload.items) {
    if (item.media && !M.findMedia(P, item.media)) refuse(FILE_GONE);
    if (type === 'comp' && !M.compDefEntry(P, item.def)) refuse(COMP_GONE);
    if (!item.nest) continue;
    try {
      M.canPlaceSequence(P, item.nest);
    } catch (error) {
      const name = (P.root ?? P).nests?.[item.nest]?.name ?? 'The sequence';
      refuse(`"${name}" can not be pasted here. ${error.message}`);
    }
  }
}

/** Pastes at `at`, inside one edit: {ids: [{type, id}], notes}. */
export function pasteItems(P, payload, at, { projectId }) {
  check(P, payload, projectId);
  const notes = new Set();
  const copies = copiesOf(payload.items);

  const clips = copies.filter(({ type }) => type === 'clip');
  const rest = copies.filter(({ type }) => type !== 'clip');
  const starts = new Map();
  const pasted = [];
  if (clips.length) {
    const main = M.tracksOfKind(P, 'video').find((track) => track.main);
    if (!main) refuse('There is no main video layer.');
    const lock = M.mainLockReason(P);
    if (lock) refuse(lock);
    const length = clips.reduce((sum, { item }) => sum + M.clipDuration(item), 0);
    let to = nearestCut(P, main.id, at, undefined, length, at);
    clips[0].item.transition = null;
    for (const { item, sound } of clips) {
      // Ties come afterwards, so that no partner is moved while its clip is put in.
      const { link, group, ...bare } = item;
      const r = M.insertItems(P, { type: 'clip', item: bare }, main.id, roundMs(to));
      for (const note of r.notes) notes.add(note);
      const made = M.findItem(P, r.id).item;
      if (link) made.link = link;
      if (group) made.group = group;
      if (link) starts.set(link, r.at);
      pasted.push({ item: made, sound });
      to = r.at + M.clipDuration(made);
    }
  }
  const first = clips[0] ?? copies[0];
  const placed = clips.length ? M.itemStart(P, first.item.id) : at;
  const spots = spotFinder(P);
  const layers = P.tracks.length;
  for (const { type, item, start } of rest) {
    const linked = type === 'sound' ? starts.get(item.link) : undefined;
    item.start = roundMs(linked ?? Math.max(0, placed + start - first.start));
    spots.place(type, item);
    (P[ITEM[type].list] ??= []).push(item);
  }
  addNamedSounds(P, pasted);
  if (payload.seq !== hostId(P))
    muteAgain(P, new Set(copies.flatMap(({ item, muted }) => (muted ? item.id : []))));
  if (P.tracks.length > layers) notes.add(M.LAYER_ADDED);
  return {
    ids: copies.map(({ type, item }) => ({ type: pageType(type), id: item.id })),
    notes: [...notes],
  };
}

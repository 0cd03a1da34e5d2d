// Copies of the picked items, made by dragging them with Option held.
import { clipStarts, followClips } from '../../stage/model/main-clips.js';
import { roundMs } from '../../stage/model/numbers.js';
import { refuse } from '../../stage/model/refuse.js';
import { LISTS, byType } from '../adv/items.js';
import { groupById } from '../captions/caption-edit.js';
import { M } from '../stage-api.js';
import { placeItem } from '../tracks.js';
import { step } from './step.js';

const PREFIX = byType('prefix');
const NOT_HERE = 'The captions cannot go there. Drop them on the video.';
const TAKEN = 'The captions cannot go there. Words are already spoken at that spot.';

/** One new id for every old one. */
function renamer(prefix) {
  const ids = new Map();
  return (old) => {
    if (!ids.has(old)) ids.set(old, M.uid(prefix));
    return ids.get(old);
  };
}

/** Gives the copies groups and links of their own; half a link is no link. */
function retie(copies) {
  const group = renamer('g');
  const link = renamer('l');
  const sides = new Map();
  for (const { item } of copies) {
    if (item.link) sides.set(item.link, (sides.get(item.link) ?? 0) + 1);
  }
  for (const { item } of copies) {
    if (item.group) item.group = group(item.group);
    if (!item.link) continue;
    if (sides.get(item.link) > 1) item.link = link(item.link);
    else {
      delete item.link;
      delete item.detached;
    }
  }
}

/** Where main clips can go in: {at, index, before}; `before`: ahead of a clip, at its start. */
function mainCuts(project) {
  const { clips } = M.layout(project);
  const cuts = clips.map(({ start }, index) => ({ at: start, index, before: true }));
  clips.forEach(({ end }, i) => {
    const next = clips[i + 1];
    if (!next || next.start - end > 0.0005) cuts.push({ at: end, index: i + 1, before: false });
  });
  return cuts.length ? cuts : [{ at: 0, index: 0, before: false }];
}

function insertClips(project, copies, originals, { dt, dropT }) {
  const before = clipStarts(M.layout(project));
  // Copies of separated sounds lie where their clips' copies would be without a cut to go to.
  copies.forEach(({ item }, i) => before.set(item.id, before.get(originals[i]) + dt));
  const distance = (cut) => Math.abs(cut.at - dropT);
  const cut = mainCuts(project).reduce((a, b) => (distance(b) < distance(a) ? b : a));
  const place = (id) => project.clips.findIndex((clip) => clip.id === id);
  copies.forEach(({ item }, i) => {
    const follows = i > 0 && place(originals[i]) === place(originals[i - 1]) + 1;
    if (!follows) delete item.gap;
  });
  copies[0].item.transition = null;
  const next = project.clips[cut.index];
  if (cut.before && next.gap) {
    copies[0].item.gap = next.gap;
    delete next.gap;
  }
  project.clips.splice(cut.index, 0, ...copies.map(({ item }) => item));
  followClips(project, before, { gentle: true });
}

/** The words of a caption, `dt` seconds later in the sequence. */
function copyWords(project, group, dt) {
  const all = project.captions.words;
  const words = all.filter((word) => group.source.includes(word.id));
  const end = M.layout(project).duration;
  return words.map((word, i) => {
    const copy = { ...structuredClone(word), id: M.uid('w'), off: false, br: i === 0, nb: false };
    delete copy.line;
    if (word.free) {
      copy.nb = i > 0;
      copy.start = roundMs(Math.max(0, word.start + dt));
      copy.end = roundMs(copy.start + word.end - word.start);
      return copy;
    }
    const t = M.sourceToTimeline(project, word.media, word.start);
    const spot = t === null || t + dt < 0 ? null : M.timelineToSource(project, t + dt);
    if (!spot?.clip.media || t + dt > end - 0.02) refuse(NOT_HERE);
    const length = Math.max(0.02, word.end - word.start);
    if (spot.mediaTime + length > spot.clip.out + 0.02) refuse(NOT_HERE);
    copy.media = spot.clip.media;
    copy.start = roundMs(spot.mediaTime);
    copy.end = roundMs(spot.mediaTime + length);
    const spoken = all.some(
      (other) =>
        !other.free &&
        !other.off &&
        other.media === copy.media &&
        Math.min(other.end, copy.end) - Math.max(other.start, copy.start) > 0.01,
    );
    if (spoken) refuse(TAKEN);
    return copy;
  });
}

/** Adds copied words; the word that follows them starts a caption of its own. */
function addWords(project, copies) {
  const last = copies.at(-1);
  const next = project.captions.words
    .filter((word) => word.media === last.media && !word.off && word.start >= last.end - 0.01)
    .sort((a, b) => a.start - b.start)[0];
  if (next) next.br = true;
  project.captions.words = [...project.captions.words, ...copies].sort((a, b) =>
    a.media === b.media ? a.start - b.start : 0,
  );
}

/** Copies {type, id} items to `dt` seconds later; main clips go in at the cut nearest to `dropT`. */
export function copyItems(S, items, { dt = 0, dropT = 0 } = {}) {
  const picked = items.filter(({ type }) => type !== 'transition');
  if (!picked.length) return false;
  const groups = picked
    .filter(({ type }) => type === 'caption')
    .map(({ id }) => groupById(S, id))
    .filter(Boolean);
  let made = [];
  let words = [];
  const done = step(S, picked.length > 1 ? 'Copy items' : 'Copy', (project) => {
    const order = new Map(project.clips.map((clip, i) => [clip.id, i]));
    const originals = picked
      .filter(({ type }) => type !== 'caption')
      .map(({ type, id }) => ({ type, item: M.openItem(project, id).item }))
      .sort((a, b) => (order.get(a.item.id) ?? 0) - (order.get(b.item.id) ?? 0));
    made = originals.map(({ type, item }) => ({
      type,
      item: { ...structuredClone(item), id: M.uid(PREFIX[type]) },
    }));
    retie(made);
    // All captions are looked at before anything is added, so that copies do not meet each other.
    words = groups.map((group) => copyWords(project, group, dt));

    const clips = made.filter(({ type }) => type === 'clip');
    const clipIds = originals.filter(({ type }) => type === 'clip').map(({ item }) => item.id);
    for (const { type, item } of made) {
      if (type === 'clip') continue;
      item.start = roundMs(Math.max(0, item.start + dt));
      placeItem(project, type, item, item.track);
      project[LISTS[type]].push(item);
    }
    if (clips.length) insertClips(project, clips, clipIds, { dt, dropT });
    for (const copies of words) if (copies.length) addWords(project, copies);
  });
  if (!done) return false;
  const captions = words
    .map(([first]) => first && M.captionGroups(S.project).find((g) => g.source.includes(first.id)))
    .filter(Boolean);
  S.selectMany([
    ...made.map(({ type, item }) => ({ type, id: item.id })),
    ...captions.map(({ id }) => ({ type: 'caption', id })),
  ]);
  return true;
}

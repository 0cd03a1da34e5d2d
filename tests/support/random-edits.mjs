// Random edits of a project, for tests that do many of them in a row.
import assert from 'node:assert/strict';
import { addComp, putCompDef, separateComp } from '../../ui/stage/compitems.js';
import { setKey } from '../../ui/stage/keyframes.js';
import * as M from '../../ui/stage/model.js';
import { changeTransition } from '../../ui/stage/transition-sound.js';
import { newTransition } from '../../ui/stage/transitions.js';
import { pill } from './components.mjs';

const LISTS = ['clips', 'overlays', 'titles', 'shapes', 'audio', 'adjust', 'comps'];
/** All items of a project. */
export const all = (project) => LISTS.flatMap((list) => project[list] ?? []);

/** The same numbers for the same seed, so that a failure can be run again. */
export function randomFrom(seed) {
  return () => {
    seed = (seed + 0x6d2b79f5) | 0;
    let t = Math.imul(seed ^ (seed >>> 15), 1 | seed);
    t = (t + Math.imul(t ^ (t >>> 7), 61 | t)) ^ t;
    return ((t ^ (t >>> 14)) >>> 0) / 2 ** 32;
  };
}

/** A project with something of every kind. */
export const start = () =>
  M.normalizeProject({
    media: [
      { id: 'v', kind: 'video', duration: 60 },
      { id: 'w', kind: 'video', duration: 20 },
      { id: 'i', kind: 'image' },
      { id: 'a', kind: 'audio', duration: 40 },
    ],
    clips: [
      { id: 'c1', media: 'v', in: 0, out: 5 },
      { id: 'c2', media: 'w', in: 2, out: 6, gap: 1, speed: 2 },
      { id: 'c3', media: 'v', in: 10, out: 14 },
      { id: 'c4', media: 'i', in: 0, out: 3 },
    ],
    overlays: [
      { id: 'o1', media: 'v', start: 1, duration: 3, volume: 1 },
      { id: 'o2', media: 'i', start: 6, duration: 2 },
    ],
    titles: [{ id: 't1', text: 'a', start: 0, duration: 3, keys: { x: [{ t: 2, v: 1 }] } }],
    shapes: [{ id: 's1', start: 9, duration: 3 }],
    audio: [
      { id: 'a1', media: 'a', start: 0, duration: 20 },
      { id: 'a2', kind: 'sfx', sfx: 'pop', start: 3, duration: 1 },
    ],
    adjust: [{ id: 'j1', start: 12, duration: 3 }],
    comps: [{ id: 'm1', def: 'k-aa', start: 16, duration: 2 }],
  });

/** Every edit gets the project and `r`, which `picker` makes. */
export const EDITS = {
  move: (p, r) => M.moveItems(p, r.some(), { dt: r.time() - 15, layerDelta: r.of([0, 0, 1, -1]) }),
  moveOne: (p, r) => M.moveItems(p, [r.id()], r.time() - 15),
  moveClip: (p, r) => M.moveClip(p, r.id(), r.time()),
  toLayer: (p, r) => M.moveClipToTrack(p, r.id(), r.track()),
  toMain: (p, r) => M.moveItemToMain(p, r.id(), r.time()),
  gap: (p, r) => M.insertGap(p, r.track(), r.cut(), 2, { allLayers: r.of([true, false]) }),
  insert: (p, r) => M.insertItems(p, r.some(), r.track(), r.cut()),
  split: (p, r) => M.splitItems(p, r.some(), r.cut() + 0.5),
  trimStart: (p, r) => M.trimItem(p, r.id(), { start: r.time() }),
  trimEnd: (p, r) => M.trimItem(p, r.id(), { end: r.time() }),
  speed: (p, r) => M.setSpeed(p, r.id(), r.of([0.5, 1, 3])),
  remove: (p, r) => M.deleteItems(p, [r.id()]),
  copy: (p, r) => M.copyItems(p, r.some(), r.time()),
  unlink: (p, r) => M.unlinkSound(p, r.id()),
  group: (p, r) => M.groupItems(p, r.some()),
  freeze: (p, r) => M.insertFreeze(p, r.id(), r.cut() + 0.5, 'i', 1),
  closeGaps: (p, r) => M.closeAllGaps(p, r.track()),
  nest: (p, r) => M.nestItems(p, r.some()),
  unNest: (p, r) => M.unNest(p, all(p).find((item) => item.nest)?.id ?? r.id()),
  keep: (p) => M.applyKeep(p, 'v', [{ start: 0, end: 2 }, { start: 3, end: 11 }]), // prettier-ignore
  pauses: (p) => M.cutPauses(p, 'v', [{ start: 0, end: 2 }, { start: 3, end: 11 }]), // prettier-ignore
  place: (p, r) => M.setItemFields(p, r.id(), { start: r.time(), duration: 2 }),
  loud: (p, r) => M.setItemFields(p, r.id(), { volume: r.of([0, 1]) }),
  removeLayer: (p, r) => M.removeTrack(p, r.track(), { withItems: r.of([true, false]) }),
  lock: (p, r) => M.setTrack(p, r.track(), { locked: r.of([true, false, false]) }),
  replace: (p, r) => M.replaceItemMedia(p, [r.id()], M.findMedia(p, r.of(['v', 'w', 'i', 'a']))),
};

const mainOf = (p) => p.root ?? p;
const word = (text, start) => ({ id: M.uid('w'), text, start, end: start + 1, free: true, off: false, key: false, br: false, nb: false }); // prettier-ignore

/** What else a person does: looks, captions, sequences, components and files in the place of others. */
export const MORE_EDITS = {
  transition(p, r) {
    const clip = r.of(p.clips.slice(1));
    const kind = r.of([null, 'push', 'whip', 'film-burn']);
    const set = (one) => (one.transition = kind && newTransition(kind));
    if (clip) changeTransition(p, clip, set, r.of(['keep', 'swap', 'auto', '']));
  },
  cutOff(p, r) {
    const { left, right } = M.splitItems(p, r.some(), r.cut() + 0.5);
    M.deleteItems(p, r.of([left, right]));
  },
  colour: (p, r) => M.setGrade(p, r.of(['project', r.id()]), { exposure: r.of([0, 0.5]) }),
  look: (p, r) => M.setLut(p, r.of(['project', r.id()]), r.of([null, { id: 'l1', strength: 0.5 }])),
  fade: (p, r) => void setKey(r.of(all(p)) ?? {}, 'opacity', 0.5, r.of([0, 1])),
  caption: (p, r) => M.addTypedCaption(mainOf(p), [word('ä😀"', r.time()), word('b', r.time())]),
  retype: (p, r) => void M.setCaptionLine(p, r.spoken(), { text: r.of(['c', 'c d e', null]) }),
  pull: (p, r) => void M.setCaptionLine(p, r.spoken(), { shift: r.time() - 15 }),
  join: (p, r) => void M.joinCaptionWithNext(p, r.spoken()),
  part: (p, r) => void M.splitCaptionAt(p, r.spoken()),
  heard: (p) => void M.replaceWords(mainOf(p), 'v', { words: [{ id: M.uid('w'), text: 'c', start: 1, end: 2 }] }), // prettier-ignore
  unsaid: (p, r) => void (mainOf(p).captions.words = mainOf(p).captions.words.slice(r.of([0, 1]))),
  layer: (p, r) => void M.addTrack(p, r.of(['video', 'audio', 'captions'])),
  layerUp: (p, r) => void M.moveTrack(p, r.track(), r.of([0, 1, 2, 3])),
  sequence: (p) => void M.addSequence(p),
  place: (p, r) => void M.placeSequence(p, r.sequence(), { start: r.time() }),
  dropSequence: (p, r) => void M.removeSequenceAndUses(p, r.sequence()),
  component: (p) => void putCompDef(mainOf(p), pill(), { key: 'k-pill', files: [] }),
  pill: (p, r) => void addComp(p, { def: 'k-pill', start: r.time() }),
  ownPill: (p, r) => void separateComp(p, r.id()),
  otherFile(p, r) {
    const id = r.of(mainOf(p).media)?.id;
    const media = { id: M.uid('m'), kind: 'video', name: 'n.mp4', duration: 9, hasAudio: true };
    M.replaceMedia(p, id, media, { removeOld: r.of([true, false]) });
  },
};

/** Picks things of the project that `project()` answers. */
export function picker(random, project) {
  const of = (list) => list[Math.floor(random() * list.length)];
  const id = () => of(all(project()))?.id;
  return {
    of,
    id,
    some: () => [...new Set([id(), id()])],
    time: () => Math.round(random() * 3000) / 100,
    track: () => of(project().tracks).id,
    cut: () => of(M.editPoints(project())),
    spoken: () => of(of(M.captionGroups(project()))?.source ?? []),
    sequence: () => of(Object.keys(mainOf(project()).nests ?? {})) ?? 'none',
  };
}

const SLACK = 0.002; // two edges, each rounded to a millisecond

/** What holds for every timeline, whatever was done to it. */
export function checkSound(project) {
  const items = all(project);
  assert.equal(new Set(items.map((item) => item.id)).size, items.length, 'every id once');
  for (const { start, end } of M.layout(project).clips) assert.ok(end > start, 'no empty clip');
  for (const tie of ['group', 'link']) {
    const tied = items.map((item) => item[tie]).filter(Boolean);
    for (const id of tied) assert.ok(tied.indexOf(id) !== tied.lastIndexOf(id), `a lone ${tie}`);
  }
  for (const track of project.tracks.filter((t) => !t.main)) {
    let end = 0;
    for (const item of M.itemsOnTrack(project, track.id).sort((a, b) => a.start - b.start)) {
      assert.ok(item.start > end - SLACK, `${item.id} lies over another item on ${track.id}`);
      end = item.start + item.duration;
    }
  }
  for (const room of M.linkedSounds(project))
    for (const sound of project.audio)
      if (sound.track === room.track && !M.trackLockReason(project, sound.track))
        assert.ok(
          sound.start > room.start + room.duration - SLACK ||
            sound.start + sound.duration < room.start + SLACK,
          `${sound.id} plays under the sound of ${room.id}`,
        );
  const layers = new Set(project.tracks.filter((t) => !t.main).map((t) => t.id));
  for (const item of items)
    if (!project.clips.includes(item)) assert.ok(layers.has(item.track), `${item.id} has no layer`);
}

// Many edits of a film with whooshes, songs and a video that has sound on an upper layer: every whoosh that nobody
// changed is at its cut, once, and goes with it; what a person changed by hand stays as it is, as far from its cut as
// they left it. Songs that played in turn still do when pauses were cut out.
// OVR_SEED=n runs one seed, OVR_SEEDS=n that many.
import assert from 'node:assert/strict';
import test from 'node:test';
import { copyPayload, pasteItems } from '../../ui/js/items/item-clip.js';
import { applyPlan } from '../../ui/js/tl-plan.js';
import * as M from '../../ui/stage/model.js';
import {
  changeTransition,
  cutPlace,
  placeSound,
  soundOf,
} from '../../ui/stage/transition-sound.js';
import { newTransition } from '../../ui/stage/transitions.js';
import {
  EDITS,
  MORE_EDITS,
  all,
  checkSound,
  picker,
  randomFrom,
} from '../support/random-edits.mjs';

const isWhoosh = (item) => item.sfx?.startsWith('lib-');
const KINDS = ['whip', 'push', 'slide', 'film-burn'];

function film(r) {
  const talk = (id, from, to) => ({ id, media: 'v', in: from, out: to });
  const song = (id, start, duration) => ({ id, kind: 'music', media: 'a', track: 'A2', start, duration, in: 0 }); // prettier-ignore
  const project = M.normalizeProject({
    media: [
      { id: 'v', kind: 'video', duration: 60, hasAudio: true },
      { id: 'w', kind: 'video', duration: 20, hasAudio: true },
      { id: 'i', kind: 'image' },
      { id: 'a', kind: 'audio', duration: 40 },
    ],
    clips: [talk('c1', 0, 5), talk('c2', 8, 14), talk('c3', 14, 18.3), talk('c4', 20, 26), talk('c5', 28, 31)], // prettier-ignore
    titles: [{ id: 't1', text: 'a', start: 6, duration: 3 }],
    audio: [song('a1', 0, 12), song('a2', 12, 11)],
  });
  for (const clip of project.clips.slice(1)) whoosh(project, r, clip);
  const track = M.addTrack(project, 'video').id; // its sound is on the layer of the whooshes
  project.overlays.push({ id: 'o1', media: 'w', start: 3, duration: 12, in: 0, volume: 1, track });
  return project;
}

const whoosh = (p, r, clip) =>
  changeTransition(p, clip, (c) => (c.transition = newTransition(r.of(KINDS))), 'auto');

/** What a person does to a whoosh itself. */
const BY_HAND = {
  later: (p, id) => M.moveItems(p, [id], { dt: 0.2 }),
  louder: (p, id) => M.setItemFields(p, id, { volume: 0.33 }),
  shorter: (p, id) => M.trimItem(p, id, { end: M.findItem(p, id).item.start + 0.2 }),
};

/** What is done to main clips that were picked with all that lies over them, their whooshes too. */
const TOGETHER = {
  drag: (p, ids, r) => M.moveItems(p, ids, { dt: r.time() - 15 }),
  reorder: (p, ids, r) => applyPlan(p, ids, { mode: 'reorder', k: r.of([0, 1, 2]) }),
  insertThere: (p, ids, r) => M.insertItems(p, ids, M.itemTrack(p, ids[0]), r.cut()),
  paste(p, ids, r) {
    const picked = copyPayload(p, ids.map((id) => ({ id })), 'p', 'main'); // prettier-ignore
    pasteItems(p, picked, r.time(), { projectId: 'p' });
  },
};

// These touch whooshes themselves, or hold them where they are.
const NOT = ['removeLayer', 'lock', 'fade'];
const ALL = Object.entries({ ...EDITS, ...MORE_EDITS }).filter(([name]) => !NOT.includes(name));

/** How far a whoosh is from its cut; undefined when it has none. */
function fromCut(p, item) {
  const laid = M.layout(p).clips;
  const found = laid.find(({ clip }) => clip.transition?.sound?.item === item.id);
  return found?.index && item.start ? item.start - found.start : undefined;
}

/** `theirs`: how far those that a person changed are from their cuts, by id. */
function check(p, theirs) {
  const notes = p.clips.map((clip) => ({ clip, own: soundOf(p, clip) })).filter(({ own }) => own);
  for (const item of p.audio.filter(isWhoosh)) {
    const mine = notes.filter(({ own }) => own.item === item);
    if (theirs.has(item.id)) {
      const [was, now] = [theirs.get(item.id), fromCut(p, item)];
      assert.ok(mine.every(({ own }) => own.touched), `${item.id} was changed by hand`); // prettier-ignore
      if (was !== undefined && now !== undefined)
        assert.ok(Math.abs(was - now) < 0.003, `${item.id} is ${now} s from its cut, not ${was}`);
      theirs.set(item.id, now);
      continue;
    }
    assert.equal(mine.length, 1, `${item.id} at ${item.start} has its cut`);
    const [{ clip, own }] = mine;
    assert.ok(!own.touched, `nobody touched ${item.id}`);
    const cut = cutPlace(p, clip.id);
    const place = cut && placeSound(item.sfx, cut);
    assert.ok(place, `${item.id} is heard without a cut`);
    assert.ok(Math.abs(place.start - item.start) < 0.002, `${item.id} is ${item.start - place.start} s off`); // prettier-ignore
  }
}

/** The pairs of songs that play at the same time. */
function atOnce(p) {
  const songs = p.audio.filter((item) => item.media === 'a');
  const shared = (a, b) => Math.min(a.start + a.duration, b.start + b.duration) - Math.max(a.start, b.start); // prettier-ignore
  return songs.flatMap((a, i) =>
    songs.slice(i + 1).flatMap((b) => (shared(a, b) > 0.003 ? [`${a.id} and ${b.id}`] : [])),
  );
}

function work(seed) {
  const done = [];
  const theirs = new Map();
  let p;
  const random = randomFrom(seed);
  const any = picker(random, () => p);
  const r = { ...any, id: () => pick(), some: () => [...new Set([pick(), pick()])] };
  function pick() {
    for (;;) {
      const id = any.id();
      if (!isWhoosh(M.findItem(p, id)?.item ?? {})) return id;
    }
  }
  function together(change) {
    const first = r.of(p.clips).id;
    const [from, to] = [M.itemStart(p, first), M.itemStart(p, first) + r.of([3, 8, 90])];
    const over = all(p).filter(({ id }) => M.itemStart(p, id) > from - 1 && M.itemStart(p, id) < to); // prettier-ignore
    const ids = [...new Set([first, ...over.map(({ id }) => id)])];
    const had = new Set(p.audio.map(({ id }) => id));
    change(p, ids, r);
    for (const id of ids) if (theirs.has(id)) theirs.set(id, undefined);
    // Copies of those that were changed by hand are sounds like any other.
    for (const item of p.audio.filter((one) => isWhoosh(one) && !had.has(one.id)))
      if (!p.clips.some((clip) => clip.transition?.sound?.item === item.id))
        theirs.set(item.id, undefined);
  }
  p = film(r);
  M.settle(p);
  check(p, theirs);
  for (let step = 0; step < 12; step++) {
    const before = structuredClone(p);
    const own = r.of(p.audio.filter((item) => isWhoosh(item) && !theirs.has(item.id)));
    const hand = own && random() < 0.1 && r.of(Object.keys(BY_HAND));
    const many = p.clips.length && random() < 0.2 && r.of(Object.keys(TOGETHER));
    const [name, edit] = hand || many ? [hand || many] : r.of(ALL);
    try {
      if (hand) BY_HAND[hand](p, own.id);
      else if (many) together(TOGETHER[many]);
      else edit(p, r);
      if (hand) theirs.set(own.id, fromCut(p, own));
      M.settle(p);
      // What comes out of a sequence has new ids.
      const notes = p.clips.map((clip) => clip.transition?.sound).filter(Boolean);
      if (name === 'unNest')
        for (const note of notes.filter((one) => !one.as)) theirs.set(note.item, undefined);
    } catch (error) {
      if (!(error instanceof M.TrackError)) throw error;
      p = before;
      continue;
    }
    done.push(name);
    try {
      for (const id of Object.keys(p.nests ?? {})) check(M.openNest(p, [id]), theirs);
      check(p, theirs);
      checkSound(p);
      if (name === 'pauses') for (const pair of atOnce(p)) assert.ok(atOnce(before).includes(pair), `${pair} play at once`); // prettier-ignore
    } catch (error) {
      error.message = `seed ${seed}, ${done.join(', ')}: ${error.message}`;
      throw error;
    }
  }
}

const only = process.env.OVR_SEED;
const count = +(process.env.OVR_SEEDS ?? 150);
const seeds = only ? [+only] : Array.from({ length: count }, (_, i) => i);
test('whatever is edited, each whoosh is at its cut, once, and those changed by hand are left alone', () => {
  for (const seed of seeds) work(seed);
});

// Many edits of a film with whooshes, songs and a video that has sound on an upper layer: every whoosh that nobody
// changed is at its cut, once, and goes with it; what a person changed by hand stays theirs.
// OVR_SEED=n runs one seed, OVR_SEEDS=n that many.
import assert from 'node:assert/strict';
import test from 'node:test';
import * as M from '../../ui/stage/model.js';
import {
  changeTransition,
  cutPlace,
  placeSound,
  soundOf,
} from '../../ui/stage/transition-sound.js';
import { newTransition } from '../../ui/stage/transitions.js';
import { EDITS, MORE_EDITS, checkSound, picker, randomFrom } from '../support/random-edits.mjs';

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
// These touch whooshes themselves, or hold them where they are.
const NOT = ['removeLayer', 'lock', 'fade'];
const ALL = Object.entries({ ...EDITS, ...MORE_EDITS }).filter(([name]) => !NOT.includes(name));

function check(p, theirs) {
  const notes = p.clips.map((clip) => ({ clip, own: soundOf(p, clip) })).filter(({ own }) => own);
  for (const item of p.audio.filter(isWhoosh)) {
    const mine = notes.filter(({ own }) => own.item === item);
    if (theirs.has(item.id)) {
      assert.ok(
        mine.every(({ own }) => own.touched),
        `${item.id} was changed by hand`,
      );
      continue;
    }
    assert.equal(mine.length, 1, `${item.id} at ${item.start} has its cut`);
    const [{ clip, own }] = mine;
    assert.ok(!own.touched, `nobody touched ${item.id}`);
    const cut = cutPlace(p, clip.id);
    const place = cut && placeSound(item.sfx, cut);
    if (place) assert.ok(Math.abs(place.start - item.start) < 0.002, `${item.id} is ${item.start - place.start} s off`); // prettier-ignore
  }
}

function work(seed) {
  const done = [];
  const theirs = new Set();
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
  p = film(r);
  M.settle(p);
  check(p, theirs);
  for (let step = 0; step < 12; step++) {
    const before = structuredClone(p);
    const own = r.of(p.audio.filter((item) => isWhoosh(item) && !theirs.has(item.id)));
    const hand = own && random() < 0.1 && r.of(Object.keys(BY_HAND));
    const [name, edit] = hand ? [hand] : r.of(ALL);
    try {
      if (hand) BY_HAND[hand](p, own.id);
      else edit(p, r);
      if (hand) theirs.add(own.id);
      M.settle(p);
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

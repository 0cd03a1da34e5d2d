import assert from 'node:assert/strict';
import { test } from 'node:test';
import * as M from '../../ui/stage/model.js';
import { SOUND_FACTS } from '../../ui/stage/sound-facts.js';
import {
  changeTransition,
  dropGoneSounds,
  placeSound,
  soundKnown,
  soundOf,
} from '../../ui/stage/transition-sound.js';
import { SOUND_FITS } from '../../ui/stage/transitions-more.js';
import { newTransition } from '../../ui/stage/transitions.js';

const project = () =>
  M.normalizeProject({
    media: [{ id: 'm', kind: 'video', name: 'a.mp4', duration: 20, hasAudio: false }],
    clips: ['c1', 'c2'].map((id) => ({ id, media: 'm', in: 2, out: 5 })),
  });

const put = (p, type, sound, patch) => {
  const clip = p.clips[1];
  const change = (c) => (c.transition = type === 'none' ? null : newTransition(type, patch));
  return changeTransition(p, clip, change, sound);
};

// Where the loudest moment of a placed sound is heard.
const loudest = (key, { start, in: from }) => start - from + SOUND_FACTS[key][1];
const near = (a, b) => Math.abs(a - b) < 0.002;

for (const [why, key, cut, holds] of [
  ['the loudest moment is on the cut', 'lib-swoosh-21', {}, () => true],
  ['silence in front is left out', 'lib-whoosh-05', {}, (s) => s.in > 0.1 && s.fadeIn === 0],
  ['it fades out when it rings for long', 'lib-swoosh-27', {}, (s) => near(s.fadeOut, 0.4)],
  ['what would lie before 0 is cut off', 'lib-swoosh-21', { at: 0.1 }, (s) => s.start === 0],
  [
    'it never makes the video longer',
    'lib-swoosh-21',
    { end: 3.1 },
    (s) => near(s.start + s.duration, 3.1),
  ],
])
  test(`where a sound goes: ${why}`, () => {
    const place = placeSound(key, { at: 3, ...cut });
    assert.ok(near(loudest(key, place), cut.at ?? 3), `loudest at ${loudest(key, place)}`);
    assert.ok(holds(place), JSON.stringify(place));
  });

test('a sound that is heard for a moment only starts with the transition', () => {
  assert.equal(placeSound('lib-button-25', { at: 3, pre: 0.1 }).start, 2.9);
});

test('every sound that is offered for a transition exists', () => {
  const offered = Object.values(SOUND_FITS).flat().filter(Boolean);
  assert.deepEqual(
    offered.filter((key) => !soundKnown(key)),
    [],
  );
});

test('a sound comes with its transition, changes with it and goes with it', () => {
  const p = project();
  const { item } = put(p, 'whip', 'auto');
  assert.deepEqual([item.sfx, item.track], ['lib-swoosh-21', 'A3']);
  assert.ok(near(loudest(item.sfx, item), 3));
  put(p, 'whip', 'keep', { dir: 'up' });
  assert.equal(p.audio[0], item);
  put(p, 'spin', 'auto');
  assert.deepEqual(
    p.audio.map(({ sfx }) => sfx),
    ['lib-swoosh-29'],
  );
  put(p, 'none');
  assert.deepEqual(p.audio, []);
});

test('saving and opening a project does not make a sound the person’s own', () => {
  const p = project();
  put(p, 'whip', 'auto');
  const again = M.normalizeProject(JSON.parse(JSON.stringify(p)));
  assert.equal(soundOf(again, again.clips[1]).touched, false);
});

test('a sound slides along when an earlier clip gets shorter', () => {
  const p = project();
  const { item } = put(p, 'whip', 'auto');
  p.clips[0].out = 4;
  put(p, 'whip', 'keep', { amount: 2 });
  assert.equal(p.audio[0].id, item.id);
  assert.ok(near(loudest(item.sfx, p.audio[0]), 2));
});

for (const [why, touch] of [
  ['louder', (item) => (item.volume = 1)],
  ['moved', (item) => (item.start += 0.1)],
  ['switched off', (item) => (item.disabled = true)],
])
  test(`a sound that somebody made ${why} is left alone`, () => {
    const p = project();
    touch(put(p, 'whip', 'auto').item);
    assert.equal(put(p, 'spin', 'auto').kept, true);
    put(p, 'none');
    assert.deepEqual(
      p.audio.map(({ sfx }) => sfx),
      ['lib-swoosh-21'],
    );
  });

test('a missing sound is told apart from a missing place', () => {
  const p = project();
  assert.deepEqual(put(p, 'tear', 'lib-unheard-of'), { unknown: true });
  for (const track of p.tracks) if (track.kind === 'audio') track.locked = true;
  const { item } = put(p, 'whip', 'auto');
  assert.ok(!['A1', 'A2', 'A3'].includes(item.track), 'locked layers stay as they are');
});

test('a note goes with its sound', () => {
  const p = project();
  put(p, 'whip', 'auto');
  p.audio = [];
  dropGoneSounds(p);
  assert.equal(p.clips[1].transition.sound, undefined);
});

test('a sound stays loudest on its cut when the film before it becomes shorter', () => {
  const p = project();
  p.clips.unshift({ ...p.clips[0], id: 'c0' });
  const clip = p.clips[2];
  changeTransition(p, clip, (c) => (c.transition = newTransition('slide')), 'lib-swoosh-21');
  const [sound] = p.audio;
  assert.ok(near(loudest('lib-swoosh-21', sound), 6));
  M.deleteItems(p, ['c0']);
  M.settle(p);
  assert.ok(
    near(loudest('lib-swoosh-21', sound), 3),
    `loudest at ${loudest('lib-swoosh-21', sound)}`,
  );

  sound.volume = 0.2; // by hand: from now on it is the person's
  const { start } = sound;
  M.trimItem(p, 'c1', { end: 2 });
  M.settle(p);
  assert.equal(sound.start, start);
});

test('a sound goes when its cut goes, with the clip after it or because that clip is the first', () => {
  const p = project();
  const whip = (clip) =>
    changeTransition(p, clip, (c) => (c.transition = newTransition('whip')), 'auto');
  p.clips.push({ ...p.clips[0], id: 'c3' }, { ...p.clips[0], id: 'c4' });
  p.clips.slice(1).forEach(whip);
  const at = () => p.audio.map((sound) => Math.round(loudest(sound.sfx, sound)));
  const cuts = () => M.layout(p).clips.slice(1);
  for (const gone of [p.clips[1].id, p.clips[0].id]) {
    M.deleteItems(p, [gone]);
    M.settle(p);
    assert.deepEqual(
      at(),
      cuts().map(({ start }) => Math.round(start)),
    );
  }
});

test('sounds that slide together stay on their layer', () => {
  const p = project();
  p.clips = ['c1', 'c2', 'c3', 'c4'].map((id) => ({ ...p.clips[0], id, out: 5 }));
  for (const clip of p.clips.slice(1))
    changeTransition(p, clip, (c) => (c.transition = newTransition('whip')), 'auto');
  const layers = () => new Set(p.audio.map(({ track }) => track));
  assert.equal(layers().size, 1);
  for (const [why, out] of [
    ['later by a clip', 8],
    ['back', 5],
  ]) {
    p.clips[0].out = out;
    M.settle(p);
    assert.equal(layers().size, 1, why);
    const cuts = M.layout(p).clips.slice(1);
    cuts.forEach(({ start }, i) =>
      assert.ok(near(loudest(p.audio[i].sfx, p.audio[i]), start), `${why}: ${i}`),
    );
  }
});

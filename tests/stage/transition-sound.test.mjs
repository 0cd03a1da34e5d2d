import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import * as M from '../../ui/stage/model.js';
import { SOUND_FACTS } from '../../ui/stage/sound-facts.js';
import {
  changeTransition,
  dropGoneSounds,
  placeSound,
  soundOf,
} from '../../ui/stage/transition-sound.js';
import { newTransition } from '../../ui/stage/transitions.js';

// [length, loudest moment, first sound, last sound]
const FACTS = {
  'lib-swoosh-21': [1, 0.4, 0, 0.9],
  'lib-swoosh-29': [2, 1, 0.5, 1.8],
  'lib-glitch-14': [0.3, 0.05, 0, 0.2],
};
const old = { ...SOUND_FACTS };
before(() => Object.assign(SOUND_FACTS, FACTS));
after(() => {
  for (const key of Object.keys(FACTS)) delete SOUND_FACTS[key];
  Object.assign(SOUND_FACTS, old);
});

const project = () =>
  M.normalizeProject({
    media: [{ id: 'm', kind: 'video', name: 'a.mp4', duration: 20, hasAudio: false }],
    clips: ['c1', 'c2'].map((id) => ({ id, media: 'm', in: 2, out: 5 })),
  });

const put = (p, type, sound, patch) => {
  const clip = p.clips[1];
  const change = (c) => (c.transition = type === 'none' ? null : newTransition(type, patch));
  return changeTransition(M, p, clip, change, sound);
};

for (const [why, key, cut, want] of [
  ['the loudest moment is on the cut', 'lib-swoosh-21', { at: 3 }, [2.6, 0, 0.95, 0]],
  [
    'a short one starts with the transition',
    'lib-glitch-14',
    { at: 3, pre: 0.1 },
    [2.9, 0, 0.25, 0],
  ],
  ['what would lie before 0 is cut off', 'lib-swoosh-21', { at: 0.1 }, [0, 0.3, 0.65, 0.03]],
  ['it never makes the video longer', 'lib-swoosh-21', { at: 3, end: 3.2 }, [2.6, 0, 0.6, 0]],
])
  test(`where a sound goes: ${why}`, () => {
    const { start, in: from, duration, fadeIn } = placeSound(key, cut);
    assert.deepEqual([start, from, duration, fadeIn], want);
  });

test('a sound comes with its transition, changes with it and goes with it', () => {
  const p = project();
  const { item } = put(p, 'whip', 'auto');
  assert.deepEqual([item.sfx, item.start, item.track], ['lib-swoosh-21', 2.6, 'A3']);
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
  assert.equal(soundOf(M, again, again.clips[1]).touched, false);
});

test('a sound slides along when an earlier clip gets shorter', () => {
  const p = project();
  const { item } = put(p, 'whip', 'auto');
  p.clips[0].out = 4;
  put(p, 'whip', 'keep', { amount: 2 });
  assert.deepEqual([p.audio[0].id, p.audio[0].start], [item.id, 1.6]);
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

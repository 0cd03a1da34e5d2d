import assert from 'node:assert/strict';
import { test } from 'node:test';
import { Session } from '../../ui/js/session/session.js';
import * as M from '../../ui/stage/model.js';
import { OPS } from '../../ui/stage/ops/run.js';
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

  sound.volume = 0.2; // by hand: from now on it is the person's, and still that of its cut
  M.settle(p);
  M.trimItem(p, 'c1', { end: 2 });
  M.settle(p);
  assert.ok(near(loudest('lib-swoosh-21', sound), 2));
  assert.equal(sound.volume, 0.2);
  changeTransition(p, clip, (c) => (c.transition = newTransition('whip')), 'auto');
  assert.deepEqual(p.audio, [sound]);

  M.moveItems(p, [sound.id], { dt: 7 }); // to another moment
  M.settle(p);
  const { start } = sound;
  M.trimItem(p, 'c1', { end: 1 });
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

/** Where whooshes are loudest, to a tenth, and where the cuts with transitions are. */
const heardAt = (p) =>
  p.audio.map((s) => Math.round(10 * loudest(s.sfx, s)) / 10).sort((a, b) => a - b);
const row = (n) => {
  const p = project();
  p.clips = Array.from({ length: n }, (_, i) => ({ ...p.clips[0], id: `c${i}` }));
  for (const clip of p.clips.slice(1))
    changeTransition(p, clip, (c) => (c.transition = newTransition('whip')), 'auto');
  return p;
};

for (const [why, edit, want] of [
  ['removed by an assistant', (p) => OPS['remove-clip'](p, { clip: 'c1' })[0], [3, 6]],
  ['cut anew by an assistant', (p) => OPS['apply-keep'](p, { media: 'm', keep: [{ start: 2, end: 9 }] })[0], []], // prettier-ignore
  [
    'moved to another layer, with empty time behind it',
    (p) => M.moveClipToTrack(p, 'c1', 'V2'),
    [9],
  ],
  ['moved to another layer and back', (p) => M.moveItemToMain(p, M.moveClipToTrack(p, 'c1', 'V2').id), [3, 6, 9]], // prettier-ignore
  ['pulled away from the one before', (p) => M.moveItems(p, ['c3'], { dt: 2 }), [3, 6]],
  ['pulled away, and back', (p) => [2, -2].forEach((dt) => { M.moveItems(p, ['c3'], { dt }); M.settle(p); }), [3, 6, 9]], // prettier-ignore
  ['moved to another place', (p) => M.moveClip(p, 'c3', 0.5), [3, 6, 9]],
  ['held as a picture at its beginning', (p) => { M.insertFreeze(p, 'c1', 3, 'i', 2); }, [3, 8, 11]], // prettier-ignore
  ['cut off at its beginning', (p) => M.deleteItems(p, M.splitItems(p, ['c1'], 4).left), [3, 5, 8]], // prettier-ignore
  ['gone with its file', (p) => M.removeMediaFiles(p, ['m']), []],
])
  test(`whooshes are at the cuts that are left when a clip is ${why}`, () => {
    const p = row(4);
    const now = edit(p);
    const left = Array.isArray(now?.clips) ? now : p; // an operation answers the project
    M.settle(left);
    assert.deepEqual(heardAt(left), want);
  });

test('a sequence takes the whooshes between its clips along, and gives them back', () => {
  const p = row(5);
  p.audio[1].volume = 0.3; // also those that were changed by hand
  M.settle(p);
  const shown = M.nestItems(p, ['c1', 'c2', 'c3']);
  M.settle(p);
  assert.deepEqual(heardAt(p), [3, 12], 'into it and out of it');
  assert.deepEqual(heardAt(p.nests[shown.nest]), [3, 6]);
  M.unNest(p, shown.id);
  M.settle(p);
  assert.deepEqual(heardAt(p), [3, 6, 9, 12]);
  assert.equal(p.audio.filter(({ volume }) => volume === 0.3).length, 1);
  M.deleteItems(p, [p.clips[3].id]);
  M.settle(p);
  assert.deepEqual(heardAt(p), [3, 6, 9], 'they are still those of their cuts');
});

test('a sequence that comes from another project still has the whooshes of its cuts', () => {
  const { nest } = M.renewSequence({ nest: structuredClone(row(3)), media: { m: 'm' } });
  const p = project();
  const { id } = M.addImportedSequence(p, { nest });
  const sequence = M.openNest(p, [id]);
  M.trimItem(sequence, sequence.clips[0].id, { end: 2 });
  M.settle(sequence);
  assert.deepEqual(heardAt(sequence), [2, 5]);
});

test('a file that is removed takes its clips out of all sequences, and whooshes stay at their cuts', () => {
  const p = row(5);
  p.media.push({ ...p.media[0], id: 'other' });
  p.clips[2].media = 'other';
  const { nest } = M.nestItems(
    p,
    p.clips.map(({ id }) => id),
  );
  M.settle(p);
  M.removeMediaFiles(p, ['other']);
  assert.deepEqual(heardAt(p.nests[nest]), [3, 6, 9]);
});

test('a whoosh that makes way for the sound of a video is still that of its cut', () => {
  const p = row(3);
  p.media.push({ id: 'loud', kind: 'video', duration: 20, hasAudio: true });
  const track = M.addTrack(p, 'video').id;
  p.overlays.push({ id: 'o', media: 'loud', track, start: 0, duration: 8, in: 0, volume: 1 });
  const before = p.audio.map(({ track }) => track);
  M.settle(p);
  assert.notDeepEqual(
    p.audio.map(({ track }) => track),
    before,
  );
  p.clips[0].out = 4;
  M.settle(p);
  assert.deepEqual(heardAt(p), [2, 5]);
});

test('in a film that an older version saved, whooshes that it left behind find their cuts again', () => {
  const p = row(3);
  p.clips[0].out -= 1; // the cuts went, and the sounds only some of the way
  for (const sound of p.audio) sound.start -= 0.4;
  const opened = M.normalizeProject(JSON.parse(JSON.stringify(p)));
  M.settle(opened);
  assert.deepEqual(heardAt(opened), [2, 5]);
});

for (const [who, edit] of [
  ['a person', (p) => { const S = new Session(p); S.edit('Trim', (now) => M.trimItem(now, 'c0', { end: 2 })); return S.project; }], // prettier-ignore
  ['an assistant', (p) => OPS['set-item'](p, { id: 'c0', out: 4 })[0]],
])
  test(`a whoosh moved by hand in an older version stays beside its cut when ${who} moves that`, () => {
    const p = row(3);
    M.moveItems(p, [p.audio[1].id], { dt: 0.4 }); // that version did not note it
    assert.deepEqual(heardAt(edit(p)), [2, 5.4]);
  });

test('a whoosh ends with the film when that becomes shorter behind its cut', () => {
  const p = row(2);
  M.trimItem(p, 'c1', { end: 3.1 });
  M.settle(p);
  assert.equal(M.layout(p).duration, 3.1);
  M.trimItem(p, 'c1', { end: 6 });
  M.settle(p);
  assert.deepEqual(p.audio, row(2).audio.map((whole) => ({ ...whole, id: p.audio[0].id })), 'and rings on again'); // prettier-ignore
});

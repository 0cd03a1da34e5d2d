// Cameras that are muted beside a microphone: whatever is done with their layers, the film sounds as before, also when
// all is heard again.
import assert from 'node:assert/strict';
import test from 'node:test';
import { Session } from '../../ui/js/session/session.js';
import { stageHeard } from '../../ui/stage/draw/nests.js';
import * as M from '../../ui/stage/model.js';
import { change as runOp } from '../../ui/stage/ops/run.js';
import { planSegments } from '../../ui/stage/sound/plan.js';

const file = (id) => ({ id, kind: 'video', name: `${id}.mp4`, duration: 20, hasAudio: true });
const item = (id, media, track, start = 0, duration = 8) => ({
  id,
  media,
  track,
  start,
  in: start,
  duration,
  volume: 1,
});

/** A talk from two cameras with its microphone, and a third picture that is heard. */
const talk = () => ({
  tracks: [
    { id: 'V3', kind: 'video' },
    { id: 'V2', kind: 'video' },
    { id: 'V1', kind: 'video', main: true },
    { id: 'A1', kind: 'audio', main: true, muted: true },
    { id: 'A2', kind: 'audio', muted: true },
    { id: 'A3', kind: 'audio' },
    { id: 'A4', kind: 'audio' },
  ],
  clips: [
    { id: 'c1', media: 'one', in: 0, out: 4 },
    { id: 'c2', media: 'one', in: 5, out: 9 },
  ],
  overlays: [item('o2', 'two', 'V2'), item('o3', 'three', 'V3', 2, 1)],
  audio: [item('m1', 'mic', 'A4', 0, 4), item('m2', 'mic', 'A4', 4, 4)],
});
const film = (more) =>
  M.normalizeProject({ media: ['one', 'two', 'three', 'mic'].map(file), ...more });

/** The film without some switches of its layers, also in sequences. */
function without(root, ...switches) {
  const project = structuredClone(root);
  for (const { tracks } of [project, ...Object.values(project.nests ?? {})])
    for (const track of tracks) for (const name of switches) delete track[name];
  return project;
}

/** What plays in the film, and when. */
function heardIn(project) {
  const { sounds, footage } = stageHeard(project);
  return planSegments(project, { overlays: footage, sounds })
    .filter(({ env }) => env.some(({ v }) => v > 0))
    .map(({ src, t0, t1, off }) => [src.wav, t0, t1, off].join(' '))
    .sort();
}

const inSequence = () => ({
  clips: [{ id: 'n', nest: 'q', in: 0, out: 8 }],
  nests: { q: { name: 'Talk', duration: 8, ...talk() } },
});
const onlyMuted = (id) => talk().tracks.map((track) => ({ ...track, muted: track.id === id }));
const having = (more, id, switches) => {
  const project = film(more);
  M.setTrack(project, id, switches);
  return project;
};

for (const [why, project, change] of [
  [
    'a talk becomes a sequence',
    film(talk()),
    (p) => M.nestItems(p, ['c1', 'c2', 'o3', 'm1', 'm2']),
  ],
  ['muted cameras do alone', film(talk()), (p) => M.nestItems(p, ['c1', 'c2', 'o2'])],
  ['a sequence is taken apart', film(inSequence()), (p) => M.unNest(p, 'n')],
  [
    'it is where its layers are muted',
    film({ ...inSequence(), tracks: onlyMuted('A4') }),
    (p) => M.unNest(p, 'n'),
  ],
  ['a muted layer is deleted', film(talk()), (p) => M.removeTrack(p, 'A2')],
  ['one that is heard is', having(talk(), 'A4', { muted: true }), (p) => M.removeTrack(p, 'A3')],
  [
    'a video layer comes while only the microphone is heard',
    having({ ...talk(), overlays: [item('o2', 'two', 'V2')] }, 'A4', { solo: true }),
    (p) => M.addTrack(p, 'video', { before: 'V1' }),
  ],
  [
    'an empty video layer goes',
    film({ ...talk(), overlays: [item('o3', 'three', 'V3', 2, 1)] }),
    (p) => M.removeTrack(p, 'V2'),
  ],
  ['video layers change places', film(talk()), (p) => M.moveTrack(p, 'V3', 2)],
  ['sound is separated', having(talk(), 'A1', { muted: false }), (p) => M.unlinkSound(p, 'c1')],
  [
    'it is beside a muted layer that is empty',
    film({ ...talk(), tracks: onlyMuted('A2'), overlays: [], audio: [item('m', 'mic', 'A2', 9)] }),
    (p) => M.unlinkSound(p, 'c1'),
  ],
  ['muted sound is', film(talk()), (p) => M.unlinkSound(p, 'c1')],
])
  test(`the film sounds as before when ${why}`, () => {
    const S = new Session(project);
    const heard = () =>
      [['solo'], ['solo', 'muted']].map((off) => heardIn(without(S.root, ...off)));
    const before = heard();
    assert.ok(before[0].length && before[1].length > before[0].length);
    S.edit('Change', (now) => void change(now));
    assert.deepEqual(heard(), before);
  });

for (const [how, change] of [
  ['copied', (p) => M.copyItems(p, ['s'], 2)],
  ['moved with its picture', (p) => M.moveItems(p, ['o', 's'], { dt: 6 })],
])
  test(`a muted sound that finds no room on its layer stays silent when it is ${how}`, () => {
    const picture = { ...item('o', 'two', 'V2', 0, 3), detached: true, link: 'l' };
    const audio = [{ ...item('s', 'two', 'A2', 0, 3), link: 'l' }, item('m', 'mic', 'A2', 7, 5)];
    const S = new Session(film({ tracks: onlyMuted('A2'), overlays: [picture], audio }));
    S.edit('Change', (now) => void change(now));
    assert.ok(S.root.audio.some(({ track }) => track !== 'A2'));
    assert.deepEqual(heardIn(S.root), []);
  });

test('what an assistant adds is heard, also where the usual layer is muted', () => {
  const project = film({ tracks: onlyMuted('A2'), clips: talk().clips });
  runOp(project, 'add-sound', { media: 'mic' });
  runOp(project, 'add-overlay', { media: 'two', start: 0, volume: 1 });
  const added = [...project.audio, ...project.overlays];
  assert.deepEqual(added.map((one) => M.itemSoundOn(project, one)), [true, true]); // prettier-ignore
});

test('whoever puts a part of the talk into a sequence is told that it is silent', () => {
  const { notes } = runOp(film(talk()), 'nest', { ids: ['c1', 'o3', 'm1'] });
  assert.deepEqual(notes, ['The new sequence is silent: "A1" is muted.']);
});

test('a video with sound that makes room for another one when pauses are cut is still heard', () => {
  const tracks = [{ id: 'V3', kind: 'video' }, ...talk().tracks.slice(1)];
  for (const track of tracks) track.muted = track.id === 'A3'; // which carries the sound of V3
  const overlays = [item('o1', 'two', 'V2', 2.2, 1.5), item('o2', 'three', 'V2', 4, 3)];
  const S = new Session(
    film({ tracks, overlays, clips: [{ id: 'c', media: 'one', in: 0, out: 9 }] }),
  );
  const keep = [[0, 2], [4, 9]].map(([start, end]) => ({ start, end })); // prettier-ignore
  S.edit('Auto cut', (now) => void M.cutPauses(now, 'one', keep, []));
  const heard = S.root.overlays.map((one) => [one.start, M.itemSoundOn(S.root, one)]);
  assert.deepEqual(heard, [[2, true], [2, true]]); // prettier-ignore
});

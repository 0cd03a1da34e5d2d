// What an edit leaves behind is the same, whether a person makes it in the editor or an assistant.
import assert from 'node:assert/strict';
import test from 'node:test';
import { Session } from '../../ui/js/session/session.js';
import * as M from '../../ui/stage/model.js';
import { OPS } from '../../ui/stage/ops/run.js';

const talk = { id: 'm1', kind: 'video', name: 'v.mp4', duration: 10, hasAudio: true };
const clip = (id, from, to, more) => ({ id, media: 'm1', in: from, out: to, ...more });
const sound = (id, start, duration, more) => ({
  id,
  kind: 'music',
  media: 'm1',
  start,
  duration,
  in: 0,
  track: 'A2',
  ...more,
});
const word = (text) => ({ id: text, text, free: true, start: 0, end: 1 });
const apart = { link: 'l1', detached: true };
const brought = {
  type: 'dissolve',
  duration: 0.5,
  sound: { item: 'fx', clip: 'b', as: '', off: 0 },
};

for (const [why, project, [op, args], byHand, look, want] of [
  [
    'separated sound plays backwards with its clip',
    { clips: [clip('a', 1, 3, apart)], audio: [sound('s', 0, 2, { in: 1, link: 'l1' })] },
    ['set-item', { id: 'a', reverse: true }],
    (p) => M.setReversed(p, 'a', {}),
    ({ clips, audio }) => [...clips, ...audio].map(({ reverse, reversed }) => [reverse, reversed]),
    Array(2).fill([true, { file: 'rev-1000-3000.mp4', in: 1, out: 3 }]),
  ],
  [
    'and forwards again',
    {
      clips: [clip('a', 0, 2, { ...apart, reverse: true })],
      audio: [sound('s', 0, 2, { link: 'l1', reverse: true })],
    },
    ['set-item', { id: 'a', reverse: null }],
    (p) => M.setReversed(p, 'a', null),
    ({ clips, audio }) => [...clips, ...audio].map((item) => 'reverse' in item),
    [false, false],
  ],
  [
    'a sound makes way for the sound of a video',
    { overlays: [{ ...sound('o', 5, 2), volume: 0, track: 'V2' }], audio: [sound('s', 5, 2)] },
    ['set-item', { id: 'o', volume: 1 }],
    (p) => M.setItemFields(p, 'o', { volume: 1 }),
    ({ audio }) => audio[0].track,
    'A3',
  ],
  [
    'and is heard as before, also when the next layer is muted',
    {
      tracks: [
        { id: 'V2', kind: 'video' },
        { id: 'V1', kind: 'video', main: true },
        { id: 'A1', kind: 'audio', main: true },
        { id: 'A2', kind: 'audio' },
        { id: 'A3', kind: 'audio', muted: true },
      ],
      overlays: [{ ...sound('o', 5, 2), volume: 0, track: 'V2' }],
      audio: [sound('s', 5, 2)],
    },
    ['set-item', { id: 'o', volume: 1 }],
    (p) => M.setItemFields(p, 'o', { volume: 1 }),
    (p) => M.audible(p, p.audio[0].track),
    true,
  ],
  [
    'and stays silent when its own layer was muted',
    {
      tracks: [
        { id: 'V2', kind: 'video' },
        { id: 'V1', kind: 'video', main: true },
        { id: 'A1', kind: 'audio', main: true },
        { id: 'A2', kind: 'audio', muted: true },
        { id: 'A3', kind: 'audio' },
      ],
      overlays: [{ ...sound('o', 5, 2), volume: 0, track: 'V2' }],
      audio: [sound('s', 5, 2)],
    },
    ['set-item', { id: 'o', volume: 1 }],
    (p) => M.setItemFields(p, 'o', { volume: 1 }),
    (p) => [p.audio[0].track === 'A2', M.audible(p, p.audio[0].track)],
    [false, false],
  ],
  [
    'and goes to the next layer while its own is heard alone',
    {
      tracks: [
        { id: 'V2', kind: 'video' },
        { id: 'V1', kind: 'video', main: true },
        { id: 'A1', kind: 'audio', main: true },
        { id: 'A2', kind: 'audio', solo: true },
        { id: 'A3', kind: 'audio' },
      ],
      overlays: [{ ...sound('o', 5, 2), volume: 0, track: 'V2' }],
      audio: [sound('s', 5, 2)],
    },
    ['set-item', { id: 'o', volume: 1 }],
    (p) => M.setItemFields(p, 'o', { volume: 1 }),
    ({ audio, tracks }) => [audio[0].track, tracks.at(-1).id],
    ['A3', 'A3'],
  ],
  [
    'a second camera that is muted stays so under a new layer, and the microphone where it is',
    {
      tracks: [
        { id: 'V2', kind: 'video' },
        { id: 'V1', kind: 'video', main: true },
        { id: 'A1', kind: 'audio', main: true },
        { id: 'A2', kind: 'audio', muted: true },
        { id: 'A3', kind: 'audio' },
      ],
      overlays: [{ ...sound('o', 0, 9), volume: 1, track: 'V2' }],
      audio: [sound('s', 0, 9, { track: 'A3' })],
    },
    ['add-track', { kind: 'video', before: 'V1' }],
    (p) => void M.addTrack(p, 'video', { before: 'V1' }),
    (p) => [M.audible(p, 'V2'), M.audible(p, 'A3'), p.audio[0].track],
    [false, true, 'A3'],
  ],
  [
    'a transition forgets the sound that was deleted',
    {
      clips: [clip('a', 0, 2), clip('b', 3, 5, { transition: brought })],
      audio: [sound('fx', 1, 1), sound('s', 5, 1)],
    },
    ['remove-item', { id: 'fx' }],
    (p) => M.deleteItems(p, ['fx']),
    ({ clips }) => 'sound' in clips[1].transition,
    false,
  ],
  [
    'captions were used, also when the last one goes',
    { captions: { words: [word('one')] } },
    ['set-words', { words: [] }],
    (p) => void (p.captions.words = []),
    ({ captionsUsed }) => captionsUsed,
    true,
  ],
  [
    'a sequence is as long as what is in it',
    { nests: { n: { name: 'N', duration: 4, clips: [clip('a', 0, 2), clip('b', 3, 5)] } } },
    ['remove-clip', { clip: 'b', sequence: 'n' }],
    (p) => M.storeClips(p, M.removeClip(p, 'b')),
    ({ nests }) => nests.n.duration,
    2,
  ],
])
  test(why, () => {
    const stored = M.normalizeProject({ id: 'p-1', name: 'P', media: [talk], ...project });
    const S = new Session(structuredClone(stored));
    if (args.sequence) S.openSequence(args.sequence);
    S.edit('Change', byHand);
    const [left] = OPS[op](stored, args);
    assert.deepEqual(JSON.parse(JSON.stringify(left)), JSON.parse(JSON.stringify(S.root)));
    assert.deepEqual(look(S.root), want);
  });

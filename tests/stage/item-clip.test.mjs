// Copying items of the timeline and pasting them.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { copyPayload, pasteItems } from '../../ui/js/items/item-clip.js';
import * as M from '../../ui/stage/model.js';

const media = [{ id: 'v1', kind: 'video', duration: 20, hasAudio: true }];
const text = (id, start) => ({ id, text: id, start, duration: 1, track: 'T1', group: 'g1' });

/** Main clips a 0-4 and b 4-8, whose separated sound is s; three texts in one group. */
const project = () =>
  M.normalizeProject({
    media,
    clips: [
      { id: 'a', media: 'v1', in: 0, out: 4 },
      { id: 'b', media: 'v1', in: 4, out: 8, link: 'l1', detached: true },
    ],
    audio: [{ id: 's', media: 'v1', in: 4, start: 4, duration: 4, link: 'l1', track: 'A2' }],
    titles: [text('t1', 1), text('t2', 2), text('t3', 3)],
    nests: { n1: { name: 'Other', clips: [], overlays: [], titles: [], audio: [] } },
  });
const copy = (P, type, id) => copyPayload(P, [{ type, id }], 'p1', 'main');
const paste = (P, payload, at) => pasteItems(P, payload, at, { projectId: 'p1' });

test('a member of a group is copied with the group, which becomes a new one', () => {
  const P = project();
  const { ids } = paste(P, copy(P, 'title', 't2'), 10);
  const made = ids.map(({ id }) => M.findItem(P, id).item);
  assert.deepEqual(
    made.map((item) => item.start),
    [10, 11, 12],
  );
  const groups = new Set(made.map((item) => item.group));
  assert.equal(groups.size, 1);
  assert.ok(!groups.has('g1'));
});

test('a clip keeps its separated sound in another sequence, in step', () => {
  const P = project();
  const payload = copy(P, 'clip', 'b');
  const { ids } = paste(M.openNest(P, 'n1'), payload, 2);
  const { clips, audio } = P.nests.n1;
  assert.equal(ids.length, 2);
  assert.deepEqual([clips.length, audio.length], [1, 1]);
  assert.equal(audio[0].link, clips[0].link);
  assert.notEqual(audio[0].link, 'l1');
  assert.equal(audio[0].start, M.layout(P.nests.n1).clips[0].start);
});

test('a camera that is muted beside a microphone stays so in another sequence, but not alone', () => {
  const heard = (...ids) => {
    const P = project();
    P.tracks.find(({ id }) => id === 'A1').muted = true;
    P.audio.push({ id: 'mic', media: 'v1', in: 0, start: 0, duration: 4, track: 'A3' });
    const picked = ids.map((id) => ({ id, type: id === 'mic' ? 'audio' : 'clip' }));
    const other = M.openNest(P, 'n1');
    paste(other, copyPayload(P, picked, 'p1', 'main'), 0);
    return ['clips', 'audio'].map(
      (list) => other[list].filter((item) => item.media && M.itemSoundOn(other, item)).length,
    );
  };
  assert.deepEqual(
    [heard('a', 'mic'), heard('a'), heard('mic')],
    [
      [0, 1],
      [1, 0],
      [0, 1],
    ],
  );
});

test('a clip is pasted at the cut, and later ones make room with their sound', () => {
  const P = project();
  paste(P, copy(P, 'clip', 'a'), 4.4);
  assert.deepEqual(
    M.layout(P).clips.map(({ start }) => start),
    [0, 4, 8],
  );
  assert.equal(P.audio[0].start, 8);
});

test('what does not belong here is refused and changes nothing', () => {
  const P = project();
  const payload = copy(P, 'title', 't1');
  const gone = {
    ...payload,
    items: [{ type: 'overlay', item: { id: 'o', media: 'x' }, start: 0 }],
  };
  for (const [held, sentence] of [
    [null, /^Copy something/],
    [{ ...payload, from: 'p2' }, /^These items were copied in another project/],
    [gone, /^A file of the copied items/],
  ]) {
    const before = structuredClone(P);
    assert.throws(() => paste(P, held, 0), sentence && { message: sentence });
    assert.deepEqual(P, before);
  }
});

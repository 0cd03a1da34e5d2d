// What a drag on the timeline would do, asked without a page.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import * as M from '../../ui/stage/model.js';
import { snapTimes } from '../../ui/js/timeline/snap-times.js';
import {
  applyPlan,
  dragSet,
  mediaLength,
  newMediaItem,
  places,
  planCard,
  planIsNoop,
  planMove,
  previewPlan,
  timelineRoom,
} from '../../ui/js/tl-plan.js';

const video = (id, more) => ({ id, kind: 'video', duration: 10, hasVideo: true, ...more });
const media = [
  video('v1', { hasAudio: true }),
  video('mute', { hasAudio: false }),
  { id: 'p1', kind: 'image' },
];
const clip = (id, from, to, more) => ({ id, media: 'v1', in: from, out: to, ...more });
const layer = (id, start, duration, more) => ({ id, start, duration, ...more });

/** Main clips a 0-4, b 4-6 and c 6-10; texts t1 0-2 and t2 2-4; overlay o1 1-3 on V2. */
const project = (more) =>
  M.normalizeProject({
    media,
    clips: [clip('a', 0, 4), clip('b', 4, 6), clip('c', 6, 10)],
    titles: [layer('t1', 0, 2, { text: 'One' }), layer('t2', 2, 2, { text: 'Two' })],
    overlays: [layer('o1', 1, 2, { media: 'mute', track: 'V2' })],
    ...more,
  });
const grab = (P, type, id, picked = []) => dragSet(P, picked, { type, id });
const on = (P, id) => {
  const { track, start, end } = places(P).get(id);
  return [track, start, end];
};

for (const [why, at, want] of [
  [
    'onto another main clip changes the order',
    { type: 'clip', id: 'c', dt: -7, tp: 1, trackId: 'V1' },
    { c: ['V1', 0, 4], a: ['V1', 4, 8], b: ['V1', 8, 10] },
  ],
  [
    'beyond the last main clip leaves the place empty and moves nobody else',
    { type: 'clip', id: 'b', dt: 10, tp: 15, trackId: 'V1' },
    { b: ['V1', 14, 16], a: ['V1', 0, 4], c: ['V1', 6, 10] },
  ],
  [
    'a finger behind the last main clip joins on, and leaves no hole where it was',
    { type: 'clip', id: 'b', dt: 7, tp: 12, trackId: 'V1' },
    { b: ['V1', 8, 10], a: ['V1', 0, 4], c: ['V1', 4, 8] },
  ],
  [
    'a finger behind the last main clip stays there with Alt held',
    { type: 'clip', id: 'b', dt: 7, tp: 12, trackId: 'V1', gap: true },
    { b: ['V1', 11, 13], a: ['V1', 0, 4], c: ['V1', 6, 10] },
  ],
  [
    'within 8 px of where two items meet makes room there',
    { type: 'title', id: 't3', dt: -4, tp: 2.2, trackId: 'T1' },
    { t1: ['T1', 0, 2], t3: ['T1', 2, 3], t2: ['T1', 3, 5] },
  ],
  [
    '9 px from where they meet stops at the neighbour',
    { type: 'title', id: 't3', dt: -4, tp: 2.225, trackId: 'T1' },
    { t2: ['T1', 2, 4], t3: ['T1', 4, 5] },
  ],
  [
    'a main clip onto a free layer keeps the time of the others',
    { type: 'clip', id: 'a', dt: 4, tp: 6, trackId: 'V2' },
    { a: ['V2', 4, 8], b: ['V1', 4, 6], c: ['V1', 6, 10] },
  ],
  [
    'a layer item into the main video layer at a cut',
    { type: 'overlay', id: 'o1', dt: 3, tp: 5.8, trackId: 'V1' },
    { a: ['V1', 0, 4], b: ['V1', 4, 6], o1: ['V1', 6, 8], c: ['V1', 8, 12] },
  ],
  [
    'onto a row of another kind only moves in time',
    { type: 'overlay', id: 'o1', dt: 3, tp: 5, trackId: 'T1' },
    { o1: ['V2', 4, 6] },
  ],
]) {
  test(`a drag ${why}`, () => {
    const P = project();
    P.titles.push({ ...P.titles[0], id: 't3', start: 6, duration: 1 });
    const set = grab(P, at.type, at.id);
    const plan = planMove(P, set, { ...at, pps: 40 });
    const before = structuredClone(P);
    const seen = previewPlan(P, set.ids, plan, at);
    assert.deepEqual(P, before, 'asking changes nothing');
    const r = applyPlan(P, set.ids, plan);
    const now = (id) => r.map[id] ?? id;
    assert.deepEqual(Object.fromEntries(Object.keys(want).map((id) => [id, on(P, now(id))])), want);
    const [ghost] = seen.ghosts;
    assert.deepEqual([ghost.track, ghost.start], on(P, now(at.id)).slice(0, 2), 'as it was shown');
  });
}

test('a clip dropped where it was is no change', () => {
  const P = project();
  for (const [dt, tp] of [
    [0.5, 5.5],
    [-0.4, 4.05],
  ]) {
    const plan = planMove(P, grab(P, 'clip', 'b'), { dt, tp, trackId: 'V1', pps: 40 });
    assert.ok(planIsNoop(plan), JSON.stringify(plan));
  }
});

test('a grabbed item takes its group along, but not what else is picked', () => {
  const P = project();
  M.groupItems(P, ['t1', 'o1']);
  const picked = [{ type: 'title', id: 't2' }];
  assert.deepEqual(grab(P, 'title', 't1', picked).ids, ['t1', 'o1']);
  assert.deepEqual(grab(P, 'title', 't2', picked).ids, ['t2']);
});

test('a refused drag shows where the item would be and says why', () => {
  const P = project({ tracks: M.defaultTracks().map((t) => ({ ...t, locked: t.id === 'V1' })) });
  const set = grab(P, 'overlay', 'o1');
  const plan = planMove(P, set, { dt: 1, tp: 3, trackId: 'V1' });
  const seen = previewPlan(P, set.ids, plan, { dt: 1 });
  assert.deepEqual(
    [seen.ok, seen.why, seen.ghosts[0].track],
    [false, 'The layer "Video 1" is locked. Unlock it first.', 'V1'],
  );
});

test('a card gets the length that fits its row', () => {
  const [film, , picture] = media;
  const row = (kind, main) => ({ kind, main });
  for (const [file, on, left, want] of [
    [film, row('video'), 0, 4],
    [film, row('video', true), 0, 10],
    [picture, row('video'), 0, 3],
    [film, row('audio'), 6, 6],
  ])
    assert.equal(mediaLength(file, on, left), want);
  assert.equal(newMediaItem(film, row('video', true), { in: 2, out: 5 }).item.out, 5);
  assert.equal(newMediaItem(film, row('video'), null, 'video').item.detached, true);
});

test('the first clip begins the film when it is dropped a finger behind its start', () => {
  const P = project({ clips: [] });
  const row = M.trackById(P, 'V1');
  const at = (t, gap) => planCard(P, { media: media[0] }, { row, t, pps: 40, gap }).at;
  assert.deepEqual([at(0.5), at(0.5, true), at(3)], [0, 0.5, 3]);
});

test('there is room to drag beyond the end', () => {
  assert.equal(timelineRoom(8, { viewSeconds: 20 }), 20);
  assert.equal(timelineRoom(40), 50);
});

test('what is dragged snaps to the playhead, but not to itself', () => {
  const S = { project: project(), time: 3.7 };
  const times = snapTimes(S, { without: new Set(['o1']) });
  assert.ok(times.includes(3.7) && times.includes(4) && !times.includes(1));
  assert.ok(!snapTimes(S, { playhead: false }).includes(3.7));
});

// Editing clips and items: what a person finds on the timeline after each edit.
import assert from 'node:assert/strict';
import test from 'node:test';
import { reorderMain } from '../../ui/js/tl-plan/apply.js';
import * as M from '../../ui/stage/model.js';

const MEDIA = [
  { id: 'v', kind: 'video', duration: 60, width: 1920, height: 1080 },
  { id: 'p', kind: 'image', width: 100, height: 100 },
];
const make = (lists) => M.normalizeProject({ media: MEDIA, ...lists });
const clip = (id, from, to, more) => ({ id, media: 'v', in: from, out: to, ...more });
const starts = (project) =>
  M.layout(project).clips.map(({ start }) => Math.round(start * 1e3) / 1e3);
const parts = (project) => project.clips.map((c) => [c.in, c.out]);
const soundAt = (project) =>
  project.audio
    .toSorted((a, b) => a.start - b.start)
    .map((a) => [a.start, a.in, a.duration].map((v) => Math.round(v * 1e3) / 1e3));

/** A refused edit says why and leaves the project as it was. */
function refused(project, sentence, edit) {
  const before = JSON.stringify(project);
  assert.throws(() => edit(project), { name: 'TrackError', message: sentence });
  assert.equal(JSON.stringify(project), before);
}

// ---- placing

for (const [why, args, want] of [
  ['it fits where it is dropped', [4, 10, 6, 2], 6],
  ['it does not pass the next clip', [4, 10, 9, 2], 8],
  ['it fills the hole from its start', [4, 10, 6, 7], 4],
  ['nothing follows', [4, null, 6, 2], 6],
])
  test(`on the main layer: ${why}`, () => assert.equal(M.mainInsertStart(...args), want));

const layered = () =>
  make({
    clips: [clip('c1', 0, 4), clip('c2', 6, 9)],
    overlays: [
      { id: 'o1', media: 'v', start: 5, duration: 2 },
      { id: 'o2', media: 'v', start: 9, duration: 1 },
    ],
  });

for (const [why, edit, want] of [
  ['empty time', (p) => M.insertGap(p, 'V2', 5, 3), { o: [8, 12], c: [0, 4] }],
  ['a clip moved past the end', (p) => M.moveClip(p, 'c1', 20), { o: [5, 9], c: [4, 20] }],
  ['a clip dropped on another', (p) => M.moveClip(p, 'c2', 0.2), { o: [5, 9], c: [0, 3] }],
  [
    'clips can not pass 0',
    (p) => M.moveItems(p, ['c1', 'c2'], { dt: -100 }),
    { o: [5, 9], c: [0, 4] },
  ],
  ['off the main layer', (p) => M.moveClipToTrack(p, 'c1', 'V2'), { o: [5, 9, 0], c: [4] }],
  ['onto the main layer', (p) => M.moveItemToMain(p, 'o2', 4), { o: [5], c: [0, 4, 5] }],
  ['inserted between clips', (p) => M.insertItems(p, ['o1'], 'V1', 4), { o: [9], c: [0, 4, 6] }],
  ['all gaps of a layer', (p) => M.closeAllGaps(p, 'V2'), { o: [0, 2], c: [0, 4] }],
])
  test(`moving: ${why}`, () => {
    const project = layered();
    edit(project);
    assert.deepEqual({ o: project.overlays.map((o) => o.start), c: starts(project) }, want);
  });

const part = (id, start, end, more) => ({ id, kind: 'music', media: 's', start, duration: end - start, in: start, ...more }); // prettier-ignore
for (const [why, audio, want] of [
  ['one song', [part('a', 0, 9, { fadeOut: 1 })], [[0, 7, 1]]],
  ['one that was split', [part('a', 0, 7.5), part('b', 7.5, 8), part('c', 8, 9, { fadeOut: 0.5 })], [[0, 7, 0.5]]], // prettier-ignore
  ['a sound of the library', [part('a', 0, 9, { media: undefined, sfx: 'lib-writing-02' })], [[0, 7, 0]]], // prettier-ignore
  ['not one that goes on behind it', [part('a', 0, 8), part('b', 8, 20)], [[0, 8, 0], [8, 12, 0]]], // prettier-ignore
])
  test(`music that ends with the film still does when gaps are closed: ${why}`, () => {
    const typed = { words: [{ id: 'w', text: 'Hi', free: true, start: 0, end: 1 }] }; // is in no file
    const clips = [clip('c1', 0, 4), clip('c2', 6, 9, { gap: 2 })];
    const project = make({ clips, audio, captions: typed });
    M.closeAllGaps(project);
    const told = project.audio.map((s) => [s.start, s.duration, s.fadeOut]);
    assert.deepEqual(told, want);
  });

test('a video above the film is as long as before when gaps are closed, also with its sound separated', () => {
  const overlay = { id: 'o', media: 'v', start: 5, duration: 4, in: 0, volume: 1 };
  const project = make({ clips: [clip('c1', 0, 4), clip('c2', 6, 9, { gap: 2 })], overlays: [overlay] }); // prettier-ignore
  M.unlinkSound(project, 'o');
  M.closeAllGaps(project);
  const told = [...project.overlays, ...project.audio].map((o) => [o.start, o.duration]);
  assert.deepEqual(told, [[5, 4], [5, 4]]); // prettier-ignore
});

test('a clip that was moved behind its frame shows the same on another layer', () => {
  const media = [{ id: 'm', kind: 'video', name: 'm', duration: 9, width: 1920, height: 1080 }];
  const clips = [{ id: 'c', media: 'm', in: 0, out: 2, x: -0.8, fit: 'fill' }];
  const project = M.normalizeProject({ media, clips });
  const shown = (item) => M.fitLayout(project, item, 0).crop;
  const before = shown(project.clips[0]);
  M.moveClipToTrack(project, 'c', 'V2');
  const [{ x }] = project.overlays;
  assert.deepEqual([x, shown(project.overlays[0])], [0, before]);
});

for (const [sentence, edit] of [
  [M.NOT_A_CUT, (p) => M.insertGap(p, 'V2', 6, 3)],
  [M.NOT_A_CUT, (p) => M.insertItems(p, ['o2'], 'V1', 2)],
  ['That spot on "Video 2" is taken.', (p) => M.moveItems(p, ['o1'], { dt: 3.5 })],
  ['"Video 2" already has something at that time.', (p) => M.setItemFields(p, 'o1', { start: 8 })],
  ['Pick something first.', (p) => M.moveItems(p, [], { dt: 1 })],
  ['There is no item "constructor".', (p) => M.moveItems(p, ['constructor'], { dt: 1 })],
])
  test(`refused: ${sentence}`, () => refused(layered(), sentence, edit));

test('a locked layer keeps a linked sound, and with it the clip, in place', () => {
  const project = make({ clips: [clip('c1', 0, 4), clip('c2', 4, 8)] });
  M.unlinkSound(project, 'c2');
  M.setTrack(project, 'A2', { locked: true });
  refused(project, 'The layer "Audio 2" is locked. Unlock it first.', (p) =>
    M.moveClip(p, 'c2', 9),
  );
});

test('removing a clip closes up, but not over empty time', () => {
  const project = make({ clips: [clip('c1', 0, 4), clip('c2', 0, 2), clip('c3', 0, 1)] });
  M.deleteItems(project, ['c2']);
  assert.deepEqual(starts(project), [0, 4]);
  project.clips[1].gap = 1;
  M.deleteItems(project, ['c1']);
  assert.deepEqual(starts(project), [5]);
});

// ---- cutting

test('kept stretches are joined, slivers dropped, and stand where the file stood', () => {
  const project = make({ clips: [clip('c0', 0, 1, { media: 'p' }), clip('c1', 0, 9, { gap: 2 })] });
  const keep = [
    { start: 1, end: 2 },
    { start: 1.5, end: 3 },
    { start: 5, end: 5.01 },
  ];
  const made = M.clipsFromKeep(project, 'v', keep);
  assert.deepEqual(
    made.map((c) => [c.in, c.out, c.gap]),
    [
      [0, 1, undefined],
      [1, 3, 2],
    ],
  );
});

test('kept stretches keep what was set on their clips', () => {
  const keys = { scale: [{ t: 0, v: 1 }, { t: 4, v: 3 }] }; // prettier-ignore
  const settings = { speed: 2, crop: { l: 0.1 }, cutout: { on: true }, keys };
  const project = make({ clips: [clip('c1', 0, 8, settings), clip('c2', 8, 10)] });
  M.applyKeep(project, 'v', [{ start: 2, end: 6 }, { start: 8.5, end: 9 }]); // prettier-ignore
  const [first, second] = project.clips;
  assert.deepEqual([first.speed, first.crop.l, first.cutout.on], [2, 0.1, true]);
  const shown = first.keys.scale.map(({ t, v }) => [t, v]);
  assert.deepEqual(shown, [[0, 1.5], [2, 2.5]]); // prettier-ignore
  assert.deepEqual([second.speed ?? 1, second.keys], [1, undefined]);
});

test('a separated sound is cut with its picture, each pair linked', () => {
  const project = make({ clips: [clip('c1', 0, 10), clip('c2', 20, 22)] });
  M.unlinkSound(project, 'c1');
  M.splitItem(project, 'c1', 4);
  assert.deepEqual(soundAt(project), [
    [0, 0, 4],
    [4, 4, 6],
  ]);
  const keep = [
    { start: 1, end: 3 },
    { start: 5, end: 8 },
    { start: 20, end: 22 },
  ];
  M.applyKeep(project, 'v', keep);
  assert.deepEqual(starts(project), [0, 2, 5]);
  assert.deepEqual(soundAt(project), [
    [0, 1, 2],
    [2, 5, 3],
  ]);
  M.applyKeep(project, 'v', keep);
  assert.equal(project.audio.length, 2, 'keeping the same again changes nothing');
  const [first, second, third] = project.clips;
  assert.ok(first.detached && first.link !== second.link && !third.detached);
  M.moveClip(project, second.id, 20);
  assert.deepEqual(soundAt(project)[1], [20, 5, 3]);
});

test('a word that was made silent in the separated sound is silent in the kept stretches', () => {
  const project = make({ clips: [clip('c1', 0, 10)] });
  const volume = [{ t: 2, v: 1, ease: 'hold' }, { t: 6, v: 0, ease: 'hold' }, { t: 7, v: 1, ease: 'hold' }]; // prettier-ignore
  M.unlinkSound(project, 'c1').keys = { volume };
  M.applyKeep(project, 'v', [{ start: 0, end: 3 }, { start: 5, end: 10 }]); // prettier-ignore
  const shown = project.audio[1].keys.volume.map(({ t, v }) => [t, v]);
  assert.deepEqual(shown, [[0, 1], [1, 0], [2, 1]]); // prettier-ignore
});

test('a kept stretch over an old cut is heard once and whole, whoever had its sound apart', () => {
  const project = make({ clips: [clip('c1', 0, 10)] });
  M.unlinkSound(project, 'c1');
  M.splitItem(project, 'c1', 4);
  M.applyKeep(project, 'v', [{ start: 1, end: 8 }]);
  assert.deepEqual(soundAt(project), [[0, 1, 7]]);

  const other = make({ clips: [clip('c1', 0, 4), clip('c2', 6, 9)] });
  M.unlinkSound(other, 'c1');
  const keep = [
    { start: 0, end: 2 },
    { start: 3, end: 7 },
    { start: 7.5, end: 9 },
  ];
  M.applyKeep(other, 'v', keep);
  assert.deepEqual(soundAt(other), [
    [0, 0, 2],
    [2, 3, 4],
  ]);
  assert.deepEqual(
    other.clips.map((one) => !!one.detached),
    [true, true, false],
    'The last one plays its own sound.',
  );
});

test('trimming a clip keeps its separated sound and the later ones in step', () => {
  const project = make({ clips: [clip('c1', 0, 4), clip('c2', 10, 14)] });
  M.unlinkSound(project, 'c1');
  M.unlinkSound(project, 'c2');
  M.trimItem(project, 'c1', { start: 1 });
  assert.deepEqual(parts(project)[0], [1, 4]);
  assert.deepEqual(soundAt(project), [
    [0, 1, 3],
    [3, 10, 4],
  ]);
  M.trimItem(project, 'c1', { end: 2 });
  assert.deepEqual(soundAt(project), [
    [0, 1, 2],
    [2, 10, 4],
  ]);
});

for (const [why, edges, want] of [
  ['its start later, after empty time', { start: 3 }, { parts: [1, 5], starts: [0, 3, 7] }],
  ['its start earlier, into empty time', { start: 1 }, { parts: [0, 5], starts: [0, 2, 7] }],
  ['its end earlier', { end: 4 }, { parts: [0, 2], starts: [0, 2, 4] }],
])
  test(`trimming a clip: ${why}`, () => {
    const project = make({
      clips: [clip('c0', 0, 1), clip('c1', 0, 5, { gap: 1 }), clip('c2', 0, 1)],
    });
    M.trimItem(project, 'c1', edges);
    assert.deepEqual({ parts: parts(project)[1], starts: starts(project) }, want);
  });

test('a faster clip leaves the next one in place when empty time follows', () => {
  const project = make({ clips: [clip('c1', 0, 4), clip('c2', 0, 1, { gap: 1 })] });
  M.setSpeed(project, 'c1', 2);
  assert.deepEqual(starts(project), [0, 5]);
  assert.equal(project.clips[1].gap, 3);
});

test('both parts of a split backwards clip go on where the film was', () => {
  const project = make({ clips: [clip('c1', 0, 10)] });
  M.setReversed(project, 'c1', { file: 'rev-0-10000.mp4', in: 0, out: 10 });
  const second = M.splitItem(project, 'c1', 4);
  const [first] = project.clips;
  const played = (c) => [M.reversedPart(c).start, c.reversed.in, c.reversed.out];
  assert.deepEqual(
    [played(first), played(second)],
    [
      [0, 6, 10],
      [4, 0, 6],
    ],
  );
  for (let twice = 0; twice < 2; twice++) M.trimItem(project, first.id, { end: 3 });
  assert.deepEqual(played(first), [0, 7, 10]);
});

test('the second part of a fast clip begins with the picture at the cut', () => {
  const over = { id: 'o', media: 'v', track: 'V2', start: 1, duration: 4, in: 3, speed: 2 };
  const project = make({ clips: [clip('c1', 1, 9, { speed: 2 })], overlays: [over] });
  assert.deepEqual([M.splitItem(project, 'c1', 1).in, M.splitItem(project, 'o', 2.5).in], [3, 6]);
});

test('a long row of clips that are cut at frames stays on the frames', () => {
  // Seven frames each, as far as milliseconds tell.
  const clips = Array.from({ length: 300 }, (_, i) => clip(`c${i}`, 0, 0.233));
  const { mainEnd } = M.layout(make({ clips }));
  assert.ok(Math.abs(mainEnd - 70) < 1e-9, `${mainEnd}`);
});

test('a split text neither leaves nor comes in at the cut', () => {
  const project = make({
    titles: [{ id: 't', text: 'a', start: 0, duration: 4, animOut: 'fade' }],
  });
  const second = M.splitItem(project, 't', 2);
  const [first] = project.titles;
  assert.deepEqual([first.anim, first.animOut], ['rise', 'none']);
  assert.deepEqual([second.anim, second.animOut], ['none', 'fade']);
});

test('a shorter text keeps what its keyframes show until its end', () => {
  const keys = {
    opacity: [
      { t: 0, v: 0 },
      { t: 2.5, v: 1 },
      { t: 3, v: 0 },
    ],
  };
  const project = make({ titles: [{ id: 't', text: 'a', start: 0, duration: 4, keys }] });
  const item = M.setItemFields(project, 't', { duration: 2 });
  assert.deepEqual(
    item.keys.opacity.map(({ t, v }) => [t, v]),
    [
      [0, 0],
      [2, 0.8],
    ],
  );
});

for (const side of ['left', 'right'])
  test(`what is left after cutting off the ${side} comes and goes as the whole did`, () => {
    const motion = { in: { id: 'fade', dur: 0.4 }, out: { id: 'slide', dur: 0.3 } };
    const project = make({
      clips: [clip('c1', 0, 3), clip('c2', 9, 15, { transition: { type: 'push', duration: 0.5 } })],
      titles: [{ id: 't', text: 'Hi', start: 3, duration: 6, anim: 'rise', animOut: 'fade' }],
      overlays: [{ id: 'o', media: 'v', start: 3, duration: 6, motion }],
      audio: [{ id: 'a', media: 'v', start: 3, duration: 6, in: 0, fadeIn: 1, fadeOut: 2 }],
    });
    const pieces = M.splitItems(project, ['c2', 't', 'o', 'a'], 5);
    M.deleteItems(project, pieces[side]);
    const [title] = project.titles;
    const [over] = project.overlays;
    const [sound] = project.audio;
    assert.deepEqual([title.anim, title.animOut], ['rise', 'fade']);
    assert.deepEqual([over.motion.in?.id, over.motion.out?.id], ['fade', 'slide']);
    assert.deepEqual([sound.fadeIn, sound.fadeOut], [1, 2]);
    assert.equal(project.clips[1].transition.type, 'push');
  });

test('a person who was popped out of a clip goes with it, and alone', () => {
  const mask = { shape: 'rounded', w: 0.5, h: 0.5 };
  const card = () => {
    const project = make({ clips: [clip('c1', 0, 10, { mask }), clip('c2', 20, 30)] });
    return { project, copy: M.popOut(project, 'c1').id };
  };
  const left = ({ clips, overlays }) => [clips.length, overlays.length];
  const [alone, both, kept] = [card(), card(), card()];
  M.deleteItems(alone.project, [alone.copy]);
  M.deleteItems(both.project, ['c1']);
  assert.deepEqual([left(alone.project), left(both.project)], [[2, 0], [1, 0]]); // prettier-ignore

  M.applyKeep(kept.project, 'v', [{ start: 1, end: 3 }, { start: 5, end: 9 }]); // prettier-ignore
  const { clips, overlays } = kept.project;
  assert.deepEqual(
    overlays.map((o) => [o.link, o.start, o.in, o.duration]),
    [[clips[0].link, 0, 1, 2], [clips[1].link, 2, 5, 4]], // prettier-ignore
  );
});

test('a group that is cut stays a group on both sides', () => {
  const project = make({
    titles: [
      { id: 't1', text: 'a', start: 0, duration: 4 },
      { id: 't2', text: 'b', start: 5, duration: 1 },
    ],
    shapes: [{ id: 's1', start: 1, duration: 3 }],
  });
  M.groupItems(project, ['t1', 't2', 's1']);
  const { left, right } = M.splitItems(project, ['t1'], 2);
  assert.deepEqual([left.sort(), right.length], [['s1', 't1'], 2]);
  assert.deepEqual(M.groupMembers(project, 't2').sort(), ['t2', ...right].sort());
});

test('no group or link is left with a single item', () => {
  const project = make({
    clips: [clip('c1', 0, 4)],
    titles: [{ id: 't1', start: 0, duration: 1 }],
  });
  const sound = M.unlinkSound(project, 'c1');
  M.storeClips(project, M.removeClip(project, 'c1'));
  assert.equal(project.audio[0].id, sound.id);
  assert.ok(!project.audio[0].link);
});

test('a frozen moment takes over the empty time before its clip', () => {
  const project = make({ clips: [clip('c1', 0, 4, { gap: 1 })] });
  const picture = M.insertFreeze(project, 'c1', 1, 'p', 2);
  assert.deepEqual(
    project.clips.map((c) => c.id),
    [picture.id, 'c1'],
  );
  assert.deepEqual(starts(project), [1, 3]);
});

test('a frozen moment on a video layer takes the separated sound behind it along', () => {
  const item = { id: 'o1', media: 'v', start: 1, duration: 4, in: 0, volume: 1 };
  const project = make({ clips: [clip('c1', 0, 9, { media: 'p' })], overlays: [item] });
  M.unlinkSound(project, 'o1');
  M.insertFreeze(project, 'o1', 2, 'p', 3);
  assert.deepEqual(soundAt(project), [
    [1, 0, 1],
    [5, 1, 3],
  ]);
});

for (const [at, order] of [
  [1, [['in'], ['out']]],
  [3, [['in'], [], ['out']]],
  [5, [['in'], ['out']]],
])
  test(`a moment of a video layer frozen at ${at} s comes and goes as the whole did`, () => {
    const motion = { in: { id: 'fade' }, out: { id: 'fade' } };
    const project = make({ overlays: [{ id: 'o1', media: 'v', start: 1, duration: 4, motion }] });
    M.insertFreeze(project, 'o1', at, 'p', 3);
    const inOrder = project.overlays.toSorted((a, b) => a.start - b.start);
    assert.deepEqual(inOrder.map((item) => Object.keys(item.motion ?? {})), order); // prettier-ignore
  });

for (const [why, fields, sentence] of [
  ['a field of another kind', { fadeIn: 1 }, 'A title has no field "fadeIn".'],
  ['an inherited name', { constructor: 1 }, 'A title has no field "constructor".'],
  ['a main layer', { track: 'V1' }, '"V1" is not a text layer for this item.'],
  ['a bad direction', { animDir: 'in' }, '"animDir" is one of: left, right, top, bottom.'],
])
  test(`fields: ${why} is refused`, () =>
    refused(make({ titles: [{ id: 't', start: 0, duration: 1 }] }), sentence, (p) =>
      M.setItemFields(p, 't', fields),
    ));

test('a shape without fill stays without', () => {
  const project = make({ shapes: [{ id: 's', start: 0, duration: 1, label: 3 }] });
  const shape = M.setItemFields(project, 's', { fill: null, label: null });
  assert.ok(shape.fill === null && !('label' in shape));
});

// ---- frames

const upAndBack = (p, ids) =>
  M.moveItems(p, M.moveItems(p, ids, { layerDelta: 1 }).ids, { toTrack: 'V1' });
const startOf = (p, id) => M.itemStart(p, id);

for (const [why, edit] of [
  ['others go to an upper layer', (p) => M.moveItems(p, ['a', 'b'], { layerDelta: 1 })],
  ['others go there and come back', (p) => upAndBack(p, ['a', 'b'])],
  ['the one before it is deleted', (p) => M.deleteItems(p, ['c'])],
  ['the one before it is trimmed frame by frame', (p) => [29, 28, 27, 26].forEach((n) => M.trimItem(p, 'c', { end: startOf(p, 'c') + n / 30 }))], // prettier-ignore
  ['the one before it gets a shorter file', (p) => M.replaceItemMedia(p, ['c'], { id: 'w', kind: 'video', duration: 0.8 })], // prettier-ignore
  ['another one is dragged into that time', (p) => reorderMain(p, ['a'], 2)],
  ['it is moved by two frames', (p) => M.moveItems(p, ['d'], { dt: -0.067 })],
  ['its start is pulled by two frames', (p) => M.trimItem(p, 'd', { start: startOf(p, 'd') + 2 / 30 })], // prettier-ignore
  ['empty time is put before it', (p) => M.insertGap(p, 'V1', startOf(p, 'd'), 0.233)],
  ['another one is put before it', (p) => M.insertItems(p, ['a'], 'V1', startOf(p, 'd'))],
  ['another one comes before it from between two frames', (p) => M.insertItems(p, ['a'], 'V1', startOf(p, 'd') - 0.001)], // prettier-ignore
])
  test(`a clip after empty time stays on its frame when ${why}`, () => {
    const at = (frames) => Math.round((1000 * frames) / 30) / 1000;
    for (let n = 30; n < 60; n++) {
      const part = (id, from, gap, speed = 1) =>
        clip(id, at(from), at(from + n * speed), { speed, ...(gap && { gap: at(gap) }) });
      const project = make({
        canvas: { width: 1920, height: 1080, fps: 30 },
        clips: [part('a', 0), part('b', 100, 0, 4), part('c', 203), part('d', 7, n + 17)],
      });
      edit(project);
      let before = 0;
      for (const { start, end } of M.layout(project).clips) {
        const frames = start * 30;
        assert.ok(Math.abs(frames - Math.round(frames)) < 1e-6, `${n} frames: ${start} s`);
        assert.ok(start === before || start - before > 0.03, `${n} frames: a hole at ${start} s`);
        before = end;
      }
    }
  });

for (const [why, edit, want] of [
  ['the first does not get longer', (p) => M.trimItem(p, 'a', { end: 2 }), [0.1, 1.2]],
  ['the second does not get longer', (p) => M.trimItem(p, 'b', { start: 0.5 }), [0.1, 1.201]],
  ['empty time fits in between', (p) => M.insertGap(p, 'V2', 1.2, 1), [0.1, 2.2]],
])
  test(`where two pictures share the millisecond that rounding left, ${why}`, () => {
    const picture = (id, start, duration) => ({ id, media: 'p', track: 'V2', start, duration });
    const project = make({ overlays: [picture('a', 0.1, 1.101), picture('b', 1.2, 1)] });
    edit(project);
    assert.deepEqual(
      project.overlays.map(({ start }) => start),
      want,
    );
    assert.ok(project.overlays[0].duration <= 1.101);
  });

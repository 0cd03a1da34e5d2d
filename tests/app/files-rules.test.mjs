// What the panels of files and sequences decide, without a page.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import * as oseq from '../../ui/js/sequences/oseq-model.js';
import { bringIn } from '../../ui/js/sequences/oseq-flow.js';
import * as pj from '../../ui/js/project-panel/pj-model.js';
import * as replace from '../../ui/js/replace/replace-model.js';
import * as tabs from '../../ui/js/sequences/seq-tabs-model.js';
import { copySequence, removeUnused, setFrame, unusedIds } from '../../ui/js/sequences/rules.js';
import { Session } from '../../ui/js/session/session.js';
import { planInsert, planOnTop } from '../../ui/js/source/source-plan.js';
import { columns, polygon, stageHeight } from '../../ui/js/source/source-view.js';
import * as M from '../../ui/stage/model.js';

const video = (id, more) => ({
  id,
  name: `${id}.mp4`,
  kind: 'video',
  path: `/${id}.mp4`,
  duration: 10,
  width: 1920,
  height: 1080,
  fps: 25,
  hasAudio: true,
  hasVideo: true,
  ...more,
});
const clip = (id, more) => ({ id, in: 0, out: 2, ...more });
const nest = (name, clips, more) => ({
  name,
  duration: 2,
  clips,
  titles: [],
  overlays: [],
  shapes: [],
  audio: [],
  ...more,
});
const project = (more) =>
  M.normalizeProject({
    ...M.newProject({ id: 'p', name: 'Film' }),
    media: ['a', 'b', 'c'].map((id) => video(id)),
    ...more,
  });

test('what removing takes along, and what counts as unused', () => {
  const root = project({
    mediaFolders: [
      { id: 'f', name: 'B-roll' },
      { id: 'g', name: 'Day 2', parent: 'f' },
    ],
    media: [video('a', { folder: 'g' }), video('b', { folder: 'f' }), video('c')],
    clips: [clip('1', { nest: 'shown' })],
    nests: {
      shown: nest('Shown', [clip('2', { media: 'a' }), clip('3', { nest: 'deep' })]),
      deep: nest('Deep', [clip('4', { media: 'b' })]),
      alone: nest('Alone', [clip('5', { media: 'c' })]),
    },
  });
  for (const [why, keys, used, where] of [
    ['a file in a sequence that goes too', ['m:c', 's:alone'], 0, ''],
    ['a file in a sequence that stays', ['m:c'], 1, 'Alone'],
    ['a folder brings what is inside at any depth', ['f:f'], 2, 'Shown, Deep'],
    // Removing only the unused ones must not take a clip out of a sequence that is shown.
    [
      'a shown sequence with its file and what it shows',
      ['m:a', 's:shown', 's:deep'],
      3,
      'Shown, Main',
    ],
    ['the main sequence never goes', ['s:main'], 0, ''],
  ]) {
    const plan = pj.deletePlan(root, pj.partsOf(keys));
    assert.deepEqual([plan.used, plan.where.join(', ')], [used, where], why);
  }
  const some = pj.unusedOnly(root, pj.deletePlan(root, pj.partsOf(['f:f', 'm:c', 's:alone'])));
  assert.deepEqual([some.media, some.sequences, some.folders], [['c'], ['alone'], []]);
  assert.equal(pj.doneText(some), 'Removed 1 file and 1 sequence.');
  const words = pj.confirmCopy(pj.deletePlan(root, pj.partsOf(['m:a', 'm:b', 's:alone'])));
  assert.deepEqual(
    [words.title, words.all, words.some],
    ['Remove 3 items?', 'Remove all 3', 'Remove only the 1 unused'],
  );
  assert.match(
    words.message,
    /^2 of these 3 items are used in your video \(Shown, Deep\)\. Removing them also/,
  );
});

test('picking, searching and dropping in the bin', () => {
  const order = ['f:f', 'm:a', 'm:b', 'm:c'];
  const one = pj.pick(pj.emptyPick(), 'm:c', order);
  const range = pj.pick(one, 'm:a', order, { shift: true });
  assert.deepEqual([...range.sel], ['m:a', 'm:b', 'm:c']);
  assert.deepEqual([...pj.pick(range, 's:x', ['s:x'], { shift: true }).sel], ['s:x']);
  assert.deepEqual([...pj.pick(range, 'm:b', order, { toggle: true }).sel], ['m:a', 'm:c']);
  const root = project({
    mediaFolders: [
      { id: 'f', name: 'B-roll' },
      { id: 'g', name: 'Day 2', parent: 'f' },
    ],
  });
  const found = pj.viewOf(root, 'f', ' DAY ');
  assert.deepEqual(found.folders, [{ id: 'g', name: 'Day 2', count: '0 items', where: 'B-roll' }]);
  assert.deepEqual(pj.viewOf(root, '').seqs, ['main']);
  for (const [keys, folder, ok] of [
    [['f:f'], 'g', false],
    [['f:g'], '', true],
    [['s:main'], 'f', false],
    [['m:a'], 'gone', false],
  ])
    assert.equal(pj.canDropOn(root, keys, folder), ok);
});

test('tabs: malformed ones, closing, what is remembered', () => {
  const nests = { a: {}, b: {} };
  assert.deepEqual(tabs.clean({ open: 'nope', active: 7 }, nests), {
    open: ['main'],
    active: 'main',
  });
  const open = tabs.openTab(tabs.openTab(tabs.clean(null), 'a', nests), 'b', nests);
  assert.deepEqual(open, { open: ['main', 'a', 'b'], active: 'b' });
  assert.equal(tabs.cycle(open, 1), 'main');
  assert.deepEqual(tabs.closeTab(open, 'b'), {
    state: { open: ['main', 'a'], active: 'a' },
    next: 'a',
  });
  assert.equal(tabs.closeTab({ ...open, active: 'main' }, 'a').next, null);
  const views = new Map();
  tabs.remember(views, 'main', {
    time: 99,
    sel: [
      { type: 'clip', id: 'gone' },
      { type: 'caption', id: 'w' },
    ],
  });
  const back = tabs.recall(views, 'main', project({ clips: [clip('x', { media: 'a' })] }));
  assert.deepEqual([back.time, back.sel], [2, [{ type: 'caption', id: 'w' }]]);
});

test('a copy of a sequence keeps the words that look like ids', () => {
  const titles = [{ id: '1', text: '1', start: 0, duration: 2 }];
  const S = new Session(
    project({
      nests: { a: nest('Intro', [], { titles }), b: nest('B', [clip('q', { nest: 'a' })]) },
    }),
  );
  const copy = () => {
    let id;
    S.edit('Copy', (p) => (id = copySequence(p, 'a')));
    return id;
  };
  const made = copy();
  assert.equal(S.root.nests[made].name, 'Intro copy');
  assert.equal(S.root.nests[made].titles[0].text, '1');
  assert.notEqual(S.root.nests[made].titles[0].id, '1');
  assert.equal(S.root.nests[copy()].name, 'Intro copy 2');
  assert.deepEqual(unusedIds(S.root).slice(0, 2), ['a', 'b']);

  // What only an unused one shows goes after it.
  removeUnused(S.root);
  assert.deepEqual(S.root.nests, {});
  S.undo();

  // An open sequence is lent the project's frame; a size set on it must be its own, and saved.
  S.openSequence('a');
  S.edit('Frame', (p) => setFrame(p, 'a', { width: 640, height: 360, fps: 25 }));
  assert.deepEqual(JSON.parse(JSON.stringify(S.root.nests.a)).canvas, {
    width: 640,
    height: 360,
    fps: 25,
  });
  assert.throws(() => setFrame(S.project, 'b', { width: 3 }));
});

test('where a marked part goes', () => {
  const P = project({
    clips: [clip('x', { media: 'a' })],
    overlays: [{ id: 'o', media: 'b', start: 0, duration: 3, track: 'V2' }],
  });
  const [a, b, sound] = [video('a'), video('b', { kind: 'image' }), video('s', { kind: 'audio' })];
  const insert = planInsert(P, a, { in: 1, out: 4 }, 1.8);
  assert.deepEqual([insert.trackId, insert.at, insert.length], ['V1', 2, 3]);
  assert.match(planInsert(P, sound, null, 0).why, /^A sound has no picture/);
  assert.equal(planInsert(P, b, null, 0).length, 3);
  assert.deepEqual(planOnTop(P, a, null, 1).newLayer, { before: 'V2' });
  assert.equal(planOnTop(P, a, null, 1).taken, true);
  assert.equal(planOnTop(P, a, null, 3).track, 'V2');
  assert.equal(planOnTop(P, sound, null, 0).track, 'A2');
  assert.equal(stageHeight({ boxW: 320, panelH: 600, w: 1080, h: 1920, kind: 'video' }), 270);
  const cols = columns({ rate: 2, peaks: [0, 50, 100, 0] }, 2, 2);
  assert.deepEqual(cols, [0.5, 1]);
  assert.equal(polygon([0, 1], 40), '0,19.5 1,1.0 1,39.0 0,20.5');
});

test('a sequence is brought in once, in one step, or not at all', async () => {
  const payload = {
    name: 'Old',
    nest: nest('Old', []),
    nests: {},
    media: [],
    origin: { project: 'x', sequence: 'main' },
    notes: ['One.', 'One. '],
  };
  const S = new Session(project());
  const toasts = [];
  const deps = (more) => ({
    M,
    api: async () => ({ job: 'j' }),
    track: async () => ({ payload }),
    toast: (text) => toasts.push(text),
    show: (id) => S.openSequence(id),
    onJob() {},
    onProgress() {},
    wanted: () => true,
    askAlready: async () => 'go',
    ...more,
  });
  const src = { projectId: 'x', projectName: 'Old film', sequenceId: 'main' };
  const stopped = Object.assign(new Error('Cancelled.'), { cancelled: true });
  for (const [why, more, status] of [
    ['the box was closed', { wanted: () => false }, 'cancelled'],
    ['the job was stopped', { track: () => Promise.reject(stopped) }, 'cancelled'],
    ['nothing came', { track: async () => null }, 'error'],
    ['the model refuses', { track: async () => ({ payload: {} }) }, 'error'],
  ]) {
    assert.equal((await bringIn(S, src, deps(more))).status, status, why);
    assert.deepEqual([S.canUndo, S.root.nests ?? {}], [false, {}], why);
  }
  assert.equal((await bringIn(S, src, deps())).status, 'done');
  assert.match(toasts[0], /^Opened “Old” from “Old film”\. It is a copy: .+ One\.$/);
  assert.equal((await bringIn(S, src, deps({ api: assert.fail }))).status, 'went');
  assert.equal((await bringIn(S, src, deps(), { fresh: true })).name, 'Old 2');
  S.undo();
  assert.equal(Object.keys(S.root.nests).length, 1);
});

test('the list of other projects, whatever it holds', () => {
  assert.deepEqual(oseq.normalizeSources(null), { projects: [], compositions: [] });
  const data = oseq.normalizeSources({
    projects: [
      { id: 'x', name: ' ', sequences: [{ id: 'n', name: 'Intro' }, { id: 'main' }] },
      { id: 3 },
      { id: 'y', name: 'Y' },
    ],
  });
  assert.deepEqual(
    data.projects.map(({ name, sequences }) => [name, ...sequences.map((s) => s.name)]),
    [
      ['Untitled project', 'Main', 'Intro'],
      ['Y', 'Main'],
    ],
  );
  const { projects } = oseq.view(data, 'intro');
  assert.deepEqual(
    projects.map(({ id, viaSequence, rows }) => [id, viaSequence, rows[1].hit]),
    [['x', true, true]],
  );
  const rects = [
    [0, 0],
    [0, 100],
    [50, 0],
    [50, 110],
  ].map(([top, left]) => ({ top, left, width: 80 }));
  for (const [from, key, to] of [
    [1, 'ArrowDown', 3],
    [3, 'ArrowUp', 1],
    [0, 'ArrowUp', 0],
    [-1, 'ArrowDown', 0],
    [2, 'End', 3],
  ])
    assert.equal(oseq.moveFocus(rects, from, key), to, `${from} ${key}`);
});

test('which file can take the place of what', () => {
  const files = [
    video('a'),
    video('mute', { hasAudio: false }),
    video('s', { kind: 'audio' }),
    video('i', { kind: 'image' }),
  ];
  const names = (items, q) =>
    replace
      .projectChoices(files, items, q)
      .map(({ id }) => id)
      .join(' ');
  assert.equal(names([{ type: 'clip', item: { media: 'a' } }]), 'mute i');
  assert.equal(names([{ type: 'audio', item: { media: 's' } }]), 'a');
  assert.equal(names([{ type: 'audio', item: { media: 'x' } }], 'MP4 s'), 's');
  const media = [video('a'), video('b')];
  assert.deepEqual(
    replace.applyLocated(media, [
      { id: 'b', path: '/new', size: 5 },
      { id: 'z', path: '/' },
    ]),
    ['b'],
  );
  assert.deepEqual([media[1].path, media[1].size], ['/new', 5]);
});

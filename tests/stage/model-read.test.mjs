// Reading projects: what any file becomes, and where things are in time.
import assert from 'node:assert/strict';
import test from 'node:test';
import * as M from '../../ui/stage/model.js';

const video = { id: 'v', kind: 'video', duration: 60, width: 1920, height: 1088 };
const tracksOf = (project) => project.tracks.map((track) => track.id).join(' ');

function frozen(value) {
  if (value && typeof value === 'object') Object.values(Object.freeze(value)).forEach(frozen);
  return value;
}

for (const [why, stored, want] of [
  [
    'an empty file is a whole project',
    {},
    (p) => {
      assert.equal(tracksOf(p), 'T1 C V2 V1 A1 A2 A3');
      assert.deepEqual(p.canvas, { width: 1080, height: 1920, fps: 30 });
      assert.equal(p.captions.style, 'bold-pop');
    },
  ],
  [
    'a frame in which nothing can be seen gets the usual size',
    { canvas: { width: -1, height: 0, fps: -30 } },
    (p) => assert.deepEqual(p.canvas, { width: 1080, height: 1920, fps: 30 }),
  ],
  [
    'settings out of range are brought back',
    { captions: { lead: 5, fit: 2, tick: '../x' }, look: { shade: 3 }, safeArea: 'tv' },
    (p) => {
      const { lead, fit, tick } = p.captions;
      assert.deepEqual([lead, fit, tick, p.look.shade, p.safeArea], [1, 1, null, 1, null]);
    },
  ],
  [
    'items that overlap on one layer are put on several',
    {
      titles: [
        { id: 't1', start: 0, duration: 3 },
        { id: 't2', start: 1, duration: 3 },
      ],
      overlays: [
        { id: 'o1', start: 0, duration: 3 },
        { id: 'o2', start: 2, duration: 3 },
        { id: 'o3', start: 5, duration: 1 },
      ],
      audio: [
        { id: 'a1', start: 0, duration: 5 },
        { id: 'a2', start: -1, duration: 5 },
        { id: 'a3', kind: 'sfx', sfx: 'pop', start: 20, duration: 1 },
      ],
    },
    (p) => {
      assert.equal(tracksOf(p), 'T2 T1 C V3 V2 V1 A1 A2 A3');
      assert.deepEqual(
        [...p.titles, ...p.overlays, ...p.audio].map((item) => item.track),
        ['T1', 'T2', 'V2', 'V3', 'V2', 'A3', 'A2', 'A3'],
      );
    },
  ],
  [
    'a broken list of layers gets what is missing, in order',
    {
      tracks: [
        { id: 'A9', kind: 'audio' },
        { id: 'V5', kind: 'video' },
        { id: 'X', kind: 'odd' },
        { id: 'C', kind: 'text' },
      ],
    },
    (p) => {
      assert.equal(tracksOf(p), 'C T1 V5 V1 A1 A9');
      assert.equal(p.tracks.filter((track) => track.main).length, 2);
    },
  ],
  [
    'a sequence keeps its folder and its layer for closing gaps',
    {
      mediaFolders: [{ id: 'f1', name: 'Cuts' }],
      nests: { n1: { name: 'S', folder: 'f1', gapTrack: 'V2', junk: 1 }, n2: { folder: 'gone' } },
    },
    (p) => {
      assert.equal(p.nests.n1.folder, 'f1');
      assert.equal(p.nests.n1.gapTrack, 'V2');
      assert.ok(!('junk' in p.nests.n1) && !('folder' in p.nests.n2));
    },
  ],
  [
    'members with the names of built-in ones are data like any other',
    JSON.parse('{"__proto__": {"a": 1}, "nests": {"__proto__": {"name": "P"}}, "media": []}'),
    (p) => {
      assert.equal(Object.getPrototypeOf(p), Object.prototype);
      assert.deepEqual(Object.keys(p.nests), ['__proto__']);
      assert.equal(M.nestDepth(p, 'constructor'), 0);
    },
  ],
  [
    'a marker list is sorted, its bad labels are dropped',
    { markers: [{ t: 4, label: 12 }, null, { t: 1, label: 11 }] },
    (p) =>
      assert.deepEqual(p.markers, [
        { id: 'mk2', t: 1, name: '', label: 11 },
        { id: 'mk1', t: 4, name: '' },
      ]),
  ],
])
  test(`read: ${why}`, () => {
    const project = M.normalizeProject(frozen(stored));
    want(project);
    assert.deepEqual(M.normalizeProject(project), project, 'a second reading changes nothing');
  });

test('a sound gives way to the sound of a video on its layer, and says so', () => {
  const project = M.normalizeProject({
    media: [video],
    overlays: [{ id: 'o', media: 'v', start: 0, duration: 4, volume: 0 }],
    audio: [{ id: 'a', media: 'm', start: 1, duration: 4 }],
  });
  assert.equal(project.audio[0].track, 'A2');
  project.overlays[0].volume = 0.5;
  assert.deepEqual(M.settleSounds(project).notes, [M.SOUND_MOVED]);
  assert.equal(project.audio[0].track, 'A3');
});

for (const [why, project, length] of [
  ['a text alone', { titles: [{ start: 0, duration: 4 }] }, 4],
  ['a text that is off', { titles: [{ start: 0, duration: 4, disabled: true }] }, 0],
  [
    'a hidden layer',
    { tracks: [{ id: 'T1', kind: 'text', hidden: true }], titles: [{ duration: 4, track: 'T1' }] },
    0,
  ],
  ['empty time and speed', { clips: [{ in: 2, out: 6, speed: 2, gap: 1 }] }, 3],
  ['a hole that rounding left', { clips: [{ out: 2 }, { out: 2, gap: 0.001 }] }, 4],
  ['a caption typed by hand', { captions: { words: [{ free: true, text: 'a', end: 7 }] } }, 7],
])
  test(`length: ${why}`, () =>
    assert.equal(M.layout(M.normalizeProject(project)).duration, length));

const cuts = {
  clips: [
    { id: 'c1', media: 'v', in: 10, out: 14, speed: 2 },
    { id: 'c2', media: 'v', in: 0, out: 3, gap: 1 },
  ],
};
for (const [t, want] of [
  [0, 10],
  [1, 12],
  [2.5, null],
  [3, 0],
  [6, 3],
  [6.1, null],
  [-1, null],
])
  test(`at ${t} s plays second ${want}`, () =>
    assert.equal(M.timelineToSource(cuts, t)?.mediaTime ?? null, want));

for (const [why, marks, want] of [
  ['shorter than a frame grows to one', [5, 5.01], { in: 5, out: 5.033 }],
  ['a reversed pair is turned round', [7, 2], { in: 2, out: 7 }],
  ['only an end at 0 is one frame', [null, 0], { out: 0.033 }],
  ['past the end is the last frame', [99, 120], { in: 9.967, out: 10 }],
])
  test(`export part: ${why}`, () => {
    const project = M.normalizeProject({ titles: [{ start: 0, duration: 10 }] });
    assert.deepEqual(M.setRenderRange(project, ...marks), want);
    assert.ok(M.getRenderRange(project), 'what was marked can be exported');
  });

test('a picture stays in place while its crop is pulled, turned and enlarged or not, and then fits', () => {
  const project = M.normalizeProject({ media: [video], canvas: { width: 1920, height: 1080 } });
  const item = { id: 'c', media: 'v', crop: { l: 0.5, t: 0, r: 0, b: 0 } };
  const rounded = ({ x, y, w, h }) => [x, y, w, h].map(Math.round);
  const layout = (more) => rounded(M.fitLayout(project, { ...item, ...more }, 0));
  M.holdPicture('c', { l: 0, t: 0, r: 0, b: 0 });
  assert.deepEqual(layout(), [960, 0, 960, 1080]);
  // Twice as large, its middle lies twice as far from that of the frame; turned, it lies below.
  assert.deepEqual(layout({ scale: 2 }), [1440, 0, 960, 1080]);
  assert.deepEqual(layout({ rotation: 90 }), [480, 480, 960, 1080]);
  M.holdPicture(null);
  assert.deepEqual(layout(), [484, 0, 953, 1080]); // it is a little less wide than the frame
});

test('a picture almost as wide as the frame has no bars; a card has its own box', () => {
  const project = M.normalizeProject({ media: [video], canvas: { width: 1920, height: 1080 } });
  assert.equal(M.fitLayout(project, { media: 'v' }, 0), null);
  assert.deepEqual(
    M.fitLayout({ ...project, canvas: { width: 1088, height: 1088 } }, { media: 'v' }, 0),
    { x: 0, w: 1088, crop: null, y: (1088 - 1088 / (1920 / 1088)) / 2, h: 1088 / (1920 / 1088) },
  );
  const card = M.pictureBox(project, { media: 'v', mode: 'card' }, 0);
  assert.deepEqual([card.x, card.h].map(Math.round), [154, 367]);
});

test('hidden video layers and solo silence what they should', () => {
  const project = M.normalizeProject({ tracks: [...M.defaultTracks()] });
  M.setTrack(project, 'A3', { solo: true });
  assert.deepEqual(
    ['A1', 'A2', 'A3', 'V1', 'V2'].map((id) => M.audible(project, id)),
    [false, false, true, false, false],
  );
  M.setTrack(project, 'A2', { solo: true });
  assert.equal(M.audible(project, 'V2'), true);
  M.setTrack(project, 'V2', { hidden: true });
  assert.equal(M.audible(project, 'V2'), false);
});

test('every item has an id of its own, the same at every reading', () => {
  const text = { text: 'A', duration: 1 };
  const stored = {
    clips: [{ id: 'a', media: 'm', out: 1 }],
    titles: [{ ...text, id: 'a' }, text, { ...text, id: 7 }, { ...text, id: 't2' }],
  };
  const ids = () => M.normalizeProject(stored).titles.map(({ id }) => id);
  assert.deepEqual(ids(), ['a-2', 't2-2', '7', 't2']);
  assert.deepEqual(ids(), ids());
});

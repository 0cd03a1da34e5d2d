// The editor's rules that need no page: keys, the exported part, the player's view, guides.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  cleanFileName,
  layerNote,
  outputOptions,
  pictureSize,
  soundText,
} from '../../ui/js/export/facts.js';
import { blackNote } from '../../ui/js/items/black.js';
import { commandsOf, comboOf, keysText } from '../../ui/js/keys.js';
import * as range from '../../ui/js/render-range.js';
import { coveredAt, guideBox, guideChoice } from '../../ui/js/preview/safe-guide-model.js';
import { nextZoom, viewGeometry } from '../../ui/js/preview/geometry.js';
import { rulerStep } from '../../ui/js/preview/ruler.js';
import { layoutFor } from '../../ui/js/editor/workspaces.js';
import * as M from '../../ui/stage/model.js';

const press = (key, code, held = {}) => ({ key, code, ...held });

for (const [why, event, combo, command] of [
  ['Ctrl is the main modifier', press('z', 'KeyZ', { ctrlKey: true }), 'mod+z', 'undo'],
  [
    'Shift makes capitals',
    press('Z', 'KeyZ', { ctrlKey: true, shiftKey: true }),
    'mod+shift+z',
    'redo',
  ],
  ['Alt changes the letter', press('≈', 'KeyX', { altKey: true }), 'alt+x', 'range-clear'],
  ['a Cyrillic keyboard', press('ы', 'KeyS'), 's', 'split'],
  ['a letter that stands elsewhere on the keyboard', press('z', 'KeyY'), 'z', undefined],
  [
    'Alt, Shift and a digit',
    press('!', 'Digit1', { altKey: true, shiftKey: true }),
    'alt+shift+1',
    'workspace-editing',
  ],
]) {
  test(`keys: ${why}`, () => {
    assert.equal(comboOf(event), combo);
    assert.equal(commandsOf(event).at(-1), command);
  });
}
test('keys: a menu shows the key that the list tells', () => {
  assert.deepEqual(['redo', 'delete', 'nothing'].map(keysText), ['Ctrl+Shift+Z', 'Delete', '']);
});

for (const [why, got, want] of [
  ['O without a part starts at 0', range.markOut(null, 3, 10), { in: 0, out: 3 }],
  ['I at 0 is the whole sequence', range.markIn(null, 0, 10), null],
  [
    'I after the end moves the end to the very end',
    range.markIn({ in: 4, out: 6 }, 8, 10),
    { in: 8, out: 10 },
  ],
  [
    'a handle stops short of the other',
    range.dragSide({ in: 4, out: 6 }, 'in', 9, 10),
    { in: 5.96, out: 6 },
  ],
  ['a part beyond a shorter sequence is none', range.within({ in: 12, out: 14 }, 10), null],
  ['a part over the end is cut', range.within({ in: 9, out: 14 }, 10), { in: 9, out: 10 }],
  ['a part with a text for a time', range.clean({ in: '', out: 4 }), null],
]) {
  test(`exported part: ${why}`, () => assert.deepEqual(got, want));
}
test('exported part: one that runs to the end still does when the sequence grows', () => {
  const project = M.normalizeProject({ titles: [{ id: 't1', text: 'A', start: 0, duration: 10 }] });
  range.write(M, project, { in: 4, out: 10 }, 10);
  project.titles[0].duration = 20;
  assert.deepEqual(range.read(M, project), { in: 4, out: 20 });
  range.write(M, project, null, 20);
  assert.equal(range.read(M, project), null);
});
test('exported part: what the dialog offers', () => {
  const choice = range.exportChoice({ in: 2, out: 4 }, 11);
  assert.equal(choice.marked, 'Marked part (0:02.0 – 0:04.0, 2.0 s)');
  assert.equal(choice.all, 'Whole video (0:11)');
  assert.deepEqual(
    ['marked', 'all'].map((pick) => [
      range.renderOption(choice, pick),
      range.lengthFor(choice, pick, 11),
    ]),
    [
      ['marked', 2],
      ['all', 11],
    ],
  );
  assert.equal(range.renderOption(range.exportChoice(null, 11), 'marked'), undefined);
});

for (const [why, state, want] of [
  ['no place chosen', { path: '', name: 'Film', format: 'mp4' }, { outPath: '' }],
  [
    'a name typed without a place',
    { path: '', name: 'Film', named: true, format: 'mp4' },
    { outPath: '/p/exports/Film.mp4', replace: false },
  ],
  [
    'the confirmed file',
    { path: '/v/Film.mp4', name: 'Film', format: 'mp4' },
    { outPath: '/v/Film.mp4' },
  ],
  [
    'another name typed later',
    { path: '/v/Film.mp4', name: 'a/b:c?', format: 'mp4' },
    { outPath: '/v/a b c.mp4', replace: false },
  ],
  [
    'sound instead of video',
    { path: '/v/Clip.MP4', name: 'Clip', format: 'mp3' },
    { outPath: '/v/Clip.mp3', replace: false },
  ],
]) {
  test(`an export replaces only what was asked about: ${why}`, () =>
    assert.deepEqual(outputOptions(state, '/p/exports'), want));
}
test('the picture size of an export', () => {
  const size = (w, h, resolution) =>
    Object.values(pictureSize({ width: w, height: h }, resolution));
  assert.deepEqual(size(1080, 1350, '720p'), [720, 900]);
  assert.deepEqual(size(640, 360, '720p'), [640, 360]);
  assert.deepEqual(size(1080, 1920, '4k'), [2160, 3840]);
  assert.deepEqual(size(1080, 1350, '4k'), [2160, 2700]);
  assert.deepEqual(size(7680, 4320, '4k'), [7680, 4320]);
  assert.equal(cleanFileName(' ?* '), 'Video');
});
test('layers that are left out are told for a film and for its sound', () => {
  const tracks = [
    { kind: 'text', hidden: true },
    { kind: 'video', hidden: true },
    { kind: 'video', main: true, hidden: true },
    { kind: 'audio', muted: true },
  ];
  assert.match(layerNote({ tracks }, 'mp4'), /^4 layers are .* in the video\.$/);
  assert.match(layerNote({ tracks }, 'mp3'), /^2 layers are .* in the sound\.$/);
  assert.equal(layerNote({ tracks: [{ kind: 'audio' }] }, 'mp4'), '');
});

for (const [why, film, want] of [
  ['photos', { clips: ['p'] }, 'None'],
  ['photos with music', { clips: ['p'], audio: 1 }, '1 music'],
  ['a video', { clips: ['p', 'v'] }, 'Sound of the video'],
  ['a sequence with a video', { nested: ['v'], audio: 1 }, 'Sound of the video, 1 music'],
  ['a sequence of photos', { nested: ['p'] }, 'None'],
  ['a video whose sound is off', { clips: ['v'], volume: 0 }, 'None'],
])
  test(`what is heard is told before a film is made: ${why}`, () => {
    const { clips = [], nested, audio, volume } = film;
    const clip = (media) => ({ id: `c-${media}`, media, in: 0, out: 2, volume });
    const nest = { id: 'c-n', nest: 'n', in: 0, out: 2 };
    const project = M.normalizeProject({
      media: [
        { id: 'p', kind: 'image' },
        { id: 'v', kind: 'video', duration: 9, hasAudio: true },
        { id: 'm', kind: 'audio', duration: 9 },
      ],
      clips: nested ? [nest] : clips.map(clip),
      nests: nested && { n: { name: 'Inner', clips: nested.map(clip) } },
      audio: audio && [{ id: 's', kind: 'music', media: 'm', start: 0, duration: 2 }],
    });
    assert.equal(soundText(project), want);
  });

test('where a film is black is told before it is made', () => {
  const clips = ['a', 'b', 'c'].map((id) => ({ id, media: 'm', in: 0, out: 4 }));
  const media = [{ id: 'm', kind: 'video', duration: 9 }];
  const film = (more) => M.normalizeProject({ media, clips, ...more });
  assert.equal(blackNote(film()), '');
  clips[1].gap = 0.13;
  assert.equal(blackNote(film()), 'The picture is black at 0:04 for 0.1 s.');
  clips[2].gap = 3;
  assert.match(blackNote(film()), /^The picture is black 2 times, first at 0:04/);
  const titles = [{ id: 't', text: 'The end', start: 8, duration: 4 }];
  assert.match(blackNote(film({ titles })), /^The picture is black at 0:04/);
  const late = [{ id: 't', text: 'A moment longer than the film', start: 14, duration: 1.5 }];
  assert.match(blackNote(film({ titles: late })), /^The picture is black 3 times/);
  assert.equal(blackNote(film({ clips: [] })), '');
});

test('the view: fit, steps and rulers', () => {
  const area = { width: 600, height: 600 };
  const { k, left, top } = viewGeometry({ width: 1080, height: 1920 }, area, { fit: true });
  assert.equal(k, 584 / 1920);
  assert.deepEqual([Math.round(left), top], [136, 8]);
  assert.deepEqual(
    [nextZoom(1, 1), nextZoom(0.98, 1), nextZoom(0.99, 1), nextZoom(0.05, -1)],
    [1.5, 1, 1.5, 0.05],
  );
  assert.deepEqual(rulerStep(0.3), { major: 500, parts: 5 });
});

test('layout: panels follow the window and the shape of the film', () => {
  const sizes = (width, height, wide) => {
    const [left, player] = layoutFor('editing', { width, height, wide }).root.children;
    return [left.children[0].children[0].size, left.children[1].size, player.size];
  };
  assert.deepEqual(
    [sizes(1000, 600), sizes(2000, 1200), sizes(2000, 1200, true), sizes(1100, 700, true)],
    [
      [280, 240, 400],
      [340, 326, 520],
      [340, 326, 960],
      [280, 259, 520],
    ],
  );
});

test('guides: which is chosen, and where it lies', () => {
  assert.deepEqual(guideChoice(undefined, 'reels'), { mode: 'tiktok', opacity: 60, path: '' });
  assert.deepEqual(guideChoice({ mode: 'reels', opacity: 5 }), {
    mode: 'basic',
    opacity: 10,
    path: '',
  });
  assert.equal(guideChoice({ mode: 'custom', opacity: 'abc' }).mode, 'none');
  assert.deepEqual(guideBox(1000, 1000), { x: 0.21875, y: 0, w: 0.5625, h: 1 });
  assert.equal(guideBox(900, 2000).w, 1);
  assert.deepEqual(
    [coveredAt('tiktok', 9, 16, 0.9, 0.45), coveredAt('tiktok', 9, 16, 0.5, 0.5)],
    [true, false],
  );
});

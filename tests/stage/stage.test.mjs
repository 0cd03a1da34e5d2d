import assert from 'node:assert/strict';
import { test } from 'node:test';
import { normalizeProject } from '../../ui/stage/model.js';
import * as S from '../../ui/stage/stage.js';

const file = (id, kind, more) => ({
  id,
  kind,
  path: `/${id}`,
  duration: 60,
  width: 640,
  height: 360,
  ...more,
});
const asset = (type, id) => `${type}:${id}`;
const render = (project) => S.stageMarkup(normalizeProject(project), { mode: 'render', asset });
const attribute = (markup, id, name) =>
  new RegExp(`id="${id}"[^>]* ${name}="([^"]*)"`).exec(markup)?.[1];

test('times land on the frame that the preview shows', () => {
  for (const [why, t, fps, whole, want] of [
    ['a length keeps its seven frames', 0.28, 25, true, 0.279999],
    ['a time on a frame stays there', 1 / 30, 30, false, 0.033333],
    ['milliseconds mean the frame beside them', 6.667, 30, false, 6.666666],
    ['so do those just before it', 6.633, 30, false, 6.633333],
    ['a time between frames stays', 1.21, 25, false, 1.21],
  ])
    assert.equal(S.cutTime(t, fps, whole), want, why);
});

test('a clip ends where the next one starts, to the last digit', () => {
  const clips = [0.7, 1.1, 0.333333].map((out, i) => ({ id: `c${i}`, media: 'm', in: 0, out }));
  const markup = render({ media: [file('m', 'video')], clips });
  for (const [a, b] of [
    ['v-c0', 'v-c1'],
    ['v-c1', 'v-c2'],
  ]) {
    const end =
      Number(attribute(markup, a, 'data-start')) + Number(attribute(markup, a, 'data-duration'));
    assert.equal(end.toFixed(6), Number(attribute(markup, b, 'data-start')).toFixed(6));
  }
});

test('a fade of 30 s reaches silence, within the points that the renderer reads', () => {
  const keys = [
    { t: 0, v: 1, ease: 'linear' },
    { t: 2, v: 1, ease: 'ease-in-out' },
    { t: 32, v: 0, ease: 'linear' },
  ];
  const { points } = S.volumeAutomation({ duration: 40, keys: { volume: keys } }, 1).lanes[0];
  assert.ok(points.length <= 512);
  assert.deepEqual(points.at(-1), { t: 40, v: 0 });
  assert.ok(points.some(({ t, v }) => t === 32 && v === 0));
  const half = points.find(({ t }) => t >= 17);
  assert.ok(Math.abs(half.v - 0.5) < 0.01);
});

test('a held volume jumps at its next key, not before', () => {
  const keys = [
    { t: 0, v: 1, ease: 'hold' },
    { t: 3, v: 0.2, ease: 'linear' },
  ];
  const { points } = S.volumeAutomation({ duration: 4, keys: { volume: keys } }, 1).lanes[0];
  assert.deepEqual(points, [
    { t: 0, v: 1 },
    { t: 2.999, v: 1 },
    { t: 3, v: 0.2 },
    { t: 4, v: 0.2 },
  ]);
});

test('a volume of 900 % goes on above what the renderer takes', () => {
  const attrs = S.soundAttrs({ duration: 1 }, 9);
  assert.match(attrs, /data-volume="3\.98"/);
  assert.match(attrs, /&quot;gain&quot;:7\.09/);
});

test('ids and texts of a project never become markup', () => {
  const evil = '"><img src=x onerror=alert(1)>';
  const project = {
    media: [file(evil, 'image'), file('v', 'video')],
    tracks: [
      { id: evil, kind: 'text', name: 'T' },
      { id: 'V2', kind: 'video', name: 'V' },
      { id: 'V1', kind: 'video', main: true },
      { id: 'A1', kind: 'audio', main: true },
    ],
    clips: [{ id: evil, media: 'v', in: 0, out: 2 }],
    overlays: [{ id: `o${evil}`, media: evil, track: 'V2', start: 0, duration: 2 }],
    shapes: [
      {
        id: 's',
        track: 'V2',
        start: 3,
        duration: 1,
        fill: evil,
        stroke: { color: evil, width: 0.1 },
      },
    ],
    comps: [{ id: evil, def: evil, track: 'V2', start: 5, duration: 1 }],
    adjust: [{ id: evil, track: 'V2', start: 6, duration: 1, blur: 0.5 }],
  };
  for (const mode of ['render', 'preview']) {
    const markup = S.stageMarkup(normalizeProject(project), { mode, asset });
    assert.doesNotMatch(markup, /<img src=x/, mode);
  }
});

test('pictures and sounds that name no file keep nobody from seeing the others', () => {
  const urls = { media: (id) => `/media/${id}` };
  const lost = { start: 0, duration: 1 };
  const project = {
    media: [file('m', 'video')],
    clips: [
      { in: 0, out: 1 },
      { id: 'c', media: 'm', in: 0, out: 1 },
    ],
    overlays: [lost, { ...lost, media: 'm' }],
    audio: [lost],
  };
  const asset = S.previewAssetUrl.bind(null, urls);
  const markup = S.stageMarkup(normalizeProject(project), { mode: 'preview', asset });
  assert.match(markup, /\/media\/m"/);
});

test('a sequence shows its window, with times and keys moved along', () => {
  const inner = { id: 'o1', media: 'm', track: 'V2', start: 2, duration: 4, in: 1, speed: 2 };
  const keys = { opacity: [{ t: 1.5, v: 1, ease: 'linear' }] };
  const P = normalizeProject({
    media: [file('m', 'video')],
    overlays: [{ id: 'n1', nest: 'n', track: 'V2', start: 10, duration: 2, in: 3 }],
    nests: { n: { name: 'N', duration: 6, overlays: [{ ...inner, keys }], clips: [] } },
  });
  const { list } = S.nestEntries(P, P.overlays[0], { start: 10, length: 2, key: '0' });
  const [{ item }] = list;
  assert.deepEqual([item.start, item.duration, item.in], [10, 2, 3]);
  assert.equal(item.keys.opacity[0].t, 0.5);
});

test('what begins where the window of a sequence ends is neither seen nor heard', () => {
  const next = { media: 'm', start: 0.333, duration: 1, in: 0 };
  const audio = [{ ...next, id: 'a', track: 'A2' }];
  const overlays = [{ ...next, id: 'o', track: 'V2', volume: 1 }];
  const markup = render({
    canvas: { width: 640, height: 360, fps: 30 },
    media: [file('m', 'video')],
    clips: [{ id: 'c', nest: 'n', in: 0, out: 0.333 }],
    nests: { n: { duration: 2, clips: [{ id: 'x', media: 'm', in: 0, out: 2 }], audio, overlays } },
  });
  const lengths = [...markup.matchAll(/data-duration="(.*?)"/g)].map(([, length]) => length);
  assert.deepEqual(lengths, ['0.333333']);
});

test('a solo layer in a sequence silences the sequence alone', () => {
  const tracks = [
    { id: 'V1', kind: 'video', main: true },
    { id: 'A1', kind: 'audio', main: true },
    { id: 'A2', kind: 'audio', solo: true },
    { id: 'A3', kind: 'audio' },
  ];
  const sound = (id, track) => ({ id, media: 'm', track, start: 0, duration: 1 });
  const P = normalizeProject({
    media: [file('m', 'audio')],
    overlays: [{ id: 'n1', nest: 'n', track: 'V2', start: 0, duration: 2, in: 0, volume: 0.5 }],
    audio: [sound('own', 'A3')],
    nests: { n: { duration: 2, clips: [], tracks, audio: [sound('a', 'A2'), sound('b', 'A3')] } },
  });
  assert.deepEqual(
    S.stageSounds(P).map(({ id, volume }) => [id.split('-')[0], volume]),
    [
      ['own', 1],
      ['a', 0.5],
    ],
  );
});

test('what is silent in a sequence is silent wherever it is shown, with volume keyframes too', () => {
  const keys = { volume: [{ t: 0, v: 1, ease: 'linear' }] };
  const isHeard = (clip, layer) => {
    const tracks = [
      { id: 'V1', kind: 'video', main: true },
      { id: 'A1', kind: 'audio', main: true, ...layer },
      { id: 'A2', kind: 'audio', ...(layer && { solo: !layer.muted }) },
    ];
    const clips = [{ id: 'c', media: 'm', in: 0, out: 2, keys, ...clip }];
    const markup = render({
      media: [file('m', 'video')],
      clips: [{ id: 's', nest: 'n', in: 0, out: 2 }],
      nests: { n: { name: 'N', duration: 2, tracks, clips } },
    });
    return /data-has-audio/.test(markup);
  };
  assert.equal(isHeard(), true);
  assert.equal(isHeard({ detached: true }), false, 'its sound is an item of its own');
  assert.equal(isHeard({}, { muted: true }), false);
  assert.equal(isHeard({}, { solo: false }), false, 'another layer is solo');
});

test('a reversed clip that was cut plays the rest of its copy', () => {
  const P = normalizeProject({ media: [file('m', 'video')] });
  const item = {
    media: 'm',
    in: 4,
    out: 10,
    reverse: true,
    reversed: { file: 'rev-0-10000', in: 0, out: 4 },
  };
  assert.deepEqual(S.itemSource(item, P), { rev: 'rev-0-10000', start: 6, speed: 1 });
});

test('a cut-out clip plays its see-through copy from where that begins', () => {
  const copy = { file: 'cut-person-3-10-e0f0.mov', from: 3, to: 10, look: 'e0f0' };
  const P = normalizeProject({ media: [{ ...file('m', 'video'), cutouts: { person: [copy] } }] });
  const item = { media: 'm', in: 4.5, out: 9, cutout: { on: true } };
  assert.deepEqual(S.itemSource(item, P), { cut: copy.file, start: 1.5, speed: 1 });
});

test('an item keeps its old mask until the picture of the new one is there', async () => {
  const loads = new Map();
  const load = (url) => new Promise((done) => loads.set(url, done));
  const swapper = S.maskSwapper(null, { load });
  const el = {};
  const shown = [];
  const put = (url) => shown.push(url);
  for (const url of ['a', 'b', 'c']) swapper.set(el, url, put);
  for (const url of ['b', 'c', 'a']) loads.get(url)();
  await new Promise((done) => setTimeout(done));
  assert.deepEqual(shown, ['c'], 'only the mask that is still wanted');
  swapper.set(el, 'a', put);
  assert.deepEqual(shown, ['c', 'a'], 'a loaded one at once');
  for (let i = 0; i < 239; i += 1) swapper.warm(`more ${i}`);
  assert.deepEqual([swapper.size, swapper.has('a'), swapper.has('b')], [240, true, false]);
});

test('what a sequence cuts off at its edges neither comes in again nor leaves before', () => {
  const item = { track: 'T1', text: 'Hi', anim: 'pop', animOut: 'fade', start: 0, duration: 6 };
  const P = normalizeProject({
    overlays: [{ id: 'n1', nest: 'n', track: 'V2', start: 0, duration: 2, in: 2 }],
    nests: { n: { duration: 6, clips: [], titles: [{ ...item, id: 't' }] } },
  });
  const [{ items }] = S.nestEntries(P, P.overlays[0], { start: 0, length: 2, key: '0' }).list;
  assert.deepEqual([items[0].anim, items[0].animOut], ['none', 'none']);
});

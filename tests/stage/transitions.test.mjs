import assert from 'node:assert/strict';
import { test } from 'node:test';
import { clipCss, maskCss } from '../../ui/stage/draw/transition-css.js';
import { frameAt, frameAtTime } from '../../ui/stage/draw/transition-frames.js';
import { lightState } from '../../ui/stage/draw/transition-light.js';
import { camTaps } from '../../ui/stage/draw/transition-pass.js';
import { transitionPieces } from '../../ui/stage/draw/transition.js';
import * as M from '../../ui/stage/model.js';
import {
  cleanTransition,
  cleanTrParam,
  fullTransition,
  maxTransition,
  newTransition,
  presetIdOf,
  PRESETS,
  presetTransition,
  soundsOf,
  switchTransition,
  TRANSITION_LIST,
  transitionCode,
  transitionDef,
  transitionGuide,
  transitionProblem,
  transitionSpan,
  transitionSummary,
} from '../../ui/stage/transitions.js';

const KINDS = TRANSITION_LIST.filter((def) => def.id !== 'none');

test('every ready-made transition is stored as it is and known again', () => {
  for (const { id, duration, params } of PRESETS.filter((preset) => preset.id !== 'none')) {
    const tr = presetTransition(id);
    assert.deepEqual(cleanTransition(tr), tr, id);
    assert.equal(presetIdOf(tr), id);
    assert.equal(tr.duration, duration, id);
    assert.equal(transitionProblem(tr), '', id);
    const full = fullTransition(tr);
    for (const key of Object.keys(params)) assert.equal(full[key], params[key], `${id} ${key}`);
  }
});

test('the standard of every setting is one that it can have', () => {
  for (const def of KINDS) {
    assert.ok(def.min <= def.duration && def.duration <= def.max && def.max <= 3, def.id);
    for (const p of def.params)
      if (p.def !== null) assert.equal(cleanTrParam(p, p.def), p.def, `${def.id} ${p.key}`);
  }
});

const burn = {
  type: 'film-burn',
  duration: 1.5,
  dir: 'right',
  palette: 'warm',
  cut: 0.55,
  texture: 0.6,
  fps: 12,
};
for (const [why, tr, want] of [
  [
    'bad values become standard, numbers are kept in range',
    { type: 'whip', dir: 'diagonal', amount: 9, blur: 1, ease: 'nope', junk: 1 },
    { type: 'whip', duration: 0.35, dir: 'left', amount: 2 },
  ],
  [
    'an id of an older version',
    { type: 'whip-left' },
    { type: 'whip', duration: 0.35, dir: 'left' },
  ],
  [
    'its own length stays',
    { type: 'zoom-out', duration: 0.9 },
    { type: 'zoom', duration: 0.9, dir: 'out' },
  ],
  [
    'a colour',
    { type: 'flash', colour: '#ff8800' },
    { type: 'flash', duration: 0.3, colour: '#FF8800' },
  ],
  ['a film burn keeps all its settings', { ...burn, style: 'streaks' }, burn],
  ['a plain cut', { type: 'none' }, null],
  ['a kind of a newer version', { type: 'fade' }, null],
  ['a name that every object has', { type: 'constructor' }, null],
])
  test(`stored: ${why}`, () => assert.deepEqual(cleanTransition(tr), want));

for (const [why, tr, id, want] of [
  ['a length chosen by hand stays', { dir: 'up', duration: 0.8 }, 'push', ['push', 0.8, 'up']],
  ['a standard length follows the kind', { dir: 'up' }, 'push', ['push', 0.6, 'up']],
  ['a direction that the kind lacks goes', { dir: 'up' }, 'spin', ['spin', 0.5, 'cw']],
  ['an older id brings its own direction', { dir: 'up' }, 'zoom-out', ['zoom', 0.45, 'out']],
  ['a ready-made one is taken whole', { duration: 2 }, 'whirl', ['spin-through', 0.63, 'ccw']],
])
  test(`a whip becomes another transition: ${why}`, () => {
    const { type, duration, dir } = switchTransition(newTransition('whip', tr), id);
    assert.deepEqual([type, duration, dir], want);
  });

for (const [why, tr, lenA, lenB, want] of [
  ['each side ends at half of its clip', { type: 'push', duration: 2 }, 1, 5, [0.5, 1]],
  ['poses stay even on both sides', { type: 'slide', duration: 2 }, 1, 5, [0.5, 0.5]],
  ['one too short to be seen is none', { type: 'slide', duration: 0.03 }, 5, 5, [0, 0]],
  [
    'a short burn of a newer style',
    { ...burn, style: 'ragged', duration: 0.2, cut: 0.5 },
    5,
    5,
    [0.1, 0.1],
  ],
])
  test(`its time: ${why}`, () => {
    const { pre, post } = transitionSpan(tr, lenA, lenB);
    assert.deepEqual([pre, post], want);
  });

test('how long it can be between two clips', () => {
  assert.equal(maxTransition(transitionDef('whip'), 1, 5), 1);
  assert.equal(maxTransition(transitionDef('whip'), 50, 50), 3);
});

for (const [tr, sentence] of [
  [{ type: 'whip-left', duration: 0.5 }, /^$/],
  [{ type: 'whip', ease: { bezier: [0, 0, 1, 1] } }, /^$/],
  [
    { type: 'wobble' },
    /^Unknown transition "wobble"\. Transitions: none, push, .* Ready-made: dip-black, /,
  ],
  [
    { type: 'whip', colour: '#FFFFFF' },
    /^Whip has no setting "colour"\. It has: duration, dir, amount/,
  ],
  [{ type: 'whip', dir: 'in' }, /Use left, right, up, down\.$/],
  [{ type: 'whip', amount: 'big' }, /number from 0 to 2\.$/],
  [{ type: 'whip', duration: 9 }, /must be 0\.05 to 3 seconds\.$/],
  [{ type: 'film-burn', duration: 0.2 }, /^A film burn is 0\.4 to 3 seconds long\.$/],
])
  test(`what an assistant is told about ${JSON.stringify(tr)}`, () =>
    assert.match(transitionProblem(tr), sentence));

test('the words for people and assistants', () => {
  const whip = newTransition('whip-right', { blur: 0.5 });
  assert.equal(transitionSummary(whip), 'Whip right, 0.35 s, motion blur 50%');
  assert.equal(transitionCode(whip), 'whip 0.35s (dir right, blur 0.5)');
  assert.equal(transitionSummary(presetTransition('tunnel-out')), 'Zoom through out, 0.77 s');
  const guide = transitionGuide();
  for (const { id, label, params } of KINDS) {
    assert.ok(guide.includes(`\n  ${id} (${label}): `), id);
    for (const { key } of params) assert.ok(guide.includes(`\n    ${key}: `), key);
  }
});

// ---- drawing ----------------------------------------------------------------------------------

const size = { w: 1280, h: 720 };
const frame = (tr, p) => frameAt(tr.type, tr, p, size);

test('every transition leaves from one whole picture and arrives at the other', () => {
  for (const { id } of PRESETS.filter((preset) => preset.id !== 'none')) {
    const tr = presetTransition(id);
    assert.deepEqual([frame(tr, 0).out, frame(tr, 0).in], [{ show: true }, { show: false }], id);
    assert.deepEqual([frame(tr, 1).out, frame(tr, 1).in], [{ show: false }, { show: true }], id);
    for (const p of [0.1, 0.3, 0.7, 0.9]) {
      const shown = [frame(tr, p).out, frame(tr, p).in].filter((layer) => layer.show).length;
      assert.equal(shown, transitionDef(tr.type).overlap ? 2 : 1, `${id} at ${p}`);
    }
  }
});

test('a push keeps both pictures side by side', () => {
  for (const p of [0.05, 0.4, 0.8]) {
    const { out, in: next } = frame({ type: 'push', dir: 'left' }, p);
    assert.ok(out.x < 0 && Math.abs(next.x - out.x - 1) < 1e-9);
  }
});

test('opposite directions mirror each other', () => {
  for (const type of ['whip', 'slide', 'pan'])
    for (const [a, b] of [
      ['left', 'right'],
      ['up', 'down'],
    ]) {
      const [one, other] = [a, b].map((dir) => frame({ type, dir }, 0.2).out);
      assert.ok(Math.abs(one.x + other.x) < 1e-9 && Math.abs(one.y + other.y) < 1e-9, type);
      assert.ok(one.x < 0 || one.y < 0, type);
    }
});

test('a dip shows only its colour at the cut, for as long as it holds', () => {
  const dip = { type: 'dip', duration: 1, cut: 0.36, hold: 0.2 };
  const shown = (p) => frameAt('dip', dip, p, size).flash.opacity;
  for (const p of [0.3, 0.36, 0.45]) assert.equal(shown(p), 1);
  assert.ok(frameAt('dip', { ...dip, hold: 0 }, 0.2, size).flash.opacity < 0.5);
});

test('colour shapes and light hide the change of clip', () => {
  for (const { id, kind } of PRESETS.filter(({ kind }) =>
    ['colour-shapes', 'light-leak'].includes(kind),
  )) {
    const t = fullTransition(presetTransition(id));
    const full = { ...size, dur: t.duration, cut: t.cut };
    if (kind === 'light-leak') {
      assert.equal(lightState(t, t.cut, full).veil, 1, id);
      for (const p of [0.001, 0.999])
        assert.ok(lightState(t, p, full).veil < 0.02, `${id} at ${p}`);
    } else {
      const { draw } = frameAt(t.type, t, t.cut, size);
      assert.ok(!draw.some((command) => command.blend), id);
      assert.equal(frameAt(t.type, t, 0.95, size).draw.at(-1).blend, 'destination-out', id);
    }
  }
});

test('a hidden change stays on the real cut when a side was cut short', () => {
  const tr = presetTransition('quick-pan', { duration: 2 });
  const at = (time) => frameAtTime(tr, time, 0.5, 0.5, 9, size.w, size.h);
  assert.ok(at(0.499).out.show && !at(0.499).in.show);
  assert.ok(at(0.5).in.show && !at(0.5).out.show);
});

test('shapes as CSS', () => {
  assert.equal(clipCss({ inset: [0, 0.25, 0, 0] }, 100, 200), 'inset(0% 25% 0% 0%)');
  assert.equal(clipCss({ circle: [0.5, 0.5, 1] }, 60, 80), 'circle(50px at 50% 50%)');
  const mask = { angle: 90, at: 1, soft: 0.2 };
  assert.equal(maskCss(mask, 9, 9), 'linear-gradient(90deg, #000 100%, transparent 120%)');
});

test('the picture pass takes as many samples as the move needs', () => {
  assert.deepEqual(
    [camTaps(0.5, 1), camTaps(2, 1), camTaps(90, 1), camTaps(9000, 1)],
    [1, 6, 30, 64],
  );
});

// ---- sounds -----------------------------------------------------------------------------------

test('a few transitions are silent by themselves, all others bring a sound', () => {
  const silent = PRESETS.filter(({ sounds }) => !sounds[0]).map(({ id }) => id);
  assert.deepEqual(silent, ['none', 'dip-black', 'dip-white', 'blur']);
  const zoom = (dir) => soundsOf({ type: 'zoom', dir })[0];
  assert.notEqual(zoom('in'), zoom('out'));
});

test('at a cut through one recording each clip holds its own frame, elsewhere the footage goes on', () => {
  const clip = (id, from, to, more) => ({ id, media: 'v', in: from, out: to, ...more });
  const push = { transition: { type: 'push', duration: 0.6 } };
  const film = (from) => {
    const media = [{ id: 'v', kind: 'video', duration: 12, fps: 30, width: 640, height: 360 }];
    const clips = [clip('a', 0, 4), clip('b', from, from + 4, push)];
    const P = M.normalizeProject({ media, clips });
    return transitionPieces(P, M.layout(P));
  };
  const frames = (pieces, side) =>
    pieces
      .filter((piece) => piece.side === side)
      .flatMap(({ at, rate, duration }) => [at, at + rate * duration - 1e-3])
      .map((t) => Math.floor(t * 30 + 1e-6));
  const same = film(4);
  assert.deepEqual([...new Set(frames(same, 'tail'))], [119], 'the last frame of the first clip');
  assert.deepEqual([...new Set(frames(same, 'head'))], [120], 'the first frame of the second');
  const other = film(6);
  assert.deepEqual([frames(other, 'tail'), frames(other, 'head')], [[120, 128], [171, 179]]); // prettier-ignore
  const times = other.map(({ side, start, duration }) => [side, ...[start, start + duration].map((t) => t.toFixed(3))]); // prettier-ignore
  assert.deepEqual(times, [['head', '3.700', '4.000'], ['tail', '4.000', '4.300']]); // prettier-ignore
});

import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  cleanMotion,
  DIRS,
  EASES,
  easeBezier,
  easeValue,
  graphemes,
  isNeutral,
  motionOf,
  motionStateAt,
  motionTimes,
  NEUTRAL,
  presetDefaults,
  PRESETS,
  presetState,
  previewKeyframes,
  scrambleGlyph,
  stateCss,
  textDirection,
  titleAnimToMotion,
  unitStates,
} from '../../ui/stage/motion.js';

const near = (a, b, slack = 1e-9) => assert.ok(Math.abs(a - b) <= slack, `${a} is not ${b}`);

test('every ease begins at 0 and ends at 1, and only lively ones ever fall', () => {
  for (const { id } of EASES) {
    assert.equal(easeValue(id, -3), 0, id);
    assert.equal(easeValue(id, 7), 1, id);
    const values = Array.from({ length: 101 }, (_, i) => easeValue(id, i / 100));
    const falls = values.some((v, i) => i && v < values[i - 1] - 1e-12);
    assert.equal(falls, /back|elastic|bounce/.test(id), id);
  }
});

for (const [ease, p, want] of [
  ['quad-in', 0.5, 0.25],
  ['cubic-out', 0.5, 0.875],
  ['expo-out', 0.3, 1 - 2 ** -3],
  ['sine-in-out', 0.5, 0.5],
  ['unheard-of', 0.37, 0.37],
  [{ bezier: [0.25, 0.1, 0.25, 1] }, 0.5, 0.802403],
  [{ bezier: [2, 0, 0, 1] }, 0.4, 0.4],
])
  test(`ease ${JSON.stringify(ease)} at ${p}`, () => near(easeValue(ease, p), want, 1e-6));

test('the curve editor begins close to the ease that it replaces', () => {
  const none = EASES.filter(({ id }) => !easeBezier(id)).map(({ id }) => id);
  assert.deepEqual(none, ['elastic-out', 'bounce-out']);
  for (const { id } of EASES.filter((ease) => easeBezier(ease.id) && ease.id !== 'custom'))
    for (const p of [0.1, 0.3, 0.5, 0.7, 0.9])
      near(easeValue({ bezier: easeBezier(id) }, p), easeValue(id, p), 0.03);
});

test('every preset ends at rest, and is away from it before', () => {
  const arriving = PRESETS.filter(({ sides }) => sides.includes('in'));
  for (const { id } of arriving)
    for (const dir of DIRS)
      for (const amount of [0.5, 1, 2]) {
        const { letter, ...block } = presetState(id, 'in', 1, { dir, amount });
        assert.deepEqual(block, { ...NEUTRAL }, id);
        if (letter) assert.deepEqual(letter.state, { ...NEUTRAL }, id);
        const start = presetState(id, 'in', 0, { dir, amount });
        assert.equal(isNeutral(start.letter?.state ?? start), id === 'cut', id);
      }
});

test('loops have no seam', () => {
  for (const { id } of PRESETS.filter(({ group }) => group === 'Loop')) {
    const [a, b] = [0, 1].map((f) => presetState(id, 'loop', f));
    for (const key of ['x', 'y', 'scale', 'opacity']) near(a[key], b[key], 1e-9);
    near(Math.sin((a.rotate * Math.PI) / 180), Math.sin((b.rotate * Math.PI) / 180), 1e-9);
  }
});

for (const [id, dir, field, sign] of [
  ['slide', 'left', 'x', -1],
  ['whip', 'right', 'x', 1],
  ['glide', 'top', 'y', -1],
  ['push', 'bottom', 'fy', 1],
])
  test(`"${id}" comes from the ${dir}`, () => {
    assert.equal(Math.sign(presetState(id, 'in', 0, { dir })[field]), sign);
  });

const shape = {
  kind: 'rect',
  start: 2,
  duration: 3,
  motion: {
    in: { id: 'slide', dur: 1, ease: 'linear' },
    out: { id: 'fade', dur: 0.5, ease: 'linear' },
    loop: { id: 'bob', speed: 1 },
  },
};

test('an item comes in, moves in place and goes out', () => {
  const at = (t) => motionStateAt(shape, t);
  near(at(2.25).state.x, -0.3 * 0.75);
  near(at(4.75).state.opacity, 0.5);
  assert.ok(at(3.6).loop.env > 0 && at(3.6).state.y !== 0);
  for (const t of [1, 3, 6]) assert.ok(isNeutral(at(t).state), `at ${t} s`);
});

test('in a short item both sides shrink alike', () => {
  const { inD, outD } = motionTimes({ in: { dur: 1 }, out: { dur: 1 } }, 1);
  assert.deepEqual([inD, outD], [0.5, 0.5]);
});

const opacities = (id, side, r, from) => {
  const spec = presetDefaults(id, side);
  if (from) spec.stagger.from = from;
  return unitStates(spec, side, r, 5, 1).map((s) => s.opacity);
};

test('letters follow each other from where they are told to', () => {
  const rising = opacities('letters-fade', 'in', 0.25);
  assert.ok(rising[0] > rising[1] && rising[1] >= rising[4]);
  const back = opacities('letters-fade', 'in', 0.25, 'end');
  assert.deepEqual(back, [...rising].reverse());
  const middle = opacities('letters-fade', 'in', 0.25, 'centre');
  assert.ok(middle[2] > middle[0] && middle[0] === middle[4]);
});

for (const [id, side, r, want, caret] of [
  ['typewriter', 'in', 0.5, [1, 1, 0, 0], 1],
  ['typewriter', 'in', 0, [0, 0, 0, 0], -1],
  ['type-on', 'in', 0, [1, 0, 0, 0], -1],
  ['typewriter', 'out', 0.5, [1, 1, 0, 0], 1],
])
  test(`${id}, ${side}, at ${r}`, () => {
    const states = unitStates(presetDefaults(id, side), side, r, 4, 1);
    assert.deepEqual(
      states.map((s) => s.opacity),
      want,
    );
    assert.equal(
      states.findIndex((s) => s.caret),
      caret,
    );
  });

const title = (more) => ({ text: 'one two three', duration: 3, ...more });
for (const [more, side, want] of [
  [{}, 'in', ['words-rise', 0.69]],
  [{ anim: 'pop' }, 'in', ['pop', 0.55]],
  [{ anim: 'slide', animDir: 'top' }, 'in', ['slide-blur', 0.55, 'top']],
  [{ anim: 'typewriter' }, 'in', ['type-on', 0.55]],
  [{ anim: 'none' }, 'in', null],
  [{}, 'out', ['focus', 0.25]],
  [{ animOut: 'slide' }, 'out', ['slide-blur', 0.45, 'right']],
])
  test(`a text's old animation ${JSON.stringify(more)} as Motion, ${side}`, () => {
    const motion = titleAnimToMotion(title(more))[side];
    const short = motion && [motion.id, motion.dur, motion.dir].filter((v) => v !== undefined);
    assert.deepEqual(short, want);
  });

test('a text whose Motion sets one side keeps its old animation on the other', () => {
  const { in: into, out } = motionOf(title({ motion: { in: { id: 'grow' } } }));
  assert.deepEqual([into.id, out.id], ['grow', 'focus']);
});

test('only what is valid is stored', () => {
  const motion = {
    in: { id: 'slide', dur: 99, ease: 'custom', dir: 'up', amount: -1, junk: 1 },
    out: { id: 'bob' },
    loop: { id: 'bob', amount: -3, ease: { bezier: [0, 0, 1, 1] } },
  };
  assert.deepEqual(cleanMotion(motion), {
    in: { id: 'slide', dur: 5, amount: 0 },
    loop: { id: 'bob', amount: -2, ease: { bezier: [0, 0, 1, 1] } },
  });
  assert.equal(cleanMotion({ in: { id: '__proto__' } }), null);
});

test('moving cards play what the stage draws', () => {
  const frames = previewKeyframes('spin', 'in', { ease: 'cubic-out' }, 11);
  const state = presetState('spin', 'in', easeValue('cubic-out', 0.3));
  assert.equal(frames[3].transform, stateCss(state).transform);
  const { offset, ...rest } = frames[10];
  assert.deepEqual(rest, { opacity: '1', transform: 'none', clipPath: 'none', filter: 'none' });
  assert.equal(offset, 1);
});

test('a clip is measured in the element that it goes on', () => {
  const state = presetState('wipe', 'in', 0.25);
  assert.equal(stateCss(state).clipPath, 'inset(0% 75% 0% 0%)');
  const box = { x: 10, y: 20, w: 100, h: 50, W: 400, H: 200 };
  assert.equal(stateCss(state, { box }).clipPath, 'inset(20px 365px 130px 10px)');
});

test('letters are taken as people see and read them', () => {
  assert.equal(graphemes('a👨‍👩‍👧é').length, 3);
  assert.deepEqual(['"1" שלום abc', 'abc שלום', '12'].map(textDirection), ['rtl', 'ltr', 'ltr']);
  const glyphs = Array.from({ length: 200 }, (_, i) => scrambleGlyph(i, 3));
  assert.ok(glyphs.every((glyph) => /^[A-HJ-NP-Z0-9#%&*+?]$/.test(glyph)));
});

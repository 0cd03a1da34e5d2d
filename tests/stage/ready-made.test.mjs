// The ready-made components: each is a sound definition, and shows the right thing at every moment.
import assert from 'node:assert/strict';
import test from 'node:test';
import { liveRenderer, liveRestTime } from '../../ui/stage/components-live.js';
import {
  BUILTINS,
  builtinDef,
  builtinInput,
  newerCopy,
} from '../../ui/stage/components-builtin.js';
import { fillOf, formatNumber, formatTime, parseTime } from '../../ui/stage/components-counters.js';
import { cleanDef, cleanValues } from '../../ui/stage/components.js';

/** What a piece draws at the item's time `lt`, as one text. */
function drawn(key, values, lt, duration) {
  const def = builtinDef(key);
  const draw = liveRenderer(def, values, {
    key,
    inst: 'm1',
    duration,
    ...def.size,
    W: 1080,
    H: 1920,
  });
  return Object.values(draw(lt ?? liveRestTime(def, duration))).join('');
}
const shown = (...args) => /data-v="([^"]*)"/.exec(drawn(...args))[1];

test('every ready-made component passes the check of components, and is lent as a copy', () => {
  for (const { key, input } of BUILTINS) {
    const { errors, warnings } = cleanDef(input);
    assert.deepEqual([errors, warnings ?? []], [[], []], key);
    assert.ok(drawn(key, {}).length > 100, key);
  }
  builtinInput('k-ctimer').json.name = 'Other';
  assert.equal(builtinInput('k-ctimer').json.name, 'Timer');
});

const rows = (n) => Array.from({ length: n }, (_, i) => `No ${i + 1}`);
const SIXTY = { preset: 'custom', list: rows(60).join('\n') };

for (const [why, want, key, values, lt, duration] of [
  ['a timer waits for its start', '0:00', 'k-ctimer', {}, 0.5],
  ['shows whole seconds', '0:02', 'k-ctimer', {}, 3.5],
  ['stands at its end', '0:05', 'k-ctimer', {}, 6.9],
  ['a short one rests where its time has come', '0:02', 'k-ctimer', {}, undefined, 4],
  ['counts down', '0:03', 'k-ctimer', { from: '5', to: '0' }, 3.1],
  ['down to nothing', '0:00', 'k-ctimer', { from: '5', to: '0' }, 6],
  ['and back when it leaves', '0:00', 'k-ctimer', { exit: true }, 7],
  ['hours', '1:02:03', 'k-ctimer', { to: '1:02:03', format: 'h-mm-ss' }, 6],
  ['tenths', '07.5', 'k-ctimer', { to: '7.5', format: 'ss-t' }, 6],
  ['an unreadable time is the usual one', '0:05', 'k-ctimer', { to: 'soon' }, 6],
  ['a number settles', '12,480', 'k-croll', {}],
  ['a negative one too', '\u22121.234,5', 'k-croll', { value: -1234.5, decimals: 1, sep: 'dot' }],
  ['a billion', '1,000,000,000', 'k-croll', { value: 1e9 }],
  ['cents', '4.75', 'k-croll', { value: 4.75, decimals: 2 }],
  ['the last of sixty entries', 'No 60', 'k-creel', { ...SIXTY, target: 60 }],
  ['a reel lands on its entry', 'March', 'k-creel', {}],
  ['an empty list has one entry', 'Item', 'k-creel', { preset: 'custom', list: ' , ' }],
  ['words stay words', '&lt;img src=x&gt;', 'k-creel', { preset: 'custom', list: '<img src=x>' }],
  ['a ruler shows its number', '100 km', 'k-cruler', { suffix: ' km' }],
  ['a pictogram its percentage', '72%', 'k-cpicto', {}],
  ['a bar its unit', '73%', 'k-cbar', {}],
  ['a ring too', '78%', 'k-cring', {}],
])
  test(`${key}: ${why}`, () => assert.equal(shown(key, values, lt, duration), want));

test('a line too many in a list changes none of the others', () => {
  const bars = (n) => rows(n).map((name, i) => `${name}, ${i + 1}`);
  for (const [key, id, made, most] of [
    ['k-isobars', 'data', bars, 8],
    ['k-isoflow', 'steps', rows, 5],
    ['k-creel', 'list', rows, 60],
  ]) {
    const { values, notes } = cleanValues(builtinDef(key), { [id]: made(most + 2).join('\n') });
    assert.deepEqual(values[id].split('\n'), made(most));
    assert.match(notes[0].message, RegExp(`: cut to ${most} lines\\.$`));
  }
});

test('a copy from before a piece took more is brought up to date, a changed one is left alone', () => {
  const { json, ...look } = builtinInput('k-croll');
  const controls = json.controls.map((control) =>
    control.max > 1e5 ? { ...control, min: -1e5, max: 1e5, step: 1, default: 7 } : control,
  );
  const old = { json: { ...json, name: 'Sales', rev: 1, controls }, ...look };
  const { def } = cleanDef(old);
  assert.deepEqual(cleanValues(def, { value: 1e6 }).values, { value: 1e5 });
  const newer = newerCopy(def);
  assert.deepEqual(cleanValues(newer, { value: 1e6 }).values, { value: 1e6 });
  assert.deepEqual([newer.name, newer.controls[0].default], ['Sales', 7]);
  assert.equal(newerCopy(newer), null);
  assert.equal(newerCopy(cleanDef({ ...old, css: `${look.css} .own { color: red }` }).def), null);
});

/** Where the digits of a timer stand on their strips. */
const strips = (values, lt) =>
  [...drawn('k-ctimer', values, lt).matchAll(/translateY\((-?[\d.]+)em\)/g)].map(
    ([, em]) => -em / 1.1 - 1,
  );

test('digits roll at the end of their second, past 9 and past 0, and stand still when it is over', () => {
  const runs = { countTime: 100, delay: 0 };
  const up = { ...runs, from: '0:00', to: '1:40' };
  assert.deepEqual(strips(up, 9.5).map(Math.round), [0, 0, 9]);
  const [, tens, ones] = strips(up, 9.8);
  assert.ok(tens > 0.2 && tens < 1 && ones > 9.2 && ones < 10, `${tens} ${ones}`);
  const [minute, ten, one] = strips({ ...runs, from: '1:40', to: '0:00' }, 40.8); // 1:00 to 0:59
  assert.ok(minute > 0 && minute < 1 && ten > 5 && ten < 10 && one > 9 && one < 10);
  assert.deepEqual(strips({ to: '0:07.9' }, 6.5).map(Math.round), [0, 0, 7]);
  assert.equal(strips({ to: '0:07.9' }, 6.5)[2], 7);
});

test('numbers and times are written and read as people do', () => {
  for (const [value, format, want] of [
    [1234.5, { decimals: 1, sep: 'comma' }, '1,234.5'],
    [1234.5, { decimals: 1, sep: 'dot' }, '1.234,5'],
    [-0.0001, { decimals: 2 }, '0.00'],
    [-1234567, { sep: 'apostrophe' }, '\u22121&#39;234&#39;567'.replaceAll('&#39;', "'")],
  ])
    assert.equal(formatNumber(value, format), want);
  for (const [text, want] of [
    ['1:30', 90],
    ['1:02:03', 3723],
    ['45', 45],
    ['0:07.5', 7.5],
    ['0:07,5', 7.5],
    ['1.5:00', null],
    ['', null],
    ['1:2:3:4', null],
  ])
    assert.equal(parseTime(text), want, text);
  assert.deepEqual(
    [formatTime(90, 'm-ss'), formatTime(5, 'mm-ss'), formatTime(3723, 'h-mm-ss')],
    ['1:30', '00:05', '1:02:03'],
  );
  assert.equal(Math.round(fillOf(72, 10, 7) * 1000), 200);
});

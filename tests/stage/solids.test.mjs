// The scenes of solids: sizes that are true to their numbers, and solids that stand before each other.
import assert from 'node:assert/strict';
import test from 'node:test';
import {
  barsOf,
  compareSizes,
  listOf,
  ratioNumber,
  ratioWords,
  smallRule,
  stackSlots,
  valueText,
} from '../../ui/stage/components-iso.js';
import { builtinDef } from '../../ui/stage/components-builtin.js';
import { reelState } from '../../ui/stage/components-counters.js';
import { liveRenderer } from '../../ui/stage/components-live.js';
import { box, makeCamera, paintOrder, project, shapeVolume } from '../../ui/stage/iso3d.js';

/** What a scene draws at the item's time `lt` in a wide film, as text. */
function drawn(key, values = {}, lt = 3) {
  const def = builtinDef(key);
  const size = { W: 1920, H: 1080 };
  return Object.values(liveRenderer(def, values, { key, inst: 'm1', ...size })(lt)).join('');
}
const near = (a, b, why) => assert.ok(Math.abs(a - b) < 1e-6 * Math.abs(b), `${why}: ${a} ${b}`);

test('ratios are told as people say them', () => {
  for (const [a, b, want, o] of [
    [953, 1.7, '560× smaller'],
    [2, 5, '2.5× larger'],
    [12000, 1, '12,000× smaller'],
    [10, 10, 'About the same size'],
    [100, 101, 'About the same size'],
    [5, 0, '∞× smaller'],
    [
      100,
      4,
      'Moon is 25 times smaller than $&',
      { text: '{b} is {n} times {word} than {a}', a: '$&', b: 'Moon' },
    ],
  ])
    assert.equal(ratioWords(a, b, o).text, want);
  const pairs = [560.59, 560, 1234, 1200, 24.4, 24, 2.46, 2.5, 99.6, 100, 9.97, 10];
  for (let i = 0; i < pairs.length; i += 2) assert.equal(ratioNumber(pairs[i]), pairs[i + 1]);
  assert.deepEqual([valueText(1.7, 'MB', 1), valueText(72, '%', 0)], ['1.7 MB', '72%']);
});

test('two solids are compared by what they promise', () => {
  const v = { valueA: 2, valueB: 10, shapeA: 'cylinder', shapeB: 'wedge' };
  const measure = {
    volume: ({ w, d, h }, shape) => shapeVolume(shape, w, d, h),
    height: ({ h }) => h,
    area: ({ w, d }) => w * d,
  };
  for (const [scaleBy, of] of Object.entries(measure)) {
    const [a, b] = compareSizes({ ...v, scaleBy });
    near(of(b, v.shapeB) / of(a, v.shapeA), 5, scaleBy);
    near(Math.max(...Object.values(a), ...Object.values(b)), 3, `${scaleBy}, largest side`);
  }
});

test('a solid too small to see is enlarged, says so, and stands under a glass', () => {
  for (const [px, scale, zoom] of [
    [20, 1, 0],
    [8, 1, 0],
    [0.5, 16, 200],
    [0.04, 200, 2000],
    [3, 8 / 3, 20],
  ])
    assert.deepEqual(smallRule(px, 120), { scale, zoom });
  const note = /Not to scale · (\d+)× zoom/;
  assert.ok(Number(note.exec(drawn('k-isocompare', { scaleBy: 'height' }))[1]) >= 100);
  assert.doesNotMatch(drawn('k-isocompare'), note);
});

test('what is nearer covers what is farther, from every side', () => {
  const places = [
    [-1, -1],
    [1, -1],
    [-1, 1],
    [1, 1],
  ];
  const solids = [
    ...places.map(([x, y], id) => box({ x, y, w: 1.9, h: 1 }, { id })),
    box({ x: -1, y: -1, z: 1, w: 1, h: 1 }, { id: 'top' }),
  ];
  for (const kind of ['iso', 'persp'])
    for (const yaw of [20, 110, 200, 290]) {
      const order = paintOrder(solids, makeCamera({ yaw, kind })).map(({ meta }) => meta.id);
      const place = (id) => order.indexOf(id);
      assert.ok(place('top') > place(0), `${yaw} ${order}`);
      const depths = order
        .filter((id) => id !== 'top')
        .map((id) => project([...places[id], 0], makeCamera({ yaw, kind }))[2]);
      assert.deepEqual(depths, [...depths].sort((a, b) => b - a), `${yaw} ${order}`); // prettier-ignore
    }
});

test('typed data gives as many solids as fit', () => {
  assert.equal(barsOf('nothing to read').length, 1);
  for (const [data, want, sep] of [
    ['May, 1,000,000; June: $4.75; Route 1, 200', { May: 1e6, June: 4.75, 'Route 1': 200 }],
    ['A, B: 12 %; Seven, 1 500; 10:30, −5', { 'A, B': 12, Seven: 1500, '10:30': 0 }],
    [
      'Miete, 1.500\nEssen, 350,50 €\nUmsatz, 1.234.567',
      { Miete: 1500, Essen: 350.5, Umsatz: 1234567 },
    ],
    ['Miete, 1.500; Strom: 80 € im Monat', { Miete: 1500, Strom: 80 }, 'dot'],
    ['Flat, 85 m2; Car, 120 g CO2/km', { Flat: 85, Car: 120 }],
    ['Pi, 3.142; Disk, 1,250 GB; Nothing', { Pi: 3.142, Disk: 1250 }],
  ]) {
    const read = barsOf(data, sep).map(({ label, value }) => [label, value]);
    assert.deepEqual(Object.fromEntries(read), want, data);
  }
  assert.ok(drawn('k-isobars', { data: 'Miete, 1.500', sep: 'dot' }).includes('>1.500<'));
  for (const [steps, want] of [
    ['1,500 users\n2,000 users', ['1,500 users', '2,000 users']],
    ['0,5 l, 1,5 l', ['0,5 l', '1,5 l']],
    ['1,2,3', ['1', '2', '3']],
    ['Plan,Build;Test', ['Plan', 'Build', 'Test']],
  ]) {
    assert.deepEqual(listOf(steps), want);
    const list = steps.replace(';', ',');
    assert.equal(reelState({ preset: 'custom', list, target: 2 }, 9).text, want[1]);
  }
  const ten = Array.from({ length: 10 }, (_, i) => `Day ${i}, ${i}`).join(';');
  assert.deepEqual(barsOf(ten).map(({ label }) => label).at(-1), 'Day 7'); // prettier-ignore
  const grid = stackSlots({ count: 24, layout: 'grid', gap: 0 });
  assert.ok(grid[0].y > grid[23].y, 'the back row lands first');
  const label = drawn('k-isobars', { data: '<img>, 3' });
  assert.ok(label.includes('&lt;img&gt;') && !label.includes('<img'));
});

test('a moment looks the same whenever it is drawn, and has no number that SVG can not read', () => {
  for (const key of ['k-isoblock', 'k-isostack', 'k-isoflow', 'k-isocallout', 'k-isotitle'])
    for (const lt of [0, 0.21, 1, 3.9]) {
      const scene = drawn(key, {}, lt);
      assert.equal(drawn(key, {}, lt), scene);
      assert.doesNotMatch(scene, /NaN|undefined|Infinity|-0[ "]|\de-/, `${key} ${lt}`);
    }
});

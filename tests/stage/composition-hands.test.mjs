// What a press, a drag or a typed word on a composition means, asked without a page.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  WORDS,
  backdropHit,
  hitTest,
  lockAxis,
  marqueeHits,
  mergeValue,
  moveOne,
  movePlan,
  movedStart,
  neighbours,
  nextSelection,
  pickables,
  placement,
  readableColor,
  roomAround,
  sameNumber,
  sharedFields,
  shiftPlan,
  snapMove,
  textBoxPlace,
  textResult,
  trimmed,
} from '../../ui/js/zezed/zezed-pick.js';

const LOOK = ['text', 'fontSize', 'color', 'x', 'y'];
const SIDES = ['left', 'top', 'right', 'bottom'];
const EDITABLE = {
  word: [...LOOK, 'start', 'duration'],
  text: [...LOOK, ...SIDES],
  image: ['x', 'y', ...SIDES],
  box: ['x', 'y', ...SIDES],
  clip: ['start', 'duration', 'x', 'y', ...SIDES],
  label: [],
};
const item = (id, kind, more) => ({
  id,
  kind,
  label: id,
  start: 0,
  duration: 5,
  track: 1,
  style: { x: 0, y: 0 },
  editable: EDITABLE[kind],
  ...more,
});
const canvas = { width: 1000, height: 500 };

test('what is under the pointer', () => {
  const items = [
    item('sky', 'image', { free: true }),
    item('card', 'box', { free: true }),
    item('hello', 'word'),
    item('spoken later', 'word', { start: 3, duration: 1 }),
    item('later', 'word', { start: 3, duration: 1 }),
    item('frame', 'box', { free: true }),
  ];
  const byId = new Map(items.map((it) => [it.id, it]));
  const place = (id, l, t, w, h, more) => ({ id, l, t, w, h, vis: 1, paint: false, ...more });
  const descs = [
    place('sky', 0, 0, 1000, 500, { paint: true }),
    place('card', 100, 100, 300, 200, { paint: true }),
    place('hello', 150, 150, 100, 40),
    place('spoken later', 260, 150, 100, 40),
    place('later', 150, 200, 100, 40, { vis: 0 }),
    place('frame', 50, 50, 600, 400),
  ].map((d, order) => ({ ...d, order }));
  const there = (keep) => pickables(descs, byId, canvas, keep);
  const ids = (list) => list.map(({ id }) => id);
  assert.deepEqual(
    ids(there()),
    ['card', 'hello', 'spoken later'],
    'no ground, no bare frame, nothing unseen',
  );
  assert.deepEqual(
    ids(there(['later'])),
    ['card', 'hello', 'spoken later', 'later'],
    'a picked one stays',
  );

  const hit = (x, y, more) => hitTest(there(), x, y, more)?.id ?? null;
  const stack = ['hello', 'card', 'sky'];
  assert.equal(hit(160, 160, { stack }), 'hello');
  assert.equal(hit(160, 160), 'hello', 'words before what holds them');
  assert.equal(hit(300, 250, { stack: ['card', 'sky'] }), 'card');
  assert.equal(
    hit(160, 160, { stack, prefer: ['card'] }),
    'card',
    'a picked one is grabbed anywhere',
  );
  assert.equal(hit(402, 200, { pad: 3 }), 'card', 'a little beside');
  assert.equal(hit(700, 400), null);
  assert.equal(backdropHit(descs, byId, canvas, 700, 400).id, 'sky');

  const taken = (l, t, w, h) => marqueeHits(there(), { l, t, w, h });
  assert.deepEqual(
    taken(140, 140, 50, 20),
    ['hello'],
    'a box inside a card does not take the card',
  );
  assert.deepEqual(taken(90, 90, 400, 300), ['card', 'hello', 'spoken later']);
  assert.deepEqual(taken(0, 0, 150, 150), [], 'edges that touch do not count');
  assert.deepEqual(nextSelection(['a', 'b'], ['b', 'c'], 'toggle'), ['a', 'c']);
  assert.deepEqual(nextSelection(['a', 'b'], ['b', 'c'], 'add'), ['a', 'b', 'c']);
});

const info = (more) => ({
  pos: 'absolute',
  display: 'block',
  l: 100,
  t: 50,
  r: 30,
  b: 20,
  tx: 0,
  ty: 0,
  sheetX: 0,
  sheetY: 0,
  sx: 1,
  sy: 1,
  ...more,
  authored: { left: false, top: false, right: false, bottom: false, ...more?.authored },
});

test('how things move', () => {
  const both = { left: true, right: true, top: true };
  for (const [why, it, facts, by, set, css] of [
    [
      'a word that a script animates: the page stands elsewhere than the file',
      item('w', 'word', { style: { x: 50, y: 0 } }),
      info({ tx: 0 }),
      [10, 5],
      { x: 60, y: 5 },
      { translate: '10px 5px' },
    ],
    [
      'a word that is centred by a style sheet',
      item('w', 'word'),
      info({ tx: -80, sheetX: -80 }),
      [10, 0],
      { x: -70, y: 0 },
      { translate: '-70px 0px' },
    ],
    [
      'back to 0 the style sheet would count again',
      item('w', 'word'),
      info({ tx: -80, sheetX: -80 }),
      [80, 0],
      { x: 0.01, y: 0 },
      { translate: '0px 0px' },
    ],
    [
      'both sides are given: the width stays',
      item('i', 'image'),
      info({ authored: both }),
      [10, 5],
      { left: 110, right: 20, top: 55 },
      { left: '110px', right: '20px', top: '55px' },
    ],
    [
      'only the right and the lower side are given',
      item('i', 'image'),
      info({ authored: { right: true, bottom: true } }),
      [10, 5],
      { right: 20, bottom: 15 },
      { right: '20px', bottom: '15px' },
    ],
    [
      'a way that was not touched stays as the page has it',
      item('i', 'image'),
      info(),
      [10, 0],
      { left: 110 },
      { left: '110px', top: '50px' },
    ],
    [
      'in a scene of half the size',
      item('i', 'image'),
      info({ sx: 0.5, sy: 0.5 }),
      [10, 5],
      { left: 120, top: 60 },
      { left: '120px', top: '60px' },
    ],
  ]) {
    assert.deepEqual(moveOne(it, facts, ...by), { edit: { target: it.id, set }, css }, why);
  }
  const inline = info({ pos: 'static', display: 'inline' });
  assert.equal(placement(item('t', 'text'), inline).why, WORDS.inline);
  const picked = [item('w', 'word'), item('t', 'text')];
  const infos = new Map([
    ['w', info()],
    ['t', inline],
  ]);
  const plan = movePlan(picked, infos, 1, 0);
  assert.deepEqual([plan.edits.length, plan.stuck[0].why], [1, WORDS.inline], 'the others move');

  assert.deepEqual(lockAxis(5, -9), { dx: 0, dy: -9 });
  const box = { l: 100, t: 100, w: 100, h: 50 };
  const { dx, dy, guides } = snapMove(box, 347, 30, [{ l: 0, t: 132, w: 10, h: 300 }], canvas, 6);
  assert.deepEqual([dx, dy], [350, 32]);
  assert.deepEqual(guides, [
    { axis: 'x', at: 500 },
    { axis: 'y', at: 132 },
  ]);
});

test('how blocks move and are trimmed in time', () => {
  const items = [
    item('name', 'label', { duration: 0.05 }),
    item('a', 'word', { start: 1, duration: 1 }),
    item('b', 'word', { start: 2, duration: 1 }),
    item('c', 'word', { start: 4, duration: 1 / 3 }),
    item('other', 'word', { start: 3.2, duration: 0.5, track: 2 }),
  ];
  const [, a, b, c] = items;
  const room = (it) => roomAround(it, neighbours(items, it), 6);
  assert.deepEqual(room(a), { lo: 0, hi: 2 }, 'the name of a layer is no neighbour');
  assert.deepEqual(room(b), { lo: 2, hi: 4 });
  assert.deepEqual(trimmed(b, 'right', 9, room(b), 0.05), { start: 2, duration: 2 });
  assert.deepEqual(trimmed(b, 'left', 9, room(b), 0.05), { start: 2.95, duration: 0.05 });
  assert.equal(movedStart(b, 9, room(b)), 3);
  const wedged = { ...c, start: 5 - 1 / 3 };
  assert.equal(movedStart(wedged, 0, { lo: 5 - 1 / 3, hi: 5 }), wedged.start, 'no room at all');
  const late = { ...a, start: 4.5 };
  const { start } = trimmed(late, 'left', 0, roomAround(late, [c], 6), 0.05);
  assert.ok(start >= c.start + c.duration, 'not a fraction of a millisecond into its neighbour');

  const starts = (edits) => edits.map(({ target, set }) => [target, set.start]);
  const shift = (by, others) => starts(shiftPlan([a, b], by, 6, others));
  assert.deepEqual(shift(0.5), [
    ['b', 2.5],
    ['a', 1.5],
  ]);
  assert.deepEqual(shift(-9), [
    ['a', 0],
    ['b', 1],
  ]);
  assert.deepEqual(shift(9, items)[0], ['b', 3], 'the group stops at what stays');
  assert.deepEqual(shiftPlan([a], 0.0001, 6), []);
});

test('typing, and fields of several', () => {
  const word = item('w', 'word', { text: 'Hello world' });
  assert.equal(textResult(word, '  Hello \n world '), null);
  assert.equal(textResult(word, '  Ciao \n tutti '), 'Ciao tutti');
  assert.equal(readableColor('rgb(20, 20, 20)'), '#F2F4F8');
  assert.equal(readableColor('rgb(255, 216, 74)'), 'rgb(255, 216, 74)');
  const { left, top, width } = textBoxPlace({ l: 380, t: -20, w: 60, h: 20 }, 400, 300);
  assert.deepEqual([left, top, width], [256, 4, 140]);

  const sizes = [item('a', 'word', { style: { fontSize: 40 } }), item('b', 'word', { style: {} })];
  assert.deepEqual(sharedFields(sizes), { fields: ['color', 'fontSize'], time: true });
  assert.deepEqual(sharedFields([sizes[0], item('i', 'clip')]), { fields: [], time: true });
  const size = (it) => it.style.fontSize ?? 40;
  assert.deepEqual(mergeValue(sizes, size, sameNumber), { value: 40, mixed: false });
  assert.equal(mergeValue(sizes, (it) => it.id).mixed, true);
});

// Films that take another shape: what was seen whole is seen whole, in its proportions, and comes back.
import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import * as M from '../../ui/stage/model.js';
import { change } from '../../ui/stage/ops/run.js';
import { randomFrom } from '../support/random-edits.mjs';
import { stageBrowser } from '../support/stage-pages.mjs';

let stage;
before(async () => {
  stage = await stageBrowser();
});
after(() => stage.close());

const WIDE = { width: 960, height: 540 };
const UPRIGHT = { width: 540, height: 960 };
const SQUARE = { width: 540, height: 540 };
const time = { start: 0, duration: 3 };
const media = [
  { id: 'talk', kind: 'video', name: 'talk.mp4', width: 1920, height: 1080, duration: 9 },
  { id: 'tall', kind: 'image', name: 'tall.png', width: 600, height: 900 },
];

/** A film with its items on layers of their own. */
function film(canvas, { titles = [], shapes = [], overlays = [], ...more }) {
  const on = (kind, list) => list.map((one, i) => ({ ...time, track: `${kind}${i + 2}`, ...one }));
  const tracks = [
    ...titles.map((_, i) => ({ id: `T${i + 2}`, kind: 'text' })),
    { id: 'C', kind: 'captions' },
    ...shapes.map((_, i) => ({ id: `S${i + 2}`, kind: 'video' })),
    ...overlays.map((_, i) => ({ id: `O${i + 2}`, kind: 'video' })),
    { id: 'V1', kind: 'video', main: true },
    { id: 'A1', kind: 'audio', main: true },
  ];
  const items = { titles: on('T', titles), shapes: on('S', shapes), overlays: on('O', overlays) };
  return M.normalizeProject({ canvas: { ...canvas, fps: 25 }, media, tracks, ...items, ...more });
}
const turnInto = (project, canvas) => change(project, 'set-sequence', { id: 'main', ...canvas });

const TEXTS = {
  titles: [
    { id: 'left', text: 'Left headline here', x: -0.26, y: 0.2, anim: 'none' },
    { id: 'label', text: 'On its plate', style: 'plain', size: 0.8, x: 0.22, y: 0.5 },
    { id: 'big', text: 'Twice as large as others', scale: 1.6, y: 0.8, anim: 'none' },
    { id: 'foot', text: 'Anna Smith', style: 'lower-third', y: 0.95, anim: 'none' },
  ],
  shapes: [
    { id: 'plate', kind: 'rounded', w: 0.36, h: 0.16, x: 0.22 },
    { id: 'ball', kind: 'ellipse', w: 0.18, h: 0.32, x: -0.4, y: 0.02 },
    { id: 'turned', kind: 'rect', w: 0.1, h: 0.05, x: 0.4, y: -0.3, rotation: 45 },
  ],
};

test('texts and shapes lie whole in the new frame, as they are drawn', async () => {
  const project = film(WIDE, TEXTS);
  for (const canvas of [UPRIGHT, SQUARE]) {
    turnInto(project, canvas);
    const { page, at } = await stage.open(project);
    await at(1.5);
    const boxes = await page.$$eval('.ovr-tlb, .ovr-shp', (all) =>
      all.map((el) => {
        const { left, top, right, bottom } = el.getBoundingClientRect();
        return { name: el.textContent || `shape ${el.dataset.s}`, left, top, right, bottom };
      }),
    );
    assert.ok(boxes.length >= 7);
    for (const { name, left, top, right, bottom } of boxes) {
      const isWhole = left >= 0 && top >= 0 && right <= canvas.width && bottom <= canvas.height;
      assert.ok(isWhole, `${name}: ${[left, top, right, bottom]} in ${canvas.width}`);
    }
    const [plate, ball, label] = ['shape 0', 'shape 1', 'On its plate'].map((wanted) =>
      boxes.find(({ name }) => name === wanted),
    );
    assert.ok(label.left > plate.left && label.right < plate.right, 'words lie on their plate');
    const round = (ball.right - ball.left) / (ball.bottom - ball.top);
    assert.ok(Math.abs(round - 1) < 0.01, `a ball is round: ${round}`);
  }
});

const near = (actual, wanted) => assert.ok(Math.abs(actual - wanted) < 0.002, `${actual}`);
const half = { media: 'talk', crop: { l: 0.25, r: 0.25 } };
const pair = [
  { ...half, id: 'l', x: -0.25 },
  { ...half, id: 'r', x: 0.25 },
];
const fly = { x: [-1, 0.1, 1].map((v, t) => ({ t, v, ease: 'linear' })) };
const clip = (more) => ({ id: 'c', media: 'talk', in: 0, out: 3, ...more });
const round = { shape: 'ellipse', x: 0.5, y: 0.4, w: 0.8, h: 0.45 };

for (const [why, from, to, items, look] of [
  [
    'a picture in the corner stays in the frame',
    WIDE,
    UPRIGHT,
    { overlays: [{ id: 'o', media: 'tall', scale: 0.5, x: 0.4 }] },
    ({ overlays: [{ x, scale }] }) => assert.ok(x + scale / 2 <= 0.5, `${x} ${scale}`),
  ],
  [
    'two pictures side by side do not cover each other',
    WIDE,
    UPRIGHT,
    { overlays: pair },
    ({ overlays: [l, r] }) => assert.ok(r.x - l.x >= (l.scale + r.scale) / 2 - 0.02),
  ],
  [
    'a bar at the foot is as wide as the frame and ends with it',
    WIDE,
    UPRIGHT,
    { shapes: [{ id: 's', kind: 'rect', w: 1, h: 0.1, y: 0.45 }] },
    ({ shapes: [{ w, h, y }] }) => {
      assert.equal(w, 1);
      near(h, 0.1 * (540 / 960));
      near(y + h / 2, 0.5);
    },
  ],
  [
    'what flies in and out begins and ends outside',
    UPRIGHT,
    WIDE,
    { shapes: [{ id: 's', kind: 'ellipse', w: 0.6, h: 0.3375, keys: fly }] },
    ({ shapes: [{ w, keys }] }) => {
      const [first, rest, last] = keys.x.map(({ v }) => v);
      assert.ok(first <= -0.5 - w / 2 + 0.001 && last >= 0.5 + w / 2 - 0.001);
      near(rest, 0.1);
    },
  ],
  [
    'a clip that was moved behind an upright frame fills a wide one',
    UPRIGHT,
    WIDE,
    { look: { fit: 'fill' }, clips: [clip({ x: -0.8 })] },
    ({ clips: [{ x }] }) => near(x, 0),
  ],
  [
    'a round mask on it stays round, and shows the same of it',
    UPRIGHT,
    WIDE,
    { look: { fit: 'fill' }, clips: [clip({ pan: { x: -0.8, y: 0 }, mask: round })] },
    ({ clips: [{ x, pan, mask }] }) => {
      near((mask.w * 960) / (mask.h * 540), 1);
      // The middle of the mask, in the picture: 0.8 frames of 607.5 px of 1920 beside its own.
      near(mask.x - pan.x - 0.5, (0.8 * 607.5) / 1920);
      near(x + mask.x, 0.5);
    },
  ],
  [
    'a sequence without a frame of its own has that of the film',
    WIDE,
    UPRIGHT,
    { nests: { n: { shapes: [{ id: 's', kind: 'ellipse', ...time, w: 0.18, h: 0.32 }] } } },
    ({ nests }) => near((nests.n.shapes[0].w * 540) / (nests.n.shapes[0].h * 960), 1),
  ],
  [
    'captions that were moved aside are not cut off',
    WIDE,
    UPRIGHT,
    { captions: { words: [{ id: 'w', free: true, text: 'important', ...time, end: 3 }], x: 0.2 } },
    ({ captions }) => assert.ok(captions.x > 0.25 && captions.x < 0.5, `${captions.x}`),
  ],
])
  test(`${why}; the way back ends where it began`, () => {
    const project = film(from, items);
    turnInto(project, from);
    const before = structuredClone(project);
    turnInto(project, to);
    look(project);
    turnInto(project, SQUARE);
    turnInto(project, from);
    assert.deepEqual(project, before);
  });

test('whatever was whole in one frame is whole in all, and all goes back', () => {
  const random = randomFrom(5);
  const pick = (list) => list[Math.floor(random() * list.length)];
  const isWhole = ({ canvas, ...project }, item) => {
    const { w, h } = M.pictureBox({ canvas, ...project }, item, 0);
    const [cos, sin] = [Math.cos, Math.sin].map((f) =>
      Math.abs(f((item.rotation * Math.PI) / 180)),
    );
    const [across, down] = [w * cos + h * sin, w * sin + h * cos].map((v) => (v * item.scale) / 2);
    const fits = (move, size, whole) => Math.abs(move) * whole + size <= whole / 2 + 2;
    return fits(item.x, across, canvas.width) && fits(item.y, down, canvas.height);
  };
  const frames = [WIDE, UPRIGHT, SQUARE, { width: 500, height: 1800 }];
  for (let i = 0; i < 100; i++) {
    const place = () => ({ x: random() * 0.8 - 0.4, y: random() * 0.8 - 0.4 });
    const overlays = ['a', 'b', 'c'].map((id) => {
      const crop = pick([undefined, { l: 0.3, t: 0.2 }]);
      const how = { scale: 0.15 + random(), rotation: pick([0, 0, 20, 90]), crop };
      return { id, media: pick(media).id, ...place(), ...how };
    });
    const from = pick(frames);
    const still = { fit: pick(['fit', 'fill']), rotation: pick([0, 20]), crop: pick([undefined, { l: 0.3 }]) }; // prettier-ignore
    const clips = [clip({ ...still, scale: pick([0.5, 1, 1.3]), ...place() }), clip(still)];
    const project = film(from, { overlays, clips });
    turnInto(project, from);
    const before = structuredClone(project);
    const whole = before.overlays.map((item) => isWhole(before, item));
    for (const to of frames) {
      turnInto(project, to);
      project.overlays.forEach((item, k) => {
        assert.ok(!whole[k] || isWhole(project, item), `film ${i}: ${JSON.stringify(item)}`);
      });
    }
    turnInto(project, from);
    assert.deepEqual(project, before, `film ${i}`);
  }
});

test('a caption that was moved stays in the frame, also when the film plays only its end', () => {
  const words = 'one two three four'.split(' ').map((text, i) => ({
    id: `w${i}`,
    media: 'talk',
    text,
    start: 1 + i / 2,
    end: 1.5 + i / 2,
  }));
  const p = film(UPRIGHT, { clips: [{ id: 'c', media: 'talk', in: 0, out: 9 }], captions: { words } }); // prettier-ignore
  M.setCaptionLine(p, 'w0', { y: 0.97 });
  M.trimItem(p, 'c', { start: 2 });
  turnInto(p, WIDE);
  const [{ y }] = M.captionGroups(p);
  assert.ok(y < 0.95, `${y}`);
});

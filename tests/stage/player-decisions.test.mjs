// What the player does next, as a table: no page, no videos.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { normalizeProject } from '../../ui/stage/model.js';
import { createDetail } from '../../ui/stage/play/detail.js';
import { followRate, prerollPlan, prerollRate } from '../../ui/stage/play/follow.js';
import { next, rollAhead } from '../../ui/stage/play/next.js';
import { mainTrackOf } from '../../ui/stage/play/track.js';

const video = (id) => ({ id, kind: 'video', duration: 60, width: 16, height: 9 });

/** a from 10 s, b from 20 s, b going on, a second without picture, then a again: 2 s each. */
const track = mainTrackOf(
  normalizeProject({
    media: [video('a'), video('b')],
    clips: [
      { id: 'c0', media: 'a', in: 10, out: 12 },
      { id: 'c1', media: 'b', in: 20, out: 22 },
      { id: 'c2', media: 'b', in: 22, out: 24 },
      { id: 'c3', media: 'a', in: 30, out: 32, gap: 1 },
    ],
  }),
);

const plays = (seg, at, more) => ({
  seg,
  at,
  rate: 1,
  ready: true,
  seeking: false,
  broken: false,
  rolls: false,
  duration: 60,
  ...more,
});
const idle = plays(-1, 0);

for (const [why, { time = 0, sound, shown, spare = idle, waited = 0, stuck = 0 }, want] of [
  ['the sound has not begun', { sound: null, shown: plays(0, 10) }, { do: 'hold', time: 0 }],
  ['in time', { sound: 1, shown: plays(0, 11.01) }, { do: 'follow', time: 1, rate: 1 }],
  ['a little ahead: slower', { sound: 1, shown: plays(0, 11.2) }, { do: 'follow', rate: 0.7 }],
  ['far behind: a seek', { sound: 1, shown: plays(0, 10.5) }, { do: 'seek', to: 11 }],
  [
    'one seek at a time: a slow computer would do nothing else',
    { sound: 1, shown: plays(0, 10.5, { sought: true }) },
    { do: 'follow', rate: 1 },
  ],
  [
    'a cut to the video that has played into its clip',
    { time: 1.99, sound: 2.01, shown: plays(0, 12), spare: plays(1, 20.02, { rolls: true }) },
    { do: 'cut', seg: 1, take: 'spare', to: null },
  ],
  [
    'the next video is late: the old picture stays, the sound goes on',
    { time: 1.99, sound: 2.01, shown: plays(0, 12), spare: plays(1, 19.8, { rolls: true }) },
    { do: 'hold', time: 2.01, seg: 0, catchUp: 2 },
  ],
  [
    'but not for ever',
    {
      time: 2.6,
      sound: 2.61,
      waited: 0.61,
      shown: plays(0, 12),
      spare: plays(1, 20.4, { rolls: true }),
    },
    { do: 'cut', seg: 1, take: 'spare', to: 20.73 },
  ],
  [
    'a clip that goes on in its file has no cut',
    { time: 3.99, sound: 4.01, shown: plays(1, 22.01) },
    { do: 'cut', seg: 2, take: 'shown', to: null },
  ],
  ['empty time', { sound: 6.5, shown: plays(2, 24) }, { do: 'follow', seg: -1, time: 6.5 }],
  ['the end', { sound: 9.01, shown: plays(3, 32) }, { do: 'end', time: 9 }],
  [
    'without a sound clock the video leads',
    { time: 0.95, shown: plays(0, 11) },
    { do: 'follow', time: 1, rate: 1 },
  ],
  [
    'while it seeks, time waits',
    { time: 0.95, shown: plays(0, 11, { seeking: true }) },
    { do: 'follow', time: 0.95 },
  ],
  [
    'a video that never comes does not stop the film',
    { time: 0.95, stuck: 1.5, shown: plays(0, 10.2, { ready: false }) },
    { do: 'follow', time: 0.966 },
  ],
  [
    'without a sound clock, time waits at a cut as well',
    { time: 1.99, shown: plays(0, 11.998), spare: plays(1, 19.8, { rolls: true }) },
    { do: 'hold', time: 1.998, catchUp: 2 },
  ],
])
  test(why, () => {
    const state = { track, time, waited, stuck };
    const decision = next(state, { sound, passed: 0.016 }, { shown, spare });
    for (const [name, value] of Object.entries(want)) {
      const near = typeof value === 'number' ? Math.abs(decision[name] - value) < 1e-6 : false;
      assert.ok(near || decision[name] === value, `${name}: ${JSON.stringify(decision)}`);
    }
  });

test('the hidden video is loaded ahead of a cut, waits, and moves when the cut comes', () => {
  assert.equal(rollAhead(track, 0.5, 0, idle), null);
  const plan = rollAhead(track, 1.1, 0, idle);
  assert.equal(plan.seg, 1);
  assert.ok(plan.at > 19.4 && plan.at < 19.5, `${plan.at}`);
  const rolling = plays(1, 19.7, { rolls: true });
  assert.deepEqual(rollAhead(track, 1.7, 0, { ...rolling, seeking: true }), { rate: 0 });
  assert.ok(Math.abs(rollAhead(track, 1.7, 0, rolling).rate - 1) < 1e-6);
  assert.deepEqual(rollAhead(track, 1.5, 0, { ...rolling, at: 20 }), { rate: 0 });
  // A clip that begins with its file has nothing to play before.
  assert.deepEqual(prerollPlan(0.9, 0, 1), { at: 0, lead: 0 });
  assert.equal(prerollRate(0.5, 0.1, 1), 2);
});

test('small distances are left alone, until a correction has begun', () => {
  assert.equal(followRate(0.02, 1, 1), 1);
  assert.equal(followRate(0.02, 1, 0.95), 0.95);
  assert.equal(followRate(0.5, 1, 1), null);
  assert.equal(followRate(-0.2, 2, 2), 2.6);
});

/** Plays on a machine that draws a whole picture in `cost` frames; answers the sizes by second. */
function sizesOf(cost, seconds) {
  const detail = createDetail();
  const sizes = [];
  // Half a frame passes between two steps at least, and each new frame is drawn.
  let [time, last] = [0, 0];
  while (time < 30 * seconds) {
    const frame = Math.floor(time);
    detail.step(frame - last);
    const draws = frame > last ? cost * detail.size ** 2 : 0;
    last = frame;
    time += 0.5 * Math.max(1, Math.ceil(2 * draws - 1e-9));
    sizes[Math.floor(time / 30)] = detail.size;
  }
  return sizes.slice(0, seconds);
}

for (const [why, cost, wanted] of [
  ['a quick machine draws the whole picture', 0.4, 1],
  ['a slow one draws it smaller', 1.7, 3 / 4],
  ['and a very slow one much smaller', 3.8, 1 / 2],
])
  test(why, () => {
    const sizes = sizesOf(cost, 120);
    assert.equal(sizes[2], wanted, sizes.join());
    const changes = sizes.filter((size, i) => i && size !== sizes[i - 1]).length;
    assert.ok(changes <= 10, `no flicker: ${sizes.map((v) => v.toFixed(2)).join()}`);
  });

test('once there is time again, the picture grows again', () => {
  const detail = createDetail();
  for (let i = 0; i < 30; i += 1) detail.step(3);
  assert.ok(detail.size < 1);
  for (let i = 0; i < 30 * 20; i += 1) detail.step(i % 2);
  assert.equal(detail.size, 1);
});

// Trying how something moves: what the player is told, moment by moment.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createTrial, trialProject } from '../../ui/js/keyframes/ease-try.js';

/** A player that notes what it shows; `tick(ms)` lets time pass. */
function player() {
  const shown = [];
  const heard = {};
  let [time, frame, busy] = [0, null, false];
  const trial = createTrial({
    canRun: () => !busy,
    show: (project) => shown.push(`show ${project.name}`),
    at: (t) => shown.push(Math.round(t * 1000)),
    restore: () => shown.push('real'),
    badge: (text) => (shown.badge = text),
    now: () => time,
    raf: (fn) => (frame = fn),
    cancelRaf: () => (frame = null),
    listen(type, fn) {
      heard[type] = fn;
      return () => delete heard[type];
    },
  });
  const tick = (ms) => {
    time += ms;
    frame?.();
  };
  return { trial, shown, heard, tick, play: () => (busy = true) };
}
const spec = (name, more) => ({ project: { name }, from: 1, to: 2, label: 'Ease in', ...more });

test('a trial rests, moves at real speed, rests again, and gives the real picture back once', () => {
  const { trial, shown, heard, tick } = player();
  assert.ok(trial.start(spec('a')));
  assert.equal(shown.badge, 'Ease in');
  for (const ms of [100, 550, 500, 400, 100, 100]) tick(ms);
  assert.deepEqual(shown.splice(0), ['show a', 1000, 1000, 1500, 2000, 2000, 'real']);
  assert.deepEqual([trial.active, shown.badge, Object.keys(heard)], [false, null, []]);
});

test('a second trial takes over at once, a key ends it, and a playing player is left alone', () => {
  const { trial, shown, heard, tick, play } = player();
  const ended = [];
  trial.start(spec('a', { onEnd: () => ended.push('a') }));
  trial.start(spec('b', { onEnd: () => ended.push('b') }));
  assert.deepEqual(shown.splice(0), ['show a', 1000, 'show b', 1000]);
  heard.keydown();
  tick(50);
  assert.deepEqual([shown.splice(0), ended], [['real'], ['a', 'b']]);
  play();
  assert.equal(trial.start(spec('c')), false);
  assert.equal(trial.start(spec('d', { to: 1 })), false);
  assert.equal(shown.length, 0);
});

test('only the keys at one time of one item get the ease that is tried', () => {
  const keys = { opacity: [{ t: 0, v: 0, ease: 'linear' }, { t: 1, v: 1, ease: 'linear' }] }; // prettier-ignore
  const project = { shapes: [{ id: 's1', keys }, { id: 's2', keys }], clips: [] }; // prettier-ignore
  const before = JSON.stringify(project);
  const tried = trialProject(project, 'shape', 's1', ['opacity', 'x'], 0, 'ease-in');
  const eases = tried.shapes.map((item) => item.keys.opacity.map(({ ease }) => ease));
  assert.deepEqual(eases, [['ease-in', 'linear'], ['linear', 'linear']]); // prettier-ignore
  assert.equal(JSON.stringify(project), before);
  assert.equal(trialProject(project, 'shape', 's1', ['opacity'], 0.5, 'ease-in'), null);
  assert.equal(trialProject(project, 'shape', 'gone', ['opacity'], 0, 'ease-in'), null);
});

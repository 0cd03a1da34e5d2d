import assert from 'node:assert/strict';
import test from 'node:test';
import { doneAt, percent, progress, scene, statusAt } from '../../ui/js/splash-time.js';

test('the bar rises at every step and is full exactly at the end', () => {
  for (const ms of [500, 2500, 4000, 20000]) {
    let last = -1;
    for (let t = 0; t < ms; t += ms / 400) {
      const p = progress(t, ms, 0);
      assert.ok(p > last && p < 1, `${t} of ${ms} ms`);
      last = p;
    }
    assert.equal(progress(ms, ms, 0), 1);
    assert.equal(progress(ms * 2, ms, 0), 1);
  }
});

test('a bar that waits for the editor never claims to be full', () => {
  const waiting = [4000, 6000, 8000, 60000].map((t) => progress(t, 4000, null));
  assert.ok(waiting[0] < 0.97 && waiting[0] < waiting[1] && waiting[1] < waiting[2]);
  assert.ok(waiting.every((p) => p <= 0.99 && percent(p) < 100));
  assert.equal(doneAt(4000, null), null);
});

test('a late editor lets the bar go on from where it waited', () => {
  assert.equal(doneAt(4000, 6000), 6350);
  assert.ok(Math.abs(progress(6001, 4000, 6000) - progress(6000, 4000, null)) < 0.01);
  assert.equal(progress(6350, 4000, 6000), 1);
});

test('the status changes at each quarter and the run ends on the logo', () => {
  const shown = [0, 999, 1000, 2000, 3000, 9000].map((t) => statusAt(t, 4000));
  assert.deepEqual(shown, [
    'Starting…',
    'Starting…',
    'Loading your tools…',
    'Getting the preview ready…',
    'Almost there…',
    'Almost there…',
  ]);
  const end = scene(4);
  assert.equal(end.logo.opacity, 1);
  assert.equal(end.line3.opacity, 0);
});

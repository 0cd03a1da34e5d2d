// When a new version is offered, and how its notes are told.
import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import test from 'node:test';
import { notePoints } from '../../ui/js/updates/upd-notes.js';
import {
  compareVersions,
  shouldOfferUpdate,
  updateAvailable,
} from '../../ui/js/updates/upd-offer.js';
import { startRoutine } from '../../ui/js/updates/upd-start.js';

const versions = JSON.parse(readFileSync(new URL('../support/versions.json', import.meta.url)));

test('versions are ordered', () => {
  for (const [a, b, order] of versions) assert.equal(compareVersions(a, b), order, `${a} ${b}`);
});

const base = { current: '2.2.6', latest: '2.3.0', now: '2026-05-01T10:00:00Z' };
for (const [why, values, want] of [
  ['a newer version', {}, true],
  ['the same version', { latest: '2.2.6' }, false],
  ['no version', { latest: undefined }, false],
  ['automatic checks are off', { autoCheck: false }, false],
  ['the skipped one', { skipped: 'v2.3.0' }, false],
  ['newer than the skipped one', { latest: '2.3.1', skipped: '2.3.0' }, true],
  ['not yet again', { remindAfter: '2026-05-01T14:00:00Z' }, false],
  ['again at that time', { remindAfter: '2026-05-01T10:00:00Z' }, true],
  ['a time that is none', { remindAfter: 'soon' }, true],
])
  test(`offered by itself: ${why}`, () =>
    assert.equal(shouldOfferUpdate({ ...base, ...values }), want));

test('the dot goes when a version is skipped', () => {
  const status = { version: '1.0.0', state: 'ready', latest: { version: '1.1.0' }, skipped: null };
  assert.equal(updateAvailable(status), true);
  assert.equal(updateAvailable({ ...status, skipped: '1.1.0' }), false);
  assert.equal(updateAvailable({ ...status, state: 'error' }), false);
});

for (const [why, text, want] of [
  [
    'what a release page writes by itself',
    "## What's Changed\n* Add the **new** title `look` by @someone in https://x.y/pull/1\n* add the new title look\n  and more\n\n## New Contributors\n* @a made their first\n\n**Full Changelog**: https://x.y",
    ['Add the new title look', 'add the new title look and more'],
  ],
  [
    'prose',
    'It is *faster* now. See [the page](https://x.y)! 2 faults are gone.',
    ['It is faster now.', 'See the page!', '2 faults are gone.'],
  ],
  ['code, tables and rules', '```\n- no\n```\n| - no |\n---\n- <b>Yes</b> <img src=x>', ['Yes']],
  [
    'marks within bold words',
    '- **snake_case** and **2 * 3** and __a*b__',
    ['snake_case and 2 * 3 and a*b'],
  ],
  ['nothing to say', '# Hello\n---\n-\n', []],
])
  test(`notes: ${why}`, () => assert.deepEqual(notePoints(text).points, want));

test('long notes and hostile lines are cut short, at once', () => {
  const { points, more } = notePoints(
    [...Array(11).keys()].map((i) => `- ${i} ${'word '.repeat(80)}`).join('\n'),
  );
  assert.deepEqual([points.length, more.length], [8, 3]);
  assert.ok([...points[0]].length <= 160 && /\w…$/.test(points[0]));
  for (const sign of ['[', '*', '<', '`', '![', '_a'])
    assert.ok(notePoints(`- x ${sign.repeat(10_000)}`).total <= 1);
});

test('the box waits for a calm moment and looks again', async () => {
  const newer = { state: 'available', version: '1.0.0', latest: { version: '1.1.0' } };
  const answers = [{ state: 'idle', version: '1.0.0' }, newer, newer];
  let dialogs = 2;
  const waits = [];
  const shown = [];
  const routine = (more) =>
    startRoutine({
      status: async () => answers.shift(),
      check: async () => ({ ...newer, state: 'checking' }),
      jobsRunning: async () => false,
      hasDialog: () => dialogs-- > 0,
      gone: () => false,
      wait: async (ms) => waits.push(ms),
      now: Date.now,
      show: (status) => shown.push(status),
      log: () => {},
      ...more,
    });
  assert.equal(await routine(), 'shown');
  assert.deepEqual([waits, shown.length], [[1500, 3000, 3000], 1]);
  assert.equal(await routine({ status: () => Promise.reject(new Error('x')) }), 'off');
});

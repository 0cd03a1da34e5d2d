// What the cards of reference videos show, and measured sheets in words, also when they are damaged.
import assert from 'node:assert/strict';
import test from 'node:test';
import {
  GONE,
  analyseWhy,
  cardState,
  hostOf,
  linkIn,
  noteOk,
  sheetRows,
  stripFrames,
  summaryText,
} from '../../ui/js/references/zarerezav-model.js';

const note = 'The fast cuts';
const copied = { state: 'new', video: 'ref.mp4', info: {} };
const analysed = { ...copied, state: 'ready', sheet: {}, info: { noteAtAnalysis: ` ${note}` } };
const failed = { state: 'failed', info: { error: 'No room.' } };

for (const [why, record, facts, live, key, more] of [
  ['files that are gone go before all work', { note }, GONE, { kind: 'prepare' }, 'gone'],
  ['work goes before what is known', { note }, failed, { kind: 'wait' }, 'waiting'],
  [
    'a copy tells how far it is',
    { note },
    null,
    { kind: 'prepare', pct: 0.4 },
    'preparing',
    { pct: 0.4 },
  ],
  ['a queued video waits', { note }, null, { kind: 'queued' }, 'queued', { pct: null }],
  [
    'the program knows better why it failed',
    { note, error: 'x' },
    failed,
    null,
    'failed',
    { text: 'No room.', retry: true },
  ],
  [
    'a list from before the program answers',
    { note, state: 'failed', error: 'x' },
    null,
    null,
    'failed',
    { text: 'x' },
  ],
  [
    'a copy that was never finished',
    { note },
    { state: 'new', info: {} },
    null,
    'unprepared',
    { retry: true },
  ],
  [
    'a copy that was stopped',
    { note, state: 'failed', error: 'Stopped.' },
    { state: 'new', info: {} },
    null,
    'unprepared',
    { text: 'Stopped.', retry: true },
  ],
  [
    'the program ended during an analysis',
    { note },
    { ...copied, interrupted: true },
    null,
    'interrupted',
    { needsAnalysis: true },
  ],
  [
    'an old sheet has to be made again',
    { note },
    { ...analysed, stale: true },
    null,
    'stale',
    { ready: false, needsAnalysis: true },
  ],
  [
    'a new note keeps the analysis of the old one',
    { note: 'Other' },
    analysed,
    null,
    'changed',
    { ready: true, needsAnalysis: true },
  ],
  ['an analysed video', { note }, analysed, null, 'ready', { ready: true, needsAnalysis: false }],
  ['nothing to learn yet', { note: ' a ' }, copied, null, 'needs-note', { needsAnalysis: false }],
  ['all is there', { note }, copied, null, 'ready-to-analyse', { needsAnalysis: true }],
])
  test(`card: ${why}`, () => {
    const state = cardState(record, facts, live);
    assert.equal(state.key, key);
    for (const [name, value] of Object.entries(more ?? {})) assert.equal(state[name], value, name);
  });

test('"Analyse" says what it waits for', () => {
  const card = (text, facts, live) => {
    const record = { note: text };
    return { record, state: cardState(record, facts, live) };
  };
  const done = card(note, analysed);
  const bare = card('', copied);
  for (const [cards, why] of [
    [[], 'Add a video first.'],
    [[bare], 'Write what to learn from this video first.'],
    [[bare, done, bare, bare], 'Write what to learn from videos 1, 3 and 4 first.'],
    [[done, card(note, null, { kind: 'queued' })], 'Wait until every video is copied.'],
    [[done, card(note, failed)], 'Fix or remove the video that did not work first.'],
    [[done], 'Every video is analysed.'],
    [[done, card(note, copied)], ''],
    [[card('', failed), card(note, copied)], ''],
  ])
    assert.equal(analyseWhy(cards, false), why);
});

test('notes are counted in characters, links are found in texts', () => {
  assert.ok(noteOk('🎬🎬🎬') && !noteOk('🎬🎬'));
  assert.ok(noteOk('🎬'.repeat(500)) && !noteOk('🎬'.repeat(501)));
  assert.equal(linkIn('see (HTTPS://a.b/c?d), or "http://e.f"'), 'HTTPS://a.b/c?d');
  assert.equal(linkIn('ftp://a.b'), '');
  assert.equal(hostOf('https://www.m.site.org/x'), 'site.org');
  assert.equal(summaryText('one shot', true).slice(0, 15), 'One shot. This ');
});

test('a sheet in words', () => {
  const fade = (t, more) => ({ kind: 'fade', t, ...more });
  const rows = sheetRows({
    pace: {
      shots: 3,
      meanShot: 2.04,
      minShot: 1,
      maxShot: 3,
      firstCut: 3,
      cuts: [{ sure: 0.5, punch: 1.3 }, {}],
      transitions: [
        fade(1, { sure: 0.4 }),
        { kind: 'whip', dir: 'left', t: 2 },
        ...[3, 4, 5, 6].map((t) => fade(t)),
      ],
    },
    motion: { punchInShare: 0.5, zooms: [{ start: 0, end: 2, scale: 0.85 }] },
    captions: { present: true, share: 0.9, y: 0.35, height: 0.04, width: 0.5, lines: 2 },
    titles: [
      { start: 1, end: 2, colour: '#2050C0' },
      { start: 3, end: 4, colour: 'url(x)' },
    ],
    sound: {
      music: true,
      bpm: 119.6,
      cutsOnBeat: 0.8,
      speech: true,
      pauses: { count: 1, median: 0.123 },
    },
  });
  const said = Object.fromEntries(rows.map(({ title, lines }) => [title, lines.join(' ')]));
  assert.equal(
    said.Pace,
    '3 shots, 2 s each on average (shortest 1 s, longest 3 s). The first cut comes at 3 s. 1 cut is not certain. ' +
      '6 transitions: about a fade at 1 s, a quick whip to the left at 2 s, a fade at 3 s, a fade at 4 s, a fade at 5 s and 1 more.',
  );
  assert.match(
    said.Zooms,
    /at 50 % of the cuts \(1 found\)\. 1 slow zoom: 0 to 2 s, 15 % further away\./,
  );
  assert.match(
    said.Captions,
    /90 % of the time, in the middle \(35 % down the frame\)\..* 2 lines at a time/,
  );
  assert.deepEqual(rows.find(({ title }) => title === 'Titles').swatches, ['#2050C0']);
  assert.equal(
    said.Sound,
    'Someone talks in it. 1 pause, half of them under 0.12 s. Music at 120 BPM. 80 % of the cuts land on the beat.',
  );
});

test('damaged sheets are read as far as they can be', () => {
  for (const sheet of [null, [], 'x', { pace: 7, titles: {}, notes: [4], sound: [] }]) {
    const titles = sheetRows(sheet).map(({ title }) => title);
    assert.deepEqual(titles, ['Zooms', 'Captions', 'Titles'], JSON.stringify(sheet));
  }
  sheetRows({ pace: { shots: 2, transitions: [null, { kind: {} }] }, captions: { present: true } });
});

test('the strip shows the first and the last of many key frames, and no contact sheet', () => {
  const frames = Array.from({ length: 30 }, (_, i) => ({ t: 29 - i, file: `s${i}.jpg`, url: 'u' }));
  const strip = stripFrames([{ t: 0, file: 'sheet-1.jpg', url: 'u' }, ...frames]);
  assert.deepEqual([strip.length, strip[0].t, strip[13].t], [14, 0, 29]);
});

// What the workspace of a composition decides without a page: the order of changes, the renderer's
// report, and what it tells.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { readCheck } from '../../ui/js/zezed/check-report.js';
import { EditLine, itemNow, withEdits } from '../../ui/js/zezed/edit-line.js';
import { frameMap, toPicture } from '../../ui/js/zezed/frame-map.js';
import { askSentence } from '../../ui/js/zezed/zezed-editable-model.js';
import { createPreviewWatch, previewStep } from '../../ui/js/zezed/zezed-preview.js';

const size = (fontSize, target = 'a') => ({ edits: [{ target, set: { fontSize } }] });
const item = { id: 'a', kind: 'word', text: 'Hi', label: 'Hi', style: { fontSize: 10 } };

/** A line whose writes are answered by hand. */
function byHand() {
  const sent = [];
  const line = new EditLine(
    (change) =>
      new Promise((resolve) => sent.push({ ...change, answer: () => resolve(() => true) })),
  );
  return { line, sent };
}
const turn = () => new Promise((resolve) => setImmediate(resolve));

test('changes are written one after the other, and shown until the file has them', async () => {
  const { line, sent } = byHand();
  const first = line.add(size(20));
  line.hold('size', size(30), Infinity);
  line.hold('size', size(31), Infinity);
  await turn();
  assert.equal(sent.length, 1);
  assert.equal(withEdits(item, line.edits).style.fontSize, 31);
  sent[0].answer();
  assert.equal(await first, true);
  assert.equal(withEdits(item, line.edits).style.fontSize, 31, 'the answer undoes no newer change');
  const all = line.flush();
  await turn();
  assert.deepEqual(sent[1].edits, size(31).edits);
  sent[1].answer();
  await all;
  assert.deepEqual(line.edits, []);
});

test('whatever waits is written before what comes after it', async () => {
  const { line, sent } = byHand();
  line.hold('nudge', size(1), Infinity);
  line.add(size(2));
  const undone = line.next(() => sent.length);
  for (let i = 0; i < 2; i += 1) {
    await turn();
    sent[i].answer();
  }
  assert.equal(await undone, 2);
  assert.deepEqual(
    sent.map(({ edits }) => edits[0].set.fontSize),
    [1, 2],
  );
});

test('a text without an id is found again after somebody else changed the page, or not at all', () => {
  const page = (texts) => [...texts].map((text, i) => ({ id: `@${i + 3}`, kind: 'text', text }));
  for (const [why, before, after, want] of [
    ['another one came before it', 'abc', 'xabc', '@5'],
    ['two say the same, and another one came', 'bba', 'xbba', '@5'],
    ['two say the same, and one came or went', 'bba', 'bbba', undefined],
    ['the other one of two went', 'bba', 'ba', undefined],
    ['it says something else', 'abc', 'axc', '@4'],
    ['it has gone', 'abc', 'ac', undefined],
  ]) {
    assert.equal(itemNow('@4', page(before), page(after))?.id, want, why);
  }
});

test('the report of the check is read, not printed', () => {
  const report = readCheck({
    code: 1,
    stdout: [
      '◆  Checking film',
      '\x1b[1mLint\x1b[22m',
      '  \x1b[31m✗\x1b[39m missing_local_asset: <img id="pic" src="a.png"> is   missing.',
      '    /home/me/film/index.html [data-composition-id] t=2s',
      '    Fix: Add it.',
      '  1 error(s), 0 warning(s), 0 info(s)',
      'Runtime',
      '  ✗ page_error: nothing is not defined',
      'Layout',
      '  ⚠ t=0.278, 0.833, 1.389s text_box_overflow Hello leaves its box',
      'Craft',
      '  ⚠ t=1.5s overlap_text: a and b',
      'Motion',
      '  ◇ 0 errors, 0 warnings',
      'Contrast',
      '  ✗ #a "First" 1.26:1 (need 3:1, t=0.25, 1.25s)',
      '    Try rgb(109,109,133); source index.html',
    ].join('\n'),
  });
  const issue = (kind, text, time, fix = '') => ({ kind, text, fix, time });
  assert.deepEqual(report.sections, [
    { title: 'Structure', issues: [issue('error', 'img “pic” is missing.', 2, 'Add it.')] },
    { title: 'Scripts and files', issues: [issue('error', 'nothing is not defined', null)] },
    { title: 'Layout', issues: [issue('warning', 'Hello leaves its box', 0.278)] },
    { title: 'Timing and layout', issues: [issue('warning', 'a and b', 1.5)] },
    {
      title: 'Colour and contrast',
      issues: [
        issue(
          'error',
          '“First” is hard to read: its contrast is 1.26, and should be 3 or more.',
          0.25,
          'Use the colour #6D6D85.',
        ),
      ],
    },
  ]);
  assert.deepEqual([report.errors, report.warnings, report.passed], [3, 2, false]);
  assert.equal(readCheck({ stdout: '◇  Check passed\n' }).passed, true);
});

test('the page is loaded again once for each job that made copies', () => {
  const watch = createPreviewWatch({ done: 'old', made: 3 });
  const steps = [
    [{ done: 'old', made: 3 }, false, ''],
    [{ pending: 2, job: 'j', progress: 0.995 }, false, 'preview… 99 %'],
    [{ pending: 2, waiting: true }, false, 'preview…'],
    [{ done: 'j', made: 0, error: 'No room.' }, false, 'No room.'],
    [{ done: 'k', made: 1 }, true, ''],
    [{ done: 'k', made: 1 }, false, ''],
  ];
  for (const [state, reload, end] of steps) {
    const step = previewStep(watch, state);
    assert.equal(step.reload, reload);
    assert.ok((step.note?.text ?? '').endsWith(end), step.note?.text);
  }
});

test('a name in quotes does not end the sentence for the assistant', () => {
  const sentence = askSentence({ name: ' My  "big"\n“video” ', id: 'c-1"; rm' });
  assert.ok(
    sentence.startsWith(`In Ovrel, rebuild the composition "My 'big' 'video'" (id c-1rm) as `),
  );
});

test('points of the screen lead to the picture under any zoom', () => {
  const map = frameMap(
    { left: 110, top: 60, width: 640, height: 360 },
    { w: 1280, h: 720 },
    { left: 100, top: 50 },
  );
  assert.deepEqual(toPicture(map, 430, 240), { x: 640, y: 360 });
  assert.deepEqual([map.ox, map.oy], [10, 10]);
  assert.equal(frameMap(null, null, null, { k: 1 }), null);
});

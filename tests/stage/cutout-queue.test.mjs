// Which backgrounds the page asks for, one after the other, and what it says meanwhile.
import assert from 'node:assert/strict';
import test from 'node:test';
import { createQueue } from '../../ui/js/copies/queue.js';
import {
  WORDS,
  cutoutWork,
  popOutState,
  progressLine,
  statusText,
  subjectReason,
} from '../../ui/js/cutout-model.js';

const copy = (look = 'e0f0') => ({ file: `cut-person-0-9-${look}.mov`, from: 0, to: 9, look });
const settle = () => new Promise((resolve) => setTimeout(resolve, 5));

/** A queue over a project of which clip "a" shows file "v"; `program` answers its requests. */
function start(program = {}) {
  const cutout = { on: true, kind: 'person' };
  const project = {
    media: [{ id: 'v', kind: 'video', duration: 9 }],
    clips: [{ id: 'a', media: 'v', in: 0, out: 4, cutout }],
    overlays: [],
  };
  const asked = [];
  let rev = 0;
  const ask = (name, usual) => async (args) => {
    asked.push(name);
    return (program[name] ?? usual)(args, asked);
  };
  const deps = {
    flush: ask('flush', () => true),
    status: ask('status', () => ({ state: 'none' })),
    prepare: ask('prepare', () => ({ job: 'j1' })),
    apply(id, kind, copies) {
      project.media[0].cutouts = { [kind]: copies };
      rev++;
    },
    sleep: async () => asked.push('sleep'),
    failed() {},
  };
  const queue = createQueue({
    groups: () => cutoutWork(project, deps),
    rev: () => rev,
    track: ask('track', () => ({ copies: [copy()] })),
    cancel: async (id) => asked.push(`cancel ${id}`),
    onChange() {},
  });
  const change = (fn) => {
    fn(project);
    rev++;
    queue.sync();
  };
  return { queue, project, asked, change };
}
const refuse = (sentence) => () => {
  throw new Error(sentence);
};

test('what is missing is saved, asked for and followed; then it is left alone', async () => {
  const { queue, asked, change } = start();
  queue.sync();
  assert.equal(queue.view('a', 'cutout').state, 'working');
  await settle();
  assert.deepEqual(asked, ['flush', 'status', 'prepare', 'track']);
  assert.equal(queue.view('a', 'cutout').state, 'ready');
  queue.sync();
  assert.equal(asked.length, 4);
  change(({ clips }) => (clips[0].cutout.edge = 0.3)); // the old look is on show meanwhile
  assert.equal(queue.view('a', 'cutout').state, 'working');
});

for (const [why, program, state, message, asks] of [
  ['a failure of the program', { prepare: refuse('No space.') }, 'failed', 'No space.', 3],
  ['a project that is not saved', { flush: () => false }, 'failed', WORDS.notSaved, 1],
  ['copies that lack an item', { track: () => ({ copies: [] }) }, 'failed', WORDS.unfinished, 4],
  [
    'a file that is not on the disk as the page has it',
    { prepare: refuse('Nothing on the timeline uses Remove background with this file yet.') },
    'failed',
    'Nothing on the timeline uses Remove background with this file yet.',
    6,
  ],
]) {
  test(`${why} is told, and tried again only when something has changed`, async () => {
    const { queue, asked, change } = start(program);
    queue.sync();
    await settle();
    assert.deepEqual(
      [queue.view('a', 'cutout').state, queue.view('a', 'cutout').message],
      [state, message],
    );
    assert.equal(asked.length, asks);
    change(({ clips }) => (clips[0].volume = 0));
    await settle();
    assert.equal(asked.length, asks);
    change(({ clips }) => (clips[0].out = 8));
    await settle();
    assert.equal(asked.length, 2 * asks);
  });
}

test('another background is waited for, and ten minutes are enough', async () => {
  const busy = 'A background is already being removed.';
  const soon = start({
    prepare(_, asked) {
      if (asked.filter((one) => one === 'prepare').length < 3) refuse(busy)();
      return { ready: true, copies: [copy()] };
    },
  });
  soon.queue.sync();
  await settle();
  assert.equal(soon.queue.view('a', 'cutout').state, 'ready');
  assert.equal(soon.asked.filter((one) => one === 'sleep').length, 2);

  const never = start({ prepare: refuse(busy) });
  never.queue.sync();
  await settle();
  await settle();
  assert.equal(never.asked.filter((one) => one === 'prepare').length, 201);
  assert.equal(never.queue.view('a', 'cutout').message, busy);
});

test('a stop ends the job, and the person goes on when he likes', async () => {
  let end;
  const { queue, asked } = start({
    track: () => new Promise((resolve, reject) => (end = { resolve, reject })),
  });
  queue.sync();
  await settle();
  assert.equal(!!queue.running, true);
  queue.stop(queue.view('a', 'cutout').key);
  assert.equal(asked.at(-1), 'cancel j1');
  end.reject(Object.assign(new Error('Cancelled.'), { cancelled: true }));
  await settle();
  assert.equal(queue.view('a', 'cutout').state, 'stopped');
  queue.sync();
  assert.equal(!!queue.running, false);
  queue.retry(queue.view('a', 'cutout').key);
  await settle();
  end.resolve({ copies: [copy()] });
  await settle();
  assert.equal(queue.view('a', 'cutout').state, 'ready');
});

test('while a film is made nothing begins', async () => {
  const { queue, asked } = start();
  queue.hold(true);
  queue.sync();
  assert.deepEqual([queue.view('a', 'cutout').state, asked.length], ['held', 0]);
  queue.hold(false);
  await settle();
  assert.equal(queue.view('a', 'cutout').state, 'ready');
});

test('the words of the card', () => {
  assert.equal(progressLine(0.004), 'Removing the background…');
  assert.equal(progressLine(0.376), 'Removing the background… 38 %');
  const making = statusText({ state: 'making', pct: 0.4, step: 'Finding the person…' });
  assert.equal(making.sub, `Finding the person… ${WORDS.shownAsBefore}`);
  assert.equal(
    subjectReason({ subjectOk: false, subjectReason: ' Only people. ' }),
    'Only people.',
  );
  assert.equal(subjectReason({}), '');
});

test('who can pop out of a card, and why not', () => {
  const mask = { shape: 'rounded' };
  const media = [
    { id: 'v', kind: 'video' },
    { id: 's', kind: 'audio' },
  ];
  const project = { media, clips: [], overlays: [], tracks: [] };
  for (const [item, want] of [
    [{ media: 'v', mask }, 'pop'],
    [{ media: 'v' }, 'Add a mask first.'],
    [{ media: 'v', mask, fxOff: ['mask'] }, 'The mask is switched off.'],
    [{ media: 'v', mask: { ...mask, invert: true } }, 'Pop out needs a mask that shows'],
    [{ media: 'v', mask, mode: 'card' }, 'Pop out works on a clip or picture that fills'],
    [{ media: 's', mask }, 'Pop out works on a video clip or picture.'],
    [{ nest: 'n' }, 'Pop out does not work on a sequence.'],
  ]) {
    const { mode, reason = mode } = popOutState(project, 'clip', { id: 'x', ...item });
    assert.ok(reason.startsWith(want), reason);
  }
});

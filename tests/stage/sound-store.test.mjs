// Fetching the preview's sound: failures, servers that send everything, and a fixed amount of memory.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { AUDIO, sourceId, WINDOW } from '../../ui/stage/audio-engine.js';
import { createSoundStore } from '../../ui/stage/sound/store.js';

const FRAMES = 80 * WINDOW;

/** The bytes [from, to] of a stereo file whose left samples are the numbers of their windows. */
function fileBytes(from, to) {
  const bytes = Buffer.alloc(to - from + 1);
  const head = Buffer.alloc(44);
  head.write('RIFF');
  head.write('WAVEfmt ', 8);
  for (const [at, value] of [
    [16, 16],
    [24, 48000],
    [40, 4 * FRAMES],
  ])
    head.writeUInt32LE(value, at);
  for (const [at, value] of [
    [20, 1],
    [22, 2],
    [32, 4],
    [34, 16],
  ])
    head.writeUInt16LE(value, at);
  head.write('data', 36);
  if (from < 44) head.copy(bytes, 0, from);
  else bytes.writeInt16LE(Math.floor((from - 44) / 4 / WINDOW) + 1, 0);
  return bytes;
}

/** A store over that file; `answer(from, to)` may answer instead of the server. */
async function openStore(answer = () => null) {
  const asked = [];
  let time = 0;
  const size = 44 + 4 * FRAMES;
  const fetch = async (_, { headers }) => {
    const [from, to] = headers.Range.slice(6).split('-').map(Number);
    if (from > 0) asked.push(from);
    const made =
      (from > 0 && answer(from, to)) ||
      new Response(fileBytes(from, to), {
        status: 206,
        headers: { 'content-range': `bytes ${from}-${to}/${size}` },
      });
    return made;
  };
  const stats = { fetched: 0, longestFetch: 0, mostBytes: 0 };
  const src = { wav: 'm', variant: 'sound' };
  const id = sourceId(src);
  let store;
  await new Promise((onSource) => {
    store = createSoundStore({
      fetch,
      stats,
      onSource,
      onWindow: () => {},
      decode: null,
      addressOf: () => 'x',
      now: () => time,
    });
    store.probe(src);
  });
  assert.equal(store.source(src).state, 'ok');
  const settle = () => new Promise((done) => setTimeout(done, 5));
  return {
    store,
    src,
    stats,
    asked,
    async want(...numbers) {
      store.want(numbers.map((k) => ({ id, k })));
      await settle();
    },
    pass: (ms) => (time += ms),
  };
}

test('a window that failed is asked for again after a second, not at once', async () => {
  let fails = true;
  const { want, pass, asked, store, src } = await openStore(
    () => fails && new Response('', { status: 500 }),
  );
  for (let i = 0; i < 5; i += 1) await want(3);
  assert.equal(asked.length, 1);
  fails = false;
  pass(1001);
  await want(3);
  assert.equal(asked.length, 2);
  assert.ok(store.samples(src, 3));
});

test('a server that sends the whole file: the window is cut out of it', async () => {
  const { want, store, src } = await openStore((from, to) => {
    const whole = Buffer.alloc(to + 100);
    whole.writeInt16LE(16384, from);
    return new Response(whole, { status: 200 });
  });
  await want(1);
  assert.equal(store.samples(src, 1)[0][0], 0.5);
  assert.equal(store.samples(src, 1)[0].length, WINDOW);
});

test('memory stays within its limit, and what is needed next stays there', async () => {
  const { want, pass, store, src, stats } = await openStore();
  for (let k = 0; k < 78; k += 2) {
    pass(1000);
    await want(k, k + 1);
  }
  assert.ok(stats.mostBytes <= AUDIO.maxBytes);
  assert.ok(stats.mostBytes > 0.7 * AUDIO.maxBytes);
  assert.ok(store.samples(src, 77));
  assert.equal(store.samples(src, 0), null);
});

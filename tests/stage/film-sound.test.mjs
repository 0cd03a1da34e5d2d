// The sounds of a long film are mixed in groups, and are heard as if each were laid down by itself.
import assert from 'node:assert/strict';
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { after, test } from 'node:test';
import { layMix, readSounds, saveWave } from '../../ui/stage/film/sound.js';
import { ffmpeg } from '../support/footage.mjs';

const folder = mkdtempSync(path.join(tmpdir(), 'ovr-sound-'));
after(() => rmSync(folder, { recursive: true }));

const RATE = 48000;
const LATE = 60; // seconds
const tones = [
  ['one.wav', 'aevalsrc=0.02*sin(1900*t):s=44100:d=2'],
  ['two.wav', 'aevalsrc=0.02*sin(3000*t)|0.02*sin(700*t):s=48000:d=2'],
].map(([name, source]) => {
  ffmpeg('-f', 'lavfi', '-i', source, path.join(folder, name));
  return name;
});

/** Mixes sounds from one second to another: the samples of both channels, in turn. */
async function mixed(name, sounds, from, to, isQuiet = true) {
  const out = path.join(folder, `${name}.wav`);
  assert.equal(await saveWave(folder, sounds, { from, to }, out), isQuiet);
  const bytes = ffmpeg('-i', out, '-f', 'f32le', '-');
  return Float32Array.from({ length: bytes.length / 4 }, (_, i) => bytes.readFloatLE(4 * i));
}

const plain = { length: 0.3, at: 0.1, volume: 1, come: 0.003, go: 0.003 };
// A talk whose pauses were cut out, and whose sound ends before its picture.
const picture = ['-f', 'lavfi', '-i', 'color=s=64x36', '-t', '4'];
const speech = 'aevalsrc=0.02*sin((900+200*t)*t):s=44100:d=2';
ffmpeg('-f', 'lavfi', '-i', speech, ...picture, path.join(folder, 'talk.mp4'));
const cuts = Array.from({ length: 24 }, (_, i) => {
  const [at, start] = [0.30061 + i * 0.150007, LATE + 0.05 * i];
  return { ...plain, file: 'talk.mp4', at, start, length: 0.05 };
});
const others = Array.from({ length: 40 }, (_, i) => ({
  ...plain,
  file: tones[i % 2],
  start: LATE + 0.0373 * i,
  volume: 0.5 + i / 50,
  ...(i % 7 === 0 && { length: 0.2381, come: 0.3, go: 0.4 }), // its fades meet
  ...(i % 11 === 0 && { at: 1.8, length: 1 }), // it is longer than its file
}));
const sounds = [...others, ...cuts];

test('each of many sounds is heard at its time, as loud as alone', async () => {
  mkdirSync(path.join(folder, 'all.wav-groups')); // as an attempt that was ended leaves it
  const all = await mixed('all', sounds, LATE, LATE + 3);
  const alone = sounds.map((one, i) => mixed(`own-${i}`, [{ ...one, start: 0 }], 0, 1));
  const sum = new Float32Array(all.length);
  for (const [i, own] of (await Promise.all(alone)).entries()) {
    const first = (2 * RATE * (Math.round(1000 * sounds[i].start) - 1000 * LATE)) / 1000;
    own.forEach((value, k) => (sum[first + k] += value));
  }
  let worst = 0;
  for (const i of all.keys())
    if (Math.abs(all[i] - sum[i]) > Math.abs(all[worst] - sum[worst])) worst = i;
  assert.ok(all.some((value) => value > 0.05));
  const off = Math.abs(all[worst] - sum[worst]);
  assert.ok(off < 1e-5, `${off} at ${worst / 2 / RATE} s`);
});

test('a sound that begins after its picture, or ends before it, is heard when it is in its file', async () => {
  const late = path.join(folder, 'late.mp4'); // from 1 s to 2 s
  const tone = ['-itsoffset', '1', '-f', 'lavfi', '-i', 'sine=r=48000:d=1'];
  ffmpeg('-f', 'lavfi', '-i', 'color=s=64x36:d=4', ...tone, late);
  const clip = { ...plain, file: 'late.mp4' };
  const silent = { ...clip, at: 3, start: 0, length: 0.5 };
  const none = { ...clip, at: 1, start: 0, length: 0 };
  const parts = Array.from({ length: 40 }, (_, i) => {
    const length = 0.05;
    return { ...clip, at: i * length, start: 0.5 + i * length, length };
  });
  for (const [name, heard] of [
    ['whole', [{ ...clip, at: 0, start: 0.5, length: 2 }]],
    ['in-parts', parts],
  ]) {
    const all = await mixed(name, [silent, none, ...heard], 0, 4);
    const isLoud = (value) => Math.abs(value) > 0.02;
    const [from, to] = [all.findIndex(isLoud), all.findLastIndex(isLoud)];
    const times = [from, to].map((i) => (i / 2 / RATE).toFixed(1));
    assert.deepEqual(times, ['1.5', '2.5'], name);
  }
});

test('what is too loud is handed to the renderer as a few sounds that are the same together', async () => {
  const tags = Array.from({ length: 40 }, (_, i) => {
    const time = `data-start="0.5" data-duration="1" data-media-start="0"`;
    return `<audio id="a-${i}" class="clip" src="${tones[i % 2]}" ${time} data-volume="2" data-track-index="1"></audio>`;
  });
  const root = '<div id="root" class="ovr-canvas" data-duration="2">';
  writeFileSync(path.join(folder, 'loud.html'), `<body>${root}${tags.join('')}</div></body>`);
  const sounds = () => readSounds(path.join(folder, 'loud.html')).sounds;
  const before = await mixed('loud', sounds(), 0, 2, false);
  assert.ok(before.some((value) => value > 1));
  await layMix(folder, 'loud.html');
  const parts = sounds();
  assert.ok(parts.length < 10);
  for (const part of parts) assert.ok((await mixed('part', [part], 0, 2)).every((v) => v < 1));
  const now = await mixed('laid', parts, 0, 2, false);
  assert.ok(before.every((value, i) => Math.abs(value - now[i]) < 1e-4));
});

test('a mix that can not be saved leaves nothing behind', async () => {
  const out = path.join(folder, 'taken.wav');
  mkdirSync(out);
  const before = readdirSync(folder);
  await assert.rejects(saveWave(folder, sounds, { from: LATE, to: LATE + 3 }, out));
  assert.deepEqual(readdirSync(folder), before);
});

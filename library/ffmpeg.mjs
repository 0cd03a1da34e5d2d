// The one door to ffmpeg: files written from what is computed, and sounds read back as numbers.
import { execFileSync, spawn } from 'node:child_process';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { RATE } from './kit.mjs';

/** Runs ffmpeg; the first input goes to its standard input, others to the pipes from 3 on. */
export function ffmpeg(args, ...inputs) {
  return new Promise((resolve, reject) => {
    const more = inputs.slice(1).map(() => 'pipe');
    const child = spawn('ffmpeg', ['-v', 'error', '-y', '-threads', '2', ...args], {
      stdio: ['pipe', 'inherit', 'inherit', ...more],
    });
    child.on('error', reject);
    child.on('exit', (code) => (code ? reject(new Error(`ffmpeg ended with ${code}`)) : resolve()));
    [child.stdin, ...child.stdio.slice(3)].forEach((pipe, n) => {
      pipe.on('error', () => {});
      pipe.end(inputs[n]);
    });
  });
}

const FORMAT = ['-f', 'f32le', '-ar', RATE, '-ac', 2].map(String);
const MP3 = ['-c:a', 'libmp3lame', '-b:a', '160k', '-bitexact'];

/** Writes sounds as MP3, all with one program: [{sound, file}]. */
export function writeSounds(list) {
  const inputs = list.map(({ sound: [left, right] }) => {
    const both = new Float32Array(2 * left.length);
    for (let i = 0; i < left.length; i++) {
      both[2 * i] = left[i];
      both[2 * i + 1] = right[i];
    }
    return Buffer.from(both.buffer);
  });
  const from = list.flatMap((_, n) => [...FORMAT, '-i', `pipe:${n && n + 2}`]);
  const to = list.flatMap(({ file }, n) => ['-map', `${n}:a`, ...MP3, file]);
  return ffmpeg([...from, ...to], ...inputs);
}

/** [left, right] of samples that come in turn. */
function sides(bytes) {
  const all = bytes.buffer.slice(bytes.byteOffset, bytes.byteOffset + bytes.length);
  const both = new Float32Array(all);
  const out = [new Float32Array(both.length / 2), new Float32Array(both.length / 2)];
  for (let i = 0; i < both.length; i++) out[i & 1][i >> 1] = both[i];
  return out;
}

/** Reads a sound file as [left, right], at once. */
export const readSound = (file) =>
  sides(
    execFileSync('ffmpeg', ['-v', 'error', '-i', file, ...FORMAT, 'pipe:1'], {
      maxBuffer: 1 << 28,
    }),
  );

/** Reads many sound files with one program, which takes a fifth of the time. */
export async function readSounds(files) {
  const folder = await mkdtemp(path.join(tmpdir(), 'sounds-'));
  try {
    const out = files.map((_, n) => path.join(folder, String(n)));
    const inputs = files.flatMap((file) => ['-i', file]);
    await ffmpeg([...inputs, ...out.flatMap((file, n) => ['-map', `${n}:a`, ...FORMAT, file])]);
    return await Promise.all(out.map(async (file) => sides(await readFile(file))));
  } finally {
    await rm(folder, { recursive: true });
  }
}

// The one door to ffmpeg: files written from what is computed, and sounds read back as numbers.
import { execFileSync, spawn } from 'node:child_process';
import { RATE } from './kit.mjs';

/** Runs ffmpeg; `input` goes to its standard input. */
export function ffmpeg(args, input) {
  return new Promise((resolve, reject) => {
    const child = spawn('ffmpeg', ['-v', 'error', '-y', '-threads', '2', ...args], {
      stdio: ['pipe', 'inherit', 'inherit'],
    });
    child.on('error', reject);
    child.on('exit', (code) => (code ? reject(new Error(`ffmpeg ended with ${code}`)) : resolve()));
    child.stdin.on('error', () => {});
    child.stdin.end(input);
  });
}

const FORMAT = ['-f', 'f32le', '-ar', RATE, '-ac', 2].map(String);

/** Writes a sound as MP3. */
export function writeSound([left, right], file) {
  const both = new Float32Array(2 * left.length);
  for (let i = 0; i < left.length; i++) {
    both[2 * i] = left[i];
    both[2 * i + 1] = right[i];
  }
  const args = [...FORMAT, '-i', 'pipe:0', '-c:a', 'libmp3lame', '-b:a', '160k', '-bitexact', file];
  return ffmpeg(args, Buffer.from(both.buffer));
}

/** Reads any sound file as [left, right]. */
export function readSound(file) {
  const bytes = execFileSync('ffmpeg', ['-v', 'error', '-i', file, ...FORMAT, 'pipe:1'], {
    maxBuffer: 1 << 28,
  });
  const both = new Float32Array(
    bytes.buffer.slice(bytes.byteOffset, bytes.byteOffset + bytes.length),
  );
  return [0, 1].map((c) =>
    Float32Array.from({ length: both.length / 2 }, (_, i) => both[2 * i + c]),
  );
}

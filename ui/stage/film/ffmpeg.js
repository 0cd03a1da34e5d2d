// Runs ffmpeg and ffprobe for a film.
import { execFile, spawn } from 'node:child_process';
import { promisify } from 'node:util';

const run = promisify(execFile);

/**
 * Runs ffmpeg; `onFrame(n)` hears how many frames are saved, `feeds` write what it reads from
 * the pipes 0, 3, 4 and so on, `cwd` is its folder, and `level` how much it says. Answers {frames, said}, and fails with what it said last.
 */
export async function ffmpeg(args, { onFrame = () => {}, feeds = [], cwd, level = 'error' } = {}) {
  // By itself it ends well on a file that it could not read or write to the end.
  const strict = ['-xerror', '-hide_banner', '-nostdin', '-v', level];
  const quiet = [...strict, '-nostats', '-progress', 'pipe:1', '-y'];
  let frames = 0;
  const stdio = ['pipe', 'pipe', 'pipe', ...feeds.slice(1).map(() => 'pipe')];
  const child = spawn('ffmpeg', [...quiet, ...args], { cwd, stdio });
  let said = '';
  child.stderr.on('data', (text) => (said = (said + text).slice(-4000)));
  child.stdout.on('data', (text) => {
    const frame = /.*frame=(\d+)/s.exec(text)?.[1];
    if (frame) onFrame((frames = Number(frame)));
  });
  const ended = new Promise((resolve, reject) => {
    child.once('error', reject);
    child.once('close', (code) => {
      if (code === 0) resolve({ frames, said });
      else reject(new Error(said.trim() || `ffmpeg ended with ${code}.`));
    });
  });
  const pipes = [child.stdin, ...child.stdio.slice(3)];
  const fed = pipes.map((stream, i) => {
    stream.on('error', () => {}); // it may end before it has read everything
    return feeds[i] ? feeds[i](stream) : stream.end();
  });
  try {
    return (await Promise.all([ended, ...fed]))[0];
  } finally {
    child.kill();
  }
}

/** What ffprobe tells of a file's first stream of a kind ("v" or "a"): its `entries`, or {}. */
export async function streamOf(file, kind, entries) {
  const what = ['-select_streams', `${kind}:0`, '-show_entries', entries, '-of', 'json'];
  const { stdout } = await run('ffprobe', ['-v', 'error', ...what, file]);
  return JSON.parse(stdout).streams?.[0] ?? {};
}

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
    child.kill('SIGKILL'); // asked kindly, it would wait for the rest of what it reads
    await Promise.allSettled(fed); // they may share a page with what is drawn next
  }
}

const AT_ONCE = 4;

/**
 * Does `work(one, i)` for each of `all`, a few at a time, and answers what it gives, in their order. When one fails, no
 * more are begun, and it fails once the others have ended.
 */
export async function someAtOnce(all, work) {
  const queue = [...all.entries()];
  const done = [];
  const failed = [];
  const doSome = async () => {
    while (queue.length && !failed.length) {
      const [i, one] = queue.shift();
      try {
        done[i] = await work(one, i);
      } catch (error) {
        failed.push(error);
      }
    }
  };
  await Promise.all(Array.from({ length: AT_ONCE }, doSome));
  if (failed.length) throw failed[0];
  return done;
}

/** What ffprobe tells of a file's first stream of a kind ("v", "a", or "V" without covers) and of the file: its `entries`. */
export async function streamOf(file, kind, entries) {
  const what = ['-select_streams', `${kind}:0`, '-show_entries', entries, '-of', 'json'];
  const { stdout } = await run('ffprobe', ['-v', 'error', ...what, file]);
  const { format, streams = [] } = JSON.parse(stdout);
  return { ...format, ...streams[0] };
}

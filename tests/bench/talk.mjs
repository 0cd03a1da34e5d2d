// What a talk costs whose pauses were cut out: node tests/bench/talk.mjs [minutes] [mp3 or mp4]
// The same minutes in few clips and in many.
import { execFileSync } from 'node:child_process';
import * as fs from 'node:fs';
import path from 'node:path';
import { startApp } from '../app/harness.mjs';

const SECONDS = 60 * Number(process.argv[2] ?? 60);
const FORMATS = process.argv[3] ? [process.argv[3]] : ['mp3', 'mp4'];

/** What follows the name of a program in its record. */
const statOf = (pid) => {
  const stat = fs.readFileSync(`/proc/${pid}/stat`, 'utf8');
  return stat
    .slice(stat.lastIndexOf(')') + 2)
    .split(' ')
    .map(Number);
};

/** The processor time of a program and of all that it started and that has ended, in seconds. */
const spent = (pid) =>
  statOf(pid)
    .slice(11, 15)
    .reduce((sum, one) => sum + one / 100, 0);

/** The memory of all programs that were started from one, in MB. */
function memory(root) {
  const found = new Map();
  for (const pid of fs.readdirSync('/proc').filter(Number))
    try {
      const parent = statOf(pid)[1];
      const rollup = fs.readFileSync(`/proc/${pid}/smaps_rollup`, 'utf8');
      found.set(Number(pid), { parent, size: Number(/^Pss:\s+(\d+)/m.exec(rollup)[1]) / 1024 });
    } catch {
      // it has ended
    }
  const isBelow = (pid) => pid && (pid === root || isBelow(found.get(pid)?.parent));
  return [...found].reduce((sum, [pid, { size }]) => sum + (isBelow(pid) ? size : 0), 0);
}

const app = await startApp();
try {
  const file = path.join(app.home, 'talk.mp4');
  const source = ['-f', 'lavfi', '-i', 'testsrc2=s=640x360:r=25', '-f', 'lavfi'];
  const noise = ['-i', 'anoisesrc=a=0.1:r=48000', '-t', '60', '-preset', 'ultrafast'];
  const minute = path.join(app.home, 'minute.mp4');
  execFileSync('ffmpeg', ['-v', 'error', ...source, ...noise, minute]);
  const more = ['-stream_loop', String(SECONDS / 60), '-i', minute, '-c', 'copy', file];
  execFileSync('ffmpeg', ['-v', 'error', ...more]);

  const { id } = await app.api('project.create', { name: 'Talk' });
  await app.job(await app.api('media.import', { projectId: id, paths: [file], add: true }));
  for (const count of [100, 2000]) {
    const stored = await app.api('project.open', { id });
    const each = Math.round((1000 * (SECONDS - count * 0.02)) / count) / 1000;
    const clips = Array.from({ length: count }, (_, i) => {
      const from = i * (each + 0.02);
      return { id: `c${i}`, media: stored.media[0].id, in: from, out: from + each };
    });
    const canvas = { width: 640, height: 360, fps: 25 };
    await app.api('project.save', { id, project: { ...stored, canvas, clips } });
    for (const format of FORMATS) {
      const [began, before] = [performance.now(), spent(app.pid)];
      let most = 0;
      const watch = setInterval(() => (most = Math.max(most, memory(app.pid))), 1000);
      const options = { format, output: path.join(app.home, `${count}.${format}`) };
      const record = await app.job(await app.api('render.start', { projectId: id, options }));
      clearInterval(watch);
      const [took, cost] = [(performance.now() - began) / 1000, spent(app.pid) - before];
      console.log(
        `${count} clips, ${format}: ${record.state}, ${took.toFixed(0)} s, ` +
          `${cost.toFixed(0)} s of the processors, ${most.toFixed(0)} MB`,
        record.state === 'done' ? '' : record.message,
      );
    }
  }
} finally {
  await app.stop();
}

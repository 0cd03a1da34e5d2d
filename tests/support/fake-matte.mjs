#!/usr/bin/env node
// Stands for the matte tool: the matte is the picture's own brightness. Each start adds a line to
// the file that OVR_FAKE_MATTE names, and has finished one second as long as there is a file of that
// name with ".hold".
import { execFileSync, spawnSync } from 'node:child_process';
import { appendFileSync, existsSync } from 'node:fs';

const options = {};
for (let i = 2; i < process.argv.length; i += 2) options[process.argv[i]] = process.argv[i + 1];
const { '--in': file, '--out': out, '--from': from = '0', '--to': to = '1e9' } = options;
if (process.env.OVR_FAKE_MATTE)
  appendFileSync(process.env.OVR_FAKE_MATTE, `${options['--from']} ${options['--to']}\n`);

const quiet = ['-v', 'error', '-nostdin', '-y'];
if (options['--upright']) {
  const grey = ['-vf', 'format=gray', '-frames:v', '1', '-update', '1', '-f', 'image2', out];
  execFileSync('ffmpeg', [...quiet, '-i', file, ...grey]);
  const colours = ['-frames:v', '1', '-update', '1', '-f', 'image2', options['--upright']];
  execFileSync('ffmpeg', [...quiet, '-i', file, ...colours]);
  console.log('progress 1\ndone frames=1 first=0/1 last=0/1 width=64 height=64');
  process.exit(0);
}
/** Writes the matte up to a second; answers the tool's last line, or an empty text. */
function make(end) {
  // The sound is in use, too: ffmpeg counts from the first stream that is.
  const seek = String(Math.max(0, from - 5));
  const begin = ['-copyts', '-start_at_zero', '-ss', seek, '-i', file];
  const filter = `trim=start=${from}:end=${end},showinfo,setpts=PTS-STARTPTS,scale=out_range=pc`;
  const grey = ['-map', '0:v:0', '-vf', `${filter},format=yuvj420p`, '-c:v', 'libx264', '-qp', '1'];
  const times = ['-fps_mode', 'vfr', '-enc_time_base', '1:90000', '-f', 'mov', out];
  const sound = ['-map', '0:a:0?', '-f', 'null', '-'];
  const run = ['-hide_banner', '-nostdin', '-y', ...begin, ...grey, ...times, ...sound];
  const { stderr } = spawnSync('ffmpeg', run, { encoding: 'utf8', maxBuffer: 1 << 28 });
  const seen = [...stderr.matchAll(/pts_time:([\d.]+)/g)].map(([, t]) => Math.round(t * 90000));
  const [first, last] = [seen[0], seen.at(-1)];
  const size = 'width=640 height=360';
  return seen.length
    ? `done frames=${seen.length} first=${first}/90000 last=${last}/90000 ${size}`
    : '';
}

const isHeld = () => existsSync(`${process.env.OVR_FAKE_MATTE}.hold`);
if (isHeld()) {
  const kept = make(Number(from) + 1);
  process.on('SIGTERM', () => {
    if (options['--keep'] === '1') console.log(kept);
    process.exit(143);
  });
  console.log('progress 0.5');
}
while (isHeld()) await new Promise((resolve) => setTimeout(resolve, 50));
const done = make(to);
if (!done) {
  console.error('This part of the video has no pictures.');
  process.exit(1);
}
console.log(done);

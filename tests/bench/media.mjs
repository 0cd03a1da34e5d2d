// What footage, projects and looks cost: node tests/bench/media.mjs [part of a name]
import { execFileSync } from 'node:child_process';
import { copyFileSync, mkdirSync, mkdtempSync, readdirSync, readFileSync } from 'node:fs';
import { rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { startApp } from '../app/harness.mjs';
import { ffmpeg } from '../support/footage.mjs';
import { inTurns, runParts, seconds, tell } from '../support/measure.mjs';

const folder = mkdtempSync(path.join(tmpdir(), 'ovrel-media-'));
const at = (name) => path.join(folder, name);
const app = await startApp();

async function run(method, args) {
  const answer = await app.api(method, args);
  if (!answer.job) return answer;
  const record = await app.job(answer, { every: 10 });
  if (record.state !== 'done') throw new Error(record.error ?? record.state);
  return record.result;
}

/** Plants a project of about `bytes`; answers its id. */
function plant(id, bytes) {
  const own = path.join(app.projects, id);
  mkdirSync(own, { recursive: true });
  const times = (i) => ({ start: i / 4, end: i / 4 + 0.2 });
  const word = (_, i) => ({ id: `w${i}`, media: 'm1', text: `word ${i}`, ...times(i) });
  const words = Array.from({ length: Math.ceil(bytes / 78) }, word);
  const duration = words.length / 4 + 1;
  const picture = { width: 1920, height: 1080, fps: 30, hasVideo: true, hasAudio: true };
  const media = [{ id: 'm1', kind: 'video', name: 'a.mp4', path: '/a.mp4', duration, ...picture }];
  const clips = [{ id: 'c1', media: 'm1', in: 0, out: duration }];
  const modified = '2026-01-01T00:00:00Z';
  const project = { id, name: id, modified, media, clips, captions: { words } };
  writeFileSync(path.join(own, 'project.json'), JSON.stringify(project));
  return id;
}

/** Seconds of processor time that the program itself has used. */
function used() {
  const fields = readFileSync(`/proc/${app.pid}/stat`, 'latin1').split(') ')[1].split(' ');
  return (Number(fields[11]) + Number(fields[12])) / 100;
}

const parts = {
  async 'a video of a minute'() {
    const [one, file] = [at('one.mp4'), at('video.mp4')];
    const video = ['-f', 'lavfi', '-i', 'testsrc2=s=1920x1080:r=30:d=6', '-f', 'lavfi'];
    ffmpeg(...video, '-i', 'sine=d=6', '-preset', 'veryfast', '-pix_fmt', 'yuv420p', one);
    ffmpeg('-stream_loop', '9', '-i', one, '-c', 'copy', file);
    const proxy = ['-vf', 'scale=960:540:flags=bicubic,format=yuv420p', '-preset', 'veryfast'];
    const keys = ['-crf', '23', '-g', '15', '-keyint_min', '15', '-c:a', 'aac', '-b:a', '128k'];
    const ids = [];
    const [encode, whole] = await inTurns(
      3,
      () => ffmpeg('-i', file, ...proxy, ...keys, '-movflags', '+faststart', at('p.mp4')),
      async () => {
        ids.push((await app.api('project.create', {})).id);
        await run('media.import', { projectId: ids.at(-1), paths: [file] });
      },
    );
    tell('an import against its preview copy alone', whole / encode, 1.3);
  },

  async 'a folder of pictures'() {
    const count = 500;
    mkdirSync(at('pictures'));
    ffmpeg('-f', 'lavfi', '-i', 'testsrc2=s=640x480', '-frames:v', '1', at('one.jpg'));
    const bytes = readFileSync(at('one.jpg'));
    for (let i = 0; i < count; i++) {
      writeFileSync(at(`pictures/${i}.jpg`), Buffer.concat([bytes, Buffer.from(String(i))]));
    }
    const strip = ['-frames:v', '1', '-vf', 'scale=212:160', '-update', '1', at('strip.jpg')];
    const bare = () => {
      for (let i = 0; i < 50; i++) {
        const file = at(`pictures/${i}.jpg`);
        const ask = ['-v', 'error', '-print_format', 'json', '-show_format', '-show_streams'];
        execFileSync('ffprobe', [...ask, file]);
        ffmpeg('-i', file, ...strip);
      }
    };
    const first = await seconds(bare);
    const { id } = await app.api('project.create', {});
    const whole = await seconds(() =>
      run('media.import', { projectId: id, paths: [at('pictures')], folders: true }),
    );
    const calls = ((first + (await seconds(bare))) / 2) * (count / 50);
    tell(`${count} pictures against the bare calls of ffprobe and ffmpeg`, whole / calls, 2);
  },

  async 'a project of 20 MB'() {
    const id = plant('p-large', 20e6);
    const file = path.join(app.projects, id, 'project.json');
    const project = await app.api('project.open', { id });
    copyFileSync(file, at('static.mp4'));
    const cache = path.join(app.projects, id, 'cache/m1');
    mkdirSync(cache, { recursive: true });
    const meta = { id: 'm1', kind: 'video', name: 's', path: at('static.mp4'), duration: 1 };
    writeFileSync(path.join(cache, 'meta.json'), JSON.stringify(meta));
    const curl = (address, ...more) =>
      execFileSync('curl', ['-s', '-o', '/dev/null', ...more, app.url + address]);
    const body = ['-d', JSON.stringify({ id })];
    const [open, plain] = await inTurns(
      9,
      () => curl('api/project.open', ...body),
      () => curl(`media/${id}/m1/source`),
    );
    tell('opening it again against the same bytes as a file', open / plain, 1.5);

    writeFileSync(at('save.json'), JSON.stringify({ project }));
    const parse = `
      const fs = require('fs');
      JSON.parse(fs.readFileSync('${file}', 'utf8'));
      const fd = fs.openSync('${at('synced')}', 'w');
      fs.writeSync(fd, fs.readFileSync('${file}'));
      fs.fsyncSync(fd);`;
    let slowest = 0;
    const [save, bare] = await inTurns(
      5,
      async () => {
        let saving = true;
        const others = (async () => {
          while (saving) slowest = Math.max(slowest, await seconds(() => app.api('jobs.running')));
        })();
        const response = await fetch(`${app.url}api/project.save`, {
          method: 'POST',
          body: readFileSync(at('save.json')),
        });
        if (!(await response.json()).ok) throw new Error('It was not saved.');
        saving = false;
        await others;
      },
      () => execFileSync('node', ['-e', parse]),
    );
    tell('saving it against reading and writing it in Node.js', save / bare, 6);
    tell('another request meanwhile against the save', slowest / save, 0.5);
  },

  async 'polling a project of 5 MB'() {
    const id = plant('p-polled', 5e6);
    const { modified: since } = await app.api('project.open', { id });
    const before = used();
    for (let i = 0; i < 1000; i++) await app.api('project.open', { id, since });
    // An open editor asks every two seconds.
    tell('of a core', ((used() - before) / 1000 / 2) * 100, 1, '%');
  },

  async "an assistant's changes"() {
    // Each on a project of its own: changes of one project wait for a second of their own.
    const planted = [1, 40].map((count) =>
      Array.from({ length: 5 }, (_, i) => plant(`p-${count}-${i}`, 2e6)),
    );
    const file = path.join(app.projects, planted[0][0], 'project.json');
    const marker = (i) => ({ op: 'add-marker', args: { time: i, name: `Marker ${i}` } });
    const change = (count, ids) => (turn) =>
      run('agent.projectUpdate', {
        projectId: ids[turn],
        ops: Array.from({ length: count }, (_, i) => marker(i)),
      });
    const rewrite = `
      const fs = require('fs');
      const project = JSON.parse(fs.readFileSync('${file}', 'utf8'));
      fs.writeFileSync('${at('copy.json')}', JSON.stringify(project, null, 2));`;
    const [one, many, bare] = await inTurns(5, change(1, planted[0]), change(40, planted[1]), () =>
      execFileSync('node', ['-e', rewrite]),
    );
    tell('40 changes against one', many / one, 3);
    tell('one change of 2 MB against reading and writing it in Node.js', one / bare, 4);
  },

  async 'a look file of 65 points'() {
    const size = 65;
    const rows = [];
    for (let i = 0; i < size ** 3; i++) {
      const [r, g, b] = [i % size, Math.floor(i / size) % size, Math.floor(i / size ** 2)];
      rows.push([r, g, b].map((x) => (x / (size - 1)).toFixed(6)).join(' '));
    }
    rows.pop(); // read to its end, and then refused
    writeFileSync(at('look.cube'), `LUT_3D_SIZE ${size}\n${rows.join('\n')}\n`);
    const { id } = await app.api('project.create', {});
    const [read, wc] = await inTurns(
      9,
      () => app.api('lut.import', { projectId: id, path: at('look.cube') }).catch(() => {}),
      () => execFileSync('wc', ['-l', at('look.cube')]),
    );
    tell('reading it against `wc -l`', read / wc, 10);
  },

  async 'which of 2,000 files are missing'() {
    const media = [];
    mkdirSync(at('files'));
    for (let i = 0; i < 2000; i++) {
      const file = at(`files/${i}.mp4`);
      writeFileSync(file, '');
      media.push({ id: `m${i}`, name: `${i}.mp4`, path: file, size: 0 });
    }
    const id = plant('p-files', 1000);
    const project = { ...(await app.api('project.open', { id })), media };
    await app.api('project.save', { project });
    const paths = media.map((one) => one.path);
    const [status, stat] = await inTurns(
      15,
      () => app.api('media.status', { projectId: id }),
      () => execFileSync('stat', ['-c', '%s', ...paths]),
    );
    tell('asking the program against `stat`', status / stat, 3);
  },

  async 'five minutes backwards'() {
    const [one, file] = [at('turn.mp4'), at('turns.mp4')];
    const video = ['-f', 'lavfi', '-i', 'testsrc2=s=1920x1080:r=30:d=5', '-f', 'lavfi'];
    ffmpeg(...video, '-i', 'sine=d=5', '-preset', 'ultrafast', '-pix_fmt', 'yuv420p', one);
    ffmpeg('-stream_loop', '59', '-i', one, '-c', 'copy', file);
    const { id } = await app.api('project.create', {});
    const [media] = (await run('media.import', { projectId: id, paths: [file] })).media;
    let most = 0;
    const job = await app.api('media.reverse', {
      projectId: id,
      mediaId: media.id,
      in: 0,
      out: 300,
    });
    const record = await app.job(job, {
      every: 50,
      onProgress: () => {
        for (const process of readdirSync('/proc').filter((name) => /^\d+$/.test(name))) {
          try {
            const line = readFileSync(`/proc/${process}/cmdline`, 'latin1');
            if (!line.includes('ffmpeg') || !line.includes(`/${id}/`)) continue;
            const status = readFileSync(`/proc/${process}/status`, 'latin1');
            most = Math.max(most, Number(/VmHWM:\s+(\d+)/.exec(status)?.[1] ?? 0) / 1024);
          } catch {
            // it has ended
          }
        }
      },
    });
    if (record.state !== 'done') throw new Error(record.error);
    // The frames themselves, and what ffmpeg needs anyhow.
    tell('memory of ffmpeg', most, 384 + 160, 'MiB');
  },
};

try {
  await runParts(parts);
} finally {
  await app.stop();
  rmSync(folder, { recursive: true, force: true });
}

// What removing backgrounds costs: node tests/bench/cutouts.mjs [part of a name]
import { execFileSync } from 'node:child_process';
import { copyFileSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { program, startApp } from '../app/harness.mjs';
import { ffmpeg } from '../support/footage.mjs';
import { inTurns, runParts, tell } from '../support/measure.mjs';

const folder = mkdtempSync(path.join(tmpdir(), 'ovrel-cutouts-'));
const at = (name) => path.join(folder, name);
const support = path.join(import.meta.dirname, '../support');
mkdirSync(at('tools'));
copyFileSync(path.join(support, 'fake-matte.mjs'), at('tools/ovr-matte'));
const app = await startApp({ env: { OVR_TOOLS_DIR: at('tools') } });
const matte = path.resolve(path.dirname(program), '../Resources/bin/ovr-matte');

async function run(method, args) {
  const answer = await app.api(method, args);
  const record = answer.job ? await app.job(answer, { every: 10 }) : { result: answer };
  if (record.error) throw new Error(record.error);
  return record.result;
}

/** A project with files, and a way to cut out [file, from, to, edge] of them. */
async function project(files) {
  const { id } = await app.api('project.create', {});
  const { media } = await run('media.import', { projectId: id, paths: files, add: true });
  const cut = async (items) => {
    const stored = await app.api('project.open', { id });
    const overlays = items.map(([file, from, to, edge], i) => ({
      id: `o${i}`,
      media: media[file].id,
      start: i * 400,
      duration: to - from,
      in: from,
      out: to,
      cutout: { kind: 'person', edge },
    }));
    await app.api('project.save', { id, project: { ...stored, overlays } });
  };
  const ask = (file) => ({ projectId: id, mediaId: media[file].id, kind: 'person' });
  return { cut, ask, prepare: (file) => run('cutout.prepare', ask(file)) };
}

const parts = {
  async 'mattes of a minute of 1080p'() {
    const room = ['-f', 'lavfi', '-i', 'testsrc2=s=1920x1080:r=30:d=6'];
    const woman = ['-loop', '1', '-framerate', '30', '-i', path.join(support, 'portrait.jpg')];
    const move = "[1]scale=1080:-2[p];[0][p]overlay=x='300+200*sin(t)':shortest=1,format=yuv420p";
    ffmpeg(...room, ...woman, '-filter_complex', move, '-preset', 'veryfast', at('six.mp4'));
    ffmpeg('-stream_loop', '9', '-i', at('six.mp4'), '-c', 'copy', at('minute.mp4'));
    const scaled = ['-vf', 'scale=1280:-2', '-c:v', 'libx264', '-preset', 'veryfast', at('s.mp4')];
    const [encode, mattes] = await inTurns(
      2,
      () => ffmpeg('-i', at('minute.mp4'), ...scaled),
      () => execFileSync(matte, ['--in', at('minute.mp4'), '--out', at('m.mov')]),
    );
    tell('mattes, beside scaling and encoding', mattes / encode, 3);
  },

  async 'another edge at the end of an hour'() {
    ffmpeg('-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=10:d=60', '-preset', 'veryfast', at('a.mp4'));
    ffmpeg('-stream_loop', '59', '-i', at('a.mp4'), '-c', 'copy', at('hour.mp4'));
    const hour = await project([at('hour.mp4')]);
    await hour.cut([
      [0, 0, 300, 0],
      [0, 3300, 3600, 0],
    ]);
    await hour.prepare(0);
    let edge = 0;
    const again = (from) => async () => {
      edge += 0.1;
      await hour.cut([[0, from, from + 5, edge]]);
      await hour.prepare(0);
    };
    const [start, end] = await inTurns(3, again(0), again(3595));
    tell('beside the same at the start', end / start, 1.5);
  },

  async 'the state of ten files'() {
    const files = Array.from({ length: 10 }, (_, i) => at(`${i}.mp4`));
    for (const [i, file] of files.entries())
      ffmpeg('-f', 'lavfi', '-i', `testsrc2=s=64x36:r=5:d=${i + 1}`, file);
    const ten = await project(files);
    const changed = () => ten.cut(files.map((_, i) => [i, 0, 1, 0]));
    const status = (count) => async () => {
      await changed();
      for (let i = 0; i < count; i++) await app.api('cutout.status', ten.ask(i));
    };
    const [one, all] = await inTurns(3, status(1), status(10));
    tell('beside one file', all / one, 2);
  },
};

try {
  await runParts(parts);
} finally {
  await app.stop();
  rmSync(folder, { recursive: true, force: true });
}

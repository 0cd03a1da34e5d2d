// Reference videos of a project: their copies, downloads and pictures, and what happens to work that
// is stopped.
import assert from 'node:assert/strict';
import { mkdirSync, mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import test, { after, before } from 'node:test';
import { colourAt, ffmpeg, isColour, probe } from '../support/footage.mjs';
import { startApp } from './harness.mjs';

let folder;
let app;
let project;
const at = (...parts) => path.join(folder, ...parts);
const dir = (id, ...parts) => path.join(app.projects, project, 'references', id, ...parts);
const ask = (method, body = {}) => app.api(`reference.${method}`, { projectId: project, ...body });
const record = (id) => JSON.parse(readFileSync(dir(id, 'ref.json'), 'utf8'));

before(async () => {
  folder = mkdtempSync(path.join(tmpdir(), 'ovrel-refs-'));
  const colours = (a, b, size) => [
    '-f',
    'lavfi',
    '-i',
    `color=${a}:s=${size}:d=1`,
    '-f',
    'lavfi',
    '-i',
    `color=${b}:s=${size}:d=1`,
    '-f',
    'lavfi',
    '-i',
    'sine=d=3',
    '-filter_complex',
    '[0][1]concat',
  ];
  // Its sound goes on for a second after the last picture.
  ffmpeg(...colours('red', 'blue', '1080x1920'), at('short.mp4'));
  ffmpeg('-f', 'lavfi', '-i', 'testsrc2=s=1280x720:d=4', at('piece.mp4'));
  ffmpeg('-stream_loop', '60', '-i', at('piece.mp4'), '-c', 'copy', at('long.mp4'));
  ffmpeg('-f', 'lavfi', '-i', 'color=red:s=64x64', '-frames:v', '1', at('still.png'));
  ffmpeg('-f', 'lavfi', '-i', 'sine=d=1', at('sound.m4a'));
  app = await startApp({
    env: {
      OVR_TEST_HOOKS: '1',
      OVR_TEST_NO_TRASH: '1',
      OVR_TEST_LINK_FILE: at('short.mp4'),
    },
  });
  project = (await app.api('project.create', { name: 'Film' })).id;
});
after(async () => {
  await app.stop();
  rmSync(folder, { recursive: true, force: true });
});

test('a video becomes a copy with pictures; other files say why they do not', async () => {
  const files = ['short.mp4', 'still.png', 'sound.m4a'].map((name) => at(name));
  const { references, refused } = await ask('add', { paths: files });
  assert.deepEqual(
    refused.map((one) => one.error),
    [
      'Za-Rerezav learns from videos. This file is a still picture.',
      'Za-Rerezav learns from videos. This file has no picture.',
    ],
  );
  const [{ id }] = references;
  await assert.rejects(ask('frames', { id, at: [1] }), /not ready yet/);
  await app.job(await ask('prepare', { id, path: files[0] }));
  assert.deepEqual(probe(dir(id, 'ref.mp4'), 'stream=width,height'), { width: 720, height: 1280 });
  assert.equal((await ask('get', { id })).thumb, `ref/${project}/${id}/thumb.jpg`);

  // The end of the file has no picture of its own: the last one stands there.
  const { frames } = await ask('frames', { id, at: [0.5, 3] });
  assert.equal(frames[1].t, Math.round((record(id).duration - 0.04) * 1000) / 1000);
  assert.ok(isColour(colourAt(frames[0].path), [254, 0, 0]), 'red at first');
  assert.ok(isColour(colourAt(frames[1].path), [0, 0, 254]), 'blue at the end');
  await assert.rejects(ask('frames', { id, at: [4] }), /^Error: 4 s is outside this video \(it is/);
});

test('a link is named after its video, and leaves no download behind', async () => {
  const { references, job } = await ask('add', { url: ' https://one.org/video ' });
  assert.equal((await app.job(job)).result.name, 'Test video from a link');
  assert.ok(!readdirSync(dir(references[0].id)).includes('dl'));
  await assert.rejects(ask('add', { url: 'one.org' }), /Please paste a full web link/);
});

test("only a video's own pictures are told and served", async () => {
  const { id } = (await ask('list')).find((one) => one.name === 'short.mp4');
  writeFileSync(at('private.jpg'), 'private');
  const escape = path.relative(dir(id, 'frames'), at('private.jpg'));
  const names = ['at-500.jpg', escape, '../thumb.jpg', 'gone.jpg', 'x.png', 5];
  const frames = names.map((file) => ({ file, t: 1, why: 'x' }));
  writeFileSync(dir(id, 'frames.json'), JSON.stringify(frames));
  const told = (await ask('get', { id })).frames;
  assert.deepEqual(
    told.map((frame) => frame.file),
    ['at-500.jpg'],
  );
  assert.equal((await app.get(told[0].url)).status, 200);
  for (const file of ['ref.json', 'frames/gone.jpg', 'frames.json']) {
    assert.equal((await app.get(`ref/${project}/${id}/${file}`)).status, 404, file);
  }
});

test('a copy is made once at a time, and ends with its video', async () => {
  const paths = [at('long.mp4')];
  const begin = async () => {
    const [{ id }] = (await ask('add', { paths })).references;
    const { job } = await ask('prepare', { id, path: paths[0] });
    while (!(await app.api('jobs.get', { id: job })).message.endsWith('%'));
    return { id, job };
  };

  const stopped = await begin();
  assert.equal((await ask('prepare', { id: stopped.id, path: paths[0] })).job, stopped.job);
  assert.equal((await ask('get', { id: stopped.id })).job, stopped.job);
  await app.api('jobs.cancel', { id: stopped.job });
  assert.equal((await app.job(stopped.job)).state, 'cancelled');
  assert.deepEqual(readdirSync(dir(stopped.id)), ['ref.json']);
  assert.ok(!('error' in record(stopped.id)));
  assert.ok(!('job' in (await ask('get', { id: stopped.id }))));

  const removed = await begin();
  await ask('remove', { id: removed.id });
  assert.equal((await app.job(removed.job)).state, 'cancelled');
  assert.ok(!readdirSync(dir('.')).includes(removed.id));
});

test('a project learns from eight videos at most', async () => {
  const known = (await ask('list')).length;
  for (let i = known; i < 8; i++) {
    mkdirSync(dir(`r-${i}`));
    writeFileSync(dir(`r-${i}`, 'ref.json'), '{}');
  }
  await assert.rejects(ask('add', { paths: [at('short.mp4')] }), /8 videos at most/);
});

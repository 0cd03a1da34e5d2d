// Music is heard, finished films are looked at, and links become videos, as assistants and people do.
import assert from 'node:assert/strict';
import {
  chmodSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import path from 'node:path';
import test, { after, before } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { allowAssistants, assistant } from '../support/assistant.mjs';
import { colourAt, ffmpeg, isColour } from '../support/footage.mjs';
import { until } from '../support/home.mjs';
import { startApp } from './harness.mjs';

const folder = mkdtempSync(path.join(tmpdir(), 'ovrel-analysis-'));
const at = (name) => path.join(folder, name);
const calls = at('calls.txt'); // a line for each start of ffmpeg
const encoded = ['-preset', 'ultrafast', '-pix_fmt', 'yuv420p'];
let app;
let helper;

before(async () => {
  mkdirSync(at('tools'));
  writeFileSync(
    at('tools/ffmpeg'),
    `#!/bin/sh\necho "$@" >>'${calls}'\nexec /usr/bin/ffmpeg "$@"\n`,
  );
  chmodSync(at('tools/ffmpeg'), 0o755);
  writeFileSync(calls, '');
  app = await startApp({ env: { OVR_TOOLS_DIR: at('tools') } });
  allowAssistants(app.home);
  helper = assistant(app.home, { env: { OVR_NO_REMOTE: '' } });
  await helper.request('initialize', { protocolVersion: '2025-03-26', capabilities: {} });
});
after(async () => {
  await helper?.close();
  await app?.stop();
  rmSync(folder, { recursive: true, force: true });
});

/** Calls a tool; answers its sentence and its data, or throws what it says. */
async function tool(name, args) {
  const { content, isError } = await helper.tool(name, args);
  const [text, ...data] = content[0].text.split('\n\n');
  if (isError) throw new Error(text);
  return { text, ...(data.length ? JSON.parse(data.join('\n\n')) : {}) };
}
const newProject = async () => (await app.api('project.create', { name: 'Cut' })).id;

test('from a song to cuts on its beats', async () => {
  // Ten quiet seconds, then 100 beats a minute from 10.5 s on, with a hi-hat between any two.
  const beat = 'mod(t+0.3,0.6)';
  const drum = `0.7*sin(2*PI*70*${beat})*exp(-14*${beat})`;
  const hat = '0.2*(2*random(0)-1)*exp(-40*mod(t,0.6))';
  ffmpeg(
    '-f',
    'lavfi',
    '-i',
    `aevalsrc='gte(t,10)*(${drum}+${hat})':s=44100:d=40`,
    at('dance.wav'),
  );
  const late = ['-itsoffset', '1.7', '-ss', '10', '-i', at('dance.wav')];
  const picture = ['-f', 'lavfi', '-i', 'testsrc2=s=160x90:r=10:d=30'];
  ffmpeg(...picture, ...late, '-map', '0:v', '-map', '1:a', '-t', '30', ...encoded, at('late.mp4'));
  const projectId = await newProject();
  const paths = [at('dance.wav'), at('late.mp4')];
  const { media } = await tool('media_import', { projectId, paths });
  const [song, film] = media.map(({ id }) => id);

  const heard = await tool('music_beats', { projectId, media: song });
  assert.match(heard.text, /^About 100 BPM \(or 50\), sure /);
  const from = heard.beats.findIndex((t) => t > 10.4);
  heard.beats.slice(from).forEach((t, i) => {
    assert.ok(Math.abs(t - (10.5 + i * 0.6)) < 0.03, `beat ${i} is at ${t}`);
  });
  const times = [11, 12.6, 14, 20];
  const plan = await tool('snap_to_beats', { projectId, media: song, times });
  assert.equal(plan.text, '3 of 4 time(s) moved onto the beats (within 0.15 s).');
  assert.deepEqual(
    plan.times.map(({ to }) => Math.round(to * 10) / 10),
    [11.1, 12.6, 14.1, 20.1],
  );
  const ops = [
    { op: 'add-clip', args: { media: film } },
    { op: 'add-sound', args: { media: song, start: 0, duration: 30 } },
    ...plan.times.map(({ to }) => ({ op: 'split', args: { t: to } })),
  ];
  await tool('project_update', { projectId, ops });
  const cuts = app
    .stored(projectId)
    .clips.slice(1)
    .map((clip) => clip.in);
  assert.ok(
    cuts.every((t, i) => Math.abs(t - plan.times[i].to) < 0.06),
    `cuts at ${cuts}`,
  );

  // The same music in a film, where it begins later than the picture.
  const inFilm = await tool('music_beats', { projectId, media: film, from: 12.5 });
  assert.ok(Math.abs(inFilm.first_beat - 13) < 0.03, `the first at ${inFilm.first_beat}`);
  const before = readFileSync(calls, 'utf8');
  const again = await tool('music_beats', { projectId, media: film, from: 12.5 });
  assert.deepEqual([again.cached, again.beats], [true, inFilm.beats]);
  assert.equal(readFileSync(calls, 'utf8'), before, 'nothing listens again');
  utimesSync(at('late.mp4'), new Date(), new Date());
  const changed = await tool('music_beats', { projectId, media: film, from: 12.5 });
  assert.equal(changed.cached, false);
});

test('music ends with a film whose gaps an assistant closes, and a voice-over is heard to its end', async () => {
  const voice = fileURLToPath(new URL('../support/speech/hello.flac', import.meta.url));
  ffmpeg('-f', 'lavfi', '-i', 'sine=d=5', at('song.wav'));
  ffmpeg('-f', 'lavfi', '-i', 'testsrc2=s=160x90:r=10:d=4', ...encoded, at('short.mp4'));
  const projectId = await newProject();
  const paths = [voice, at('song.wav'), at('short.mp4')];
  const { media } = await tool('media_import', { projectId, paths });
  const [said, song, film] = media.map(({ id }) => id);
  // As a version of Ovrel left it that did not listen to what it imported.
  rmSync(path.join(app.projects, projectId, 'cache', said, 'speech.json'));
  const sound = { start: 2, duration: 4 };
  const ops = [
    { op: 'add-clip', args: { media: film, out: 2 } },
    { op: 'add-clip', args: { media: film, out: 2, at: 4 } },
    { op: 'add-sound', args: { media: said, ...sound } },
    { op: 'add-sound', args: { media: song, ...sound } },
    { op: 'close-gaps' },
  ];
  await tool('project_update', { projectId, ops });
  const lengths = app.stored(projectId).audio.map(({ media, duration }) => [media, duration]);
  assert.deepEqual(lengths, [
    [said, 4],
    [song, 2],
  ]);
});

test('a film is told what is wrong with it', async () => {
  const projectId = await newProject();
  const exported = path.join(app.projects, projectId, 'exports');
  mkdirSync(exported);
  const black = ['-f', 'lavfi', '-i', 'color=black:s=320x180:r=25:d=1.2'];
  const moving = ['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=25:d=5'];
  const tone = 'aevalsrc=0.02*sin(2*PI*997*t):s=48000:d=5.9';
  const late = ['-itsoffset', '0.3', '-f', 'lavfi', '-i', tone];
  const joined = ['-filter_complex', '[0][1]concat=n=2', '-map', '2:a'];
  ffmpeg(...black, ...moving, ...late, ...joined, ...encoded, path.join(exported, 'bad.mp4'));
  const film = { projectId, path: 'exports/bad.mp4' };
  const { text } = await tool('delivery_check', film);
  assert.deepEqual(text.split('\n').slice(1), [
    'Fix: The sound is very quiet (-37 LUFS). Aim for about -14.',
    'Fix: The sound starts 0.28 s after the picture; they may be out of step.',
    'Fix: The video starts with 1.2 s of black.',
  ]);
  const pace = await tool('pace_review', film);
  assert.equal(pace.text, 'Nothing moves from 0.0 s to 1.2 s.');

  // No way leads out of the projects.
  writeFileSync(path.join(folder, 'mine.mp4'), '');
  symlinkSync(folder, path.join(exported, 'way'));
  const up = path.relative(path.join(app.projects, projectId), at('mine.mp4'));
  for (const outside of [up, 'exports/way/mine.mp4', at('mine.mp4')])
    for (const args of [
      { projectId, path: outside },
      { path: path.resolve(exported, '..', outside) },
    ])
      await assert.rejects(
        tool('delivery_check', args),
        /^Error: Only files inside an Ovrel project/,
      );
});

test('two links give two videos; a stopped download goes on where it was', async (t) => {
  for (const colour of ['red', 'blue'])
    ffmpeg(
      '-f',
      'lavfi',
      '-i',
      `color=${colour}:s=160x90:r=10:d=2`,
      ...encoded,
      at(`${colour}.mp4`),
    );
  const noise = ['-f', 'lavfi', '-i', 'nullsrc=s=320x180:r=25:d=4,geq=random(1)*255:128:128'];
  ffmpeg(...noise, ...encoded, '-crf', '5', at('long.mp4'));
  const files = { '/a/video.mp4': 'red', '/b/video.mp4': 'blue', '/long.mp4': 'long' };
  const begun = []; // where each download of the long one began
  let slow = true;
  const server = createServer(async (request, response) => {
    const name = files[request.url];
    const bytes = name && readFileSync(at(`${name}.mp4`));
    const begin = Number(/bytes=(\d+)-/.exec(request.headers.range)?.[1] ?? 0);
    const range = begin
      ? { 'content-range': `bytes ${begin}-${bytes.length - 1}/${bytes.length}` }
      : {};
    response.writeHead(!name ? 404 : begin ? 206 : 200, {
      'content-type': 'video/mp4',
      'accept-ranges': 'bytes',
      ...range,
    });
    if (name === 'long') begun.push(begin);
    for (let i = begin; i < (bytes?.length ?? 0) && !response.destroyed; i += 65536) {
      response.write(bytes.subarray(i, i + 65536));
      if (name === 'long' && slow) await wait(100);
    }
    response.end();
  });
  await new Promise((resolve) => server.listen(0, 'localhost', resolve));
  t.after(() => {
    server.closeAllConnections();
    server.close();
  });
  const projectId = await newProject();
  const fetched = (name) =>
    app.api('media.importUrl', {
      projectId,
      add: true,
      url: `http://localhost:${server.address().port}/${name}`,
    });

  await assert.rejects(app.api('media.importUrl', { projectId, url: 'HTTPS://a.b' }), {
    message: 'Please paste a web link that starts with https://',
  });
  for (const name of ['a/video.mp4', 'b/video.mp4']) {
    const { state, error } = await app.job(await fetched(name));
    assert.equal(state, 'done', error);
  }
  const { media } = app.stored(projectId);
  assert.ok(isColour(colourAt(media[0].path), [254, 0, 0]), 'the first is red');
  assert.ok(isColour(colourAt(media[1].path), [0, 0, 254]), 'the second is blue');
  const gone = await app.job(await fetched('gone.mp4'));
  assert.equal(gone.error, 'This video is not available any more.');

  const { job } = await fetched('long.mp4');
  const downloads = path.join(app.projects, projectId, 'downloads');
  const isPart = (name) => name.endsWith('.part');
  await until(() => readdirSync(downloads, { recursive: true }).some(isPart), 'it downloads');
  await wait(500);
  await app.api('jobs.cancel', { id: job });
  assert.equal((await app.job(job)).state, 'cancelled');
  const running = readdirSync('/proc').filter((pid) => {
    try {
      return /^\d+$/.test(pid) && readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes(downloads);
    } catch {
      return false;
    }
  });
  assert.deepEqual(running, [], 'nothing goes on downloading');
  slow = false;
  begun.length = 0;
  const done = await app.job(await fetched('long.mp4'));
  assert.equal(done.state, 'done', done.error);
  assert.ok(begun.at(-1) > 0, `it began at ${begun}`);
});

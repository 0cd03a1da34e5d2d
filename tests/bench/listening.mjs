// What listening and looking cost beside ffmpeg alone: node tests/bench/listening.mjs [part of a name]
import { chmodSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { startApp } from '../app/harness.mjs';
import { ffmpeg } from '../support/footage.mjs';
import { inTurns, runParts, tell } from '../support/measure.mjs';

const folder = mkdtempSync(path.join(tmpdir(), 'ovrel-listening-'));
const at = (name) => path.join(folder, name);

// The recogniser itself is not measured: this one knows its 10,000 words already.
const token = (_, i) => ({ text: ` word${i}`, offsets: { from: i * 360, to: i * 360 + 300 } });
const tokens = Array.from({ length: 10000 }, token);
writeFileSync(at('words.json'), JSON.stringify({ transcription: [{ tokens }] }, null, 2));
writeFileSync(at('model.bin'), '');
mkdirSync(at('tools'));
const copy = `#!/bin/sh\nfor out; do :; done\ncp '${at('words.json')}' "$out.json"\n`;
writeFileSync(at('tools/whisper-cli'), copy);
chmodSync(at('tools/whisper-cli'), 0o755);
const env = { OVR_TOOLS_DIR: at('tools'), OVR_WHISPER_MODEL: at('model.bin') };
const app = await startApp({ env });

/** Makes a file an hour long and brings it into a new project, without its previews. */
async function hourOf(name, ...args) {
  ffmpeg(...args, at(`one-${name}`));
  ffmpeg('-stream_loop', '59', '-i', at(`one-${name}`), '-c', 'copy', at(name));
  const { id } = await app.api('project.create', { name });
  const project = app.stored(id);
  const duration = 3600;
  const media = { id: 'm1', kind: 'video', name, path: at(name), duration, hasAudio: true };
  await app.api('project.save', { project: { ...project, media: [media] } });
  const cache = path.join(app.projects, id, 'cache/m1');
  mkdirSync(cache, { recursive: true });
  writeFileSync(path.join(cache, 'meta.json'), JSON.stringify(media));
  return { projectId: id, mediaId: 'm1', media: 'm1' };
}

async function run(method, args) {
  const record = await app.job(await app.api(method, args), { every: 20 });
  if (record.state !== 'done') throw new Error(record.error ?? record.state);
  return record.result;
}

const memory = (field) =>
  Number(
    new RegExp(`${field}:\\s+(\\d+)`).exec(readFileSync(`/proc/${app.pid}/status`, 'utf8'))[1],
  ) / 1024;

const sound = ['-map', '0:a:0', '-af', 'aresample=async=1:first_pts=0', '-vn', '-ac', '1'];
const talk = 'aevalsrc=0.5*sin(2*PI*300*t)*lt(mod(t\\,5)\\,3.5):s=48000:d=60';
const picture = ['-f', 'lavfi', '-i', 'testsrc2=s=640x360:r=25:d=60', '-f', 'lavfi', '-i', talk];
const encoded = ['-preset', 'ultrafast', '-pix_fmt', 'yuv420p'];

const parts = {
  async 'words and pauses of an hour'() {
    const video = await hourOf('talk.mp4', ...picture, ...encoded);
    const [wav, words, pcm, pauses] = await inTurns(
      3,
      () => ffmpeg('-i', at('talk.mp4'), ...sound, '-ar', '16000', at('audio.wav')),
      () => run('captions.transcribe', video),
      () => ffmpeg('-i', at('talk.mp4'), ...sound, '-ar', '4000', '-f', 's16le', at('audio.pcm')),
      () => run('autocut.run', video),
    );
    tell('words, without the recogniser, beside their sound alone', words / wav, 1.1);
    tell('pauses beside their sound alone', pauses / pcm, 1.2);
  },

  async 'the beat of an hour'() {
    const drum = '0.7*sin(2*PI*70*mod(t,0.5))*exp(-14*mod(t,0.5))+0.1*sin(2*PI*330*t)';
    const music = await hourOf('music.mp3', '-f', 'lavfi', '-i', `aevalsrc='${drum}':s=44100:d=60`);
    const before = memory('VmRSS');
    let from = 0;
    const [decoded, beats] = await inTurns(
      3,
      () => ffmpeg('-i', at('music.mp3'), ...sound, '-ar', '22050', '-f', 'f32le', at('music.f32')),
      // Another part each time, or the answer is known.
      () => run('music.beats', { ...music, from: (from += 0.001) }),
    );
    tell('the beat beside decoding', beats / decoded, 2);
    tell('memory for it', memory('VmHWM') - before, 60, 'MB');
  },

  async 'looking at a film'() {
    ffmpeg(...picture, ...encoded, at('minute.mp4'));
    ffmpeg('-stream_loop', '9', '-i', at('minute.mp4'), '-c', 'copy', at('film.mp4'));
    const { id: projectId } = await app.api('project.create', { name: 'Film' });
    const film = path.join(app.projects, projectId, 'film.mp4');
    ffmpeg('-i', at('film.mp4'), '-c', 'copy', film);
    const black = ['-map', '0:v', '-vf', 'scale=320:-2,blackdetect=d=0.01:pix_th=0.10'];
    const loud = ['-map', '0:a', '-af', 'ebur128=peak=true:framelog=verbose', '-f', 'null', '-'];
    const grey = 'fps=10,scale=160:90:flags=area,format=gray';
    const request = { projectId, path: 'film.mp4' };
    const [measured, delivery, sampled, pace] = await inTurns(
      3,
      () => ffmpeg('-i', film, ...black, ...loud),
      () => run('review.delivery', request),
      () => ffmpeg('-i', film, '-an', '-vf', grey, '-f', 'rawvideo', at('grey.raw')),
      () => run('review.pace', request),
    );
    tell('the check before an upload beside its measures alone', delivery / measured, 1.2);
    tell('the check of the pace beside its pictures alone', pace / sampled, 1.2);
  },
};

try {
  await runParts(parts);
} finally {
  await app.stop();
  rmSync(folder, { recursive: true, force: true });
}

// Computes and writes one sound after another: gets a place in the list, answers what became of it.
import path from 'node:path';
import { parentPort, workerData } from 'node:worker_threads';
import { writeSound } from './ffmpeg.mjs';
import { SOUNDS } from './groups.mjs';
import { RATE } from './kit.mjs';
import { recordingsUsed } from './recordings.mjs';

parentPort.on('message', async (i) => {
  const { name, make } = SOUNDS[i];
  const sound = make();
  const whole = sound.every((side) => side.every(Number.isFinite) && side.some((v) => v > 0.01));
  if (!whole) throw new Error(`${name} is no sound.`);
  await writeSound(sound, path.join(workerData, `${name}.mp3`));
  parentPort.postMessage({ i, length: sound[0].length / RATE, recordings: recordingsUsed() });
});

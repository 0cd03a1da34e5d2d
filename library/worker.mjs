// Computes some sounds and writes them: gets their places in the list, answers what became of them.
import path from 'node:path';
import { parentPort, workerData } from 'node:worker_threads';
import { writeSounds } from './ffmpeg.mjs';
import { SOUNDS } from './groups.mjs';
import { RATE } from './kit.mjs';
import { recordingsUsed } from './recordings.mjs';

parentPort.on('message', async (places) => {
  const made = places.map((i) => {
    const { name, make } = SOUNDS[i];
    const sound = make();
    const whole = sound.every((side) => side.every(Number.isFinite) && side.some((v) => v > 0.01));
    if (!whole) throw new Error(`${name} is no sound.`);
    return { i, sound, file: path.join(workerData, `${name}.mp3`) };
  });
  await writeSounds(made);
  const lengths = made.map(({ i, sound }) => [i, sound[0].length / RATE]);
  parentPort.postMessage({ lengths, recordings: recordingsUsed() });
});

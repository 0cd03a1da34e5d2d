// Makes the built-in library: sounds and backgrounds, computed with fixed seeds.
//
//   OVR_RECORDINGS=<folder> node make.mjs <target folder> [<beginning of the names of sounds>]
//
// The same scripts always make the same library.
import { mkdir, writeFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { Worker } from 'node:worker_threads';
import { backgrounds } from './backgrounds.mjs';
import { SOUNDS } from './groups.mjs';
import { origins } from './recordings.mjs';

const [target, only = ''] = process.argv.slice(2);
if (!target) {
  console.error('Usage: node make.mjs <target folder> [<beginning of the names of sounds>]');
  process.exit(2);
}

const AT_ONCE = 8; // sounds that share one encoder: starting it takes longer than encoding one

/** Makes all sounds on all cores; answers their lengths and the recordings in them. */
async function makeSounds(folder) {
  const lengths = new Map();
  const recordings = new Set();
  const waiting = [...SOUNDS.keys()].filter((i) => SOUNDS[i].name.startsWith(`lib-${only}`));
  const work = () =>
    new Promise((resolve, reject) => {
      const worker = new Worker(new URL('./worker.mjs', import.meta.url), { workerData: folder });
      const next = () => {
        if (waiting.length) worker.postMessage(waiting.splice(0, AT_ONCE));
        else worker.terminate().then(resolve);
      };
      worker.on('message', ({ lengths: some, recordings: used }) => {
        some.forEach(([i, length]) => lengths.set(i, length));
        used.forEach((name) => recordings.add(name));
        next();
      });
      worker.on('error', reject);
      next();
    });
  await Promise.all(Array.from({ length: os.availableParallelism() }, work));
  return { lengths, recordings: [...recordings].sort() };
}

const CREDITS = `The sound effects in this folder are free to use in any film, without naming anybody.
All are computed. Some hold parts of the recordings below, which their makers gave into the public
domain (CC0 1.0).
`;

await mkdir(path.join(target, 'sounds'), { recursive: true });
await mkdir(path.join(target, 'backgrounds'), { recursive: true });
const { lengths, recordings } = await makeSounds(path.join(target, 'sounds'));
const sfx = [...lengths.keys()]
  .sort((a, b) => a - b)
  .map((i) => {
    const { name, label, category, description } = SOUNDS[i];
    const duration = Math.round(lengths.get(i) * 1000) / 1000;
    return { name, file: `sounds/${name}.mp3`, label, category, duration, description };
  });
const lines = [CREDITS, ...(await origins(recordings))];
await writeFile(path.join(target, 'sounds/CREDITS.txt'), `${lines.join('\n')}\n`);

const pictures = only ? [] : backgrounds(target);
const rest = [...pictures];
await Promise.all(
  Array.from({ length: 4 }, async () => {
    while (rest.length) await rest.pop().make();
  }),
);
const listed = { sfx, backgrounds: pictures.map(({ entry }) => entry) };
await writeFile(path.join(target, 'library.json'), `${JSON.stringify(listed, null, 2)}\n`);

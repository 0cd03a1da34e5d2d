// Mixes the sound of a composed page whose files are only laid together:
//
//   node sound.mjs <page folder> --out <file.wav>
//
// It prints one JSON line, {"ok": true} or {"ok": false, "error"}; the renderer mixes what is more.
import { join, resolve } from 'node:path';
import { parseArgs } from 'node:util';
import { layMix, readSounds, saveWave } from './film/sound.js';

const { values, positionals } = parseArgs({
  options: { out: { type: 'string' } },
  allowPositionals: true,
});
let answer = { ok: true };
try {
  const dir = resolve(positionals[0]);
  const { length, sounds } = readSounds(join(dir, 'index.html'));
  const time = { from: 0, to: length };
  if (!sounds || !(await saveWave(dir, sounds, time, resolve(values.out)))) {
    await layMix(dir, 'index.html');
    throw new Error('The sound is more than its files.');
  }
} catch (error) {
  answer = { ok: false, error: error.message };
}
console.log(JSON.stringify(answer));

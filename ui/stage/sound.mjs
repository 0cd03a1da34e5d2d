// Mixes the sound of a composed page whose files are only laid together:
//
//   node sound.mjs <page folder> --out <file.wav>
//
// It ends with 1 when something went wrong, or when the sound needs the renderer.
import { readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { parseArgs } from 'node:util';
import { plainSounds, saveWave } from './film/sound.js';

const { values, positionals } = parseArgs({
  options: { out: { type: 'string' } },
  allowPositionals: true,
});
try {
  const dir = resolve(positionals[0]);
  const [, page] = readFileSync(join(dir, 'index.html'), 'utf8').split('<div id="root"');
  const time = { from: 0, to: Number(/data-duration="([\d.]+)"/.exec(page)[1]) };
  const sounds = plainSounds(page);
  const isMixed = !!sounds?.length && (await saveWave(dir, sounds, time, resolve(values.out)));
  if (!isMixed) throw new Error('The sound is more than its files.');
} catch (error) {
  console.error(error.message);
  process.exitCode = 1;
}

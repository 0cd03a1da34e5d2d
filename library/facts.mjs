// Measures the sounds of a finished library and writes the table that puts them on cuts:
//
//   node facts.mjs <built library>
import { readFile, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { readSounds } from './ffmpeg.mjs';
import { measure } from './measure.mjs';

const TABLE = new URL('../ui/stage/sound-facts.js', import.meta.url);
const HEAD = `// The timing of the built-in sound effects, measured on the finished files by library/facts.mjs:
// [length, loudest moment, first sound, last sound] in seconds, and the level of the loudest 50 ms in dBFS.
// prettier-ignore
export const SOUND_FACTS = Object.freeze({
`;

const BATCH = 30; // sounds that are decoded at once

const rounded = (x, digits) => Number(x.toFixed(digits));

/** The row of a sound in the table; measure the decoded file, not what went into it. */
export function factsOf(sound) {
  const { length, loudest, first, last, peak } = measure(sound);
  return [...[length, loudest, first, last].map((s) => rounded(s, 3)), rounded(peak, 1)];
}

/** The sounds of a built library, or of a group: {name, sound}, in the order of their names. */
export async function* soundsOf(library, group = '') {
  const { sfx } = JSON.parse(await readFile(path.join(library, 'library.json'), 'utf8'));
  const wanted = sfx.filter(({ name }) => name.startsWith(`lib-${group}`));
  wanted.sort((a, b) => (a.name < b.name ? -1 : 1));
  for (let from = 0; from < wanted.length; from += BATCH) {
    const some = wanted.slice(from, from + BATCH);
    const sounds = await readSounds(some.map(({ file }) => path.join(library, file)));
    for (const [n, { name }] of some.entries()) yield { name, sound: sounds[n] };
  }
}

if (import.meta.filename === process.argv[1]) {
  const rows = [];
  for await (const { name, sound } of soundsOf(process.argv[2]))
    rows.push(`  '${name}': [${factsOf(sound).join(', ')}],\n`);
  await writeFile(TABLE, `${HEAD}${rows.join('')}});\n`);
}

// Recordings that nobody can compute well: all in the public domain (CC0), so that films made with them
// owe nothing to anybody. They lie in the folder that OVR_RECORDINGS names.
import { readFile } from 'node:fs/promises';
import path from 'node:path';
import { readSound } from './ffmpeg.mjs';

const folder = process.env.OVR_RECORDINGS ?? '';
const read = new Map();

/** A recording as [left, right]; the same arrays each time, so do not write into them. */
export function recording(name) {
  if (!read.has(name)) read.set(name, readSound(path.join(folder, 'samples', `${name}.flac`)));
  return read.get(name);
}

/** The names of all recordings that were used so far. */
export const recordingsUsed = () => [...read.keys()];

/** Where recordings come from, a line each, as the text beside them says. */
export async function origins(names) {
  if (!names.length) return [];
  const plain = (name) => name.replaceAll('_', '');
  const known = new Map();
  for (const line of (await readFile(path.join(folder, 'PROVENANCE.md'), 'utf8')).split('\n')) {
    const [, name, from] = line.match(/^\* `:?(\w+)`\s*-\s*(.+)$/) ?? [];
    if (name) known.set(plain(name), from.replaceAll('*', ''));
  }
  return names.map((name) => {
    const from = known.get(plain(name));
    if (!from) throw new Error(`Nobody knows where the recording ${name} comes from.`);
    return `${name}: ${from}`;
  });
}

// What runs on this machine.
import { readdirSync, readFileSync } from 'node:fs';

/** What there is now, as {id, parent, line}. */
function processes() {
  const found = [];
  for (const id of readdirSync('/proc').filter((name) => /^\d+$/.test(name))) {
    try {
      const line = readFileSync(`/proc/${id}/cmdline`, 'latin1').replaceAll('\0', ' ');
      const parent = /^PPid:\s*(\d+)/m.exec(readFileSync(`/proc/${id}/status`, 'latin1'))[1];
      found.push({ id: Number(id), parent: Number(parent), line });
    } catch {
      // it has ended
    }
  }
  return found;
}

/** The command lines of this machine's processes that hold `text`. */
export const commands = (text) =>
  processes()
    .map(({ line }) => line)
    .filter((line) => line.includes(text));

/** The command lines of all that a process has running, however far below it. */
export function commandsBelow(pid) {
  const all = processes();
  const below = new Set([pid]);
  for (let size = 0; size < below.size;) {
    size = below.size;
    for (const { id, parent } of all) if (below.has(parent)) below.add(id);
  }
  return all.filter(({ id, line }) => id !== pid && below.has(id) && line).map(({ line }) => line);
}

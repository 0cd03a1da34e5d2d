// What runs on this machine.
import { readdirSync, readFileSync } from 'node:fs';

/** The command lines of this machine's processes that hold `text`. */
export function commands(text) {
  const found = [];
  for (const id of readdirSync('/proc').filter((name) => /^\d+$/.test(name))) {
    try {
      const line = readFileSync(`/proc/${id}/cmdline`, 'latin1').replaceAll('\0', ' ');
      if (line.includes(text)) found.push(line);
    } catch {
      // it has ended
    }
  }
  return found;
}

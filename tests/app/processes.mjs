// What runs on this machine.
import { readdirSync, readFileSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';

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

/** Waits at most five seconds for something to come true. */
export async function soon(done) {
  for (let i = 0; i < 100 && !done(); i++) await wait(50);
}

// The built-in sound effects as the app brings them along: their timing, their ends, and that each is its own.
import assert from 'node:assert/strict';
import path from 'node:path';
import test from 'node:test';
import { factsOf, soundsOf } from '../../library/facts.mjs';
import { below } from '../../library/measure.mjs';
import { distance } from '../../library/spectrum.mjs';
import { SOUND_FACTS } from '../../ui/stage/sound-facts.js';

const library = path.join(process.env.OVR_APP, '../../Resources/library');
const MOST = [0.002, 0.011, 0.02, 0.05, 1]; // what encoders may differ in
const near = (a, b, most) => Math.abs(a - b) <= most;

test('the built-in sounds are clean, all different, and begin and end when the table says', async () => {
  const faults = [];
  const groups = new Map();
  for await (const { name, sound } of soundsOf(library)) {
    const [row, known] = [factsOf(sound), SOUND_FACTS[name] ?? []];
    // Even sounds have many moments that are as loud: another processor may find another of them.
    if (below(sound, known[1]) < 0.5) row[1] = known[1];
    if (!row.every((x, i) => near(x, known[i], MOST[i])))
      faults.push(`${name}: measured ${row}, the table says ${known}; run library/facts.mjs`);
    const loudest = (part) => part.reduce((most, x) => Math.max(most, Math.abs(x)), 0);
    if (sound.some((c) => loudest(c) >= 1)) faults.push(`${name} is clipped`);
    if (sound.some((c) => Math.max(loudest(c.subarray(0, 24)), loudest(c.subarray(-24))) > 0.02))
      faults.push(`${name} begins or ends with a click`);
    const group = name.split('-')[1];
    const others = groups.get(group) ?? [];
    for (const other of others)
      if (distance(other.sound, sound) < 3) faults.push(`${name} sounds like ${other.name}`);
    groups.set(group, [...others, { name, sound }]);
  }
  assert.deepEqual(faults, []);
  const names = [...groups.values()].flat().map(({ name }) => name);
  assert.deepEqual(Object.keys(SOUND_FACTS), names);
});

// Many random edits in a row: whatever a person does, the timeline stays sound, and an edit that is
// refused changes nothing.
import assert from 'node:assert/strict';
import test from 'node:test';
import * as M from '../../ui/stage/model.js';
import { EDITS, checkSound, picker, randomFrom, start } from '../support/random-edits.mjs';

for (let seed = 1; seed <= 40; seed++)
  test(`random edits, seed ${seed}`, () => {
    const project = start();
    const r = picker(randomFrom(seed), () => project);
    for (let step = 0; step < 30; step++) {
      const name = r.of(Object.keys(EDITS));
      const before = JSON.stringify(project);
      try {
        EDITS[name](project, r);
        M.settleSounds(project);
      } catch (error) {
        if (!(error instanceof M.TrackError)) throw error;
        assert.equal(JSON.stringify(project), before, `${name} was refused but changed something`);
      }
      try {
        checkSound(project);
      } catch (error) {
        error.message = `step ${step}, ${name}: ${error.message}`;
        throw error;
      }
    }
    const read = M.normalizeProject(project);
    assert.deepEqual(M.normalizeProject(read), read);
  });

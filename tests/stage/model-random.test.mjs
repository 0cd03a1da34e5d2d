// Many random edits in a row: whatever a person does, the timeline stays sound, and an edit that is
// refused changes nothing.
import assert from 'node:assert/strict';
import test from 'node:test';
import * as M from '../../ui/stage/model.js';
import { EDITS, all, picker, randomFrom, start } from '../support/random-edits.mjs';

const SLACK = 0.002; // two edges, each rounded to a millisecond

function checkSound(project) {
  const items = all(project);
  assert.equal(new Set(items.map((item) => item.id)).size, items.length, 'every id once');
  for (const { start, end } of M.layout(project).clips) assert.ok(end > start, 'no empty clip');
  for (const tie of ['group', 'link']) {
    const tied = items.map((item) => item[tie]).filter(Boolean);
    for (const id of tied) assert.ok(tied.indexOf(id) !== tied.lastIndexOf(id), `a lone ${tie}`);
  }
  for (const track of project.tracks.filter((t) => !t.main)) {
    let end = 0;
    for (const item of M.itemsOnTrack(project, track.id).sort((a, b) => a.start - b.start)) {
      assert.ok(item.start > end - SLACK, `${item.id} lies over another item on ${track.id}`);
      end = item.start + item.duration;
    }
  }
  for (const room of M.linkedSounds(project))
    for (const sound of project.audio)
      if (sound.track === room.track && !M.trackLockReason(project, sound.track))
        assert.ok(
          sound.start > room.start + room.duration - SLACK ||
            sound.start + sound.duration < room.start + SLACK,
          `${sound.id} plays under the sound of ${room.id}`,
        );
  const layers = new Set(project.tracks.filter((t) => !t.main).map((t) => t.id));
  for (const item of items)
    if (!project.clips.includes(item)) assert.ok(layers.has(item.track), `${item.id} has no layer`);
}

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

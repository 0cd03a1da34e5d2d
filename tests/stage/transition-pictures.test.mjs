import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { after, before, test } from 'node:test';
import { presetTransition } from '../../ui/stage/transitions.js';
import { pixels, ssim, stageBrowser } from '../support/stage-pages.mjs';

let stage;
before(async () => {
  stage = await stageBrowser();
});
after(() => stage.close());

/** A picture of two halves, as a media record. */
function halves(id, left, right) {
  const path = join(stage.folder, `${id}.png`);
  const colour = (name) => ['-f', 'lavfi', '-i', `color=${name}:s=64x72`];
  const join2 = ['-filter_complex', 'hstack', '-frames:v', '1', path];
  execFileSync('ffmpeg', ['-v', 'error', ...colour(left), ...colour(right), ...join2]);
  return { id, kind: 'image', path, width: 128, height: 72 };
}

const canvas = { width: 320, height: 180, fps: 30 };

/** A page of clips of 2 s each, alternating between two pictures, with these transitions. */
const withTransitions = (media, transitions, mode) =>
  stage.open(
    {
      canvas,
      media,
      clips: [null, ...transitions].map((transition, i) => ({
        id: `c${i}`,
        media: media[i % 2].id,
        in: 0,
        out: 2,
        transition,
      })),
    },
    mode,
  );

test('camera moves show the whole picture going on, never an empty corner', async () => {
  const media = [halves('a', 'white', 'yellow'), halves('b', 'yellow', 'white')];
  const ids = ['whirl', 'whirl-out', 'fly-out', 'quick-pan', 'hand-shake'];
  const { page, at } = await withTransitions(
    media,
    ids.map((id) => presetTransition(id)),
  );
  for (const [i, id] of ids.entries())
    for (const aside of [-0.1, 0, 0.1]) {
      const seen = pixels(await at(2 * (i + 1) + aside), 16, 9);
      const darkest = Math.min(...seen.map(([r, g]) => Math.min(r, g)));
      assert.ok(darkest > 200, `${id}, ${aside} s from the cut: ${darkest}`);
    }
  assert.deepEqual(page.errors, []);
});

test('a spin through half a turn shows the picture the other way round', async () => {
  const media = [halves('c', 'red', 'blue'), halves('d', 'lime', 'lime')];
  const turn = { type: 'spin-through', angle: 360, cut: 0.5, duration: 2, blur: 0 };
  const { at } = await withTransitions(media, [turn]);
  // The old picture has turned by angle · t² of the way to the cut.
  const [left, right] = pixels(await at(1 + Math.SQRT1_2), 2, 1);
  assert.ok(left[2] > 180 && left[0] < 70, `left ${left}`);
  assert.ok(right[0] > 180 && right[2] < 70, `right ${right}`);
});

test('going back in time leaves nothing of a later transition behind', async () => {
  const media = [halves('e', 'red', 'red'), halves('f', 'blue', 'blue')];
  const both = [presetTransition('colour-rings'), { type: 'flash', duration: 1 }];
  const wandering = await withTransitions(media, both);
  const first = await wandering.at(1);
  for (const t of [4, 2, 3.9, 1.8]) await wandering.at(t);
  assert.ok(first.equals(await wandering.at(1)));
});

test('a small player shows blurred moves as the film does, also while it plays', async () => {
  const media = [halves('m', 'red', 'yellow'), halves('n', 'blue', 'lime')];
  const moves = ['spin', 'slide'].map((type) => ({ type, duration: 1 }));
  const [film, player] = await Promise.all(
    ['render', 'preview'].map((mode) => withTransitions(media, moves, mode)),
  );
  for (const { page } of [film, player])
    await page.addStyleTag({ content: '#root { transform: scale(0.4); transform-origin: 0 0 }' });
  for (const playing of [false, true]) {
    await player.page.evaluate((detail) => {
      document.getElementById('root').ovrDetail = detail;
    }, playing ? 1 : undefined); // prettier-ignore
    for (const t of [1.9, 2.05, 3.95]) {
      const alike = ssim(await film.at(t), await player.at(t));
      assert.ok(alike > 0.99, `${t} s${playing ? ', playing' : ''}: ${alike}`);
    }
  }
});

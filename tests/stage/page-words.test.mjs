// How the page writes times, sizes and what happened.
import assert from 'node:assert/strict';
import test from 'node:test';
import * as F from '../../ui/js/format.js';
import { importText } from '../../ui/js/project-panel/pj-model.js';
import { moveSentences } from '../../ui/js/tl-plan/words.js';

const back = (seconds) => new Date(Date.now() - seconds * 1000).toISOString();

for (const [what, got, want] of [
  ['frames after the seconds', F.timecode(1.5, 24), '00:00:01:12'],
  ['no time before the start', F.timecode(-3), '00:00:00:00'],
  ['the last frame before an hour', F.timecode(3599.999, 25), '01:00:00:00'],
  ['minutes and seconds', F.clock(65), '1:05'],
  ['a second lasts until the next one begins', F.clock(46.97), '0:46'],
  ['tenths', F.clock(7.5, 1), '0:07.5'],
  ['rounding carries into the minutes', F.clock(59.96, 1), '1:00.0'],
  ['minutes are not wrapped', F.duration(3725), '62:05'],
  ['a film is as long as its timecode says', F.duration(64.54), '01:04'],
  ['a file that misses its last second by a frame', F.duration(5.97), '00:06'],
  ['whole seconds', F.secs(2), '2 s'],
  ['a gigabyte', F.bytes(2 ** 30), '1.0 GB'],
  ['whole megabytes from a hundred on', F.bytes(100 * 2 ** 20), '100 MB'],
  ['nothing', F.bytes(0), '0 MB'],
  ['seconds ago', F.ago(back(44)), 'just now'],
  ['a minute ago', F.ago(back(50)), '1 min ago'],
  ['a day and a half ago', F.ago(back(36 * 3600)), '2 days ago'],
  ['no time at all', F.ago('soon'), ''],
  ['a name with two dots', F.stripExt(F.baseName('/a.b/Holiday.clip.mov')), 'Holiday.clip'],
  ['a home folder here', F.prettyPath('/home/ann/Movies'), '~/Movies'],
  ['a folder beside it', F.prettyPath('/rooted/x'), '/rooted/x'],
  [
    'an import that brought nothing',
    importText({ skipped: 1 }),
    'Nothing was added. 1 file was skipped because Ovrel can not open it.',
  ],
  [
    'what a clip loses on the main layer, and only once the hint on captions',
    moveSentences({ dropped: ['effect', 'transition'], captions: true }, { captionsShown: true }),
    ['The transition and the effect are kept for when the clip goes back to the main video layer.'],
  ],
]) {
  test(what, () => assert.deepEqual(got, want));
}

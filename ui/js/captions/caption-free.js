// Captions typed by hand: words with times of the film instead of a file's.
import { roundMs } from '../../stage/model/numbers.js';
import { $, el } from '../dom.js';
import { M } from '../stage-api.js';
import { openPopover, toast } from '../ui.js';
import { run } from './caption-edit.js';
import { seqIdOf } from './captions-gate.js';

/** Seconds that `n` words stay on screen. */
export const typedDuration = (n) => Math.max(1.5, Math.round(n * 40) / 100);

/** The words of one caption of sequence `seq` from `start` on: {words, end}, or null without any. */
export function freeCaptionWords(text, start, { uid, seq, duration }) {
  const tokens = M.parseCaptionText(text);
  if (!tokens?.length) return null;
  const from = Math.max(0, start);
  const length = duration > 0 ? duration : typedDuration(tokens.length);
  const timeOf = (i) => roundMs(from + (length * i) / tokens.length);
  const words = tokens.map((token, i) => ({
    id: uid('w'),
    media: '',
    text: token.text,
    start: timeOf(i),
    end: timeOf(i + 1),
    off: false,
    key: !!token.key,
    free: true,
    seq,
    br: i === 0,
    nb: i > 0,
  }));
  return { words, end: timeOf(tokens.length) };
}

/** Adds a caption at `at`; answers its words, or null. */
export function addFreeCaption(S, text, at, duration) {
  const made = freeCaptionWords(text, at, { uid: M.uid, seq: seqIdOf(S.project), duration });
  if (!made) return null;
  const add = (project) => M.addTypedCaption(project, made.words);
  return run(S, 'Add caption', add, { src: 'captions' }) ? made.words : null;
}

/** Asks for the words of a caption at the playhead. */
export function openTypeCaption(S, anchor, done) {
  const box = el(`
    <form class="pop-form">
      <h3>Type a caption</h3>
      <input class="input" type="text" aria-label="Your caption" placeholder="Your caption" autocomplete="off" />
      <button class="btn primary" type="submit">Add caption</button>
    </form>`);
  const input = $('input', box);
  const add = () => addFreeCaption(S, input.value.toWellFormed(), S.time);
  box.addEventListener('submit', (event) => {
    event.preventDefault();
    if (!M.parseCaptionText(input.value)?.length) return void toast('Type some words first.');
    const words = add();
    if (!words) return;
    input.value = '';
    popover.close();
    const group = S.captions.find((g) => g.source.includes(words[0].id));
    if (group) S.select('caption', group.id);
    S.seekStart(group ? M.captionReadable(S.project, group) : words[0].start);
    done?.();
  });
  const popover = openPopover(anchor, box, {
    width: 300,
    above: true,
    label: 'Type a caption',
    onClose: ({ gaveUp }) => gaveUp || add(), // also when something else is pressed
  });
  input.focus({ preventScroll: true });
}

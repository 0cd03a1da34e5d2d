// Finding words in the transcript, and replacing them.
import { M } from '../stage-api.js';
import { toast } from '../ui.js';
import { lockedText } from './caption-edit.js';
import { findWords, replaceInWords } from './transcript-model.js';

/**
 * `root` holds its fields, `kept` is what the panel remembers: {find, repl, frOpen}. `changed()` is called when
 * other words are found. Answers {hits (the ids of the words that were looked for), paint(), toggle()}.
 */
export function createSearch(S, root, { kept, changed }) {
  const [find, by, count, all] = root.children;
  const words = () => M.wordsHere(S.project);
  let hits = new Set();
  function paint() {
    root.hidden = !kept.frOpen;
    const matches = findWords(kept.frOpen ? words() : [], find.value);
    hits = matches.ids;
    changed();
    const what = matches.count === 1 ? 'match' : 'matches';
    count.textContent = find.value.trim() ? `${matches.count} ${what}` : '';
  }
  function replaceAll() {
    const locked = lockedText(S);
    if (locked) return toast(locked);
    const text = find.value;
    let changed = 0;
    S.edit(
      'Replace words',
      (project) => (changed = replaceInWords(M.wordsHere(project), text, by.value.toWellFormed())),
      { src: 'captions' },
    );
    if (!changed) return toast('Nothing to replace.', { timeout: 2600 });
    const what = changed === 1 ? 'word' : 'words';
    toast(`Replaced in ${changed} ${what}. You can undo it.`, { timeout: 2600 });
    find.value = by.value = kept.find = kept.repl = '';
    return paint();
  }
  find.value = kept.find;
  by.value = kept.repl;
  root.addEventListener('input', () => {
    kept.find = find.value;
    kept.repl = by.value;
    paint();
  });
  root.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    replaceAll();
  });
  all.addEventListener('click', replaceAll);

  return {
    get hits() {
      return hits;
    },
    paint,
    toggle() {
      kept.frOpen = !kept.frOpen;
      paint();
      if (kept.frOpen) find.focus();
    },
  };
}

// Which cards of the Project tab are picked.
import { cardKeys, emptyPick, parseKey, pick, pickAll, prune, seqKey } from './pj-model.js';

/**
 * `view()` is what the tab shows (`viewOf`). `onChange()` follows what a person picks; `reset` and `keep` are
 * for a tab that is drawn anyway. Answers
 * - `sel`: the set of picked keys; `only`: the key of the one that is picked alone, or null;
 * - `onlyFile()`: that one, if it is a file; `files()`: all picked files in the order in which they are shown;
 * - `choose(key, event)`, `all()`, `none()`;
 * - `reset(key)`: only that one, or none; `keep(keys)`: none but these, true when fewer are left.
 */
export function createPicks(S, view, onChange) {
  let picked = emptyPick();
  const set = (next) => {
    picked = next;
    onChange();
  };
  /** Files and folders form one list, the sequences another. */
  const listOf = (key) =>
    parseKey(key).kind === 'seq' ? view().seqs.map(seqKey) : cardKeys(view());

  return {
    get sel() {
      return picked.sel;
    },
    get only() {
      return picked.sel.size === 1 ? [...picked.sel][0] : null;
    },
    onlyFile() {
      const one = parseKey(this.only);
      return one?.kind === 'media' ? S.media(one.id) : null;
    },
    files: () =>
      cardKeys(view())
        .filter((key) => picked.sel.has(key))
        .map(parseKey)
        .filter(({ kind }) => kind === 'media')
        .map(({ id }) => S.media(id)),
    choose: (key, event) =>
      set(
        pick(picked, key, listOf(key), {
          shift: event?.shiftKey,
          toggle: event?.metaKey || event?.ctrlKey,
        }),
      ),
    all: () => set(pickAll(view())),
    none: () => set(emptyPick()),
    reset(key) {
      picked = key ? { sel: new Set([key]), anchor: key } : emptyPick();
    },
    keep(keys) {
      const before = picked.sel.size;
      picked = prune(picked, keys);
      return picked.sel.size !== before;
    },
  };
}

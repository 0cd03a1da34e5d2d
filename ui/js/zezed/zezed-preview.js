// What the player says while the program prepares see-through videos, and when it shows them.

export const WORDS = {
  making: 'Getting see-through videos ready for the preview…',
  failed:
    'A see-through video could not be prepared for the preview. The exported video is not affected.',
};

/** What to tell of a state of `hf.previewStatus`: {kind: "busy" or "err", text}, or null. */
export function previewNote(state) {
  if (!state) return null;
  if (state.pending > 0 && (state.job || state.waiting)) {
    const percent = Math.min(99, Math.floor((state.progress || 0) * 100 + 1e-9));
    const known = state.job && state.progress > 0;
    return { kind: 'busy', text: known ? `${WORDS.making} ${percent} %` : WORDS.making };
  }
  if (state.error) {
    return { kind: 'err', text: typeof state.error === 'string' ? state.error : WORDS.failed };
  }
  return null;
}

/** Follows the states of one composition, from the one that it was opened with. */
export const createPreviewWatch = (first) => ({ base: first?.done ?? '', seen: new Set() });

/** {note, reload, again}: what to tell, whether new copies are there, and whether to ask once more. */
export function previewStep(watch, state) {
  const done = state?.done ?? '';
  const reload = !!done && state.made > 0 && done !== watch.base && !watch.seen.has(done);
  if (done) watch.seen.add(done);
  return { note: previewNote(state), reload, again: !!(state?.job || state?.waiting) };
}

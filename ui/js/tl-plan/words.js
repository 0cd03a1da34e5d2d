export const SOUND_HINT = 'This sound belongs to its video. Use Unlink to move it alone.';
export const INSERT_LABEL = 'Insert here';
export const REFUSED = 'This can not go there.';
export const NUDGE_START = 'It is already at the start of the video.';
export const NUDGE_BEFORE = 'The item before it is in the way.';
export const NUDGE_AFTER = 'The item after it is in the way.';
export const CAPTIONS_HINT =
  'Captions follow the main video layer. Move the clip back to show them again.';

/** What to tell about a move, from the model's answer; each sentence once. */
export function moveSentences(r, { captionsShown = false } = {}) {
  const dropped = new Set(r?.dropped ?? []);
  const kept = ['transition', 'effect'].filter((name) => dropped.has(name));
  const gone = (what) => `The ${what} was removed because the main video layer has none.`;
  const sentences = [...(r?.notes ?? [])];
  if (kept.length) {
    const are = kept.length > 1 ? 'are' : 'is';
    sentences.push(
      `The ${kept.join(' and the ')} ${are} kept for when the clip goes back to the main video layer.`,
    );
  }
  if (dropped.has('mode')) sentences.push(gone('layout setting'));
  if (dropped.has('blend')) sentences.push(gone('blend mode'));
  if (r?.captions) sentences.push(CAPTIONS_HINT);
  return [...new Set(sentences)].filter((text) => !(captionsShown && text === CAPTIONS_HINT));
}

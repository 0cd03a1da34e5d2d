// A composition can only be fine-tuned; an assistant can rebuild it as parts that every panel changes.

/** Tags and tips of the two kinds of results. */
export const KIND_WORDS = {
  sequence: 'Sequence (editable)',
  composition: 'Composition (fine-tune only)',
};
export const KIND_TIPS = {
  sequence: 'A normal sequence: every panel can change it.',
  composition:
    'You can change its words, pictures, sounds and timing. Your AI assistant can rebuild it as editable parts.',
};

export const WORDS = {
  note: 'This is a composition, so you can only fine-tune it here, but your AI assistant can rebuild it as editable parts in a normal sequence.',
  open: 'Make it editable…',
  openTip:
    'Get the sentence that asks your AI assistant to rebuild this composition as editable parts',
  hide: 'Do not show again',
  hideTip: 'Hide this note for this composition',
  title: 'Make it editable',
  intro:
    'Your AI assistant can rebuild this composition as components in a normal sequence. There you get every panel: effects, keyframes and animations. The composition itself is not changed.',
  connect: 'Connect an assistant in Settings, if you have not yet.',
  give: 'Give your assistant this sentence:',
  copied: 'Copied. Paste it to your AI assistant.',
  notCopied: 'Could not copy. Select the sentence and copy it yourself.',
  settings: 'Open the connection page',
  hideHere: 'Do not show again for this composition',
};

/** A composition's name as it may stand in straight quotes. */
export function sequenceName(name) {
  const plain = String(name ?? '')
    .replace(/["“”„‟]/g, "'")
    .replace(/\s+/g, ' ')
    .trim();
  return [...plain].slice(0, 120).join('').trim() || 'Rebuilt composition';
}

/** What to tell the assistant. */
export function askSentence({ name, id }) {
  const quoted = `"${sequenceName(name)}"`;
  const known = String(id ?? '').replace(/[^\w.-]/g, '');
  return (
    `In Ovrel, rebuild the composition ${quoted}${known && ` (id ${known})`} as components in a sequence called ${quoted}. ` +
    'First read the Ovrel guide topic components, then read the composition with composition_open. ' +
    'Ask me which project to use if it is not clear.'
  );
}

export const noteKey = (id) => `zezed.editNote.${id}`;
/** `get(key)` reads a setting; only a stored true hides the note. */
export const noteHidden = (get, id) => get(noteKey(id)) === true;

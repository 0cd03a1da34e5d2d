// What the kinds of a composition's items are called, and how they are drawn in lists.

export const KIND_NAME = {
  word: 'Word',
  clip: 'Section',
  audio: 'Sound',
  video: 'Video',
  image: 'Picture',
  label: 'Layer name',
  text: 'Text',
  shape: 'Shape',
  box: 'Box',
};

const KIND_ICON = {
  word: 'letter-t',
  clip: 'section',
  audio: 'volume',
  video: 'movie',
  image: 'photo',
  label: 'tag',
  text: 'typography',
  shape: 'shape',
  box: 'square-rounded',
};
export const kindIcon = (kind) => KIND_ICON[kind] ?? 'square-rounded';

/** The name of an item; a word is its text. */
export const nameOf = ({ kind, text, label }) => (kind === 'word' && text) || label || '(empty)';

/** The kind and the layer of an item. */
export function placeOf(comp, { kind, free, track }) {
  const name = KIND_NAME[kind] ?? kind;
  if (free || track === null || track === undefined) return name;
  return `${name} · ${comp.trackName.get(track) || `Layer ${track}`}`;
}

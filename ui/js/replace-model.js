// Which file can take the place of which items, and the words for it.

/** What a file must have to serve the items [{type}]. */
export const kindsForItems = (items) => ({
  picture: items.some(({ type }) => type === 'clip' || type === 'overlay'),
  sound: items.some(({ type }) => type === 'audio'),
});

export function fitsItems(media, items) {
  const { picture, sound } = kindsForItems(items);
  const heard = media.kind === 'audio' || (media.kind === 'video' && media.hasAudio !== false);
  return (!picture || media.kind !== 'audio') && (!sound || heard);
}

/** "Replaced 2 clips with b.mp4."; `kinds` are the kinds of what was replaced. */
export function clipReplacedText(count, kinds, name) {
  const only = new Set(kinds).size === 1 ? kinds[0] : 'video';
  const noun = { audio: 'sound', image: 'picture' }[only] ?? 'clip';
  return count === 1
    ? `Replaced the ${noun} with ${name}.`
    : `Replaced ${count} ${noun}s with ${name}.`;
}

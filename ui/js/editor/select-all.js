import { isTyping } from '../dom.js';
import { M } from '../stage-api.js';
import { places } from '../tl-plan.js';

/** "Select All" of the native menu: the text of the focused field, else every item of the timeline. */
export function selectAllFromMenu(doc) {
  const field = doc.activeElement;
  if (isTyping(field)) {
    if (field.select) field.select();
    else doc.getSelection().selectAllChildren(field);
    return;
  }
  (field ?? doc.body).dispatchEvent(
    new KeyboardEvent('keydown', {
      key: 'a',
      code: 'KeyA',
      metaKey: true,
      bubbles: true,
      cancelable: true,
    }),
  );
}

/** Everything on the open layers of a sequence, from top to bottom and from left to right. */
export function everyItem(project) {
  const rank = new Map(project.tracks.map((track, i) => [track.id, track.locked ? -1 : i]));
  const captions = project.captions?.enabled ? M.captionGroups(project) : [];
  return [
    ...places(project).values(),
    ...captions.map(({ id, track, start }) => ({ type: 'caption', id, track, start })),
  ]
    .filter(({ track }) => rank.get(track) >= 0)
    .sort((a, b) => rank.get(a.track) - rank.get(b.track) || a.start - b.start)
    .map(({ type, id }) => ({ type, id }));
}

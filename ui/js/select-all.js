import { isTyping } from './dom.js';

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

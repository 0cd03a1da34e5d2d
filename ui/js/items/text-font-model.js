// The rules of a text item's font that need no page.

export const FONT_STYLES = [
  { key: 'bold', label: 'Bold' },
  { key: 'italic', label: 'Italic' },
  { key: 'underline', label: 'Underline' },
  { key: 'strike', label: 'Strikethrough' },
];

/** Turns a style of a text item on or off; bold is stored as a weight. */
export function setFontStyle(title, key, on) {
  if (key === 'bold') title.weight = on ? 700 : 400;
  else title[key] = !!on;
}

/** Turns a style on for all of these text items, or off when all have it. `model` is the project's. */
export function toggleFontStyle(S, ids, key, model) {
  const picked = (project) => project.titles.filter((title) => ids.includes(title.id));
  const titles = picked(S.project);
  if (!titles.length) return false;
  const on = !titles.every((title) => model.titleFontOf(title)[key]);
  const { label } = FONT_STYLES.find((style) => style.key === key);
  S.edit(`Turn ${on ? 'on' : 'off'} ${label.toLowerCase()}`, (project) => {
    for (const title of picked(project)) setFontStyle(title, key, on);
  });
  return true;
}

const KEYS = { b: 'bold', i: 'italic', u: 'underline' };

/** The style that a key press stands for, or "". */
export function fontStyleKey(event) {
  if (!(event.metaKey || event.ctrlKey) || event.altKey) return '';
  const key = event.key.toLowerCase();
  if (event.shiftKey) return key === 'x' ? 'strike' : '';
  return KEYS[key] ?? '';
}

/** Whether only text is picked. */
export const onlyText = (S) =>
  S.selection.length > 0 && S.selection.every(({ type }) => type === 'title');

/** Toggles the style of a key press on the picked text; false when the key is not meant for text. */
export function textStyleKey(S, event, model) {
  const key = fontStyleKey(event);
  if (!key || !onlyText(S)) return false;
  return toggleFontStyle(
    S,
    S.selection.map(({ id }) => id),
    key,
    model,
  );
}

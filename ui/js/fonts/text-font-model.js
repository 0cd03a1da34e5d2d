// The rules of a text item's font that need no page.

const RECENT_MAX = 6;

export const FONT_STYLES = [
  { key: 'bold', letter: 'B', tag: 'b', label: 'Bold', keys: 'mod+b' },
  { key: 'italic', letter: 'I', tag: 'i', label: 'Italic', keys: 'mod+i' },
  { key: 'underline', letter: 'U', tag: 'u', label: 'Underline', keys: 'mod+u' },
  { key: 'strike', letter: 'S', tag: 's', label: 'Strikethrough', keys: 'mod+shift+x' },
];

export const same = (a, b) => String(a ?? '').toLowerCase() === String(b ?? '').toLowerCase();

/** The families that a text can take: {own, installed}. `list` is null when it cannot be had. */
export function fontChoices(list, model) {
  const own = model.TITLE_BUILTIN_FONTS.map(({ family }) => ({ family, builtin: true }));
  const installed = model
    .titleFontFamilies(list ?? [])
    .filter(({ family }) => !own.some((one) => same(one.family, family)));
  return { own, installed };
}

/** A text item's `font` for a choice. */
export const fontValue = ({ family, builtin, faces }) =>
  builtin ? { family, builtin: true } : { family, faces: faces.map((face) => ({ ...face })) };

/** Whether a text asks for a font that this computer lacks; false while nobody knows yet. */
export function fontMissing(font, choices) {
  if (!font || font.builtin) return false;
  if (!font.faces?.length) return true;
  if (!choices) return false;
  const names = new Set(font.faces.map(({ psName }) => psName));
  return !choices.installed.some(
    ({ family, faces }) =>
      same(family, font.family) || faces.some(({ psName }) => psName && names.has(psName)),
  );
}

/** What a person should know of the font of a text item. */
export function fontHints(t, choices, model) {
  if (fontMissing(t.font, choices))
    return [`The font "${t.font.family}" is not on this computer, so the default font is shown.`];
  const { fakeBold, fakeItalic } = model.titleFontOf(t);
  if (fakeBold && fakeItalic)
    return ['This font has no bold and no italic; a thicker, slanted version is shown.'];
  if (fakeItalic) return ['This font has no italic; a slanted version is shown.'];
  return fakeBold ? ['This font has no bold; a thicker version is shown.'] : [];
}

/** The recently used families with this one first. */
export const nextRecent = (list, family) =>
  [
    family,
    ...(Array.isArray(list) ? list : []).filter(
      (name) => typeof name === 'string' && !same(name, family),
    ),
  ].slice(0, RECENT_MAX);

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

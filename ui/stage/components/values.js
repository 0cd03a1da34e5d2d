// The values that an item gives to its component's controls, and what they change in the drawing.
import { fontFamilyName } from '../model/fonts.js';
import { isPlain } from '../model/numbers.js';
import { cleanValue } from './controls.js';
import { prefixesOf } from './names.js';
import { said } from './reading.js';

/** The given values that can be used, cleaned: {values, notes: [{id, message}]}. */
export function cleanValues(def, values, opts) {
  const clean = {};
  const notes = [];
  for (const [id, given] of Object.entries(isPlain(values) ? values : {})) {
    const control = def.controls.find((one) => one.id === id);
    if (!control) {
      notes.push({ id, message: `${said(id)} is not a control of this component.` });
      continue;
    }
    const { value, note } = cleanValue(control, given, def, opts);
    if (value !== undefined) clean[id] = value;
    if (note) notes.push({ id, message: note });
  }
  return { values: clean, notes };
}

/** Every control's value: the item's own, or the default. */
export function controlValues(def, values, opts) {
  const given = cleanValues(def, values, opts).values;
  return Object.fromEntries(
    def.controls.map(({ id, default: usual }) => [
      id,
      Object.hasOwn(given, id) ? given[id] : usual,
    ]),
  );
}

/**
 * The old values with a change by control id; null gives a control its default again. With
 * `opts.replace` the change is the whole new set. Notes come only from the change.
 */
export function mergeValues(def, old, patch, opts = {}) {
  const given = Object.entries(isPlain(patch) ? patch : {});
  const kept = opts.replace ? {} : cleanValues(def, old, opts).values;
  for (const [id, value] of given) if (value === null) delete kept[id];
  const changes = Object.fromEntries(given.filter(([, value]) => value !== null));
  const { values, notes } = cleanValues(def, changes, opts);
  return { values: { ...kept, ...values }, notes };
}

/** The values kept when an item's definition changes: {values, dropped: labels}. */
export function carryValues(oldDef, newDef, values, opts) {
  const clean = cleanValues(newDef, values, opts).values;
  const lost = Object.keys(isPlain(values) ? values : {}).filter((id) => !Object.hasOwn(clean, id));
  const controls = Array.isArray(oldDef?.controls) ? oldDef.controls : [];
  const labelOf = (id) => controls.find((one) => one?.id === id)?.label ?? id;
  return { values: clean, dropped: lost.map(labelOf) };
}

const quoteFamily = (name) => `"${String(name).replace(/["\\\r\n\f]/g, '')}"`;

/** The CSS family of a font value. */
function familyOf(font, key, opts) {
  if (font.bundled) return quoteFamily(prefixesOf(key).family(font.bundled));
  return quoteFamily(font.builtin ?? opts.fontFamily?.(font) ?? fontFamilyName(font));
}

/**
 * What the values change: {values, texts, vars, hidden, pictures, rootClasses, cues}. `opts.key` is
 * the definition's key.
 */
export function resolveValues(def, values, opts = {}) {
  const all = controlValues(def, values, opts);
  const names = prefixesOf(opts.key);
  const made = { values: all, texts: {}, vars: {}, hidden: [], pictures: {} };
  Object.assign(made, { rootClasses: [], cues: {} });
  for (const control of def.controls) {
    const value = all[control.id];
    const { type, part } = control;
    if (type === 'text') made.texts[part] = value;
    else if (type === 'color') made.vars[names.prop(control.var)] = value;
    else if (type === 'font') made.vars[names.prop(control.var)] = familyOf(value, opts.key, opts);
    else if (type === 'number') {
      if (control.var) made.vars[names.prop(control.var)] = String(value);
    } else if (type === 'toggle') {
      if (!value) made.hidden.push(part);
    } else if (type === 'picture') made.pictures[part] = value;
    else if (type === 'time') made.cues[control.id] = value;
    else made.rootClasses.push(names.cls(`is-${value}`));
  }
  return made;
}

/** The words of a timeline block: the component's name and its first text. */
export function itemTitle(def, values, opts) {
  const first = def.controls.find((control) => control.type === 'text');
  const text = first && controlValues(def, values, opts)[first.id].replace(/\s+/g, ' ').trim();
  return text ? `${def.name} \u00b7 ${text}` : def.name;
}

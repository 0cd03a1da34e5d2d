// The rules of saved styles: named effect sets, kept in the app's settings. Every change answers a
// new list, or the same one when it can not be made.
import { isPlain } from '../model/numbers.js';
import { cleanEffectSet, jsonBytes } from './set.js';

export const FX_PRESETS_MAX = 60;
export const FX_PRESET_NAME_MAX = 40;
/** The whole list must fit into one save of the settings. */
export const FX_PRESETS_MAX_BYTES = 48 * 1024;
export const FX_PRESETS_KEY = 'fxPresets';

const FULL = 'Your saved styles are full. Remove one first.';

const cut = (name, length) => [...name].slice(0, length).join('').trim();
const cleanName = (name) =>
  typeof name === 'string'
    ? cut(name.toWellFormed().replace(/\s+/g, ' ').trim(), FX_PRESET_NAME_MAX)
    : '';

/** The name, with a number when the list has it already. */
function uniqueName(list, name) {
  const taken = new Set(list.map((preset) => preset.name.toLowerCase()));
  if (!taken.has(name.toLowerCase())) return name;
  for (let n = 2; n < 1000; n++) {
    const end = ` ${n}`;
    const next = cut(name, FX_PRESET_NAME_MAX - end.length) + end;
    if (!taken.has(next.toLowerCase())) return next;
  }
  return name;
}

const fits = (list) => jsonBytes(list) <= FX_PRESETS_MAX_BYTES;

/** The list as it is safe to use; it ends before the entry that would make it too large. */
export function cleanFxPresets(list) {
  const clean = [];
  for (const entry of Array.isArray(list) ? list : []) {
    if (clean.length === FX_PRESETS_MAX) break;
    const id = isPlain(entry) && typeof entry.id === 'string' ? entry.id : '';
    const name = cleanName(entry?.name);
    const set = cleanEffectSet(entry?.set);
    if (!/^[\w-]{1,40}$/.test(id) || clean.some((one) => one.id === id) || !name || !set) continue;
    const preset = { id, name: uniqueName(clean, name), set, from: set.from };
    if (!fits([...clean, preset])) break;
    clean.push(preset);
  }
  return clean;
}

function withPreset(list, name, set) {
  const highest = Math.max(0, ...list.map(({ id }) => Number(/^fp(\d+)$/.exec(id)?.[1] ?? 0)));
  const preset = { id: `fp${highest + 1}`, name: uniqueName(list, name), set, from: set.from };
  return [...list, preset];
}

/** Why a set can not be saved under a name, as one sentence; empty when it can. */
export function fxPresetProblem(list, name, set) {
  const [presets, title, clean] = [cleanFxPresets(list), cleanName(name), cleanEffectSet(set)];
  if (!title) return 'Give the style a name.';
  if (presets.length >= FX_PRESETS_MAX)
    return `You can keep ${FX_PRESETS_MAX} saved styles. Remove one first.`;
  if (!clean) return 'There are no effects to save.';
  return fits(withPreset(presets, title, clean)) ? '' : FULL;
}

export function addFxPreset(list, name, set) {
  if (fxPresetProblem(list, name, set)) return list;
  return withPreset(cleanFxPresets(list), cleanName(name), cleanEffectSet(set));
}

function renamed(list, id, name) {
  const others = list.filter((preset) => preset.id !== id);
  return list.map((preset) =>
    preset.id === id ? { ...preset, name: uniqueName(others, cleanName(name)) } : preset,
  );
}

/** Why a saved style can not get a name, as one sentence; empty when it can. */
export function fxRenameProblem(list, id, name) {
  if (!cleanName(name)) return 'Give the style a name.';
  if (!list.some((preset) => preset.id === id)) return 'This style is no longer in your list.';
  // A list that is too large would lose its last style when it is read again.
  return fits(renamed(list, id, name)) ? '' : FULL;
}

export const renameFxPreset = (list, id, name) =>
  fxRenameProblem(list, id, name) ? list : renamed(list, id, name);

export const removeFxPreset = (list, id) =>
  list.some((preset) => preset.id === id) ? list.filter((preset) => preset.id !== id) : list;

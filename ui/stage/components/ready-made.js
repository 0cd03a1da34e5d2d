// The components that every project can use at once. A project gets its own copy on first use, under
// the key that stands here: {key, group, input (the definition), tip}.
import { cleanDef } from './definition.js';
import { stable } from './hash.js';
import { COUNTER_PIECES } from './ready/counters.js';
import { FRAME_PIECES } from './ready/frames.js';
import { ISO_BUILTINS } from './ready/solids.js';

/** In the order of the tab. */
export const BUILTINS = [...COUNTER_PIECES, ...FRAME_PIECES, ...ISO_BUILTINS];
export const BUILTIN_GROUPS = [...new Set(BUILTINS.map(({ group }) => group))];

const byKey = new Map(BUILTINS.map((one) => [one.key, one]));

export const isBuiltinKey = (key) => byKey.has(key);
export const builtinKeys = () => [...byKey.keys()];

/** A definition as a project takes it, for the caller to change; null for an unknown key. */
export function builtinInput(key) {
  const { input } = byKey.get(key) ?? {};
  return input ? structuredClone(input) : null;
}

const clean = new Map();

/** The clean definition, for a card that plays it; null for an unknown key. */
export function builtinDef(key) {
  if (!byKey.has(key)) return null;
  if (!clean.has(key)) {
    const { ok, def } = cleanDef(byKey.get(key).input, { builtinFonts: ['OVR Sans'] });
    clean.set(key, ok ? def : null);
  }
  return clean.get(key);
}

const LOOKS = ['html', 'css', 'motion'];

/**
 * A project's copy of a ready-made component with all that its settings take today; null when it takes
 * that already, or was changed by somebody. It keeps its name and its standard values.
 */
export function newerCopy(def) {
  const look = (one) => stable(LOOKS.map((name) => one[name]));
  const ready = BUILTINS.map(({ key }) => builtinDef(key)).find(
    (one) => one?.rev > def.rev && look(one) === look(def),
  );
  if (!ready) return null;
  const usual = new Map(def.controls.map((control) => [control.id, control.default]));
  const controls = ready.controls.map((control) => ({
    ...control,
    default: usual.get(control.id) ?? control.default,
  }));
  return { ...structuredClone(def), rev: ready.rev, controls: structuredClone(controls) };
}

/** What the tab shows of one group, or of all: [{key, id, name, tip, group}]. */
export const builtinCards = (group) =>
  BUILTINS.filter((one) => !group || one.group === group).map(({ key, input, tip, ...one }) => ({
    key,
    id: key,
    name: input.json.name,
    tip,
    group: one.group,
  }));

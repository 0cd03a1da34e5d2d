// The values of component items, checked against the component's definition.
import { COMP_TEXT, isCompKey } from '../components/basics.js';
import { defState } from '../components/state.js';
import { mergeValues } from '../components/values.js';
import { fontRef } from './fonts.js';
import { findMedia } from './items.js';
import { isPlain } from './numbers.js';
import { refuse } from './refuse.js';

/** The app's own fonts that a component may name. */
export const COMP_BUILTIN_FONTS = [
  'OVR Sans',
  'OVR Serif',
  'Oswald',
  'Archivo Black',
  'Playfair Display',
  'League Gothic',
];

/** The stored definition of a component, which every sequence shares, or null. */
export function compDefEntry(project, key) {
  const defs = (project.root ?? project).compDefs;
  return isPlain(defs) && Object.hasOwn(defs, key) ? defs[key] : null;
}

/** What cleaning a component's values needs to know of the project. */
export const compValueOpts = (project) => ({
  typed: true,
  builtinFonts: COMP_BUILTIN_FONTS,
  fontRef,
  isPicture: (id) => findMedia(project, id)?.kind === 'image',
});

/** The state of a component's definition: `{ok, def, problem, name, fileKey, size, frame, fill}`. */
export const compState = (project, key) =>
  defState(isCompKey(key) ? compDefEntry(project, key) : null, key, {
    builtinFonts: COMP_BUILTIN_FONTS,
    fontRef,
  });

/**
 * An item's values merged with a change, where null gives a control its default again:
 * `{values, notes}`. With `replace` the change is the whole new set.
 */
export function compMerge(project, item, patch, { replace = false } = {}) {
  if (!compDefEntry(project, item.def)) refuse(COMP_TEXT.missing);
  if (!isPlain(patch)) refuse('"values" is an object {controlId: value}.');
  const { ok, def, problem } = compState(project, item.def);
  if (!ok) refuse(`${COMP_TEXT.problem}: ${problem}`);
  return mergeValues(def, item.values, patch, { ...compValueOpts(project), replace });
}

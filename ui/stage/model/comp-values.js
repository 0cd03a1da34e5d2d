// The values of component items, checked against the component's definition.
import { COMP_TEXT } from '../components/basics.js';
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

const NOT_YET = 'Components are not available yet in this version of Ovrel.';

/** The stored definition of a component, which every sequence shares, or null. */
export function compDefEntry(project, key) {
  const defs = (project.root ?? project).compDefs;
  return isPlain(defs) && Object.hasOwn(defs, key) ? defs[key] : null;
}

/** What cleaning a component's values needs to know of the project. */
export const compValueOpts = (project) => ({
  builtinFonts: COMP_BUILTIN_FONTS,
  fontRef,
  isPicture: (id) => findMedia(project, id)?.kind === 'image',
});

/** The state of a component's definition: `{ok, def, problem, name, fileKey, size, frame}`. */
export function compState(project, key) {
  const entry = compDefEntry(project, key);
  return {
    ok: false,
    def: null,
    problem: entry ? NOT_YET : COMP_TEXT.missing,
    name: typeof entry?.name === 'string' ? entry.name : String(key),
    fileKey: entry?.fileKey ?? key,
    size: entry?.size ?? null,
    frame: entry?.frame ?? null,
  };
}

/** An item's values merged with a change: `{values, notes}`. */
export function compMerge(project, item, patch) {
  if (!compDefEntry(project, item.def)) refuse(COMP_TEXT.missing);
  if (!isPlain(patch)) refuse('"values" is an object {controlId: value}.');
  return refuse(`${COMP_TEXT.problem}: ${compState(project, item.def).problem}`);
}

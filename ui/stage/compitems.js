// The component definitions and items of a project, and how they are changed.
export { cleanFrom } from './components/definition.js';
export {
  addCompDefs,
  CompDefError,
  compDefWithDefaults,
  controlList,
  hashOf,
  KEY_TEXT,
  newCompKey,
  planCompImport,
  putCompDef,
  removeCompDef,
  stampHash,
  updateCompDef,
} from './model/comp-defs.js';
export { compDefs, compItems } from './model/comp-use.js';
export {
  addComp,
  isComp,
  PASTE_SETTINGS_TEXT,
  pasteCompSettings,
  separateComp,
  setCompTiming,
  setCompValues,
} from './model/comp-items.js';

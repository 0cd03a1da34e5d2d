// The sequences of a project, as every screen lists, names and changes them.
export { fpsText, frameLine, listSequences, nameOf, openId, sizeText } from './sequences/list.js';
export {
  deleteSequence,
  deleteUnused,
  duplicateSequence,
  frameDialog,
  newSequenceDialog,
  renameSequence,
} from './sequences/edit.js';
export { nextName, setFrame, unusedIds } from './sequences/rules.js';

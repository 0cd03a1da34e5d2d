// The sequences of a project, as every screen lists, names and changes them.
export { fpsText, frameLine, listSequences, nameOf, openId, sizeText } from './sequences/list.js';
export {
  deleteSequence,
  deleteUnused,
  duplicateSequence,
  frameDialog,
  newSequenceDialog,
  nextName,
  renameSequence,
  setFrame,
  unusedIds,
} from './sequences/edit.js';

// The sequences of a project, as every screen lists and names them, and their rules. The dialogs that
// change them are in sequences/edit.js.
export { fpsText, frameLine, listSequences, nameOf, openId, sizeText } from './sequences/list.js';
export { nextName, setFrame, unusedIds } from './sequences/rules.js';

// The panels around the player, each made by `(comp, host, ctx)` and answering {destroy()}. `ctx` has
// `player()`, `undo()` and `redo()`. What is null is not there, and its place says so.

/** The list of everything in the video: createItemList. */
export { createItemList as mountList } from './item-list.js';
/** What can be changed about the picked items: createZezedInspector. */
export { createZezedInspector as mountInspector } from './inspector.js';
/** The layers in time: createZezedTimeline. It also answers {zoomIn, zoomOut, fit}. */
export { createZezedTimeline as mountTimeline } from './zezed-timeline.js';
/** The hands on the picture: createZezedCanvas, which is given what zezed-player.js says instead. */
export { createZezedCanvas as mountHands } from './zezed-canvas.js';
/** What the kinds of items are called: KIND_NAME of the list. */
import { KIND_NAME } from './kinds.js';
export const kindName = (kind) => KIND_NAME[kind] ?? kind;

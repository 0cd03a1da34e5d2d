// The rules of the hands on the picture, as functions that need no page.
export { frameMap, pictureDist, toLayer, toPicture } from './frame-map.js';
export * from './pick/rects.js';
export * from './pick/hit.js';
export * from './pick/move.js';
export * from './pick/several.js';
export * from './pick/time.js';
export * from './pick/typing.js';
export { WORDS } from './pick/words.js';

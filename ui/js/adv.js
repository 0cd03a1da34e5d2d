// What advanced editing asks about items: lists, links, labels, keyframes.
export * as K from '../stage/keyframes.js';
export { EASINGS } from '../stage/keyframes.js';
export {
  LISTS,
  TYPE_LIST,
  SPEED_MIN,
  SPEED_MAX,
  listFor,
  findItem,
  allItems,
  lookup,
  closure,
  speedOf,
  itemLength,
  lengthAtSpeed,
  markersOf,
} from './adv/items.js';
export { soundOfClip, clipOfSound } from './adv/links.js';
export { fixReversed } from '../stage/model/reversed.js';
export { labelColors, labelOf, hexA } from './adv/labels.js';
export { keyName, keyProps, easeAt } from './adv/keys.js';

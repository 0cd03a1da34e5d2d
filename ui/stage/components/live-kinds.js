// The kinds of live components. A kind answers {slot: markup} for a moment; it depends on nothing but
// what it is given: {v: the values, C: prefix of classes, id: prefix of ids, lt: the item's time, tm:
// its parts, W, H: the design pixels of the box}. Its markup is made with the tag `html` of
// draw/markup.js only, which escapes every value: texts that people typed are among them.
// `rooms`, where a kind has it, answers {part: {room, size}} for texts that it does not draw itself: how wide
// they may be, and their letters, in px.
// `rest`, where a kind has one, answers between which times nothing in it changes: [from, to].
import { COUNTERS } from './counters/drawing.js';
import { FRAMES } from './frames/drawing.js';
import { SCENES } from './solids/drawing.js';

export const LIVE_KINDS = { ...COUNTERS, ...FRAMES, ...SCENES };

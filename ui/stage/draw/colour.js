// What colour, blur, looks and overlays add to the drawing. `film` is true in the exported page and
// false in the editor's preview, which draws the same numbers with WebGL.

const NONE = { style: '', attrs: '', open: '', close: '', after: '' };

/**
 * What an item's picture gets: `style` and `attrs` for its box, `open` and `close` around the
 * media, `after` for the layers that follow them (all finished markup). `kind` is "m" for main
 * clips and "o" for video-layer items; `item.nkey` is set inside sequences.
 */
export function itemColour(P, item, { film, kind }) {
  return NONE;
}

/** Definitions that the drawing refers to: `first` stands in front of all layers, `last` behind. */
export function colourDefs(P, film) {
  return { first: '', last: '' };
}

/** The vignette of the project's own grade, over every video layer; `z()` gives its z-index. */
export function projectVignette(P, z) {
  return '';
}

/**
 * Lays the adjustment items `items` of one video layer over what was written below it, and answers
 * the whole as markup. `name` is [attribute, value] of the wrapper, `vignette` the attribute of the
 * layer with their vignettes; `z()` gives the next z-index as a style, "" inside sequences.
 */
export function adjustBelow(P, items, below, { film, name, vignette, z }) {
  return below;
}

/**
 * Lets an item's colour follow the clock: layers, keyed blur, moving looks. `box` is the element
 * that carries `style` and `attrs`, `host` the parent of the media, `start` and `end` the time shown.
 */
export function animateColour(clock, P, item, { film, kind, box, host, start, end }) {}

/**
 * Lets adjustment items follow the clock; `wrapper` is the element around what lies below them and
 * `find(attribute, value)` gives other elements of the scene.
 */
export function animateAdjust(clock, P, items, { film, wrapper, find }) {}

// What transitions add to the main clips of a scene.

/**
 * The pictures that a transition shows outside their clip's own time: {i (index of the main clip),
 * side ("head" or "tail"), start, duration, at (place in the file), rate, still, image}.
 */
export function transitionPieces(P, L) {
  return [];
}

/**
 * What main clip `i` needs around and over its picture: `open` and `close` around its `ovr-fx`,
 * `pass` after the media, and how far a transition enlarges it (`zoom`, 1 without).
 */
export function transitionBox(P, L, i, film) {
  return { open: '', close: '', pass: '', zoom: 1 };
}

/** The canvases and the backdrop that the transitions of the main track share. */
export function transitionLayers(P, L, film) {
  return '';
}

/**
 * Puts the transitions on the timeline. `clips` are the scene's main clips [{seg, box, fx, xf,
 * host}], `canvas` the stage's element.
 */
export function animateTransitions(tl, P, L, { canvas, clips, film }) {}

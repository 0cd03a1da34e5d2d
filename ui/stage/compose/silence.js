// Silence as a sound: a part of a film without sound keeps the track that the whole film has.
export const SILENCE = 'assets/silence.wav';

/** The tag that plays it at `start`. */
export const silentTag = (start) =>
  `<audio id="a-silence" class="clip" src="${SILENCE}" data-start="${start}" data-duration="0.1" data-media-start="0" data-volume="0" data-track-index="0"></audio>`;

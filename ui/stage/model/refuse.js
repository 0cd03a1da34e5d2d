/** A change of a project that can not be made; its message is a finished sentence for a person. */
export class TrackError extends Error {
  constructor(sentence) {
    super(sentence);
    this.name = 'TrackError';
  }
}

/** Ends a change with its sentence, before anything is changed. */
export function refuse(sentence) {
  throw new TrackError(sentence);
}

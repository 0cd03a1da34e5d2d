// A person's changes of one kind that are made when their copies are there.

/**
 * One such change at a time in the open project `S`; `event` is told on it whenever something has moved.
 * - `run`: the change under way, {keys, value, pct, …}, or null; `keys` name what it changes;
 * - `error`: what went wrong last, {keys, msg}, or null.
 */
export class Waiting {
  run = null;
  error = null;
  #S;
  #copies;
  #event;

  constructor(S, copies, event) {
    this.#S = S;
    this.#copies = copies;
    this.#event = event;
  }

  #tell = () => this.#S.emit(this.#event);

  /** Makes what `change(project)` needs; answers whether the change can be made now. */
  async copies(keys, value, change) {
    if (this.run) return false;
    this.error = null;
    this.run = { keys, value, pct: 0 };
    this.#tell();
    try {
      await this.#copies.before(change, this.run, this.#tell);
      return true;
    } catch (error) {
      this.fail(keys, error);
      return false;
    } finally {
      this.run = null;
      this.#tell();
    }
  }

  fail(keys, error, usual = 'This could not be finished. Please try again.') {
    if (error.cancelled) return;
    this.error = { keys, msg: error.message || usual };
    this.#tell();
  }

  cancel = () => this.run && this.#copies.cancel(this.run);

  clearError() {
    if (!this.error) return;
    this.error = null;
    this.#tell();
  }

  /** The run, and the sentence of the last failure, as far as they concern one of the keys. */
  runOf = (keys) => (this.run?.keys.some((key) => keys.includes(key)) ? this.run : null);
  errorOf = (keys) => (this.error?.keys.some((key) => keys.includes(key)) ? this.error.msg : '');
}

/** Named events. A handler that throws is logged and stops nobody else. */
export class Emitter {
  #handlers = new Map();

  /** Calls `fn` at every `name`; answers the function that ends it. */
  on(name, fn) {
    if (!this.#handlers.has(name)) this.#handlers.set(name, new Set());
    const handlers = this.#handlers.get(name);
    handlers.add(fn);
    return () => handlers.delete(fn);
  }

  emit(name, value) {
    for (const fn of [...(this.#handlers.get(name) ?? [])]) {
      try {
        fn(value);
      } catch (error) {
        console.error(error);
      }
    }
  }
}

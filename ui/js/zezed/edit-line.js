// The changes of a composition on their way to the file: what the screen shows of them, and in which
// order they are written.

/** Whether an element has no id of its own: its place in the page names it, for that page only. */
export const isPlace = (id) => id.startsWith('@');

/** Which things a page has. */
export const shapeOf = (items) => JSON.stringify(items.map(({ id, kind }) => [id, kind]));

/**
 * The item of the page `now` that `id` was in the page `before`; undefined when it is gone, or nobody can tell.
 * What only a place names is known by its words, and by its turn among those with the same.
 */
export function itemNow(id, before, now) {
  const there = now.find((one) => one.id === id);
  if (!isPlace(id)) return there;
  const was = before.find((one) => one.id === id);
  const alike = (items) =>
    items.filter((one) => isPlace(one.id) && one.kind === was?.kind && one.text === was.text);
  const [old, left] = [alike(before), alike(now)];
  if (was?.text && left.length === old.length) return left[old.indexOf(was)];
  return shapeOf(before) === shapeOf(now) ? there : undefined;
}

/** An item as a list of edits leaves it. */
export function withEdits(item, edits) {
  const own = edits.filter(({ target }) => target === item.id);
  if (!own.length) return item;
  const changed = { ...item, style: { ...item.style } };
  for (const { start, duration, text, ...look } of own.map(({ set }) => set)) {
    if (start !== undefined) changed.start = start;
    if (duration !== undefined) changed.duration = duration;
    if (text !== undefined) {
      changed.text = text;
      if (item.kind === 'word') changed.label = text;
    }
    Object.assign(changed.style, look);
  }
  return changed;
}

/** Several lists of edits as one, in which every value stands once and the latest counts. */
export function mergeEdits(...lists) {
  const sets = new Map();
  for (const { target, set } of lists.flat()) sets.set(target, { ...sets.get(target), ...set });
  return [...sets].map(([target, set]) => ({ target, set }));
}

/**
 * The line of changes {edits, label, quiet}. `send(change)` writes one, with nothing else under way; it
 * answers a function that runs once the change is off the line and tells whether it worked.
 */
export class EditLine {
  #send;
  #tail = Promise.resolve();
  changes = []; // not answered yet, in their order

  constructor(send) {
    this.#send = send;
  }

  /** All edits that the file does not have yet. */
  get edits() {
    return this.changes.flatMap(({ edits }) => edits);
  }

  /** Runs `task` when everything before it is done. */
  next(task) {
    const done = this.#tail.then(task);
    this.#tail = done.catch(() => {});
    return done;
  }

  /** Adds a change; resolves to true when it is in the file. */
  add(change) {
    this.release(); // what was done before is written before
    const made = this.#make(change);
    this.#queue(made);
    return made.done;
  }

  /**
   * Adds a change that may still change: one with the same `key` becomes one with it. It goes on `time`
   * ms after it was last touched, or when something else wants to be written.
   */
  hold(key, change, time) {
    let made = this.changes.find((one) => one.key === key);
    if (made) made.edits = mergeEdits(made.edits, change.edits);
    else {
      this.release();
      made = this.#make({ ...change, key });
    }
    clearTimeout(made.timer);
    if (Number.isFinite(time)) made.timer = setTimeout(() => this.#queue(made), time);
    return made.done;
  }

  /** Forgets a change that is still held; answers its edits. */
  drop(key) {
    const made = this.changes.find((one) => one.key === key);
    if (!made) return [];
    this.#giveUp(made);
    return made.edits;
  }

  /** Lets everything go that is still held. */
  release() {
    for (const change of this.changes) if (change.key !== undefined) this.#queue(change);
  }

  /** Resolves when nothing is on its way any more. */
  async flush() {
    do {
      this.release();
      await this.#tail;
    } while (this.changes.length);
  }

  /** Gives up what was not sent yet; answers these changes. */
  clear() {
    const left = this.changes.filter(({ sent }) => !sent);
    for (const change of left) this.#giveUp(change);
    return left;
  }

  #make(change) {
    const made = { ...change };
    made.done = new Promise((resolve) => (made.resolve = resolve));
    this.changes.push(made);
    return made;
  }

  #queue(change) {
    clearTimeout(change.timer);
    delete change.key;
    this.next(async () => {
      if (!this.changes.includes(change)) return; // given up meanwhile
      change.sent = true;
      const then = await this.#send(change);
      this.#remove(change);
      change.resolve(await then());
    });
  }

  #remove(change) {
    clearTimeout(change.timer);
    this.changes = this.changes.filter((one) => one !== change);
  }
  #giveUp(change) {
    this.#remove(change);
    change.resolve(false);
  }
}

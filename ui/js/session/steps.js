// Undo steps: each is a whole project, but the steps hold little more than what changed between them.
//
// The newest step holds the JSON text of every top-level member. An older one holds, for each member,
// what differs from the next newer step: nothing, or the stretch of text that changed.

/** The top-level members of a project as JSON texts. */
export function textsOf(project) {
  const texts = new Map();
  for (const key of Object.keys(project)) {
    const text = JSON.stringify(project[key]);
    if (text !== undefined) texts.set(key, text);
  }
  return texts;
}

/** Whether a project still is what `texts` tell. A difference mostly shows before the longest are read. */
export const isAsTold = (project, texts) =>
  Object.keys(project).every((key) => texts.has(key) || project[key] === undefined) &&
  [...texts]
    .sort(([, a], [, b]) => a.length - b.length)
    .every(([key, text]) => JSON.stringify(project[key]) === text);

/** Whether two projects are equal but for the members `except`. */
export const sameTexts = (a, b, except = []) =>
  [...new Set([...a.keys(), ...b.keys()])].every(
    (key) => except.includes(key) || a.get(key) === b.get(key),
  );

export const jsonOf = (texts) =>
  `{${[...texts].map(([key, text]) => `${JSON.stringify(key)}:${text}`).join(',')}}`;

const SAME = Symbol('same');
const BLOCK = 2048;
const WORTH_IT = 512;

function commonStart(a, b) {
  const end = Math.min(a.length, b.length);
  let i = 0;
  while (i + BLOCK <= end && a.slice(i, i + BLOCK) === b.slice(i, i + BLOCK)) i += BLOCK;
  while (i < end && a.charCodeAt(i) === b.charCodeAt(i)) i++;
  return i;
}

function commonEnd(a, b, most) {
  let i = 0;
  const block = (s) => s.slice(s.length - i - BLOCK, s.length - i);
  while (i + BLOCK <= most && block(a) === block(b)) i += BLOCK;
  while (i < most && a.charCodeAt(a.length - 1 - i) === b.charCodeAt(b.length - 1 - i)) i++;
  return i;
}

// A slice of a long text keeps the whole text in memory; a text that was built anew does not.
const detached = (text) => JSON.parse(JSON.stringify(text));

/** What `older` needs besides `newer` to be made again. */
function shorten(older, newer) {
  if (older === newer) return SAME;
  if (newer === undefined || older.length < WORTH_IT) return older;
  const start = commonStart(older, newer);
  const end = commonEnd(older, newer, Math.min(older.length, newer.length) - start);
  return { start, end, middle: detached(older.slice(start, older.length - end)) };
}

function restore(part, newer) {
  if (part === SAME) return newer;
  if (typeof part === 'string') return part;
  return newer.slice(0, part.start) + part.middle + newer.slice(newer.length - part.end);
}

const mapTexts = (texts, fn) => new Map([...texts].map(([key, text]) => [key, fn(text, key)]));

export class Steps {
  #steps = [];

  get length() {
    return this.#steps.length;
  }

  /** The label of the newest step, or "". */
  get label() {
    return this.#steps.at(-1)?.label ?? '';
  }

  /**
   * Adds a step with its texts (from `textsOf`). The oldest go when more than `most` are the person's own; what
   * `others` did is kept beside them, up to three times as many in all. `along` as for an edit.
   */
  push(label, texts, { most = Infinity, others = false, along = others } = {}) {
    const top = this.#steps.at(-1);
    if (top) top.texts = mapTexts(top.texts, (text, key) => shorten(text, texts.get(key)));
    this.#steps.push({ label, texts, others, along });
    let own = this.#steps.filter((step) => !step.others).length;
    while (own > most || this.#steps.length > 3 * most) if (!this.#steps.shift().others) own--;
  }

  /** Takes the newest step off: {label, texts, others, along}, or null. */
  pop() {
    const step = this.#steps.pop() ?? null;
    const top = this.#steps.at(-1);
    if (top) top.texts = mapTexts(top.texts, (part, key) => restore(part, step.texts.get(key)));
    return step;
  }

  clear() {
    this.#steps = [];
  }

  /** Changes a member in every step, for what undo leaves alone; `change(value)` answers the new one. */
  rewrite(key, change) {
    let newer; // the texts of the step after this one, as they were and as they are now
    let newerNow;
    for (const { texts } of [...this.#steps].reverse()) {
      const part = texts.get(key);
      const text = part === undefined ? undefined : restore(part, newer);
      const now = JSON.stringify(change(text === undefined ? undefined : JSON.parse(text)));
      if (now === undefined) texts.delete(key);
      else texts.set(key, newerNow === undefined ? now : shorten(now, newerNow));
      newer = text;
      newerNow = now;
    }
  }

  /** How many characters the steps hold together. */
  get size() {
    const length = (part) =>
      part === SAME ? 0 : typeof part === 'string' ? part.length : part.middle.length;
    return this.#steps.reduce(
      (sum, step) => sum + [...step.texts.values()].reduce((n, part) => n + length(part), 0),
      0,
    );
  }
}

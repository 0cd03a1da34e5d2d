// All or nothing: a change runs on a copy first, and on the project only when nothing refused it.
import { withTracks } from './clean.js';
import { ITEM_TYPES, ITEM } from './items.js';
import { TrackError } from './refuse.js';

const CHANGED = [...ITEM_TYPES.map((type) => ITEM[type].list), 'tracks', 'renderRange'];

// Copies that nobody keeps: a change that refuses half way may leave them as they are.
const thrownAway = new WeakSet();

/** A copy of plain data, such as all items are, in a fifth of the time of `structuredClone`. */
function copyOf(value) {
  if (typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) return value.map(copyOf);
  const copy = { ...value };
  for (const name of Object.keys(copy))
    if (typeof copy[name] === 'object') copy[name] = copyOf(copy[name]);
  return copy;
}

/**
 * A copy to try an edit of the timeline on. What such edits only read (files, captions, sequences) is
 * shared with the project, so the copy is quick and must not be kept.
 */
export function trialCopy(project) {
  const copy = { ...project };
  for (const name of CHANGED) if (project[name]) copy[name] = copyOf(project[name]);
  // What an opened sequence is lent from its project does not come with a spread.
  for (const name of Object.getOwnPropertyNames(project))
    if (!Object.hasOwn(copy, name))
      Object.defineProperty(copy, name, {
        value: project[name],
        writable: true,
        configurable: true,
      });
  thrownAway.add(copy);
  return withTracks(copy);
}

// Projects that are being changed by who puts them back after a refusal → the refusal, once there was one.
const putBack = new WeakMap();

/**
 * Runs a change for who puts the project back as it was when this throws: nothing in it needs a trial then.
 * A refusal that the change itself caught is thrown as well, since what it left behind is half done.
 */
export function changeOrThrow(project, change) {
  const outer = putBack.get(project);
  const state = outer ?? { refusal: null };
  putBack.set(project, state);
  try {
    const answer = change(project);
    if (state.refusal) throw state.refusal;
    return answer;
  } finally {
    if (!outer) putBack.delete(project);
  }
}

/** Runs a change that may refuse half way; the project is only touched when it does not. */
export function attempt(project, change) {
  const state = putBack.get(project);
  if (!state && !thrownAway.has(project)) change(trialCopy(project));
  try {
    return change(withTracks(project));
  } catch (error) {
    if (state) state.refusal ??= error;
    throw error;
  }
}

/** The sentence with which a change would be refused, or null; the project stays as it is. */
export function refusalOf(project, change) {
  try {
    change(trialCopy(project));
    return null;
  } catch (error) {
    if (error instanceof TrackError) return error.message;
    throw error;
  }
}

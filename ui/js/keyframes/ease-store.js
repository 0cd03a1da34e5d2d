// "My curves": the saved curves of a person, the same in every project.
import { Emitter } from '../emitter.js';
import { getSetting, saveSettings, setSetting } from '../settings.js';
import {
  LIMIT_SENTENCE,
  MAX_SAVED,
  clampSegs,
  cleanList,
  cleanName,
  nameProblem,
  newId,
} from './ease-model.js';

const SETTING = 'easeCurves';
const GONE = 'That curve is not in your list any more.';
const changes = new Emitter();
let stored; // the setting as it was last read, and what was clean in it
let list = [];

/** The saved curves; the settings may finish loading after the first look. */
export function savedCurves() {
  const now = getSetting(SETTING, null);
  if (now !== stored) {
    stored = now;
    list = cleanList(now);
  }
  return list;
}
/** Tells of every change; answers the function that ends it. */
export const onCurvesChange = (fn) => changes.on('change', fn);

function write(next) {
  setSetting(SETTING, next);
  changes.emit('change');
}

/** Writes a list and waits until it is on disk; else the old one stands again, and the reason is told. */
async function keep(next) {
  const before = savedCurves();
  write(next);
  try {
    await saveSettings();
    return { ok: true };
  } catch (error) {
    write(before);
    return { ok: false, message: error.message };
  }
}

/** {ok: true, curve}, or {ok: false, message}. */
export async function saveCurve(name, segs) {
  const now = savedCurves();
  const message = now.length >= MAX_SAVED ? LIMIT_SENTENCE : nameProblem(name, now);
  if (message) return { ok: false, message };
  const curve = { id: newId(now), name: cleanName(name), segs: clampSegs(segs) };
  return { curve, ...(await keep([...now, curve])) };
}

export async function renameSavedCurve(id, name) {
  const now = savedCurves();
  const known = now.some((one) => one.id === id);
  const message = known ? nameProblem(name, now, id) : GONE;
  if (message) return { ok: false, message };
  return keep(now.map((one) => (one.id === id ? { ...one, name: cleanName(name) } : one)));
}

/** {removed, index}, for `restoreSavedCurve`. */
export function removeSavedCurve(id) {
  const now = savedCurves();
  const index = now.findIndex((one) => one.id === id);
  if (index >= 0) write(now.toSpliced(index, 1));
  return { removed: now[index] ?? null, index };
}

/** Puts a curve back, unless the list took another of that name or is full; answers whether it did. */
export function restoreSavedCurve(curve, index) {
  const now = savedCurves();
  const taken = now.some(({ id }) => id === curve.id) || nameProblem(curve.name, now);
  if (taken || now.length >= MAX_SAVED) return false;
  write(now.toSpliced(Math.min(index, now.length), 0, curve));
  return true;
}

// The page's copy of the settings group `ui`.
import { api } from './api.js';

const DELAY = 350;
const values = new Map();
const pending = new Map();
let available = null; // not tried yet, then whether the program keeps settings
let loading = null;
let timer = 0;
let sending = Promise.resolve();
let problem = ''; // why the last sending failed

export function loadSettings() {
  loading ??= api('settings.get', { key: 'ui' }).then(
    (answer) => {
      available = true;
      for (const [key, value] of Object.entries(answer ?? {})) {
        if (!pending.has(key)) values.set(key, value);
      }
    },
    () => {
      available = false;
    },
  );
  return loading;
}

export const getSetting = (key, fallback) => values.get(key) ?? fallback;

export function setSetting(key, value) {
  values.set(key, value);
  pending.set(key, value);
  clearTimeout(timer);
  timer = setTimeout(flushSettings, DELAY);
}

async function send() {
  if (!pending.size) return;
  const changed = [...pending];
  pending.clear();
  // After a failure one by one, so that a value which is refused holds up no other.
  const parts = problem ? changed.map((one) => [one]) : [changed];
  problem = '';
  for (const part of parts) {
    try {
      await api('settings.set', { key: 'ui', values: Object.fromEntries(part) });
    } catch (error) {
      problem = error.message;
      for (const [key, value] of part) if (!pending.has(key)) pending.set(key, value);
    }
  }
}

/**
 * Sends what was changed; settles when nothing is under way. What could not be saved goes out with the
 * next change. When the settings could not even be read, they live in memory only: saved styles and
 * other lists would take the place of those in the file.
 */
export function flushSettings() {
  clearTimeout(timer);
  if (pending.size && available !== false) sending = sending.then(send);
  return sending;
}

/** Sends what was changed; fails with the reason when it could not be saved. */
export async function saveSettings() {
  await flushSettings();
  if (problem) throw new Error(problem);
}

const menuState = (state) => api('app.setMenuState', state).catch(() => {});

/** Ticks the workspace in the native menu. */
export const setMenuState = (workspace) => menuState({ workspace });
/** Ticks "Show rulers" in the native menu. */
export const setRulersMenu = (rulers) => menuState({ rulers });

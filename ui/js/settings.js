// The page's copy of the settings group `ui`.
import { api } from './api.js';

const DELAY = 350;
const values = new Map();
const pending = new Map();
let available = null; // not tried yet, then whether the program keeps settings
let loading = null;
let timer = 0;
let sending = Promise.resolve();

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
  const changed = Object.fromEntries(pending);
  pending.clear();
  try {
    await api('settings.set', { key: 'ui', values: changed });
    available = true;
  } catch {
    available = false;
  }
}

/** Sends what was changed; settles when nothing is under way. After a failure settings live in memory only. */
export function flushSettings() {
  clearTimeout(timer);
  if (pending.size && available !== false) sending = sending.then(send);
  return sending;
}

const menuState = (state) => api('app.setMenuState', state).catch(() => {});

/** Ticks the workspace in the native menu. */
export const setMenuState = (workspace) => menuState({ workspace });
/** Ticks "Show rulers" in the native menu. */
export const setRulersMenu = (rulers) => menuState({ rulers });

// Saved styles: named effect sets that a person keeps for the whole app.
import {
  addFxPreset,
  cleanFxPresets,
  FX_PRESETS_KEY,
  fxPresetProblem,
  fxRenameProblem,
  removeFxPreset,
  renameFxPreset,
} from '../../stage/effectset/presets.js';
import { Emitter } from '../emitter.js';
import { getSetting, setSetting } from '../settings.js';

const NOT_SAVED = 'This style could not be saved.';

/** The saved styles in the settings that `get(key, fallback)` and `set(key, value)` reach. */
export function presetStore({ get, set }) {
  const changes = new Emitter();
  let read; // the stored list as it was last read, and what was clean in it
  let clean = [];

  const list = () => {
    const stored = get(FX_PRESETS_KEY, null);
    if (stored !== read) {
      read = stored;
      clean = cleanFxPresets(stored);
    }
    return clean;
  };
  const write = (next) => {
    set(FX_PRESETS_KEY, next);
    read = next;
    clean = next;
    changes.emit('change', next);
  };

  return {
    savedPresets: () => structuredClone(list()),
    presetCount: () => list().length,
    /** Tells of every change; answers the function that ends it. */
    onPresetsChange: (fn) => changes.on('change', fn),
    /** Why a set can not be saved under a name; empty when it can. */
    nameProblem: (name, value) => fxPresetProblem(list(), name, value),

    /** {ok: true, preset}, or {ok: false, message}. */
    addPreset(name, value) {
      const old = list();
      const message = fxPresetProblem(old, name, value);
      if (message) return { ok: false, message };
      const next = addFxPreset(old, name, value);
      if (next.length !== old.length + 1) return { ok: false, message: NOT_SAVED };
      write(next);
      return { ok: true, preset: structuredClone(next.at(-1)) };
    },

    renamePreset(id, name) {
      const message = fxRenameProblem(list(), id, name);
      if (message) return { ok: false, message };
      const next = renameFxPreset(list(), id, name);
      write(next);
      return { ok: true, preset: structuredClone(next.find((preset) => preset.id === id)) };
    },

    /** Answers the preset that went, or null. */
    removePreset(id) {
      const gone = list().find((preset) => preset.id === id);
      if (!gone) return null;
      write(removeFxPreset(list(), id));
      return gone;
    },
  };
}

export const {
  savedPresets,
  presetCount,
  onPresetsChange,
  nameProblem,
  addPreset,
  renamePreset,
  removePreset,
} = presetStore({ get: getSetting, set: setSetting });

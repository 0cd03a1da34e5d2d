// An assistant, or a second window, may change the project's file while it is open here.
import { api } from '../api.js';
import { hasOverlay, openDialog } from '../ui.js';

const EVERY = 2000;
const TRY_AGAIN = 5; // looks after which a failed save is tried again

/**
 * Watches the file of `S` and answers {check, stop}. `check()` tells whether a save may go ahead.
 * `taken()` is called before a newer file takes the place of the project.
 */
export function watchFile(S, { taken }) {
  let asking = null;
  let looking = false;
  let failed = 0; // looks since the last save failed
  let stopped = false;

  async function ask(disk) {
    const answer = await openDialog({
      title: 'This project was changed somewhere else',
      body: '<p class="modal-text">Your latest changes here are not saved yet. Which version do you want to go on with?</p>',
      dismissible: false,
      buttons: [
        { label: 'Use the new version', value: 'theirs' },
        { label: 'Keep my changes', kind: 'primary', value: 'mine' },
      ],
    }).done;
    if (stopped) return false;
    if (answer === 'theirs') {
      take(disk);
      return false;
    }
    // The next save then writes over exactly the version that was asked about.
    S.root.modified = disk.modified;
    return true;
  }

  function take(disk) {
    taken();
    S.replaceFromDisk(disk);
    S.tell('Updated by your AI assistant', { timeout: 3500 });
  }

  /** Looks at the file; true when what is held here may be written to it. */
  async function check() {
    if (asking) return asking;
    const since = S.root.modified;
    let disk;
    try {
      disk = await api('project.open', { id: S.id, since });
    } catch {
      return true;
    }
    if (stopped || disk.unchanged || disk.modified === S.root.modified) return true;
    if (S.root.modified !== since) return true;
    if (!S.unsaved) {
      // What is being dragged would be gone; the next look comes soon.
      if (!S.dragging) take(disk);
      return false;
    }
    asking ??= ask(disk).finally(() => (asking = null));
    return asking;
  }

  async function look() {
    const busy = S.dragging || S.saveState === 'saving' || S.saveState === 'dirty';
    if (document.hidden || hasOverlay() || busy || looking || asking) return;
    looking = true;
    try {
      failed = S.saveState === 'error' ? failed + 1 : 0;
      if ((await check()) && failed >= TRY_AGAIN) {
        failed = 0;
        await S.flush();
      }
    } finally {
      looking = false;
    }
  }
  const timer = setInterval(look, EVERY);
  return {
    check,
    stop() {
      stopped = true;
      clearInterval(timer);
    },
  };
}

// An assistant, or a second window, may change the project's file while it is open here.
import { api } from '../api.js';
import { esc } from '../dom.js';
import { handHolds } from '../hand.js';
import { hasOverlay, openDialog } from '../ui.js';
import { conflictWords } from './conflict-words.js';

const EVERY = 2000;
const TRY_AGAIN = 5; // looks after which a failed save is tried again

/** Watches the file of `S` and answers {check, stop}. `check()` tells whether a save may go ahead. */
export function watchFile(S) {
  let taking = null;
  let looking = false;
  let failed = 0; // looks since the last save failed
  let stopped = false;

  const newer = async () => {
    const disk = await api('project.open', { id: S.id, since: S.root.modified });
    return disk.unchanged || disk.modified === S.root.modified ? null : disk;
  };

  /** Both changed the same thing: which change counts? Everything else of both stays. */
  const ask = (conflicts) =>
    openDialog({
      title: 'This project was changed somewhere else',
      body: `<p class="modal-text">${esc(conflictWords(S.root, conflicts))} Which version of it do you want to go on with? All other changes stay.</p>`,
      dismissible: false,
      buttons: [
        { label: 'Use the new version', value: 'theirs' },
        { label: 'Keep my changes', kind: 'primary', value: 'mine' },
      ],
    }).done;

  async function take(disk) {
    const conflicts = S.replaceFromDisk(disk);
    if (conflicts.length) {
      const answer = await ask(conflicts);
      if (stopped) return false;
      // The file may have changed again while the question was open.
      S.replaceFromDisk((await newer().catch(() => null)) ?? disk, answer);
    }
    S.tell('Updated by your AI assistant', { timeout: 3500 });
    return true;
  }

  /** Looks at the file and takes up what is new; true when what is held here may be written to it. */
  async function check() {
    if (taking) return taking;
    const since = S.root.modified;
    let disk;
    try {
      disk = await newer();
    } catch {
      return true; // The program still refuses to write over a newer file.
    }
    if (stopped || !disk || S.root.modified !== since) return true;
    S.shared = true;
    // What is being dragged would be gone; the next look comes soon.
    if (handHolds()) return false;
    taking ??= take(disk).finally(() => (taking = null));
    return taking;
  }

  async function look() {
    const busy = handHolds() || S.saveState === 'saving' || S.saveState === 'dirty';
    if (document.hidden || hasOverlay() || busy || looking || taking) return;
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

// Nothing that a person did may be lost when the page goes away.
import { flushSettings } from './settings.js';
import { BEFORE_RESTART, flushBeforeRestart } from './upd-flush.js';

/** Resolves when everything is saved; fails with the reason when not. */
export const readyToLeave = () => flushBeforeRestart(window, [flushSettings]);

/**
 * Saves a session whenever the page may go away: hidden, closed, reloaded, restarted. Answers the
 * function that ends it.
 */
export function saveOnLeave(S) {
  const leaving = () => {
    S.flush({ leaving: true });
    flushSettings();
  };
  const hidden = () => {
    if (document.visibilityState === 'hidden') leaving();
  };
  const restart = ({ detail }) => {
    detail.wait.push(
      S.flush().then(() => {
        if (!S.unsaved) return;
        const why = S.saveError ? ` ${S.saveError}` : '';
        throw new Error(`Your project could not be saved first, so the app did not restart.${why}`);
      }),
    );
  };
  const listeners = [
    [document, 'visibilitychange', hidden],
    [window, 'pagehide', leaving],
    [window, 'beforeunload', leaving],
    [window, BEFORE_RESTART, restart],
  ];
  for (const [target, name, fn] of listeners) target.addEventListener(name, fn);
  return () => {
    for (const [target, name, fn] of listeners) target.removeEventListener(name, fn);
  };
}

/** Whether the page is in the app's own window, not in a browser. */
export const inWindow = / Ovrel\//.test(navigator.userAgent);

/**
 * Shows every change of the page at once. The window's web view leaves out a change whose layout a script
 * has already read, until something else moves: a menu then opens unseen.
 */
export function paintChanges() {
  let asked = false;
  const ask = () => {
    if (!asked) requestAnimationFrame(() => (asked = false));
    asked = true;
  };
  const all = { childList: true, subtree: true, attributes: true, characterData: true };
  new MutationObserver(ask).observe(document, all);
}

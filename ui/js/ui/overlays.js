// The one stack of everything that lies over the screen. It owns Escape.

const stack = [];

/**
 * Puts an overlay on top: {kind: 'dialog' | 'popover' | 'menu', close(), stays()?}. While `stays()`
 * is true Escape does nothing. Answers the function that takes it off the stack.
 */
export function pushOverlay(overlay) {
  stack.push(overlay);
  return () => {
    const at = stack.indexOf(overlay);
    if (at >= 0) stack.splice(at, 1);
  };
}

export const hasOverlay = () => stack.length > 0;
export const hasDialog = () => stack.some((overlay) => overlay.kind === 'dialog');

/** The topmost overlay of a kind, or null. */
export const overlayOpen = (kind) => stack.findLast((overlay) => overlay.kind === kind) ?? null;

/** Closes the top overlay when it may be closed; answers whether there was one. */
export function closeTopOverlay() {
  const top = stack.at(-1);
  if (!top) return false;
  if (!top.stays?.()) top.close();
  return true;
}

if (typeof window !== 'undefined') {
  // On the window, in the capture phase: before every handler of a screen.
  window.addEventListener(
    'keydown',
    (event) => {
      if (event.key !== 'Escape' || event.isComposing || !closeTopOverlay()) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    true,
  );
}

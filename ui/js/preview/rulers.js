// Whether the player shows rulers: one setting for the whole app, switched by a key and a menu.
import { comboOf, keysText } from '../keys.js';
import { getSetting, setRulersMenu, setSetting } from '../settings.js';

const SAME_PRESS = 250; // ms in which the key and the native menu report one press

const listeners = new Set();
let last = { from: '', at: -Infinity };

export const rulersOn = () => getSetting('view.rulers', true) !== false;

export function setRulers(on) {
  setSetting('view.rulers', !!on);
  setRulersMenu(!!on);
  for (const fn of [...listeners]) fn(!!on);
}

/** `from` is "key" or "menu": where the native menu has the same key, both tell of one press. */
export function toggleRulers(from = '') {
  const now = performance.now();
  const twice = from && last.from && last.from !== from && now - last.at < SAME_PRESS;
  last = { from, at: now };
  if (!twice) setRulers(!rulersOn());
}

/** The row of a menu that shows or hides them. */
export const rulersItem = () => ({
  label: 'Show rulers',
  kbd: keysText('rulers'),
  checked: rulersOn(),
  run: () => toggleRulers(),
});

/** Calls `fn(on)` at every change; answers the function that ends it. */
export function onRulers(fn) {
  listeners.add(fn);
  return () => listeners.delete(fn);
}

/** Listens to the key and to the native menu; answers the function that ends it. */
export function bindRulers() {
  const key = (event) => {
    if (comboOf(event) !== 'mod+r') return;
    // Also in a text field, and never a reload of the page.
    event.preventDefault();
    if (!event.repeat) toggleRulers('key');
  };
  const menu = ({ detail }) => detail?.action === 'rulers' && toggleRulers('menu');
  window.addEventListener('keydown', key);
  window.addEventListener('ovr-menu', menu);
  setRulersMenu(rulersOn());
  return () => {
    window.removeEventListener('keydown', key);
    window.removeEventListener('ovr-menu', menu);
  };
}

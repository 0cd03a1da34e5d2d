// Tables of keys name what was pressed as "mod+shift+z": modifiers in the order mod, alt, shift.
// "mod" is ⌘ as well as Ctrl.

/** The name of a key press. Digits and letters are those of the key, whatever Alt makes of them. */
export function comboOf(event) {
  const [, plain] = /^(?:Key|Digit)(.)$/.exec(event.altKey ? event.code : '') ?? [];
  const key = event.key === ' ' ? 'space' : (plain ?? event.key).toLowerCase();
  const held = [
    (event.metaKey || event.ctrlKey) && 'mod',
    event.altKey && 'alt',
    event.shiftKey && 'shift',
  ];
  return [...held.filter(Boolean), key].join('+');
}

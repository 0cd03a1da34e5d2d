// The keys of the editor: one table from key press to command, which the key handler, the menus and
// the list of shortcuts all read.
//
// A press is named "mod+alt+shift+z", with the modifiers in this order. "mod" is Ctrl.

/** The name of a key press. Digits and letters are those of the key, whatever Alt makes of them. */
export function comboOf(event) {
  const [, plain] = /^(?:Key|Digit)(.)$/.exec(event.code ?? '') ?? [];
  const foreign = event.key.length === 1 && event.key > '~';
  const key =
    event.key === ' ' ? 'space' : event.altKey || foreign ? (plain ?? event.key) : event.key;
  const held = [
    (event.metaKey || event.ctrlKey) && 'mod',
    event.altKey && 'alt',
    event.shiftKey && 'shift',
  ];
  return [...held.filter(Boolean), key.toLowerCase()].join('+');
}

/**
 * Whether a key that repeats is still held down: a busy computer hands its presses over late, for seconds after it was
 * let go.
 */
export const isHeld = ({ timeStamp }) => performance.now() - timeStamp < 250;

/**
 * The shortcuts, in the order of their list: what they do, and the command of every key. `also`
 * holds further keys that are not told; `note` are keys that no key press stands for.
 */
export const SHORTCUTS = [
  { label: 'Play or pause', keys: { space: 'play' } },
  { label: 'Split at the playhead', keys: { s: 'split', 'mod+b': 'split-picked' } },
  {
    label: 'Bold, italic, underline, strikethrough (when text is picked)',
    keys: { 'mod+b': 'bold', 'mod+i': 'italic', 'mod+u': 'underline', 'mod+shift+x': 'strike' },
  },
  { label: 'Split every unlocked layer at the playhead', keys: { 'mod+shift+b': 'split-all' } },
  { label: 'Split and remove the part before the playhead', keys: { q: 'trim-left' } },
  { label: 'Split and remove the part after the playhead', keys: { w: 'trim-right' } },
  { label: 'Delete', keys: { delete: 'delete' }, also: { backspace: 'delete' } },
  { label: 'Undo', keys: { 'mod+z': 'undo' } },
  { label: 'Redo', keys: { 'mod+shift+z': 'redo' }, also: { 'mod+y': 'redo' } },
  {
    label: 'One frame back or forward',
    keys: { arrowleft: 'frame-back', arrowright: 'frame-forward' },
  },
  {
    label: 'One second back or forward',
    keys: { 'shift+arrowleft': 'second-back', 'shift+arrowright': 'second-forward' },
  },
  { label: 'Go to start or end', keys: { home: 'go-start', end: 'go-end' } },
  {
    label: 'Go to the previous or next edit point',
    keys: { arrowup: 'edit-back', arrowdown: 'edit-forward' },
  },
  {
    label: 'Move the picked items one frame earlier or later',
    keys: { 'alt+arrowleft': 'nudge-back', 'alt+arrowright': 'nudge-forward' },
  },
  {
    label: 'Move the picked items five frames',
    keys: { 'alt+shift+arrowleft': 'nudge-back-5', 'alt+shift+arrowright': 'nudge-forward-5' },
  },
  {
    label: 'Zoom the timeline',
    keys: { '=': 'zoom-in', '-': 'zoom-out' },
    also: { '+': 'zoom-in', 'shift++': 'zoom-in', 'shift+_': 'zoom-out', _: 'zoom-out' },
  },
  { label: 'Fit the timeline', keys: { 'shift+z': 'fit' } },
  { label: 'Zoom with the trackpad', note: ['mod+scroll', 'pinch'] },
  { label: 'Pick every item on the timeline', keys: { 'mod+a': 'select-all' } },
  { label: 'Clear the selection', keys: { escape: 'escape', 'mod+shift+a': 'select-none' } },
  { label: 'Group the selected items', keys: { 'mod+g': 'group' } },
  { label: 'Ungroup', keys: { 'mod+shift+g': 'ungroup' } },
  { label: 'Pick one item of a group', note: ['alt+click', 'mod+alt+click'] },
  { label: 'Add a marker at the playhead, or name the one there', keys: { m: 'marker' } },
  { label: 'Show or hide the rulers of the player', keys: { 'mod+r': 'rulers' } },
  { label: 'Full view of the player', keys: { f: 'full-view' } },
  { label: 'Leave full view', note: ['escape'] },
  { label: 'Go to the next marker', keys: { 'shift+m': 'marker-next' } },
  { label: 'Go to the previous marker', keys: { 'alt+shift+m': 'marker-back' } },
  { label: 'Open the menu of an item', note: ['right-click'] },
  { label: 'Copy the effects of the picked item', keys: { 'mod+alt+c': 'copy-effects' } },
  {
    label: 'Paste the copied effects onto the picked items',
    keys: { 'mod+alt+v': 'paste-effects' },
  },
  {
    label: 'Copy the picked items or components',
    keys: { 'mod+c': 'copy' },
    note: ['mod+drag'],
  },
  { label: 'Paste at the playhead (also into another sequence tab)', keys: { 'mod+v': 'paste' } },
  {
    label: 'Next or previous sequence tab',
    keys: {
      'mod+tab': 'tab-next',
      'mod+shift+tab': 'tab-back',
      'mod+shift+]': 'tab-next',
      'mod+shift+[': 'tab-back',
    },
    also: { 'mod+shift+}': 'tab-next', 'mod+shift+{': 'tab-back' },
  },
  {
    label: 'Open a sequence from another project (a copy, in a new tab)',
    keys: { 'mod+shift+o': 'open-sequence' },
  },
  {
    label: 'Source tab: play, step, mark start, mark end, insert, put on top',
    note: ['space', 'arrowleft arrowright', 'i', 'o', ',', '.'],
  },
  {
    label: 'Timeline: the part that is exported starts or ends at the playhead',
    keys: { i: 'range-in', o: 'range-out' },
  },
  { label: 'Timeline: clear the part that is exported', keys: { 'alt+x': 'range-clear' } },
];

/** Keys that stand in menus or on buttons, not in the list of shortcuts. */
export const MENU_KEYS = {
  'mod+e': 'export',
  'mod+,': 'settings',
  'mod+x': 'cut',
  v: 'tool-select',
  c: 'tool-split',
  h: 'tool-hand',
  t: 'add-text',
  'alt+shift+1': 'workspace-editing',
  'alt+shift+2': 'workspace-simple',
  'alt+shift+0': 'workspace-reset',
};

const byCombo = new Map();
const byCommand = new Map();
function note(combo, command, told) {
  byCombo.set(combo, [...(byCombo.get(combo) ?? []), command]);
  if (told && !byCommand.has(command)) byCommand.set(command, combo);
}
for (const { keys = {}, also = {} } of [...SHORTCUTS, { keys: MENU_KEYS }]) {
  for (const [combo, command] of Object.entries(keys)) note(combo, command, true);
  for (const [combo, command] of Object.entries(also)) note(combo, command, false);
}

/** The commands of a key press; the first that applies is meant. */
export const commandsOf = (event) => byCombo.get(comboOf(event)) ?? [];

const CAPS = {
  mod: 'Ctrl',
  alt: 'Alt',
  shift: 'Shift',
  arrowleft: '←',
  arrowright: '→',
  arrowup: '↑',
  arrowdown: '↓',
  '-': '−',
  escape: 'Esc',
  delete: 'Delete',
  'right-click': 'Right-click',
  space: 'Space',
  home: 'Home',
  end: 'End',
  tab: 'Tab',
  scroll: 'scroll',
  click: 'click',
  drag: 'drag',
  pinch: 'pinch',
};

/** What stands on the keys of a press: ["Ctrl", "Z"]. */
export const capsOf = (combo) =>
  combo.split('+').map((key) => (Object.hasOwn(CAPS, key) ? CAPS[key] : key.toUpperCase()));

/** The keys of a command as a menu shows them: "Ctrl+Z", or "" when it has none. */
export const keysText = (command) => {
  const combo = byCommand.get(command);
  return combo ? capsOf(combo).join('+') : '';
};

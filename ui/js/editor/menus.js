// The menus of the editor's top bar.
import { keysText } from '../keys.js';
import { rulersItem } from '../preview/rulers.js';
import { openMenu } from '../ui.js';
import { openShortcuts } from './shortcuts.js';
import { WORKSPACES } from './workspaces.js';

const SEP = { sep: true };

/** Menu name to its rows, made anew at every opening. */
export function createMenus(S, ctx, commands) {
  const row = (command, label, more) => ({
    label,
    kbd: keysText(command),
    run: () => commands[command].run(),
    ...more,
  });

  const workspaces = () => [
    ...WORKSPACES.map(({ id, label }) => row(`workspace-${id}`, label, { checked: ctx.ws === id })),
    row('workspace-reset', 'Reset layout', { icon: 'rotate-ccw' }),
  ];

  const menus = {
    import: (anchor) => [
      { label: 'Video or photo…', icon: 'film', run: () => ctx.actions.pickAndImport('media') },
      { label: 'Music or audio…', icon: 'music', run: () => ctx.actions.pickAndImport('audio') },
      { label: 'From a link…', icon: 'link', run: () => ctx.openLinkImport(anchor) },
    ],
    file: () => [
      { label: 'Import media…', icon: 'plus', run: () => ctx.actions.pickAndImport() },
      row('open-sequence', 'Open other sequence…'),
      row('export', 'Export video…', { icon: 'upload' }),
      { label: 'Hand over to an AI assistant as a composition…', run: ctx.handOver },
      SEP,
      { label: 'All projects', icon: 'home', run: ctx.goHome },
      { label: 'Settings…', icon: 'settings', kbd: keysText('settings'), run: ctx.openSettings },
    ],
    edit: () => {
      const nothing = !S.sel && !S.multi.length;
      return [
        row('undo', 'Undo', { icon: 'arrow-back-up', disabled: !S.canUndo }),
        row('redo', 'Redo', { icon: 'arrow-forward-up', disabled: !S.canRedo }),
        SEP,
        row('split', 'Split at playhead', { icon: 'scissors' }),
        row('split-all', 'Split every unlocked layer'),
        row('trim-left', 'Split and remove the left part'),
        row('trim-right', 'Split and remove the right part'),
        row('delete', 'Delete', { icon: 'trash', disabled: nothing }),
        SEP,
        row('select-all', 'Select all'),
        row('escape', 'Clear selection', { disabled: nothing, run: () => S.clearSelection() }),
      ];
    },
    view: () => [
      row('zoom-in', 'Zoom in', { icon: 'zoom-in' }),
      row('zoom-out', 'Zoom out', { icon: 'zoom-out' }),
      row('fit', 'Fit timeline'),
      SEP,
      rulersItem(),
      { label: 'Full view of the player', kbd: keysText('full-view'), run: ctx.toggleFull },
      SEP,
      ...workspaces(),
      SEP,
      { label: 'Keyboard shortcuts', icon: 'keyboard', run: () => openShortcuts() },
    ],
    workspace: workspaces,
  };

  return (name, anchor, opts) => openMenu(anchor, menus[name](anchor), opts);
}

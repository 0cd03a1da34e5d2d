// The right-click menu of timeline items, and the boxes for speed, markers and keyframes.
import { compMenuRows } from '../components/comp-menu.js';
import { canPaste, copy, paste } from '../items/clipboards.js';
import { canCopy } from '../items/item-clip-ops.js';
import { keysText } from '../keys.js';
import { toggleDisabled } from '../ops.js';
import { toast } from '../ui.js';
import { showMenu } from '../ui/point-menu.js';
import { openKey } from './key-menu.js';
import { openMarker } from './marker-box.js';
import {
  SEP,
  cutRows,
  deleteRow,
  filmRows,
  groupRows,
  labelRow,
  layerRows,
  row,
  sequenceRows,
  soundRows,
  speedRows,
} from './menu-rows.js';
import { openSpeed } from './speed.js';

/** `tl` is the timeline, for the places of its items. */
export function createItemMenu(S, ctx, tl) {
  let popover = null;

  function build(under, at) {
    const items = S.selectionItems().filter(({ type, item }) => type !== 'caption' && item);
    const n = items.length;
    if (!n) return [];
    const comps = items.every(({ type }) => type === 'comp');
    const off = items.every(({ item }) => item.disabled);
    const shared = [
      ...ctx.itemRows.flatMap((rows) => rows(items, under)),
      SEP,
      row(off ? 'Enable' : 'Disable', off ? 'eye' : 'eye-off', () => toggleDisabled(S, items)),
      SEP,
      ...groupRows(S, items),
    ];
    if (comps)
      return [
        ...compMenuRows(S, items),
        ...shared,
        SEP,
        labelRow(S, items),
        SEP,
        deleteRow(S, n, 'components'),
      ];
    return [
      ...speedRows(S, items, at),
      ...filmRows(S, ctx, tl, items),
      row(
        n > 1 ? `Copy ${n} items` : 'Copy',
        'copy',
        () => copy(S),
        canCopy(S) ? '' : 'Select something first.',
        { kbd: keysText('copy') },
      ),
      row(
        'Paste at the playhead',
        'clipboard',
        () => paste(S),
        canPaste() ? '' : 'Copy something first.',
        { kbd: keysText('paste') },
      ),
      ...shared,
      ...soundRows(S, items),
      SEP,
      labelRow(S, items),
      ...sequenceRows(S, items),
      ...layerRows(S, items),
      ...cutRows(S, tl, items),
    ];
  }

  return {
    build,
    open(x, y, under) {
      const rows = build(under, { x, y });
      if (rows.length) popover = showMenu(x, y, rows);
      else toast('Select something first.');
    },
    openSpeed: (list, at) => openSpeed(S, list, at),
    openMarker(id, anchor) {
      popover = openMarker(S, id, anchor) ?? popover;
    },
    openKey: (x, y, type, id, t) => openKey(S, ctx, tl.startOf, { x, y, type, id, t }),
    close: () => popover?.close(),
  };
}

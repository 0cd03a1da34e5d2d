// "Motion" in the right-click menu of items on the timeline.
import { toast } from '../ui.js';
import {
  copyMotion,
  hasHeldMotion,
  pasteMotion,
  takeSide,
  toldWithUndo,
  withMotion,
} from './motion-api.js';
import { carriers } from './motion-ui-model.js';

const row = (label, icon, run, why) => ({ label, icon, run, disabled: !!why, hint: why });

export function motionRows(S, items) {
  const refs = carriers(items);
  if (!refs.length) return [];
  const moving = withMotion(S, refs);
  const noCopy =
    items.length > 1 ? 'Select one item.' : moving.length ? '' : 'This item has no motion.';
  const paste = () => {
    const n = pasteMotion(S, refs);
    const what = n === 1 ? '1 item' : `${n} items`;
    if (n) toldWithUndo(S, `Pasted motion on ${what}.`, 'Paste motion');
  };
  return [
    {
      ...row('Motion', 'activity', null, ''),
      sub: [
        row(
          'Copy motion',
          'copy',
          () => copyMotion(S, refs[0]) && toast('Motion copied.', { timeout: 2200 }),
          noCopy,
        ),
        row('Paste motion', 'clipboard', paste, hasHeldMotion() ? '' : 'Copy a motion first.'),
        { sep: true },
        row(
          'Remove motion',
          'trash',
          () => takeSide(S, moving, 'all'),
          moving.length ? '' : 'The selection has no motion.',
        ),
      ],
    },
  ];
}

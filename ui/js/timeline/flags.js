// Dragging how long an item comes in or goes out.
import { motionOf } from '../../stage/motion.js';
import { K } from '../adv.js';
import { M } from '../stage-api.js';
import { dragEdit } from './live.js';
import { flagDrag } from '../motion/motion-ui-model.js';

export function dragFlag(tl, press, { type, id }, side) {
  const { S, view } = tl;
  const item = S.itemOf(type, id);
  const motion = motionOf(item);
  const other = motion[side === 'in' ? 'out' : 'in']?.dur ?? 0;
  const length = K.itemLength(item);
  dragEdit(
    tl,
    press,
    {
      label: 'Change motion speed',
      move(live, { dx }) {
        const dur = flagDrag(side, motion[side].dur, dx, view.pps, other, length);
        live.step((project) =>
          M.setMotion(project, [{ type, id }], side, { ...motion[side], dur }),
        );
      },
    },
    { edge: false, cursor: 'ew-resize', still: true },
  );
}

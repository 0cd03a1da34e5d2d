// What fills the frame: footage, and pictures that lie over all of it.
import { M } from '../stage-api.js';

/** Whether an item hides what lies below it. */
export const isGround = (type, { scale = 1, x, y }) =>
  type === 'clip' || (type === 'overlay' && scale >= 1 && !x && !y);

/** Where the last thing that fills the frame ends, in seconds; behind it texts stand before black. */
export const groundEnd = (project) =>
  Math.max(
    M.mainLayout(project).mainEnd,
    ...(project.overlays ?? [])
      .filter((item) => !item.disabled && isGround('overlay', item))
      .map(({ start, duration }) => start + duration),
  );

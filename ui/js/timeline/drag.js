import { dragInTime } from '../timescale/drag.js';

/**
 * A drag on the film's timeline. `still`: captions are laid out anew only after it, since nothing that it
 * changes can move one or because there are too many.
 */
export function dragOnTimeline(tl, press, on, { still = false, ...options } = {}) {
  const start = (at) => {
    tl.moved();
    tl.captionsStill = still;
    return on.start?.(at);
  };
  const finish = () => {
    tl.captionsStill = false;
    on.finish?.();
  };
  return dragInTime(tl, press, { ...on, start, finish }, options);
}

import { dragInTime } from '../timescale/drag.js';

/**
 * A drag on the film's timeline. `still`: nothing that it changes can move a caption, so they need not be
 * laid out anew at every step.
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

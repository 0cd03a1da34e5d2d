import { roundMs } from '../../stage/model/numbers.js';
import { M } from '../stage-api.js';

/** A main clip that plays a whole file. */
export const newClip = (media) => ({
  ...M.CLIP_DEFAULTS,
  id: M.uid('c'),
  media: media.id,
  in: 0,
  out: roundMs(media.duration || 1),
  transition: null,
  effect: null,
});

export { hasSound } from '../tl-plan/media.js';

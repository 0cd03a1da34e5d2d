// What a drag on the timeline would do, and what is said about it. No page element is touched here.
export { clipDuration } from '../stage/model/time.js';
export { addAt, applyPlan, nudgeCheck, reorderMain } from './tl-plan/apply.js';
export { beside, cardGhosts, planCard } from './tl-plan/cards.js';
export {
  insertAtPointer,
  jointsOn,
  mainCut,
  mainParts,
  nearestCut,
  spansOn,
} from './tl-plan/cuts.js';
export {
  mediaGhosts,
  mediaLength,
  newMediaItem,
  newSequenceItem,
  usableRange,
} from './tl-plan/media.js';
export {
  blockLength,
  bounds,
  dragSet,
  hitOf,
  kindOf,
  pageType,
  places,
  soundsByTrack,
} from './tl-plan/places.js';
export { bodyHit, mainClipPlan, planIsNoop, planMove, slideDt } from './tl-plan/plan.js';
export {
  previewInsert,
  previewMove,
  previewPlan,
  previewReorder,
  trial,
} from './tl-plan/preview.js';
export { edgeScrollStep, timelineRoom } from './timescale/room.js';
export {
  CAPTIONS_HINT,
  INSERT_LABEL,
  NUDGE_AFTER,
  NUDGE_BEFORE,
  NUDGE_START,
  SOUND_HINT,
  moveSentences,
} from './tl-plan/words.js';

// What a drag on the timeline would do, and what is said about it. No page element is touched here.
export { addAt, applyPlan, nudgeCheck, reorderMain } from './tl-plan/apply.js';
export { usableRange } from './tl-plan/media.js';
export {
  CAPTIONS_HINT,
  NUDGE_AFTER,
  NUDGE_BEFORE,
  NUDGE_START,
  moveSentences,
} from './tl-plan/words.js';

// The project model: what a project is, how it is read and how it is changed. The page, Node.js and
// tests import it from here; what draws a project imports the modules behind it.
export { FILTERS, FILTER_GROUPS } from './filters.js';
export { GRADE_FIELDS, GRADE_TINTS } from './grade.js';
export { TRANSITION_LIST as TRANSITIONS } from './transitions.js';
export { titleAnimToMotion } from './motion.js';

export { uid } from './model/ids.js';
export { TrackError } from './model/refuse.js';
export * from './model/limits.js';
export * from './model/catalog.js';
export * from './model/clean-members.js';
export {
  cleanSequenceCanvas,
  normalizeProject,
  normalizeReferences,
  readTracks,
  withTracks,
} from './model/clean.js';
export { newProject } from './model/new.js';
export { normalizeFolders } from './model/folders.js';
export { defaultTracks } from './model/tracks.js';

export { CLIP_DEFAULTS, findItem, findMedia, itemIndex } from './model/items.js';
export { fitLayout, pictureBox, resolveFit } from './model/fit.js';
export * from './model/titles.js';
export * from './model/clips.js';
export * from './model/time.js';
export {
  audible,
  audioPartner,
  homeCaptionTrack,
  itemSoundOn,
  itemsOnTrack,
  mainLockReason,
  ticksAudible,
  trackById,
  trackLabel,
  trackLockReason,
  tracksOfKind,
  videoPartner,
  visible,
} from './model/layers.js';
export {
  ensurePartners,
  hasOwnSound,
  linkedSounds,
  settleSounds,
  SOUND_MOVED,
} from './model/sounds.js';
export {
  nestDepth,
  nestFit,
  nestFrame,
  sequenceCanvas,
  sequenceProject,
  sequenceUses,
} from './model/nests.js';

export * from './model/fonts.js';
export {
  CAPTION_ACTIVE,
  CAPTION_MODES,
  CAPTION_MOTIONS,
  CAPTION_STYLE_IDS,
  CAPTION_STYLES,
} from './model/captions-styles.js';
export { CAPTION_LOOK, ROLE_DEFAULT } from './model/captions-look.js';
export { captionDefaults, captionSettings, resolveMotion } from './model/captions-settings.js';
export { captionWordInfo, parseCaptionText, pickKey } from './model/captions-words.js';
export { segmentWords } from './model/captions-breaks.js';
export {
  balanceLines,
  captionLayout,
  captionLines,
  captionLineSizes,
  captionRefSizes,
  lineEm,
  lineFontRole,
} from './model/captions-layout.js';
export {
  captionAt,
  captionGroups,
  captionsAt,
  captionSegments,
  captionShowTimes,
  captionTicks,
} from './model/captions.js';
export {
  CAPTION_LINE_FIELDS,
  clearTranslation,
  joinCaptionWithNext,
  moveCaptions,
  removeCaptionLine,
  resetCaptionLine,
  setCaptionLine,
  setTranslation,
  splitCaptionAt,
} from './model/captions-edit.js';

export * from './model/effects.js';
export * from './model/effects-off.js';
export * from './model/cutout-edit.js';
export { cutoutCopy, cutoutLook, cutoutRange } from './model/cutout.js';
export {
  cutoutNeeds,
  drawnItem,
  drawnProject,
  openMaskUp,
  POP_FOLLOW,
  popFollow,
} from './model/drawn.js';

// The project model: what a project is, how it is read and how it is changed. The page, Node.js and
// tests import it from here; what draws a project imports the modules behind it.
export { FILTERS, FILTER_GROUPS } from './filters.js';
export { GRADE_FIELDS, GRADE_TINTS } from './grade.js';
export { TRANSITION_LIST as TRANSITIONS } from './transitions.js';
export { titleAnimToMotion } from './motion.js';

export { uid } from './model/ids.js';
export { TrackError } from './model/refuse.js';
export * from './model/limits.js';
export { clampNum } from './model/numbers.js';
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
export { fitLayout, holdPicture, pictureBox, resolveFit } from './model/fit.js';
export { keepPictures } from './model/pan.js';
export * from './model/titles.js';
export { titleBox } from './model/title-box.js';
export { placeCaptions } from './model/reframe-captions.js';
export * from './model/clips.js';
export * from './model/frames.js';
export * from './model/time.js';
export { wordsHere } from './model/captions-stored.js';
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

export { addTrack, moveTrack, removeTrack, setTrack } from './model/layer-edit.js';
export { freeSpot, videoTrackFor } from './model/places.js';
export { openItem } from './model/open-item.js';
export {
  dropLoneTies,
  groupItems,
  groupMembers,
  linked,
  PICK_FIRST,
  ungroupItems,
} from './model/ties.js';
export { clipsWithout, moveClip, storeClips } from './model/main-clips.js';
export {
  canMoveItems,
  itemStart,
  itemTrack,
  LAYER_ADDED,
  moveClipToTrack,
  moveItems,
  moveItemToMain,
} from './model/move.js';
export {
  canInsertItems,
  cutNear,
  insertGap,
  insertItems,
  mainInsertStart,
  NOT_A_CUT,
} from './model/insert.js';
export { splitAt, splitItem, splitItems, trimItem } from './model/split.js';
export {
  applyKeep,
  clipsFromKeep,
  copyItems,
  deleteItems,
  insertFreeze,
  removeClip,
} from './model/edit.js';
export { addTypedCaption, addTypedWords } from './model/captions-typed.js';
export { keepWords } from './model/captions-heard.js';
export { cutPauses } from './model/pauses.js';
export { addShape, SEQUENCE_THROUGH, setItemFields } from './model/fields.js';
export { SEQUENCE_SPEED, setDenoise, setDisabled, setReversed, setSpeed } from './model/speed.js';
export { fixReversed, reversedPart } from './model/reversed.js';
export { noteBefore, settle, settleAll } from './model/settle.js';
export { linkSound, unlinkSound } from './model/sound-links.js';
export { silentNote } from './model/muted.js';
export { addMarker, moveMarker, removeMarker } from './model/markers.js';
export { clearRenderRange, setRenderRange } from './model/render-range.js';
export {
  closeAllGaps,
  closeGap,
  editPoints,
  gapTrackOf,
  nextEdit,
  prevEdit,
  setGapTrack,
} from './model/gaps.js';
export {
  COMP_BUILTIN_FONTS,
  compDefEntry,
  compMerge,
  compState,
  compValueOpts,
} from './model/comp-values.js';

export {
  addSequence,
  canPlaceSequence,
  nestTrail,
  openNest,
  placeSequence,
  refreshNest,
  removeSequence,
  SEQUENCE_CYCLE,
  SEQUENCE_DEPTH,
  sequenceUsedBy,
  setFilmFrame,
  setSequence,
} from './model/sequences.js';
export { nestItems, unNest } from './model/nest-edit.js';

export * from './model/bins.js';
export { mediaUsage, removeMediaFiles, removeSequenceAndUses } from './model/usage.js';
export { renewMedia, replaceItemMedia, replaceMedia } from './model/replace.js';
export { addImportedSequence, renewSequence } from './model/import-sequence.js';

export * from './model/fonts.js';
export {
  CAPTION_ACTIVE,
  CAPTION_MODES,
  CAPTION_MOTIONS,
  CAPTION_STYLE_IDS,
  CAPTION_STYLES,
} from './model/captions-styles.js';
export { CAPTION_LOOK, ROLE_DEFAULT } from './model/captions-look.js';
export {
  CAPTION_NUMBERS,
  applyCaptionStyle,
  captionDefaults,
  captionSettings,
  resolveMotion,
} from './model/captions-settings.js';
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
  haveSameWords,
  captionsAt,
  captionSegments,
  captionReadable,
  captionShowTimes,
  captionTicks,
} from './model/captions.js';
export {
  CAPTION_LINE_FIELDS,
  clearTranslation,
  delayCaptions,
  joinCaptionWithNext,
  moveCaptions,
  regroup,
  removeCaptionLine,
  replaceWords,
  resetCaptionLine,
  setCaptionLine,
  setTranslation,
  splitCaptionAt,
  wordEdits,
} from './model/captions-edit.js';

export { FX_KEYS } from './model/effect-kinds.js';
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

// The stage: a project becomes a picture at any time, the same in the preview and in the film.
export { addEffect } from './draw/effects.js';
export { buildCaptions } from './draw/captions.js';
export { buildTitles, titleUnitKinds } from './draw/titles.js';
export { applyItemCss, itemCss, itemStyle } from './draw/css.js';
export {
  compFonts,
  ensureFontFaces,
  loadStageFonts,
  STAGE_FONTS,
  stageFontsReady,
} from './draw/fonts.js';
export { maskImage } from './draw/masks.js';
export { nestEntries, stageSounds } from './draw/nests.js';
export { compMotion, compProblem } from './draw/components.js';
export {
  itemSource,
  pastEnd,
  previewAssetUrl,
  soundAttrs,
  sourceAsset,
  volumeAutomation,
} from './draw/sources.js';
export { buildScene } from './draw/scene.js';
export { cutTime } from './draw/times.js';
export { FAKE_BOLD_EM, FAKE_SLANT_DEG, textFxShadow } from './draw/title-fx.js';
export { mountRender } from './draw/render.js';
export { stageMarkup } from './draw/tree.js';
export { maskSwapper } from './draw/mask-swapper.js';
export { captionSample, captionSampleMotion, SAMPLE_TEXT } from './draw/caption-sample.js';
export { effectSample, LOOP, sampleDestroy, transitionSample } from './draw/samples.js';
export { componentSample, componentSampleMarkup } from './draw/component-sample.js';
export { filterSample } from './draw/filter-sample.js';

// The editor's player, which the film's page never holds.
export { createStage } from './play/player.js';
export * from './play/follow.js';
export { createGhosts } from './transition-live.js';
export { wakeLayers } from './play/view.js';
export { lookDebug } from './play/look-report.js';

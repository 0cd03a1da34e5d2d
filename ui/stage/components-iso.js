// The scenes of solids among the ready-made components: what they measure, and what they draw.
export {
  cameraAt,
  entranceState,
  ISO_VIEWS,
  PALETTES,
  paletteOf,
  partAt,
} from './components/solids/scene.js';
export { barsOf, blockSize, flowPlaces, stackSlots } from './components/solids/pieces.js';
export { compareSizes, MIN_PX, smallRule } from './components/solids/compare.js';
export { CALLOUT_KINDS } from './components/solids/pointers.js';
export {
  decimalsFor,
  listOf,
  parseData,
  ratioNumber,
  ratioWords,
  valueText,
} from './components/solids/words.js';
export { SCENES } from './components/solids/drawing.js';

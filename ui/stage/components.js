// Animated components: their definitions, how one is drawn, and how it moves. What draws a project
// imports the modules behind this door.
export { COMP_KEY_RE, COMP_TEXT, isCompKey, LIMITS } from './components/basics.js';
export { storedTiming, storedValues } from './components/basics.js';
export {
  CONTRACT,
  cleanDef,
  cleanFrom,
  defProblem,
  defSummary,
  defToFolder,
  frameScale,
} from './components/definition.js';
export { CONTROL_TYPES, PHASES } from './components/controls.js';
export { MOTION_PROPS, SPLITS } from './components/steps.js';
export { tweenEase } from './components/eases.js';
export { problemText } from './components/texts.js';
export {
  defFingerprint,
  defHash,
  defHashText,
  isNewerRev,
  sameDef,
  sha256Hex,
} from './components/hash.js';
export { cleanSvg } from './components/picture.js';
export { compPrefixes } from './components/names.js';
export { splitText } from './components/letters.js';
export { graphemes } from './motion.js';
export { hashString, seededRandom } from './components/random.js';
export { templateText } from './components/template.js';
export {
  carryValues,
  cleanValues,
  controlValues,
  itemTitle,
  mergeValues,
  resolveValues,
} from './components/values.js';
export { componentCss, fontFaceCss } from './components/page-css.js';
export { renderComponent } from './components/drawing.js';
export { compBox, defState } from './components/state.js';
export {
  absTime,
  cleanTiming,
  compTiming,
  controlRows,
  cueTime,
  phaseAt,
  phaseTime,
  stepTime,
  timingFromSeconds,
} from './components/timing.js';
export { motionPlan } from './components/plan.js';

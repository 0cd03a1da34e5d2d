// The counters among the ready-made components: what they show at a moment.
export {
  clockOf,
  COUNT_EASES,
  countEase,
  exitAmount,
  formatNumber,
  movingAt,
  SEPARATORS,
  shownAt,
} from './components/counters/count.js';
export { ICON_CHOICES } from './components/counters/icons.js';
export {
  barState,
  fillOf,
  formatTime,
  parseTime,
  pictoState,
  REEL_MAX,
  REEL_PRESETS,
  reelState,
  ringState,
  rollState,
  rulerState,
  tickLayout,
  TIME_FORMATS,
  timerState,
} from './components/counters/states.js';
export { COUNTERS } from './components/counters/drawing.js';

// The frames among the ready-made components: what they show at a moment.
export {
  blinkOn,
  cameraState,
  cornerState,
  hash01,
  JITTER_FPS,
  jitterAt,
  timeCode,
} from './components/frames/states.js';
export { FRAMES } from './components/frames/drawing.js';

// Live components: parts of a component that are drawn anew at every moment.
export { LIVE_KINDS } from './components/live-kinds.js';
export {
  liveDraw,
  liveInfo,
  liveInject,
  liveRenderer,
  liveRestTime,
  liveSlots,
} from './components/live.js';

// The preview's sound: what is heard when (the plan), and the engine that plays it on one clock.
export * from './sound/wav.js';
export * from './sound/plan.js';
export { limiterPlan, sharedContext } from './sound/context.js';
export { createAudioEngine } from './sound/engine.js';

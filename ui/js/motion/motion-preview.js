// The small moving pictures on the cards of Motion: a box, or three letters for text animations.
import { previewKeyframes, previewUnits } from '../../stage/motion.js';
import { $$ } from '../dom.js';
import { motionFromPreset } from './motion-ui-model.js';

export const HOLD_END_MS = 420; // the end is shown this long
export const HOLD_REST_MS = 520; // and then the resting picture, before it begins again
const WORD = 'Abc';
const FRAMES = 24;
const LOOP_FRAMES = 32;

/** What a player moves. */
export const pictureHtml = (text) =>
  text
    ? `<span class="mo-word">${[...WORD].map((sign) => `<i>${sign}</i>`).join('')}</span>`
    : '<i class="mo-box"></i>';

/** How long one run of a side takes. */
export const runMs = ({ speed, dur }) =>
  speed ? Math.max(60, 1000 / Math.max(0.05, speed)) : Math.max(30, dur * 1000);

/**
 * Plays the motion that `get()` {preset, side, dir} tells on the picture in `tile`, again and again
 * between start() and stop(), or once().
 */
export function createTilePlayer(tile, get) {
  const parts = $$('.mo-box, .mo-word > i', tile);
  let running = [];
  let timer = 0;
  let active = false;

  function rest() {
    clearTimeout(timer);
    for (const animation of running) animation.cancel();
    running = [];
  }
  function run() {
    rest();
    const { preset, side, dir } = get();
    const spec = motionFromPreset(preset, side, { dir });
    const loop = side === 'loop';
    const frames = preset.text
      ? previewUnits(preset.id, side, spec, parts.length, FRAMES)
      : [previewKeyframes(preset.id, side, spec, loop ? LOOP_FRAMES : FRAMES)];
    const iterations = loop && active ? Infinity : 1;
    running = parts.map((part, i) =>
      part.animate(frames[i], { duration: runMs(spec), iterations, fill: 'both' }),
    );
    running[0].onfinish = () => {
      timer = setTimeout(() => {
        rest();
        if (active) timer = setTimeout(run, HOLD_REST_MS);
      }, HOLD_END_MS);
    };
  }
  return {
    start() {
      if (active) return;
      active = true;
      run();
    },
    stop() {
      active = false;
      rest();
    },
    /** Plays from the start again, or a single time when it rests. */
    once: run,
    get playing() {
      return running.length > 0;
    },
  };
}

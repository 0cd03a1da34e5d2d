// What lets the player run: a step for every picture, and the second that is heard meanwhile.
import { clamp } from '../model/numbers.js';

const STILL = 1; // seconds without a step of the sound clock after which it is given up
const WAKES = 4; // and before its first step: wireless loudspeakers wake up slowly
const CUT_SOON = [0.004, 0.05]; // seconds before a cut within which it gets a step of its own

/**
 * Calls `step(passed)`, seconds since the last one, while it runs. `engine` is the sound engine, if any;
 * `latency` is how long a video takes to move, and `lost()` tells that the film goes on without the sound
 * clock.
 */
export function createClock({ win, engine, latency, step, lost }) {
  let sound = 'off'; // the sound clock: "off", "starting" or "on"
  let runs = 0; // counts starts and stops: what an older one promised is void
  let frame = 0;
  let before = 0;
  let timer = 0;
  let still = { at: -1, for: 0, moved: false };

  function halt() {
    runs += 1;
    win.cancelAnimationFrame(frame);
    win.clearTimeout(timer);
    frame = 0;
  }

  /** From now on the elements play their own sound, and the playhead runs without the sound clock. */
  function ownSound() {
    engine?.stop();
    engine?.disown();
    sound = 'off';
    lost();
  }

  function startSound(time) {
    still = { at: -1, for: 0, moved: false };
    sound = engine?.usable ? 'starting' : 'off';
    if (sound === 'off') return;
    const mine = runs;
    engine.commit();
    engine.start(time).then((works) => {
      if (mine !== runs) return;
      if (works) sound = 'on';
      else ownSound();
    });
  }

  function tick(now) {
    const passed = clamp((now - before) / 1000, 0, 1);
    before = now;
    step(passed);
  }
  function loop(now) {
    frame = win.requestAnimationFrame(loop);
    tick(now);
  }

  return {
    /** Whether the sound clock leads; `starting`: whether it is awaited. */
    get leads() {
      return sound === 'on';
    },
    get starting() {
      return sound === 'starting';
    },

    /** Runs from second `time` on, also when it runs already. */
    start(time) {
      halt();
      startSound(time);
      before = win.performance.now();
      frame = win.requestAnimationFrame(loop);
    },

    stop() {
      halt();
      engine?.stop();
      sound = 'off';
    },

    /** The second that is heard: null while the sound starts, undefined without its clock. */
    heard(passed) {
      // Videos need a moment to move, so they are let go a little before the first sound.
      if (sound === 'starting' || (sound === 'on' && engine.startsIn > latency)) return null;
      if (sound === 'off') return undefined;
      const at = engine.clockTime();
      if (at === still.at) still.for += passed;
      else still = { at, for: 0, moved: still.at >= 0 };
      // The loudspeakers went away: the film goes on without that clock.
      if (still.for <= (still.moved ? STILL : WAKES)) return at;
      ownSound();
      return undefined;
    },

    /** Without the sound clock a cut, `remain` seconds away, may come between two pictures. */
    cutIn(remain) {
      if (sound !== 'off') return;
      win.clearTimeout(timer);
      if (remain > CUT_SOON[0] && remain < CUT_SOON[1])
        timer = win.setTimeout(() => tick(win.performance.now()), 1000 * remain);
    },
  };
}

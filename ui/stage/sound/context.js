// The page's one audio context, and the way from a sound to the loudspeakers.
import { LIMITER, limiterTrim } from '../keyframes.js';
import { isWebKitGtk } from '../play/follow.js';
import { opened } from '../play/media.js';
import { silentWav } from './silence.js';
import { AUDIO } from './wav.js';

const CALM = 3000; // ms after which a page that was opened is likely to stay

const contexts = new WeakMap();
const keepers = new WeakMap(); // window -> the element that keeps its way to the loudspeakers short

/**
 * A silent sound that never plays. Some outputs on Linux wake up for up to a second when nobody holds a
 * stream on them, and at once when one rests there.
 */
function keepShort(win) {
  if (!isWebKitGtk(win) || keepers.has(win)) return;
  const keeper = new win.Audio();
  keeper.preload = 'auto';
  keepers.set(win, keeper);
  let timer = 0;
  const begin = () => {
    keeper.src = win.URL.createObjectURL(new win.Blob([silentWav()], { type: 'audio/wav' }));
  };
  // The page may be loaded again next, and every element then loses its file: none may be opening.
  const beginLater = () => {
    clearTimeout(timer);
    if (!keeper.src) timer = setTimeout(begin, CALM);
  };
  beginLater();
  win.addEventListener('ovr-before-restart', ({ detail }) => {
    beginLater();
    detail.wait.push(...[keeper, ...win.document.querySelectorAll('audio, video')].map(opened));
  });
}

/** The page's audio context, or null where there is none. It rests until something plays. */
export function sharedContext(win) {
  const known = contexts.get(win);
  if (known && known.state !== 'closed') return known;
  const Context = win?.AudioContext ?? win?.webkitAudioContext;
  if (!Context) return null;
  let context = null;
  try {
    context = new Context({ sampleRate: AUDIO.rate, latencyHint: 'interactive' });
  } catch {
    try {
      context = new Context();
    } catch {
      return null;
    }
  }
  // Also when it does not run yet: some web views start it by themselves a moment later.
  context.suspend();
  contexts.set(win, context);
  keepShort(win);
  return context;
}

/** The limiter of the film as the preview sets it; `trim` takes off the node's own make-up gain. */
export const limiterPlan = (L = LIMITER) => ({
  threshold: L.ceilingDb,
  knee: 0,
  ratio: L.ratio,
  attack: L.attackMs / 1000,
  release: L.releaseMs / 1000,
  trim: limiterTrim(L),
});

/** What every sound of an engine goes through: a master gain and the limiter. */
export function createMix(context) {
  const master = context.createGain();
  const trim = context.createGain();
  const plan = limiterPlan();
  const limiter = context.createDynamicsCompressor?.() ?? context.createGain();
  if (limiter.threshold) {
    for (const name of ['threshold', 'knee', 'ratio', 'attack', 'release'])
      limiter[name].value = plan[name];
    trim.gain.value = plan.trim;
  }
  master.connect(limiter).connect(trim).connect(context.destination);
  return {
    master,
    close() {
      for (const node of [master, limiter, trim]) node.disconnect();
    },
  };
}

/** The second of the context's time that is being heard now. */
export function heardNow(context, win) {
  const now = context.currentTime;
  const stamp = context.getOutputTimestamp?.();
  if (stamp?.contextTime > 0 && stamp.performanceTime > 0) {
    const since = (win.performance.now() - stamp.performanceTime) / 1000;
    // Some web views tell a moment that has not come yet.
    if (since >= 0 && since < 1) return Math.min(now, stamp.contextTime + since);
  }
  return now - (context.outputLatency || AUDIO.delay);
}

const wait = (ms) => new Promise((resolve) => setTimeout(resolve, ms));

/**
 * Gets the context going. Answers false when it does not run, or says so while its time stands
 * still, as on a computer without sound output.
 */
export async function wake(context) {
  if (context.state !== 'running')
    await Promise.race([Promise.resolve(context.resume()).catch(() => {}), wait(600)]);
  if (context.state !== 'running') return false;
  const from = context.currentTime;
  for (let waited = 0; waited < 300; waited += 5) {
    if (context.currentTime > from) return true;
    await wait(5);
  }
  return context.currentTime > from;
}

const REST = 20_000; // ms of silence after which the hardware may sleep
const players = new WeakMap(); // context -> {count, timer} of those who play on it

/** Keeps the context running until the answered function is called. */
export function keepAwake(context) {
  const users = players.get(context) ?? { count: 0, timer: 0 };
  players.set(context, users);
  users.count += 1;
  clearTimeout(users.timer);
  let done = false;
  return () => {
    if (done) return;
    done = true;
    users.count -= 1;
    clearTimeout(users.timer);
    users.timer = setTimeout(() => {
      if (!users.count && context.state === 'running') context.suspend();
    }, REST);
  };
}

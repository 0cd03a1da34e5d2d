// Shows how something would move in the player, without changing the project, the undo list or the
// playhead. One trial runs at a time; a press or a key ends it.
import { ON_FRAME } from '../../stage/model/frames.js';
import { LIST } from '../items/item-api.js';

export const LEAD_MS = 150; // the start is shown this long before it moves
export const HOLD_MS = 500; // the end is shown this long before the real picture returns
export const HOVER_MS = 150; // a tile is hovered this long before it plays
export const NO_NEXT_HINT = 'Add another keyframe to see it move';

/** Whether the person asked for a page that does not move by itself. */
export const reducedMotion = () => matchMedia('(prefers-reduced-motion: reduce)').matches;

/** The first key of a property after `t`, or null. */
export const nextKeyOf = (item, prop, t, eps = ON_FRAME) =>
  item?.keys?.[prop]?.find((key) => key.t > t + eps) ?? null;

/**
 * A project in which the keys at `t` of one item's properties have another ease; null when there is none.
 * `list` is the item's kind. Everything else is shared with the real project and never written to.
 */
export function trialProject(project, list, id, props, t, ease, eps = ON_FRAME) {
  const name = LIST[list] ?? list;
  const item = project[name]?.find((one) => one.id === id);
  if (!item?.keys) return null;
  const hits = (key) => Math.abs(key.t - t) <= eps;
  const keyed = props.filter((prop) => item.keys[prop]?.some(hits));
  if (!keyed.length) return null;
  const changed = keyed.map((prop) => [
    prop,
    item.keys[prop].map((key) => (hits(key) ? { ...key, ease } : key)),
  ]);
  const copy = { ...item, keys: { ...item.keys, ...Object.fromEntries(changed) } };
  return { ...project, [name]: project[name].map((one) => (one === item ? copy : one)) };
}

/**
 * The trials of a player. `host` has canRun(), show(project), at(t), restore(), badge(text or null),
 * now(), raf(fn), cancelRaf(id) and listen(type, fn), which answers the function that ends it.
 */
export function createTrial(host) {
  let run = null; // {spec, began, frame, ends}

  /** `quiet`: the caller shows the real picture, or another trial, itself. */
  function stop(quiet = false) {
    if (!run) return;
    const { spec, frame, ends } = run;
    run = null;
    host.cancelRaf(frame);
    for (const end of ends) end();
    if (!quiet) host.restore();
    host.badge(null);
    spec.onEnd?.();
  }

  function step() {
    const { spec, began } = run;
    const { from, to } = spec;
    const passed = host.now() - began;
    if (spec.alive?.() === false || passed >= LEAD_MS + (to - from) * 1000 + HOLD_MS) return stop();
    host.at(passed <= LEAD_MS ? from : Math.min(to, from + (passed - LEAD_MS) / 1000));
    run.frame = host.raf(step);
  }

  return {
    /**
     * Plays `project` from `from` to `to` (seconds of the film) with a `label` over the picture, while
     * `alive()` does not say false; `onEnd()` comes last. Answers false when the player is busy.
     */
    start(spec) {
      if (!spec?.project || !(spec.to > spec.from) || !host.canRun()) return false;
      stop(true);
      host.show(spec.project);
      host.at(spec.from);
      host.badge(spec.label ?? null);
      const ends = ['keydown', 'pointerdown'].map((type) => host.listen(type, () => stop()));
      run = { spec, began: host.now(), frame: 0, ends };
      run.frame = host.raf(step);
      return true;
    },
    stop,
    get active() {
      return !!run;
    },
    get label() {
      return run?.spec.label ?? '';
    },
  };
}

const trials = new WeakMap(); // session to the trials of its player

/** Makes the trials of a player known; answers the function that ends it. */
export function registerTrial(S, trial) {
  trials.set(S, trial);
  return () => {
    trial.stop(true);
    if (trials.get(S) === trial) trials.delete(S);
  };
}

export const tryEase = (S, spec) => trials.get(S)?.start(spec) ?? false;
export const stopTry = (S, quiet) => trials.get(S)?.stop(quiet);
export const isTrying = (S) => !!trials.get(S)?.active;

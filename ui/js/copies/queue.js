// What the open project needs made: one thing at a time, again only when what is needed has changed.

class Stopped extends Error {
  cancelled = true;
}

const WORKING = new Set(['making', 'working', 'waiting', 'held']);

/**
 * The queue of an open editor. `groups()` says what is needed now, as groups of items that one piece of
 * work serves:
 * - `key`, `type`, `kind` and `items`, their ids; `missing`: the ids of those that lack something;
 * - `sig`: changes exactly when what is needed does, so that what failed is tried again;
 * - `label` of the chip on the timeline, and `unfinished`, the sentence when it came to nothing;
 * - `make(steps)`: does it. `steps` are phase(name), follow(jobId) → the job's result, wanted() → whether
 *   it is still needed, and goOn(), which throws when the person has stopped it.
 *
 * Other dependencies: rev(), the project's revision, track(jobId, onProgress), cancel(jobId), onChange().
 */
export function createQueue(deps) {
  const state = {
    running: null, // {key, sig, phase, pct, message, jobId, stop}
    queue: [],
    failed: new Map(),
    stopped: new Map(),
    verified: new Set(),
    held: false,
    closed: false,
  };
  let known = { rev: null, groups: [] };

  function groups() {
    const rev = deps.rev();
    if (known.rev !== rev) known = { rev, groups: deps.groups() };
    return known.groups;
  }
  const groupOf = (key) => groups().find((group) => group.key === key);

  function sync() {
    if (state.closed) return;
    known.rev = null;
    const now = new Map(groups().map((group) => [group.key, group]));
    for (const told of [state.failed, state.stopped])
      for (const [key, { sig }] of told) if (now.get(key)?.sig !== sig) told.delete(key);
    for (const key of state.verified) if (!now.has(key)) state.verified.delete(key);
    state.queue = state.queue.filter((key) => now.has(key));
    for (const { key, missing } of now.values()) {
      const idle =
        state.running?.key !== key &&
        !state.queue.includes(key) &&
        !state.failed.has(key) &&
        !state.stopped.has(key);
      if (idle && (missing.length || !state.verified.has(key))) state.queue.push(key);
    }
    deps.onChange();
    pump();
  }

  async function pump() {
    if (state.closed || state.running || state.held || !state.queue.length) return;
    const key = state.queue.shift();
    const group = groupOf(key);
    if (!group) {
      pump();
      return;
    }
    const { sig } = group;
    const run = { key, sig, phase: 'saving', pct: 0, message: '', jobId: '', stop: false };
    state.running = run;
    deps.onChange();
    try {
      await group.make(stepsOf(run));
      if (!state.closed) finish(run, group);
    } catch (error) {
      if (error.cancelled) state.stopped.set(key, { sig });
      else state.failed.set(key, { sig, message: error.message || group.unfinished });
    }
    state.running = null;
    deps.onChange();
    sync();
  }

  function stepsOf(run) {
    const steps = {
      wanted: () => !!groupOf(run.key),
      goOn() {
        if (run.stop) throw new Stopped();
      },
      phase(name) {
        run.phase = name;
        deps.onChange();
      },
      async follow(jobId) {
        if (run.stop) await deps.cancel(jobId);
        steps.goOn();
        run.jobId = jobId;
        steps.phase('making');
        return deps.track(jobId, ({ progress = 0, message = '' }) => {
          run.pct = Math.max(run.pct, Number(progress) || 0);
          run.message = message;
          deps.onChange();
        });
      },
    };
    return steps;
  }

  function finish({ key, sig }, { unfinished }) {
    state.verified.add(key);
    const group = groupOf(key);
    if (group?.missing.length && group.sig === sig) throw new Error(unfinished);
  }

  /** How a group stands for one of its items: {state, key, kind, …}. */
  function viewOf(group, id) {
    const { key, kind } = group;
    const is = (name, more) => ({ state: name, key, kind, ...more });
    const { running } = state;
    if (running?.key === key) {
      const { phase, pct, message } = running;
      if (phase === 'making') return is('making', { pct, message });
      return is(phase === 'waiting' ? 'waiting' : 'working');
    }
    if (state.failed.has(key)) return is('failed', { message: state.failed.get(key).message });
    if (state.stopped.has(key)) return is('stopped');
    const open =
      state.queue.includes(key) || group.missing.includes(id) || !state.verified.has(key);
    if (!open) return is('ready');
    if (state.held) return is('held');
    return running ? is('waiting', { queued: true }) : is('working');
  }

  return {
    state,
    sync,
    hold(on) {
      state.held = on;
      deps.onChange();
      if (!on) pump();
    },
    stop(key) {
      const { running } = state;
      if (running && (!key || running.key === key)) {
        running.stop = true;
        if (running.jobId) deps.cancel(running.jobId);
      } else if (state.queue.includes(key)) {
        state.queue = state.queue.filter((other) => other !== key);
        state.stopped.set(key, { sig: groupOf(key)?.sig });
      } else return;
      deps.onChange();
    },
    retry(key) {
      for (const told of [state.failed, state.stopped, state.verified]) told.delete(key);
      sync();
    },
    close() {
      state.closed = true;
      state.queue = [];
    },
    /** The group that is being worked on, or undefined. */
    get running() {
      return state.running ? groupOf(state.running.key) : undefined;
    },

    /** How an item stands with the work of a type: {state, key, kind, …}; "none" without any. */
    view(id, type) {
      const group = groups().find((one) => one.type === type && one.items.includes(id));
      return group ? viewOf(group, id) : { state: 'none' };
    },

    /** The chip of an item on the timeline: {label, pct}, or null. */
    chip(id) {
      if (!state.running && !state.queue.length && !state.held) return null;
      for (const group of groups()) {
        if (!group.items.includes(id)) continue;
        const { state: now, pct = 0 } = viewOf(group, id);
        if (WORKING.has(now)) return { label: group.label, pct };
      }
      return null;
    },
  };
}

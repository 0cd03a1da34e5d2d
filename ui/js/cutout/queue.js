// Which backgrounds are removed when: one group at a time, again only when what is needed has changed.
import { groupOfItem, wantedGroups } from './groups.js';
import { WORDS, stepLine } from './words.js';

const BUSY = /already being removed/i;
const NOT_ON_DISK = /Nothing on the timeline uses Remove background/i;
const BUSY_MAX = 200;
const BUSY_WAIT = 3000;

class Stopped extends Error {
  cancelled = true;
}

/** How the group of an item stands: {state, key, kind, …}; "none" for an item without a cut-out. */
export function viewOf(state, groups, id) {
  const group = groupOfItem(groups, id);
  if (!group) return { state: 'none' };
  const { key, kind } = group;
  const is = (name, more) => ({ state: name, key, kind, ...more });
  const { running } = state;
  if (running?.key === key) {
    if (running.phase === 'making')
      return is('making', { pct: running.pct, step: stepLine(running.message) });
    return is(running.phase === 'waiting' ? 'waiting' : 'working');
  }
  if (state.failed.has(key)) return is('failed', { message: state.failed.get(key).message });
  if (state.stopped.has(key)) return is('stopped');
  const open = state.queue.includes(key) || group.missing.includes(id) || !state.verified.has(key);
  if (!open) return is('ready');
  if (state.held) return is('held');
  return running ? is('waiting', { queued: true }) : is('working');
}

const WORKING = new Set(['making', 'working', 'waiting', 'held']);

/** The chip of an item on the timeline: {label, pct}, or null. */
export function chipOf(state, groups, id) {
  if (!state.running && !state.queue.length && !state.held) return null;
  const view = viewOf(state, groups, id);
  return WORKING.has(view.state) ? { label: 'Removing background', pct: view.pct ?? 0 } : null;
}

/**
 * The queue of an open editor. `deps`: project() (all of it), rev(), flush() → whether it is saved,
 * status({mediaId, kind}) and prepare(…) of the program, track(jobId, onProgress), cancel(jobId),
 * apply(media, kind, copies), sleep(ms), onChange().
 */
export function createCutoutQueue(deps) {
  const state = {
    running: null, // {key, media, kind, sig, phase, pct, message, jobId, stop}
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
    if (known.rev !== rev) known = { rev, groups: wantedGroups(deps.project()) };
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
    const { media, kind, sig } = group;
    const job = { key, media, kind, sig, phase: 'saving', pct: 0, message: '', jobId: '' };
    state.running = { ...job, stop: false };
    deps.onChange();
    try {
      await make(state.running);
    } catch (error) {
      if (error.cancelled) state.stopped.set(key, { sig });
      else state.failed.set(key, { sig, message: error.message || WORDS.unfinished });
    }
    state.running = null;
    deps.onChange();
    sync();
  }

  async function make(run) {
    const ask = { mediaId: run.media, kind: run.kind };
    const goOn = () => {
      if (run.stop) throw new Stopped();
    };
    const phase = (name) => {
      run.phase = name;
      deps.onChange();
    };
    const save = async () => {
      if (!(await deps.flush())) throw new Error(WORDS.notSaved);
      goOn();
    };
    await save();
    let busy = 0;
    let savedAgain = false;
    while (groupOf(run.key)) {
      phase('asking');
      const status = await deps.status(ask);
      goOn();
      if (status.state === 'ready') return finish(run, status.copies);
      let jobId = status.state === 'making' ? status.job : '';
      if (!jobId) {
        let answer;
        try {
          answer = await deps.prepare(ask);
        } catch (error) {
          if (BUSY.test(error.message) && ++busy <= BUSY_MAX) {
            phase('waiting');
            await deps.sleep(BUSY_WAIT);
            goOn();
            continue;
          }
          if (NOT_ON_DISK.test(error.message) && !savedAgain) {
            savedAgain = true;
            await save();
            continue;
          }
          throw error;
        }
        jobId = answer.job ?? answer.jobId;
        if (run.stop && jobId) await deps.cancel(jobId);
        goOn();
        if (answer.ready) return finish(run, answer.copies);
        if (!jobId) throw new Error(WORDS.unfinished);
      }
      run.jobId = jobId;
      phase('making');
      const result = await deps.track(jobId, ({ progress = 0, message = '' }) => {
        run.pct = Math.max(run.pct, Number(progress) || 0);
        run.message = message;
        deps.onChange();
      });
      return finish(run, result?.copies);
    }
  }

  function finish({ key, media, kind, sig }, copies) {
    if (state.closed) return;
    deps.apply(media, kind, copies ?? []);
    state.verified.add(key);
    const group = groupOf(key);
    if (group?.missing.length && group.sig === sig) throw new Error(WORDS.unfinished);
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
    get running() {
      return !!state.running;
    },
    get busy() {
      return !!state.running;
    },
    view: (id) => viewOf(state, groups(), id),
    chip: (id) => chipOf(state, groups(), id),
  };
}

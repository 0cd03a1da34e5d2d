// Plays the preview's sound on one clock. Web views stall for a moment whenever a video or audio
// element with sound starts, seeks or is unmuted; samples handed to the audio context do not, and
// while it plays, its clock is the playhead that the pictures follow.
import { clamp } from '../model/numbers.js';
import { VOLUME_MAX } from '../keyframes.js';
import { createMix, heardNow, keepAwake, sharedContext, wake } from './context.js';
import { edgeEnv, envAt, piecesFor, segFrames, sourceId } from './plan.js';
import { createSoundStore } from './store.js';
import { AUDIO, WINDOW, windowsFor } from './wav.js';

const { rate } = AUDIO;
const TICK = 50; // ms between two looks at what is due, however slow the frames are
const TOP_UP = 0.6; // s: a segment gets more sound once less than this is scheduled
const GONE = 0.3; // s after its end a segment's nodes are let go

/** The gain nodes of elements whose own sound is louder than an element can play it. */
const routed = new WeakMap();

/**
 * The sound engine of one player. `urls.media(id, variant)` and `urls.sfx(name)` give addresses;
 * `onChange()` is called whenever a sound file became ready or failed.
 */
export function createAudioEngine({ win = globalThis, urls, onChange = () => {} }) {
  const stats = {
    late: 0,
    lateNotes: [],
    missing: 0,
    scheduled: 0,
    stops: 0,
    fetched: 0,
    longestFetch: 0,
    mostBytes: 0,
  };
  const context = () => (destroyed ? null : sharedContext(win));
  const store = createSoundStore({
    stats,
    fetch: (...args) => win.fetch(...args),
    now: () => win.performance.now(),
    addressOf: (src) => (src.sfx ? urls.sfx(src.sfx) : urls.media(src.wav, src.variant)),
    decode: async (bytes) => {
      const ctx = context();
      if (!ctx) throw new Error('no audio context');
      return ctx.decodeAudioData(bytes);
    },
    onSource() {
      try {
        onChange();
      } catch (error) {
        console.error(error);
      }
    },
    onWindow: () => pump(),
  });

  let destroyed = false;
  let mix = null;
  let muted = false;
  let segments = [];
  let owned = new Set();
  let active = new Map(); // segment -> {gain, nodes, upTo, end}
  let running = false;
  let starts = 0; // counts starts and stops; an older start that comes late gives up
  let anchor = { frame: 0, context: 0 }; // frames of the timeline and of the context that belong together
  let last = 0; // the last time that the clock gave
  let timer = 0;
  let letRest = () => {}; // lets the context sleep again

  /** The way to the loudspeakers, made with the first sound. */
  const output = () => {
    if (!mix) {
      mix = createMix(context());
      mix.master.gain.value = muted ? 0 : 1;
    }
    return mix.master;
  };

  const contextFrame = () => context().currentTime * rate;
  const secondsAt = (frame) => (anchor.context + frame - anchor.frame) / rate;

  const audible = (seg) => seg.owned && store.source(seg.src)?.state === 'ok';

  /** Asks for the windows that will be heard between two seconds of the timeline. */
  function fetchAhead(from, to) {
    const list = [];
    for (const seg of segments) {
      if (!seg.owned || seg.src.sfx || seg.t0 >= to || seg.t1 <= from) continue;
      const { info } = store.source(seg.src);
      const { f0, f1, s0 } = segFrames(seg);
      const first = Math.max(f0, from * rate);
      const end = Math.min(f1, to * rate);
      for (const k of windowsFor(s0 + first - f0, s0 + end - f0, WINDOW, info.frames))
        list.push({ id: sourceId(seg.src), k, at: Math.max(first, f0 + k * WINDOW - s0) });
    }
    store.want(list.sort((a, b) => a.at - b.at));
  }

  function noteLate(seg, frames) {
    stats.late += 1;
    stats.lateNotes.push(`${seg.keys[0]}:${Math.round((1000 * frames) / rate)}ms`);
    stats.lateNotes = stats.lateNotes.slice(-8);
  }

  /** The gain node of a segment whose sound begins at timeline frame `from`. */
  function gainFor(seg, from) {
    const ctx = context();
    const node = ctx.createGain();
    const { gain } = node;
    const env = edgeEnv(seg.env, seg.t0, seg.t1);
    let start = from / rate;
    gain.setValueAtTime(0, secondsAt(from));
    if (start > seg.t0 + 1e-6) {
      // In the middle of the segment, the sound comes up just as softly.
      start += AUDIO.ramp;
      gain.linearRampToValueAtTime(envAt(env, start), secondsAt(start * rate));
    }
    for (const { t, v } of env) if (t > start) gain.linearRampToValueAtTime(v, secondsAt(t * rate));
    node.connect(output());
    return node;
  }

  function play(seg, buffer, at, offset, duration) {
    let state = active.get(seg);
    if (!state) {
      const end = Math.min(segFrames(seg).f1, at + Math.round(duration * rate));
      state = { gain: gainFor(seg, at), nodes: new Set(), upTo: at, end };
      active.set(seg, state);
    }
    const node = context().createBufferSource();
    node.buffer = buffer;
    node.connect(state.gain);
    node.onended = () => state.nodes.delete(node);
    node.start(secondsAt(at), offset, duration);
    state.nodes.add(node);
    stats.scheduled += 1;
    return state;
  }

  /** A short sound, in one piece. */
  function scheduleWhole(seg, earliest) {
    const { buffer } = store.source(seg.src);
    const { f0, f1 } = segFrames(seg);
    const end = Math.min(f1, f0 + Math.floor((buffer.duration - seg.off) * rate));
    const at = Math.max(f0, earliest);
    if (at >= end) return;
    if (at > f0 && f0 >= anchor.frame) noteLate(seg, at - f0);
    const state = play(seg, buffer, at, seg.off + (at - f0) / rate, (end - at) / rate);
    Object.assign(state, { upTo: Infinity, end });
  }

  /** What is due of a long sound, window by window. */
  function scheduleWindows(seg, earliest, horizon, now) {
    const frames = segFrames(seg);
    const before = active.get(seg);
    if (before && before.upTo - now > TOP_UP * rate) return;
    const { info } = store.source(seg.src);
    let from = before?.upTo ?? frames.f0;
    if (from < earliest) {
      const begun = before || frames.f0 >= anchor.frame;
      if (begun && from < frames.f1) noteLate(seg, earliest - from);
      from = earliest;
    }
    const end = Math.min(horizon, frames.f1);
    for (const piece of piecesFor(frames, from, end, WINDOW, info.frames)) {
      const samples = store.samples(seg.src, piece.k);
      if (!samples) {
        stats.missing += 1;
        return;
      }
      const buffer = context().createBuffer(2, piece.n, rate);
      const first = piece.src - piece.k * WINDOW;
      samples.forEach((one, ear) =>
        buffer.copyToChannel(one.subarray(first, first + piece.n), ear),
      );
      const state = play(seg, buffer, piece.at, 0, piece.n / rate);
      state.upTo = piece.at + piece.n;
      state.end = frames.f1;
    }
    const state = active.get(seg);
    const fileEnd = frames.f0 + info.frames - frames.s0;
    if (state && state.upTo >= Math.min(frames.f1, fileEnd)) state.upTo = Infinity;
  }

  /** Hands over the sound that is due. It may be called at any time and any number of times. */
  function pump() {
    if (!running) return;
    const now = anchor.frame + contextFrame() - anchor.context;
    const earliest = Math.ceil(now + AUDIO.safety * rate);
    const horizon = Math.floor(Math.max(now, anchor.frame) + AUDIO.schedule * rate);
    for (const [seg, state] of active)
      if (state.end < now - GONE * rate && !state.nodes.size) {
        state.gain.disconnect();
        active.delete(seg);
      }
    for (const seg of segments) {
      const { f0, f1 } = seg.frames;
      if (f0 >= horizon || f1 <= earliest || active.get(seg)?.upTo === Infinity) continue;
      if (!audible(seg)) continue;
      if (seg.src.sfx) scheduleWhole(seg, Math.max(earliest, anchor.frame));
      else scheduleWindows(seg, Math.max(earliest, anchor.frame), horizon, now);
    }
    fetchAhead(now / rate, now / rate + AUDIO.ahead);
  }

  /** Lets what sounds fade out at once. */
  function silence() {
    const sounding = [...active.values()];
    active = new Map();
    const ctx = sounding.length && context();
    if (!ctx) return;
    const now = ctx.currentTime;
    for (const { gain, nodes } of sounding) {
      const { value } = gain.gain;
      gain.gain.cancelScheduledValues(now);
      gain.gain.setValueAtTime(value, now);
      gain.gain.linearRampToValueAtTime(0, now + AUDIO.stopRamp);
      for (const node of nodes) node.stop(now + 0.01);
    }
    win.setTimeout(() => sounding.forEach(({ gain }) => gain.disconnect()), 100);
  }

  function halt() {
    starts += 1;
    running = false;
    win.clearInterval(timer);
    letRest();
    silence();
  }

  const engine = {
    stats,

    /** Takes the segments of a project; what already plays goes on from where it is. */
    setPlan(list) {
      silence();
      segments = list.map((seg) => ({ ...seg, owned: false, frames: segFrames(seg) }));
      for (const seg of segments) if (!seg.fallback) store.probe(seg.src);
      engine.commit();
      pump();
    },

    /** Fixes which items are played here. */
    commit() {
      const can = !!context();
      owned = new Set();
      for (const seg of segments) {
        seg.owned = can && !seg.fallback && store.source(seg.src)?.state === 'ok';
        if (seg.owned) for (const key of seg.keys) owned.add(key);
      }
    },

    /** Whether an item is played here, so that its element must stay silent. */
    owns: (key) => owned.has(key),

    /** Nothing is played here until the next `commit`. */
    disown() {
      owned = new Set();
      for (const seg of segments) seg.owned = false;
    },

    /** Whether it is not known yet if an item can be played here. */
    undecided: (key) =>
      segments.some(
        (seg) =>
          !seg.fallback && seg.keys.includes(key) && store.source(seg.src)?.state === 'probing',
      ),

    /** Looks again for sound files that were missing. */
    refresh() {
      store.forgetMissing();
      for (const seg of segments) if (!seg.fallback) store.probe(seg.src);
    },

    /** Plays from second `t`; answers whether the clock runs. */
    async start(t) {
      halt();
      const mine = starts;
      const ctx = context();
      if (!ctx) return false;
      fetchAhead(t, t + AUDIO.chunk);
      const awake = await wake(ctx);
      if (!awake || mine !== starts) return false;
      anchor = {
        frame: Math.round(t * rate),
        context: Math.ceil((ctx.currentTime + AUDIO.lead) * rate),
      };
      last = anchor.frame / rate;
      running = true;
      letRest = keepAwake(ctx);
      timer = win.setInterval(pump, TICK);
      pump();
      return true;
    },

    stop() {
      if (running) stats.stops += 1;
      halt();
    },

    pump,
    prefetch: (t) => fetchAhead(t, t + AUDIO.chunk),

    /** The second of the timeline that is heard now; null when nothing runs. */
    clockTime() {
      if (!running) return null;
      const since = Math.max(0, heardNow(context(), win) * rate - anchor.context);
      last = Math.max(last, (anchor.frame + since) / rate);
      return last;
    },

    /** Seconds until the clock leaves the point at which it was started; 0 once it runs. */
    get startsIn() {
      return running ? Math.max(0, anchor.context / rate - heardNow(context(), win)) : 0;
    },

    get running() {
      return running;
    },
    get usable() {
      return !!context();
    },
    get bytes() {
      return store.bytes;
    },

    setMuted(on) {
      muted = on;
      const { gain } = mix?.master ?? {};
      if (!gain) return;
      const now = context().currentTime;
      gain.cancelScheduledValues(now);
      gain.setValueAtTime(gain.value, now);
      gain.linearRampToValueAtTime(muted ? 0 : 1, now + AUDIO.stopRamp);
    },

    /**
     * Sets the level of an element's own sound when that is beyond what the element can do, and ever
     * after. Answers false when the caller has to set it.
     */
    elementLevel(element, level) {
      const v = clamp(level, 0, VOLUME_MAX);
      let gain = routed.get(element);
      const ctx = gain || v > 1 ? context() : null;
      if (!ctx) return false;
      if (!gain) {
        try {
          gain = ctx.createGain();
          gain.gain.value = 0;
          ctx.createMediaElementSource(element).connect(gain);
        } catch {
          return false;
        }
        gain.connect(output());
        routed.set(element, gain);
      }
      element.volume = 1;
      if (Math.abs(gain.ovrLevel - v) > 1e-4 || gain.ovrLevel === undefined) {
        gain.ovrLevel = v;
        gain.gain.setTargetAtTime(v, ctx.currentTime, 0.01);
      }
      if (v > 0 && ctx.state === 'suspended') ctx.resume().catch(() => {});
      return true;
    },

    destroy() {
      engine.stop();
      store.close();
      segments = [];
      owned = new Set();
      // What still fades out needs its way.
      win.setTimeout(() => mix?.close(), 100);
      destroyed = true;
    },
  };
  return engine;
}

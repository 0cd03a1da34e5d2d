// The samples that the preview plays: files are looked at once, then fetched in windows ahead of
// need, within a fixed amount of memory.
import { sourceId } from './plan.js';
import { AUDIO, pcmToFloat, wavInfo, wavPlayable, windowRange } from './wav.js';

const RETRY = 1000; // ms before a window that failed is asked for again
const KEPT = 0.8 * AUDIO.maxBytes;

/**
 * Holds the sound files of a player. `addressOf(src)` gives a file's address, `decode(bytes)` reads a
 * short sound, `onSource()` follows a file that became ready or turned out missing, and `onWindow()`
 * a window that arrived.
 */
export function createSoundStore({ fetch, addressOf, decode, now, onSource, onWindow, stats }) {
  const sources = new Map(); // source id -> {state, info, buffer, address}
  const windows = new Map(); // `${source id}#${k}` -> {state, samples, bytes, used, until}
  let wanted = []; // windows that nobody has fetched yet, most urgent first
  let inFlight = 0;
  let bytes = 0;
  let closed = false;

  const range = (from, to) => ({ headers: { Range: `bytes=${from}-${to}` }, cache: 'no-store' });

  async function read(src, source) {
    if (src.sfx) {
      const response = await fetch(source.address);
      if (!response.ok) throw new Error(`${response.status}`);
      source.buffer = await decode(await response.arrayBuffer());
      return;
    }
    const response = await fetch(source.address, range(0, AUDIO.probeBytes - 1));
    if (response.status !== 206 && response.status !== 200) throw new Error(`${response.status}`);
    const whole =
      /\/(\d+)$/.exec(response.headers.get('content-range') ?? '')?.[1] ??
      response.headers.get('content-length');
    const head = await firstBytes(response, AUDIO.probeBytes);
    const info = wavInfo(head, Number(whole) || undefined);
    if (!wavPlayable(info)) throw new Error('not a sound that can be played here');
    source.info = info;
  }

  /** Looks at a file, once. */
  function probe(src) {
    const id = sourceId(src);
    if (sources.has(id)) return;
    const source = { state: 'probing', address: addressOf(src) };
    sources.set(id, source);
    read(src, source)
      .then(
        () => (source.state = 'ok'),
        () => (source.state = 'missing'),
      )
      .then(() => !closed && sources.get(id) === source && onSource());
  }

  async function fetchWindow({ id, k }) {
    const key = `${id}#${k}`;
    const entry = { state: 'loading' };
    windows.set(key, entry);
    inFlight += 1;
    const start = now();
    try {
      const { info, address } = sources.get(id);
      const place = windowRange(info, k);
      const response = await fetch(address, range(place.start, place.end));
      if (response.status !== 206 && response.status !== 200) throw new Error(`${response.status}`);
      const length = place.end - place.start + 1;
      let data = new Uint8Array(await response.arrayBuffer());
      // The whole file came instead of the window.
      if (response.status === 200 && data.length > length)
        data = data.subarray(place.start, place.end + 1);
      if (data.length < length) throw new Error('cut off');
      const samples = pcmToFloat(data, info.channels);
      const size = samples[0].byteLength * info.channels;
      if (windows.get(key) === entry && !closed) {
        makeRoom(size);
        Object.assign(entry, { state: 'ok', samples, bytes: size, used: now() });
        bytes += size;
        stats.mostBytes = Math.max(stats.mostBytes, bytes);
      }
      stats.fetched += 1;
      stats.longestFetch = Math.max(stats.longestFetch, now() - start);
    } catch {
      if (windows.get(key) === entry)
        Object.assign(entry, { state: 'failed', until: now() + RETRY });
    } finally {
      inFlight -= 1;
    }
    if (closed) return;
    fetchMore();
    onWindow();
  }

  function fetchMore() {
    while (inFlight < AUDIO.fetches && wanted.length) fetchWindow(wanted.shift());
  }

  /** Drops what was not used for longest when `size` more bytes would be too much. */
  function makeRoom(size) {
    if (bytes + size <= AUDIO.maxBytes) return;
    const loaded = [...windows].filter(([, entry]) => entry.state === 'ok');
    loaded.sort(([, a], [, b]) => a.used - b.used);
    for (const [key, entry] of loaded) {
      if (bytes + size <= KEPT) break;
      windows.delete(key);
      bytes -= entry.bytes;
    }
  }

  return {
    probe,
    source: (src) => sources.get(sourceId(src)),

    /** The samples of a window that is there, or null. */
    samples(src, k) {
      const entry = windows.get(`${sourceId(src)}#${k}`);
      if (entry?.state !== 'ok') return null;
      entry.used = now();
      return entry.samples;
    },

    /**
     * Says which windows are needed next, most urgent first: [{id, k}]. As many as there is room for
     * are fetched; whatever was asked for before and has not begun is forgotten.
     */
    want(list) {
      let room = KEPT;
      const moment = now();
      wanted = [];
      for (const one of list) {
        const { info } = sources.get(one.id);
        const place = windowRange(info, one.k);
        if (!place) continue;
        room -= place.frames * 4 * info.channels;
        if (room < 0) break;
        const entry = windows.get(`${one.id}#${one.k}`);
        if (entry?.state === 'ok') entry.used = moment;
        else if (!entry || (entry.state === 'failed' && moment >= entry.until)) wanted.push(one);
      }
      fetchMore();
    },

    /** Forgets every file that could not be used, so that the next `probe` looks again. */
    forgetMissing() {
      for (const [id, source] of sources) if (source.state !== 'ok') sources.delete(id);
    },

    get bytes() {
      return bytes;
    },

    close() {
      closed = true;
      wanted = [];
      sources.clear();
      windows.clear();
      bytes = 0;
    },
  };
}

/** The first bytes of an answer; a server may send the whole file, which is then let go. */
async function firstBytes(response, count) {
  const reader = response.body?.getReader?.();
  if (!reader) return new Uint8Array(await response.arrayBuffer()).subarray(0, count);
  const bytes = new Uint8Array(count);
  let have = 0;
  while (have < count) {
    const { done, value } = await reader.read();
    if (done) break;
    const part = value.subarray(0, count - have);
    bytes.set(part, have);
    have += part.length;
  }
  reader.cancel().catch(() => {});
  return bytes.subarray(0, have);
}

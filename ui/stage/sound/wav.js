// The preview's sound files (WAV): what they hold, and how they are fetched in windows.

/** The numbers of the preview's sound. */
export const AUDIO = {
  rate: 48000, // samples a second, of the sound files and of the clock
  chunk: 2, // seconds in a fetched window
  ahead: 6, // windows are fetched this many seconds ahead
  schedule: 1.2, // sound is handed over this many seconds ahead
  lead: 0.06, // the clock starts this long after Play
  safety: 0.012, // nothing is scheduled closer to now than this
  ramp: 0.003, // the gain's way at both ends of a segment
  stopRamp: 0.008, // and when sound stops
  join: 0.0015, // clips this close in one file play on as one segment
  maxBytes: 48 * 1024 * 1024, // decoded windows that are kept
  delay: 0.023, // the way to the ear where the browser does not tell it, measured in WebKitGTK
  probeBytes: 4096, // what is fetched to read a file's header
  fetches: 4, // windows fetched at the same time
};

/** Frames in a window. */
export const WINDOW = AUDIO.rate * AUDIO.chunk;

const UNKNOWN = 0xffffffff; // the size that a file still being written gives itself

const view = (bytes) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);

/**
 * What the first bytes of a WAV file say: {format, channels, rate, block, bits, dataOffset,
 * dataBytes, frames}, or null. `total` is the length of the whole file where it is known.
 */
export function wavInfo(bytes, total) {
  const data = view(bytes);
  const name = (at) => String.fromCharCode(...bytes.subarray(at, at + 4));
  if (bytes.length < 12 || name(0) !== 'RIFF' || name(8) !== 'WAVE') return null;
  let form = null;
  for (let at = 12; at + 8 <= bytes.length;) {
    const size = data.getUint32(at + 4, true);
    if (name(at) === 'fmt ') {
      if (at + 24 > bytes.length) return null;
      form = {
        format: data.getUint16(at + 8, true),
        channels: data.getUint16(at + 10, true),
        rate: data.getUint32(at + 12, true),
        block: data.getUint16(at + 20, true),
        bits: data.getUint16(at + 22, true),
      };
    } else if (name(at) === 'data') {
      if (!(form?.block > 0)) return null;
      const dataOffset = at + 8;
      const isOpen = size === 0 || size === UNKNOWN || dataOffset + size > total;
      const length = total > 0 && isOpen ? Math.max(0, total - dataOffset) : size;
      const frames = Math.floor(length / form.block);
      return { ...form, dataOffset, dataBytes: frames * form.block, frames };
    }
    at += 8 + size + (size % 2);
  }
  return null;
}

/** Whether the preview can play the file: 16-bit samples of one or two channels. */
export const wavPlayable = (info) =>
  !!info &&
  (info.format === 1 || info.format === 0xfffe) &&
  info.bits === 16 &&
  (info.channels === 1 || info.channels === 2) &&
  info.rate > 0;

/** The bytes (both ends included) and frames of window `k`; null behind the end of the file. */
export function windowRange(info, k, frames = WINDOW) {
  const frame0 = k * frames;
  const count = Math.min(frames, info.frames - frame0);
  if (k < 0 || count <= 0) return null;
  const start = info.dataOffset + frame0 * info.block;
  return { start, end: start + count * info.block - 1, frame0, frames: count };
}

/** The numbers of the windows that hold the frames [from, to) of a file with `total` frames. */
export function windowsFor(from, to, frames = WINDOW, total = Infinity) {
  const first = Math.max(0, Math.floor(from));
  const end = Math.min(total, Math.ceil(to));
  const found = [];
  if (first < end) for (let k = Math.floor(first / frames); k * frames < end; k += 1) found.push(k);
  return found;
}

/** The samples of both ears; a file with one channel gives the same array twice. */
export function pcmToFloat(bytes, channels) {
  const data = view(bytes);
  const count = Math.floor(bytes.length / 2 / channels);
  const one = (channel) => {
    const samples = new Float32Array(count);
    for (let i = 0; i < count; i += 1)
      samples[i] = data.getInt16(2 * (i * channels + channel), true) / 32768;
    return samples;
  };
  const left = one(0);
  return [left, channels > 1 ? one(1) : left];
}

// Silence as a sound: a part of a film without sound keeps the track that the whole film has.
const RATE = 48000;
const LENGTH = 0.1; // seconds

export const SILENCE = 'assets/silence.wav';

/** A short silent sound file. */
export function silentFile() {
  const bytes = Buffer.alloc(44 + 2 * RATE * LENGTH);
  bytes.write('RIFF', 0);
  bytes.writeUInt32LE(bytes.length - 8, 4);
  bytes.write('WAVEfmt ', 8);
  [16, 0, 1, 1].forEach((value, i) => bytes.writeUInt16LE(value, 16 + 2 * i)); // PCM, mono
  bytes.writeUInt32LE(RATE, 24);
  bytes.writeUInt32LE(2 * RATE, 28);
  [2, 16].forEach((value, i) => bytes.writeUInt16LE(value, 32 + 2 * i));
  bytes.write('data', 36);
  bytes.writeUInt32LE(bytes.length - 44, 40);
  return bytes;
}

/** The tag that plays it at `start`. */
export const silentTag = (start) =>
  `<audio id="a-silence" class="clip" src="${SILENCE}" data-start="${start}" data-duration="${LENGTH}" data-media-start="0" data-volume="0" data-track-index="0"></audio>`;

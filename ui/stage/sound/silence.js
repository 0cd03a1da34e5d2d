// A tenth of a second of silence as a WAV file.
import { AUDIO } from './wav.js';

const SAMPLES = AUDIO.rate / 10;

export function silentWav() {
  const wav = new DataView(new ArrayBuffer(44 + 2 * SAMPLES));
  const text = (at, letters) =>
    [...letters].forEach((letter, i) => wav.setUint8(at + i, letter.charCodeAt(0)));
  text(0, 'RIFF');
  wav.setUint32(4, wav.byteLength - 8, true);
  text(8, 'WAVEfmt ');
  [16, 0, 1, 1].forEach((value, i) => wav.setUint16(16 + 2 * i, value, true)); // PCM, mono
  wav.setUint32(24, AUDIO.rate, true);
  wav.setUint32(28, 2 * AUDIO.rate, true);
  [2, 16].forEach((value, i) => wav.setUint16(32 + 2 * i, value, true));
  text(36, 'data');
  wav.setUint32(40, 2 * SAMPLES, true);
  return new Uint8Array(wav.buffer);
}

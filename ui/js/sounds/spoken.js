// Which sound files are spoken, such as a voice-over: speech falls silent between words, music goes on.
import { mediaJson } from '../api.js';

const QUIET = 0.1; // of the loudest sound around
const PAUSES = 0.15; // of the time; speech has 0.2 to 0.5, songs have next to none

const spoken = new Set(); // ids of files

/** Whether the loudness of a file, {peaks, rate}, is that of speech. */
export function soundsSpoken({ peaks, rate }) {
  const seconds = [];
  peaks.forEach((peak, i) => {
    const second = Math.floor(i / rate);
    seconds[second] = Math.max(seconds[second] ?? 0, peak);
  });
  const around = (i) => Math.max(...seconds.slice(Math.max(0, i - 1), i + 2));
  const loud = seconds.map((_, i) => around(i));
  const quiet = peaks.filter((peak, i) => peak <= QUIET * loud[Math.floor(i / rate)]);
  return quiet.length > PAUSES * peaks.length;
}

/** How a file is first heard: music lies softly under the film, what is said is said aloud. */
export const firstSound = ({ id, kind }) =>
  kind === 'video' || spoken.has(id)
    ? { volume: 1, fadeIn: 0, fadeOut: 0 }
    : { volume: 0.3, fadeIn: 0.5, fadeOut: 1.5 };

export const isSpoken = ({ id }) => spoken.has(id);

/** The ids of all files that are spoken. */
export const spokenFiles = () => [...spoken];

/** Listens to the sound files of a project as they come; answers the function that ends it. */
export function listenForSpeech(S) {
  const heard = new Set();
  let list = null;
  async function listen({ id }) {
    heard.add(id);
    const wave = await mediaJson(S.id, id, 'wave');
    if (wave?.peaks?.length && soundsSpoken(wave)) spoken.add(id);
  }
  function look() {
    if (list === S.root.media) return;
    list = S.root.media;
    for (const media of list) if (media.kind === 'audio' && !heard.has(media.id)) listen(media);
  }
  look();
  return S.on('change', look);
}

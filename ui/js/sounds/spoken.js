// Which sound files are spoken, such as a voice-over, and no music.
import { mediaJson } from '../api.js';

const spoken = new Set(); // ids of files

/** How a file is first heard: music lies softly under the film, what is said is said aloud. */
export const firstSound = ({ id, kind }) =>
  kind === 'video' || spoken.has(id)
    ? { volume: 1, fadeIn: 0, fadeOut: 0 }
    : { volume: 0.3, fadeIn: 0.5, fadeOut: 1.5 };

export const isSpoken = ({ id }) => spoken.has(id);

/** The ids of all files that are spoken. */
export const spokenFiles = () => [...spoken];

/** Asks about the sound files of a project as they come; answers the function that ends it. */
export function listenForSpeech(S) {
  const heard = new Set();
  let list = null;
  // One after the other: files of older projects are listened to only now, and a browser asks for few things at a time.
  let last = null;
  async function listen({ id }) {
    heard.add(id);
    await last;
    if (await mediaJson(S.id, id, 'speech')) spoken.add(id);
  }
  function look() {
    if (list === S.root.media) return;
    list = S.root.media;
    for (const media of list)
      if (media.kind === 'audio' && !heard.has(media.id)) last = listen(media);
  }
  look();
  return S.on('change', look);
}

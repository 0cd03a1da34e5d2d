// Hearing what a row of a list holds, one sound at a time.
import { keepHeard, setSource } from '../../stage/play/media.js';

/** `onChange()` follows each start and end. Answers {key, start(key, url), stop()}. */
export function createAudition(onChange) {
  let audio = null;
  let playing = ''; // the key of what is heard

  function stop() {
    const last = audio;
    audio = null;
    playing = '';
    if (last) {
      last.pause();
      setSource(last, '');
    }
    onChange();
  }

  function start(key, url) {
    const mine = new Audio(url);
    keepHeard(mine);
    const end = () => audio === mine && stop();
    mine.addEventListener('ended', end);
    mine.addEventListener('error', end);
    audio = mine;
    playing = key;
    mine.play().catch(end);
    onChange();
  }

  return {
    get key() {
      return playing;
    },
    stop,
    start,
  };
}

// Only the picture or only the sound of a file, as it is dragged out of the Source panel.
import { secs } from '../format.js';
import { hasSound } from '../ops/items.js';

export { hasSound };

export const WORDS = {
  videoTip:
    'Drag this onto the timeline to put only the picture there, without its sound. Only the marked part goes in.',
  audioTip:
    'Drag this onto the timeline to put only the sound there, on an audio layer. Only the marked part goes in.',
  noPictureInSound: 'A sound file has no picture.',
  pictureNoSound: 'A picture has no sound.',
  videoNoSound: 'This video has no sound.',
  video: 'Video only',
  audio: 'Sound only',
};

/** {ok} or {ok: false, why}; `take` is "video" or "audio". */
export function canTake(media, take) {
  const no = (why) => ({ ok: false, why });
  if (take === 'video') return media.kind === 'audio' ? no(WORDS.noPictureInSound) : { ok: true };
  if (media.kind === 'image') return no(WORDS.pictureNoSound);
  return hasSound(media) ? { ok: true } : no(WORDS.videoNoSound);
}

/** The take when the file has it; else the drag carries the whole file. */
export const takeFor = (media, take) => (take && canTake(media, take).ok ? take : null);

export const takeTitle = (media, take) => canTake(media, take).why ?? WORDS[`${take}Tip`];

/** "a.mp4 · 3.2 s · Video only" */
export const ghostLabel = (media, take, seconds) =>
  [media.name, seconds > 0 && secs(seconds), take && WORDS[take]].filter(Boolean).join(' · ');

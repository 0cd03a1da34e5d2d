// Whether a sequence has captions at all. The page shows its caption tabs and rows from the moment
// that it had some, so what is noted here is never taken back.
import { wordsHere } from './model/captions-stored.js';
import { captionSegments } from './model/captions.js';
import { isPlain } from './model/numbers.js';

/** Whether a typed word is on, or a file with words plays in the sequence. */
export function holdsCaptions(project) {
  const words = wordsHere(project).filter(isPlain);
  if (!words.length) return false;
  if (words.some((word) => word.free && !word.off)) return true;
  const spoken = new Set(words.filter((word) => !word.free).map(({ media }) => media));
  return captionSegments(project).some(({ clip }) => clip.media && spoken.has(clip.media));
}

/**
 * Notes the first captions of a sequence, and of the project that it was opened from; answers whether
 * it did so now. Before an edit it keeps what the edit takes away.
 */
export function noteCaptions(project) {
  const noted = project.root ? noteCaptions(project.root) : false;
  if (project.captionsUsed === true || !holdsCaptions(project)) return noted;
  project.captionsUsed = true;
  return true;
}

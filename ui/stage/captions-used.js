// Whether a sequence has captions at all. The page shows its caption tabs and rows from the moment
// that it had some, so what is noted here is never taken back.
import { captionSegments } from './model/captions.js';

/** Whether a typed word is on, or a file with words plays in the sequence. */
export function holdsCaptions(project) {
  const words = project.captions?.words ?? [];
  if (!words.length) return false;
  if (words.some((word) => word.free && !word.off)) return true;
  const spoken = new Set(words.filter((word) => !word.free).map(({ media }) => media));
  return captionSegments(project).some(({ clip }) => clip.media && spoken.has(clip.media));
}

/** Notes the first captions of a sequence; answers whether it did so now. */
export function noteCaptions(project) {
  if (project.captionsUsed === true || !holdsCaptions(project)) return false;
  project.captionsUsed = true;
  return true;
}

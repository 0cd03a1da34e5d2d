// Captions that a person moved, stretched or rewrote: what that does to their times and words.
import { CAPTION_MIN } from './limits.js';

/** Whether a caption was moved or stretched by hand. */
export const isMoved = (line) => !!line && !!(line.shift || line.startBy || line.endBy);
const within = (t, a, b) => Math.max(a, Math.min(b, t));

/** Whether a caption has changes of its own; its layer is none. */
export const isEdited = (line) =>
  !!line &&
  ['text', 'x', 'y', 'shift', 'startBy', 'endBy'].some((name) => line[name] !== undefined);

/** Where a caption was put: all parts of it stand there, too. */
export const placeOf = ({ x, y, shift, track }) => ({ x, y, shift, track });

/** Moves captions and their words by their shifts, wherever that is. */
export function shiftCaptions(groups) {
  for (const g of groups)
    for (const one of [g, ...g.words])
      for (const side of ['start', 'end']) one[side] += g.line?.shift ?? 0;
}

/**
 * Applies the changes of time of the captions of one layer in one clip, from `from` to `to`, in place; `shifted` when
 * they are where they were moved to already. A moved caption wins over its neighbours, and none gets shorter than the
 * shortest caption.
 */
export function applyCaptionTimes(groups, from, to, shifted) {
  const shiftOf = ({ line }) => (!shifted && line?.shift) || 0;
  const spoken = groups.map((g) => g.start);
  for (const g of groups) {
    if (!isMoved(g.line)) continue;
    const { startBy = 0, endBy = 0 } = g.line;
    const shift = shiftOf(g);
    g.start = within(g.start + shift + startBy, from, Math.max(from, to - CAPTION_MIN));
    g.end = within(g.end + shift + endBy, Math.min(to, from + CAPTION_MIN), to);
    if (g.end - g.start < CAPTION_MIN) {
      if (startBy && !endBy) g.start = Math.max(from, g.end - CAPTION_MIN);
      else g.end = Math.min(to, g.start + CAPTION_MIN);
      if (g.end - g.start < CAPTION_MIN) g.start = Math.max(from, g.end - CAPTION_MIN);
    }
  }

  groups.forEach((g, i) => {
    if (!isMoved(g.line)) return;
    const before = groups[i - 1];
    const after = groups[i + 1];
    if (before && before.end > g.start) {
      g.start = Math.max(g.start, before.start + CAPTION_MIN);
      before.end = Math.max(before.start, Math.min(before.end, g.start));
      g.end = Math.max(g.end, Math.min(to, g.start + CAPTION_MIN));
    }
    if (after && g.end > after.start) {
      g.end = Math.min(g.end, after.end - CAPTION_MIN);
      // Shifted past its neighbour, it stays before it.
      g.start = Math.min(g.start, Math.max(before?.end ?? from, g.end - CAPTION_MIN));
      after.start = Math.min(after.end, Math.max(after.start, g.end));
    }
    g.end = Math.max(g.start, g.end);
  });

  groups.forEach((g, i) => {
    if (!isMoved(g.line) && g.start === spoken[i] && g.end === g.raw.end) return;
    const shift = shiftOf(g);
    for (const word of g.words) {
      word.start = within(word.start + shift, g.start, g.end);
      word.end = within(word.end + shift, word.start, g.end);
    }
  });
}

const letters = (text) => text.replace(/[^\p{L}\p{N}]/gu, '').length || 1;

/** The words of a typed or translated caption, spread over the time that is spoken. */
export function spreadCaptionWords(g, tokens) {
  let from = g.words[0].start;
  let to = g.words.at(-1).end;
  if (to - from < 0.05) [from, to] = [g.start, g.end];
  const weights = tokens.map(({ text }) => letters(text));
  const total = weights.reduce((sum, w) => sum + w, 0);
  let done = 0;
  return tokens.map(({ text, key }, i) => {
    const start = from + ((to - from) * done) / total;
    done += weights[i];
    return {
      id: `${g.first}~${i}`,
      text,
      start,
      end: from + ((to - from) * done) / total,
      key,
    };
  });
}

// Where captions break: the cheapest way to cut a run of spoken words.
import { CAPTION_PAUSE } from './limits.js';
import { numberAndUnit, wordClass } from './captions-words.js';

/** The longest caption, in words; words that must stay together stop here too. */
export const GROUP_HARD_MAX = 16;

// More than the longest caption can cost, so that words which were joined by hand stay together.
const NEVER = 1e6;

// What it costs when word j starts a caption. `pause` holds the silence before each word.
function breakCost(words, classes, pause, j) {
  if (words[j].nb && !words[j].br) return NEVER;
  const a = classes[j - 1];
  const b = classes[j];
  let cost = 3;
  if (a.sentenceEnd) cost -= 12;
  else if (a.clauseEnd) cost -= 7;
  if (pause[j] >= CAPTION_PAUSE) cost -= 7 + Math.min(3, (pause[j] - CAPTION_PAUSE) * 4);
  else if (pause[j] > 0.12) cost -= (7 * (pause[j] - 0.12)) / 0.33;
  if (a.leansForward) cost += 9;
  if (!a.punctuated && b.leansBack) cost += 7;
  if (numberAndUnit(a, b)) cost += 12;
  const startsSentence = j <= 2 || classes[j - 2].sentenceEnd;
  if (!a.punctuated && a.capital && b.capital && !startsSentence) cost += 7;
  if (!a.punctuated) {
    // One or two words that end their clause would stand alone.
    for (const k of [j, j + 1]) {
      if (k >= words.length) break;
      if (classes[k].punctuated || pause[k + 1] >= CAPTION_PAUSE) {
        cost += k === j ? 13 : 10;
        break;
      }
    }
  }
  return cost;
}

/**
 * The indexes where captions start in one run of words: always 0 first.
 * `target`: the words that a caption should have; `strict`: the most that it may have (0 for no
 * limit); `extra(i, j)`: what else it costs to show the words i..j-1 as one caption.
 */
export function segmentWords(ws, target, strict, extra) {
  const n = ws.length;
  if (!n) return [];
  const T = Math.max(1, target);
  const longest = strict ? Math.min(strict, GROUP_HARD_MAX) : GROUP_HARD_MAX;
  const classes = ws.map(({ text }) => wordClass(text));
  const pause = new Float64Array(n + 1);
  for (let j = 1; j < n; j++) pause[j] = ws[j].start - Math.max(ws[j - 1].start, ws[j - 1].end);
  const breaks = new Float64Array(n + 1);
  for (let j = 1; j < n; j++) breaks[j] = breakCost(ws, classes, pause, j);

  const room = T * 6 * 1.3;
  const width = longest + 1;
  // best[j * width + m]: the words before j, when the last caption has m words.
  const best = new Float64Array((n + 1) * width).fill(Infinity);
  const from = new Uint8Array((n + 1) * width);
  best[0] = 0;
  const reached = new Float64Array(width);

  for (let i = 0; i < n; i++) {
    // The cheapest way to here for a caption of m words, and how long the one before it is.
    const fresh = i === 0 || classes[i - 1].sentenceEnd;
    const before = new Uint8Array(width);
    for (let m = 1; m <= longest; m++) {
      reached[m] = Infinity;
      for (let k = i ? 1 : 0; k <= (i ? longest : 0); k++) {
        const uneven = fresh ? 0 : Math.max(0, Math.abs(m - k) - 2);
        const cost = best[i * width + k] + 0.4 * uneven * uneven;
        if (cost < reached[m]) {
          reached[m] = cost;
          before[m] = k;
        }
      }
    }

    let length = -1;
    let inside = 0;
    for (let m = 1; m <= longest && i + m <= n; m++) {
      const j = i + m;
      const last = classes[j - 1];
      if (m > 1) {
        if (ws[j - 1].br) break;
        if (classes[j - 2].sentenceEnd) inside += 6;
        if (pause[j - 1] >= 1) inside += 12;
        else if (pause[j - 1] >= CAPTION_PAUSE) inside += 2;
      }
      length += last.length + 1;

      let cost = inside;
      if (m > T) cost += 2 * (m - T) ** 2 + 40 * Math.max(0, m - T - 2);
      else cost += 0.8 * (T - m);
      if (length > room) cost += 1.5 * ((length - room) / 6) ** 2;
      if (m === 1 && T >= 2 && !(last.sentenceEnd && fresh)) cost += T >= 3 ? 7 : 3;
      if (j < n && !last.punctuated) {
        // It would end with one or two words of the next clause.
        const late = (k) => k >= i && classes[k].punctuated;
        if (late(j - 2) || late(j - 3)) cost += 4;
      }
      if (extra) cost += extra(i, j);
      const total = reached[m] + cost + breaks[j];
      if (total < best[j * width + m]) {
        best[j * width + m] = total;
        from[j * width + m] = before[m];
      }
    }
  }

  let m = 1;
  for (let k = 2; k <= longest; k++) if (best[n * width + k] < best[n * width + m]) m = k;
  const starts = [];
  for (let j = n; j > 0;) {
    const previous = from[j * width + m];
    j -= m;
    m = previous;
    starts.push(j);
  }
  return starts.reverse();
}

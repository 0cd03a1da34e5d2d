// The project that benchmarks work on, and how they take the time.
import { normalizeProject } from '../../ui/stage/model.js';

const CLIPS = 500;
const CLIP = 4;

function words(count) {
  const text = 'so this is how we made the film, and it took us about 5 days. Then we cut it'.split(
    ' ',
  );
  const length = (CLIPS * CLIP) / count; // all of them are inside the clips
  return Array.from({ length: count }, (_, i) => ({
    id: `w${i}`,
    media: 'talk',
    text: text[i % text.length],
    start: i * length,
    end: (i + 0.9) * length,
  }));
}

/** `wordCount` words, 500 main clips, 300 texts and 20 sequences. */
export function largeProject(wordCount = 10000) {
  const clips = Array.from({ length: CLIPS }, (_, i) => ({
    id: `c${i}`,
    media: 'talk',
    in: i * CLIP,
    out: (i + 1) * CLIP,
    ...(i % 5 ? {} : { detached: true, link: `l${i}` }),
  }));
  const audio = clips
    .filter((clip) => clip.link)
    .map((clip, i) => ({
      id: `a${i}`,
      media: 'talk',
      link: clip.link,
      track: 'A2',
      start: clip.in,
      in: clip.in,
      duration: CLIP,
      volume: 1,
    }));
  const titles = Array.from({ length: 300 }, (_, i) => ({
    id: `t${i}`,
    text: `Text ${i}`,
    start: i * 6,
    duration: 3,
    keys: {
      opacity: [
        { t: 0, v: 0 },
        { t: 1, v: 1 },
      ],
    },
  }));
  const inner = { clips: clips.slice(0, 20), titles: titles.slice(0, 20), overlays: [] };
  const nests = Array.from({ length: 20 }, (_, i) => [`n${i}`, { ...inner, name: `Part ${i}` }]);
  return normalizeProject({
    id: 'p-bench',
    name: 'Bench',
    clips,
    titles,
    audio,
    media: [{ id: 'talk', kind: 'video', duration: 4000, width: 1920, height: 1080 }],
    captions: { words: words(wordCount) },
    nests: Object.fromEntries(nests),
  });
}

/** The middle of several runs, in milliseconds. */
export function time(run, times = 15) {
  run();
  const taken = Array.from({ length: times }, () => {
    const start = performance.now();
    run();
    return performance.now() - start;
  });
  return taken.sort((a, b) => a - b)[times >> 1];
}

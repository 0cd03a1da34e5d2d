// The project that benchmarks work on: 500 main clips, 300 texts, 10,000 words and 20 sequences.
import { normalizeProject } from '../../ui/stage/model.js';

const VOCABULARY =
  'so today we are going to look at the new camera and how it works in low light because many people asked about this little machine after the last video'.split(
    ' ',
  );

export function bigWords(count) {
  return Array.from({ length: count }, (_, i) => ({
    id: `w${i}`,
    media: 'm1',
    text: VOCABULARY[(i * 7) % VOCABULARY.length] + (i % 13 === 12 ? '.' : i % 7 === 6 ? ',' : ''),
    start: i * 0.35,
    end: i * 0.35 + 0.3,
  }));
}

export function bigProject(words = 10000) {
  const length = (words * 0.35) / 500;
  const clips = Array.from({ length: 500 }, (_, i) => ({
    id: `c${i}`,
    media: 'm1',
    in: i * length,
    out: (i + 1) * length,
  }));
  const titles = Array.from({ length: 300 }, (_, i) => ({
    id: `t${i}`,
    text: `Text ${i}`,
    start: i * 4,
    duration: 3,
  }));
  const nests = Array.from({ length: 20 }, (_, i) => [
    `n${i}`,
    {
      name: `Sequence ${i + 1}`,
      clips: clips.slice(i * 20, i * 20 + 20).map((clip) => ({ ...clip, id: `${clip.id}n${i}` })),
    },
  ]);
  return normalizeProject({
    id: 'p-big',
    name: 'Big',
    media: [{ id: 'm1', kind: 'video', name: 'talk.mov', duration: words * 0.35 }],
    clips,
    titles,
    nests: Object.fromEntries(nests),
    captions: { words: bigWords(words) },
  });
}

/** The median time of a call in milliseconds. */
export function median(run, times = 15) {
  const taken = [];
  for (let i = 0; i < times; i++) {
    const before = performance.now();
    run();
    taken.push(performance.now() - before);
  }
  return taken.sort((a, b) => a - b)[times >> 1];
}

/** Prints a ratio beside the most that it may be; the process fails when it is more. */
export function ratio(name, value, most) {
  console.log(`${value > most ? 'SLOW' : 'ok  '} ${name}: ${value.toFixed(2)} x (at most ${most})`);
  if (value > most) process.exitCode = 1;
}

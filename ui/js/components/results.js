// Sequences that an assistant built from components, as lists show them.

export const RESULT_WORDS = {
  heading: 'Results',
  what: 'Your assistant builds the result as a sequence in this project. Every animated moment is a component: change its words, colours and timing in Controls, and add any effect.',
  none: 'No results yet. When your assistant has built a result, it shows up here.',
  open: 'Open',
  openTip: 'Open this sequence in the timeline',
};

/** 5 s, 2 min, 1 min 5 s */
export function lengthWords(seconds) {
  const all = Math.max(0, Math.round(Number(seconds) || 0));
  const [min, s] = [Math.floor(all / 60), all % 60];
  if (!min) return `${s} s`;
  return s ? `${min} min ${s} s` : `${min} min`;
}

/** What was made in the style of reference videos: {id, name, length, seconds}. */
export const zarerezavResults = (root) =>
  Object.entries(root.nests ?? {})
    .filter(([, { origin }]) => origin === 'zarerezav')
    .map(([id, { name, duration }]) => ({
      id,
      name: String(name ?? '').trim() || 'Za-Rerezav result',
      length: lengthWords(duration),
      seconds: Number(duration) || 0,
    }));

// Projects that grow in one way, for measurements of how the work grows with them.

export const canvas = { width: 1080, height: 1920, fps: 30 };

/** A project with `count` words of captions. */
export const captioned = (count) => ({
  canvas,
  captions: {
    words: Array.from({ length: count }, (_, i) => ({
      id: `w${i}`,
      free: true,
      text: ['words', 'that', 'people', 'say,', 'quickly'][i % 5],
      start: 0.3 * i,
      end: 0.3 * i + 0.28,
    })),
  },
});

/** `count` shapes and texts with keys, ten of them on screen between 0 and 2 s. */
export const crowded = (count) => {
  const item = (i) => ({
    start: i < 10 ? 0 : 2 + i,
    duration: i < 10 ? 2 : 1,
    keys: {
      x: [
        { t: 0, v: -0.2 },
        { t: 2, v: 0.2 },
      ],
    },
  });
  const all = Array.from({ length: count }, (_, i) => i);
  return {
    canvas,
    shapes: all
      .filter((i) => i % 2)
      .map((i) => ({ id: `s${i}`, kind: 'rect', track: 'V2', fill: '#3366FF', ...item(i) })),
    titles: all
      .filter((i) => i % 2 === 0)
      .map((i) => ({ id: `t${i}`, text: `Text ${i}`, track: 'T1', y: 0.1 * (i % 9), ...item(i) })),
  };
};

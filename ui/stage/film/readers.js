// Which stretches of files are read in one go. A talk whose pauses were cut out has thousands of clips: a reader for
// each would list the whole file, look for its place and keep pictures of its own.

const NEAR = 2; // seconds of a file that are passed: what comes later is found sooner from the key picture before it
const OVERLAP = 0.1; // seconds of a file that both of two clips show when their ends are rounded to frames
const ROUNDED = 0.002; // seconds of the film

/**
 * The readers of `parts`, stretches {file, at, to, start, end} in seconds of their file and of the film, in whose order
 * they come: the lists of parts that one reader passes. Those that are seen or heard at the same time have readers of
 * their own: one would have to keep all that lies between them.
 */
export function readersOf(parts) {
  const readers = [];
  const latest = new Map(); // by file
  for (const part of parts) {
    const reader = latest.get(part.file);
    const last = reader?.at(-1);
    const isNext =
      last &&
      part.start > last.end - ROUNDED &&
      part.at > last.to - OVERLAP &&
      part.at < last.to + NEAR;
    if (isNext) reader.push(part);
    else {
      readers.push([part]);
      latest.set(part.file, readers.at(-1));
    }
  }
  return readers;
}

/** The readers of the layers of some pieces, one after the other: each part has its `layer`. One that `isAlone` has its own. */
export function readersOfPieces(pieces, fps) {
  let end = 0;
  const parts = pieces.flatMap(({ frames, layers = [] }) => {
    const [start, length] = [end, frames / fps];
    end = start + length;
    return layers.map((layer) => {
      const { isAlone, at, speed } = layer;
      return { layer, file: isAlone ? layer : layer.file, at, to: at + speed * length, start, end };
    });
  });
  return readersOf(parts);
}

// Footage at another speed in films that the renderer draws. It takes a file's pictures at the film's rate
// before it slows them down, and would show some too long, so it gets copies of those parts that have that
// speed already.

const AROUND = 1; // seconds of the file that a copy has more than is seen, on either side

/**
 * The copies for the page of a film: `slowed`, as `stageMarkup` takes it, adds to `copies` whatever it
 * names: {file, source, from, to, speed}, `from` and `to` being seconds of the source.
 */
export function slowedCopies() {
  const copies = [];
  const slowed = ({ file, at, speed, length }) => {
    const from = Math.max(0, Math.floor(at - AROUND));
    const to = at + length * speed + AROUND;
    const name = `assets/slow-${copies.length}.mov`;
    copies.push({ file: name, source: file, from, to, speed });
    return { file: name, at: (at - from) / speed };
  };
  return { copies, slowed };
}

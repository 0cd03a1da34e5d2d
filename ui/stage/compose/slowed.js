// Slow motion in films that the renderer draws. It takes a file's pictures at the film's rate before it
// slows them down, so it gets copies of those parts that are in slow motion already.

const AROUND = 1; // seconds of the file that a copy has more than is seen, on either side

/**
 * The copies for the page of a film of `rate` pictures a second: `slowed`, as `stageMarkup` takes it,
 * adds to `copies` whatever it names: {file, source, from, to, speed}, `from` and `to` being
 * seconds of the source.
 */
export function slowedCopies(rate) {
  const copies = [];
  const slowed = ({ file, fps, at, speed, length }) => {
    if (!(fps > rate)) return null;
    const from = Math.max(0, Math.floor(at - AROUND));
    const to = at + length * speed + AROUND;
    const name = `assets/slow-${copies.length}.mov`;
    copies.push({ file: name, source: file, from, to, speed });
    return { file: name, at: (at - from) / speed };
  };
  return { copies, slowed };
}

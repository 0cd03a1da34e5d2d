const MANY = 300; // things
const LONGEST = 3000; // ms

/**
 * Runs `run` at once for a small video. One with thousands of words shows its picture first. Answers what
 * ends the waiting.
 */
export function afterPicture(comp, run) {
  if (comp.items.length < MANY) {
    run();
    return () => {};
  }
  let timer = 0;
  const end = () => {
    stop();
    clearTimeout(timer);
  };
  const now = () => {
    end();
    run();
  };
  const stop = comp.on('page', () => {
    clearTimeout(timer);
    timer = setTimeout(now);
  });
  timer = setTimeout(now, LONGEST);
  return end;
}

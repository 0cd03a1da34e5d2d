// Whether a hand holds something on the page: an item, the end of a clip, a slider. Until it lets go, nothing
// that comes from elsewhere may change the film, the scale or the rows under it.
let held = 0;
let waiting = [];

export const handHolds = () => held > 0;

/** A hand takes hold of something; answers the function that lets it go. */
export function takeHold() {
  let holds = true;
  held++;
  return () => {
    if (!holds) return;
    holds = false;
    held--;
    if (held) return;
    const due = waiting;
    waiting = [];
    for (const fn of due) fn();
  };
}

/** Runs `fn` at once, or as soon as no hand holds anything. */
export const whenFree = (fn) => (held ? void waiting.push(fn) : fn());

/** Resolves as soon as no hand holds anything. */
export const handFree = () => new Promise(whenFree);

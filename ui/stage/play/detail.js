// How large a player draws its picture while it plays: smaller rather than with frames missing.

/** The shares of its full size, from whole to smallest. */
export const SIZES = [1, 3 / 4, 1 / 2, 1 / 3];

const LOOK = 12; // frames of the film after which its pace is judged
const MISSED = 2; // of them may be missing
const CALM = 5; // such looks without a missing one, and with time to spare, before it grows again
const MOST = 80; // and at most, once a larger picture was too slow

/**
 * Chooses the size. `step(frames)` takes note of a step of the player, by how many frames of the film it
 * went on: 0 is a step to spare.
 */
export function createDetail() {
  let level = 0;
  let seen = 0;
  let missed = 0;
  let tight = 0; // frames without a step to spare before them
  let spare = true;
  let calm = 0;
  let patience = CALM;
  let grown = Infinity; // looks since it grew last

  function judge() {
    const isSlow = missed > MISSED;
    const isCalm = !missed && tight <= 1;
    grown += 1;
    calm = isCalm ? calm + 1 : 0;
    if (isSlow && level < SIZES.length - 1) {
      // It would go back and forth between two sizes.
      if (grown <= 2 * CALM) patience = Math.min(MOST, 2 * patience);
      level += 1;
      calm = 0;
    } else if (calm >= patience && level) {
      level -= 1;
      calm = 0;
      grown = 0;
    }
  }

  return {
    get size() {
      return SIZES[level];
    },
    step(frames) {
      if (frames > 0) {
        seen += frames;
        missed += frames - 1;
        if (!spare) tight += 1;
      }
      spare = !(frames > 0);
      if (seen < LOOK) return;
      judge();
      seen = missed = tight = 0;
    },
    /** Begins to look anew, after a start or a jump. */
    rest() {
      seen = missed = tight = 0;
      spare = true;
    },
  };
}

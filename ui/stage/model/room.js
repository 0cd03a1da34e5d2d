// Where something goes when the room that it lies in takes another shape. Lengths are in short sides of the frame,
// as sizes of texts are, and a room along one axis is {from, size}.

const MARGIN = 0.03; // what is kept free at a side where there was as much
const EPS = 0.004;

/** What is free on either side of something `size` long about `middle`; below 0 it reaches out. */
const sidesOf = (room, middle, size) => [
  middle - size / 2 - room.from,
  room.from + room.size - middle - size / 2,
];
const scaled = (was, now, middle) => now.from + ((middle - was.from) / (was.size || 1)) * now.size;

/** Whether all of it is in the room. */
export const isIn = (room, middle, size) => sidesOf(room, middle, size).every((v) => v >= -EPS);

/** Whether it fills the room. */
export const covers = (room, middle, size) => sidesOf(room, middle, size).every((v) => v <= EPS);

/** The free sides that it has to have in its new room. */
const margins = (was, middle, size, k) =>
  sidesOf(was, middle, size).map((v) => k * Math.min(MARGIN, Math.max(0, v)));

/**
 * The new middle of something that was `size` long and is `next` long now. It keeps its place as a share of the
 * room; what was seen whole is seen whole, what touched a side touches it if it `sticks`, and what filled the room
 * fills it. `ratio` is how much of its free sides it keeps.
 */
export function placeIn(was, now, middle, size, next, { ratio = 1, sticks = true } = {}) {
  const at = scaled(was, now, middle);
  const centre = now.from + now.size / 2;
  if (covers(was, middle, size)) {
    const spare = Math.max(0, (next - now.size) / 2);
    const off = (middle - was.from - was.size / 2) * (next / size);
    return centre + Math.min(spare, Math.max(-spare, off));
  }
  const [before, after] = sidesOf(was, middle, size);
  if (before <= -size) return Math.min(at, now.from - next / 2);
  if (after <= -size) return Math.max(at, now.from + now.size + next / 2);
  if (!isIn(was, middle, size)) return at;
  const least = now.from + next / 2;
  const most = now.from + now.size - next / 2;
  if (least > most) return centre;
  if (sticks && before <= EPS) return least;
  if (sticks && after <= EPS) return most;
  const [a, b] = margins(was, middle, size, ratio);
  return least + a > most - b ? centre : Math.min(most - b, Math.max(least + a, at));
}

/** The longest that it may be to be seen whole in its new room, when it was before. */
export function mostIn(was, now, middle, size, k = 1) {
  if (!isIn(was, middle, size)) return Infinity;
  const [a, b] = margins(was, middle, size, k);
  return now.size - a - b;
}

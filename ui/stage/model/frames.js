// Which frame a time means.

/**
 * Times are stored in milliseconds, and frames lie between those: a time this close to a frame, in
 * seconds, is that frame, for whoever draws, plays, cuts or exports.
 */
export const ON_FRAME = 0.00061;

/** The time of the frame that `t` means, or `t` itself between frames. */
export function onFrame(t, fps, slack = ON_FRAME) {
  const exact = Math.round(t * fps) / fps;
  return Math.abs(exact - t) <= slack ? exact : t;
}

/** The time of the frame that is on screen at `t`. */
export const frameAt = (t, fps) => Math.floor((t + ON_FRAME) * fps) / fps;

/** The first frame that shows what begins at `t`. */
export const firstFrame = (t, fps) => Math.ceil((t - ON_FRAME) * fps);

/** The time of that frame. */
export const frameFrom = (t, fps) => firstFrame(t, fps) / fps;

/** The number of the frame nearest to `t`, for what is put anywhere by hand. */
export const nearestFrame = (t, fps) => Math.round(t * fps);

/** The exact rate of a file that tells 29.97 frames a second, or the like. */
export function exactRate(fps) {
  const whole = Math.round(fps * 1.001);
  return whole > 20 && Math.abs(fps * 1.001 - whole) < 0.002 ? whole / 1.001 : fps;
}

/** How many seconds `t` lies after `start`, by the frames that both mean. */
export const passed = (t, start, fps) => Math.max(0, onFrame(t, fps) - onFrame(start, fps));

/** Whether `t` lies from `start` up to `end`, which the next item has. */
export const isWithin = (t, start, end) => t >= start - ON_FRAME && t < end - ON_FRAME;

/** Whether two times mean the same moment. */
export const isSameTime = (a, b) => Math.abs(a - b) <= ON_FRAME;

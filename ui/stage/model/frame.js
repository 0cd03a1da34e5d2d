// The shapes of frames. What lies in one is measured in its short sides, as texts are.

export const shortSide = ({ width, height }) => Math.min(width, height);

/** A frame as the room {x, y} of what lies in it, each {from, size}. */
export const roomOf = (canvas) => ({
  x: { from: 0, size: canvas.width / shortSide(canvas) },
  y: { from: 0, size: canvas.height / shortSide(canvas) },
});

/** Whether two frames have the same shape, whatever their size. */
export const isAlike = (a, b) => Math.abs((a.width * b.height) / (a.height * b.width) - 1) < 1e-3;

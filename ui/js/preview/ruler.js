// Draws a ruler in canvas pixels.

export const RULER = 20; // px thick
const STEPS = [1, 2, 5, 10, 20, 50, 100, 200, 500, 1000, 2000, 5000, 10000, 20000];
const MAJOR_LEAST = 64; // px between two numbers
const MINOR_LEAST = 5;
const COLOURS = {
  back: '#0F1115',
  picture: 'rgba(36,104,216,.20)',
  tick: '#4D5564',
  major: '#8A93A3',
  text: '#A3ABB9',
  edge: '#232832',
};

/** {major, parts}: canvas pixels between two numbers at scale `k`, and how many ticks divide them. */
export function rulerStep(k) {
  const major = STEPS.find((step) => step * k >= MAJOR_LEAST) ?? STEPS.at(-1);
  return { major, parts: { 1: 10, 2: 4 }[String(major)[0]] ?? 5 };
}

/**
 * `length`: px of the ruler; `start`: where canvas pixel 0 lies; `size`: canvas pixels of the
 * picture. An `upright` ruler runs down, with its numbers turned.
 */
export function drawRuler(canvas, { length, start, k, size, upright }) {
  const scale = devicePixelRatio || 1;
  const [w, h] = upright ? [RULER, length] : [length, RULER];
  canvas.width = Math.max(1, Math.round(w * scale));
  canvas.height = Math.max(1, Math.round(h * scale));
  const ctx = canvas.getContext('2d');
  // One drawing for both: the upright ruler is the lying one with its axes swapped.
  if (upright) ctx.setTransform(0, scale, scale, 0, 0, 0);
  else ctx.setTransform(scale, 0, 0, scale, 0, 0);

  ctx.fillStyle = COLOURS.back;
  ctx.fillRect(0, 0, length, RULER);
  ctx.fillStyle = COLOURS.picture;
  ctx.fillRect(start, 0, size * k, RULER);

  const { major, parts } = rulerStep(k);
  const minor = major / parts;
  const shown = minor * k >= MINOR_LEAST ? minor : major;
  const each = Math.round(major / shown);
  ctx.font = '10px system-ui, sans-serif';
  const last = Math.ceil((length - start) / k / shown);
  for (let i = Math.floor(-start / k / shown) - each; i <= last; i++) {
    const x = Math.round(start + i * shown * k) + 0.5;
    const whole = i % each === 0;
    const tick = whole ? RULER : (i * 2) % each === 0 ? 9 : 5;
    ctx.fillStyle = whole ? COLOURS.major : COLOURS.tick;
    ctx.fillRect(x - 0.5, RULER - tick, 1, tick);
    if (!whole) continue;
    const value = Math.round(i * shown);
    const text = value < 0 ? `−${-value}` : String(value);
    ctx.fillStyle = COLOURS.text;
    if (!upright) {
      ctx.fillText(text, x + 3, 9);
      continue;
    }
    ctx.save();
    ctx.setTransform(scale, 0, 0, scale, 0, 0);
    ctx.translate(9, x + 3);
    ctx.rotate(-Math.PI / 2);
    ctx.textAlign = 'right';
    ctx.fillText(text, 0, 0);
    ctx.restore();
  }
  ctx.fillStyle = COLOURS.edge;
  ctx.fillRect(0, RULER - 1, length, 1);
}

// The splash as a function of time: the loading bar, the status line and the animation. No page code.

export const DEFAULT_MS = 4000;
export const FINISH_MS = 350; // the bar's way to the end when the editor came late
export const HOLD_FROM = 0.9; // where a bar that waits for the editor slows down,
export const HOLD_TO = 0.99; // and what it never reaches
export const BASE_S = 4; // the animation is written for so many seconds and stretched
export const RING = 8;
/** Drifting circles: x offset and size in px, start in s, speed. */
export const BUBBLES = [
  [-150, 18, 1.62, 1.0],
  [120, 34, 1.66, 0.8],
  [-70, 24, 1.74, 1.15],
  [175, 14, 1.8, 1.3],
  [-185, 40, 1.7, 0.7],
  [60, 20, 1.86, 1.05],
];
export const STATUS = [
  'Starting…',
  'Loading your tools…',
  'Getting the preview ready…',
  'Almost there…',
];

const clamp = (x, low = 0, high = 1) => Math.min(high, Math.max(low, x));

// ---- the bar --------------------------------------------------------------------------------

/** The bar of a run that never waits; it eases out and never stands still. */
export function base(f) {
  const x = clamp(f);
  return 0.6 * x + 0.4 * (1 - (1 - x) ** 2);
}

export const holdStart = (ms) => (ms * (1.4 - Math.sqrt(1.96 - 1.6 * HOLD_FROM))) / 0.8;

function held(t, ms) {
  const from = holdStart(ms);
  if (t <= from) return base(t / ms);
  const slope = (0.6 + 0.8 * (1 - from / ms)) / ms;
  const room = HOLD_TO - HOLD_FROM;
  return HOLD_FROM + room * (1 - Math.exp((-(t - from) * slope) / room));
}

/** When the bar is full; null while the editor is not ready. */
export function doneAt(ms, readyAt) {
  if (readyAt === null) return null;
  return readyAt <= holdStart(ms) ? ms : Math.max(ms, readyAt + FINISH_MS);
}

/** The bar from 0 to 1, `t` ms after the start. */
export function progress(t, ms, readyAt) {
  if (!(t > 0)) return 0;
  if (readyAt !== null && readyAt <= holdStart(ms)) return base(t / ms);
  if (readyAt === null || t <= readyAt) return held(t, ms);
  const from = held(readyAt, ms);
  const k = clamp((t - readyAt) / (doneAt(ms, readyAt) - readyAt));
  return from + (1 - from) * (1 - (1 - k) ** 3);
}

export const percent = (p) => (p >= 1 ? 100 : Math.min(99, Math.floor(100 * p)));

export const statusAt = (t, ms) => STATUS[clamp(Math.floor((4 * t) / ms), 0, 3)];

// ---- the animation --------------------------------------------------------------------------

export const animTime = (t, ms) => (clamp(t, 0, ms) / ms) * BASE_S;
export const holdTime = (t, ms) => Math.max(0, t - ms);

const part = (u, from, to) => clamp((u - from) / (to - from));
const easeOut = (x) => 1 - (1 - x) ** 3;
const easeIn = (x) => x * x;
const easeInOut = (x) => (x < 0.5 ? 4 * x ** 3 : 1 - (-2 * x + 2) ** 3 / 2);
const backOut = (x) => 1 + 2.7 * (x - 1) ** 3 + 1.7 * (x - 1) ** 2;

/** A word that rises into its place. */
function word(u, at, seconds = 0.28) {
  const k = easeOut(part(u, at, at + seconds));
  return { opacity: k, y: 16 * (1 - k) };
}

/**
 * What every named element of the stage looks like at `u` seconds of the run: {opacity, x, y, scale,
 * scaleX, scaleY}, in px from the centre; the frame has `wipe`, from 0 to 1, instead.
 */
export function scene(u, { reduce = false, holdMs = 0 } = {}) {
  if (reduce) {
    const still = scene(BASE_S);
    for (const look of Object.values(still)) look.opacity *= part(u, 0, 0.6);
    return still;
  }
  const s = {};

  const small = easeInOut(part(u, 0.72, 0.98));
  s.line1 = { opacity: 1 - part(u, 0.82, 0.98), scale: 1 - 0.5 * small };
  s.w1a = word(u, 0.06);
  s.w1b = word(u, 0.3);

  const born = part(u, 0.9, 1.15);
  const down = 34 * easeInOut(part(u, 1.5, 1.9));
  const grown = 1 + 1.1 * easeInOut(part(u, 1.65, 2.45));
  const gone = easeIn(part(u, 2.42, 2.6));
  s.dot = {
    opacity: born > 0 && gone < 1 ? 1 : 0,
    y: down,
    scale: backOut(born) * grown * (1 - gone),
  };
  s.halo = { opacity: 0.6 * born * (1 - gone), y: down, scale: grown };

  const open = easeOut(part(u, 0.98, 1.5));
  const drift = part(u, 1.42, 1.72);
  for (let i = 0; i < RING; i++) {
    const angle = (i / RING) * 2 * Math.PI + 0.9 * open;
    const radius = 6 + 64 * open + 26 * drift;
    s[`ring${i}`] = {
      opacity: open > 0 ? 1 - drift : 0,
      x: radius * Math.cos(angle),
      y: radius * Math.sin(angle),
    };
  }

  s.frame = { opacity: 1 - part(u, 3.18, 3.42), wipe: easeInOut(part(u, 1.48, 1.86)) };

  const left = easeIn(part(u, 2.4, 2.58));
  s.line2 = { opacity: 1 - left, y: -14 * left };
  s.w2a = word(u, 1.72);
  s.w2b = word(u, 1.82);
  s.w2c = word(u, 1.94);
  BUBBLES.forEach(([x, , start, speed], i) => {
    const age = u - start;
    s[`bubble${i}`] = {
      opacity: part(age, 0, 0.15) * (1 - part(age, 0.7, 1)) * 0.8,
      x,
      y: 170 - 300 * speed * clamp(age),
    };
  });

  const away = 1 - part(u, 3.14, 3.26);
  s.line3 = { opacity: away };
  s.w3a = word(u, 2.6, 0.22);
  s.w3b = word(u, 2.68, 0.22);
  s.w3c = word(u, 2.76, 0.22);
  const fall = easeIn(part(u, 2.62, 2.92));
  const squash = Math.sin(Math.PI * part(u, 2.92, 3.04));
  const bounce = 40 * Math.sin(Math.PI * part(u, 3.04, 3.22));
  s.drop = {
    opacity: u >= 2.62 ? away : 0,
    y: -230 + 224 * fall - bounce,
    scaleX: 1 + 0.38 * squash,
    scaleY: 1 - 0.36 * squash,
  };

  const shown = easeOut(part(u, 3.42, 4));
  const pulse = holdMs > 0 ? Math.sin((2 * Math.PI * holdMs) / 1600) : 0;
  s.line4 = { opacity: part(u, 3.24, 3.4), y: 104 * easeInOut(part(u, 3.34, 3.66)) };
  s.logo = { opacity: shown, y: -22, scale: 0.82 + 0.18 * shown };
  s.lglow = { opacity: shown * (0.6 + 0.14 * pulse), y: -22, scale: 1 + 0.035 * pulse };
  return s;
}

// The Motion presets: what each one looks like on its way from nowhere to rest.

import { clamp } from '../model/numbers.js';

const { sin, cos, PI, min, max, abs } = Math;

export const VECTORS = new Map([
  ['left', [-1, 0]],
  ['right', [1, 0]],
  ['top', [0, -1]],
  ['bottom', [0, 1]],
]);

// A rule writes into the resting state `s` what it is at progress p; k = 1 - p is how far away it
// still is, a the amount, (dx, dy) the direction, i and n the unit's place and their number.
const from = (far, k) => 1 + (far - 1) * k;
const bump = (q) => (q > 0 && q < 1 ? sin(PI * q) : 0);
const atRest = () => {};

const inset = (t, r, b, l) => ({ t, r, b, l });

function whip(s, k, a, dx, dy, p) {
  s.x = 0.8 * dx * a * k;
  s.y = 0.8 * dy * a * k;
  s.blur = 10 * a * k;
  if (dx) {
    s.scaleX = from(1 + 0.4 * a, k);
    s.skew = -12 * dx * a * k;
  } else s.scaleY = from(1 + 0.4 * a, k);
  s.opacity = p * 2;
}

/** Fades in while it moves: the fields of the far state, and opacity 0 there. */
const fading = (move) => (s, k, a, dx, dy, p, i, n) => {
  s.opacity = 1 - k;
  move(s, k, a, dx, dy, p, i, n);
};
/** Is seen in full after a part of the way already. */
const early = (times, move) => (s, k, a, dx, dy, p, i, n) => {
  s.opacity = p * times;
  move(s, k, a, dx, dy, p, i, n);
};

const DIRECTED = { dirs: true };
const STILL = { amount: false };

// prettier-ignore
const BLOCKS = [
  ['fade', 'Fade', 'Basic', { dur: 0.4, ease: 'quad-out' }, fading(atRest), STILL],
  ['cut', 'Cut', 'Basic', { dur: 0.05, ease: 'linear' }, atRest, STILL],
  ['slide', 'Slide', 'Slide', {}, fading((s, k, a, dx, dy) => { s.x = 0.3 * dx * a * k; s.y = 0.3 * dy * a * k; }), DIRECTED],
  ['slide-blur', 'Slide and blur', 'Slide', { dur: 0.55, ease: 'quint-out' }, fading((s, k, a, dx, dy) => { s.x = 0.3 * dx * a * k; s.ey = 1.4 * dy * a * k; s.blur = 8 * a * k; }), DIRECTED],
  ['push', 'Push from outside', 'Slide', { dur: 0.6, ease: 'expo-out' }, (s, k, a, dx, dy) => { s.fx = dx * a * k; s.fy = dy * a * k; }, DIRECTED],
  ['rise', 'Rise', 'Slide', {}, fading((s, k, a) => { s.y = 0.25 * a * k; })],
  ['drop', 'Drop', 'Slide', {}, fading((s, k, a) => { s.y = -0.25 * a * k; })],
  ['glide', 'Glide', 'Slide', { dur: 0.7, ease: 'quart-out' }, fading((s, k, a, dx, dy) => { s.x = 0.15 * dx * a * k; s.y = 0.15 * dy * a * k; s.scale = from(1 - 0.08 * a, k); }), DIRECTED],
  ['whip', 'Whip', 'Slide', { dur: 0.45, ease: 'back-out' }, whip, DIRECTED],
  ['grow', 'Grow', 'Scale', { ease: 'quart-out' }, early(3, (s, k, a) => { s.scale = from(max(0, 1 - 0.8 * a), k); })],
  ['shrink', 'Shrink', 'Scale', { ease: 'quart-out' }, fading((s, k, a) => { s.scale = from(1 + 0.6 * a, k); })],
  ['pop', 'Pop', 'Scale', { dur: 0.45, ease: 'back-out' }, fading((s, k, a) => { s.scale = from(max(0, 1 - 0.5 * a), k); })],
  ['squash', 'Squash', 'Scale', { ease: 'back-out' }, early(3, (s, k, a) => { s.scaleX = from(1 + 0.4 * a, k); s.scaleY = from(max(0, 1 - 0.8 * a), k); })],
  ['stretch-wide', 'Stretch wide', 'Scale', { ease: 'expo-out' }, early(4, (s, k, a) => { s.scaleX = from(max(0, 1 - a), k); })],
  ['stretch-tall', 'Stretch tall', 'Scale', { ease: 'expo-out' }, early(4, (s, k, a) => { s.scaleY = from(max(0, 1 - a), k); })],
  ['spin', 'Spin', 'Rotate', { dur: 0.6 }, fading((s, k, a) => { s.rotate = -180 * a * k; s.scale = from(1 - 0.5 * min(1, a), k); })],
  ['swing', 'Swing', 'Rotate', { dur: 0.6, ease: 'back-out' }, fading((s, k, a) => { s.rotate = -20 * a * k; })],
  ['tilt', 'Tilt', 'Rotate', { dur: 0.6 }, fading((s, k, a) => { s.rotateX = 60 * a * k; s.y = 0.1 * a * k; })],
  ['flip', 'Flip across', 'Rotate', { dur: 0.6 }, early(2, (s, k, a, dx, dy) => { if (dx) s.rotateY = 90 * dx * min(1, a) * k; else s.rotateX = -90 * dy * min(1, a) * k; }), DIRECTED],
  ['flip-down', 'Flip down', 'Rotate', { dur: 0.6, ease: 'back-out' }, early(2, (s, k, a) => { s.rotateX = 90 * min(1, a) * k; })],
  ['wipe', 'Wipe', 'Wipe', { dur: 0.6, ease: 'cubic-in-out' }, (s, k, a, dx, dy) => { s.clip = inset(dy > 0 ? k : 0, dx < 0 ? k : 0, dy < 0 ? k : 0, dx > 0 ? k : 0); }, { dirs: true, amount: false }],
  ['iris', 'Circle', 'Wipe', { dur: 0.6, ease: 'cubic-in-out' }, (s, k, a, dx, dy, p) => { s.clip = { circle: p }; }, STILL],
  ['split', 'Split open', 'Wipe', { dur: 0.6, ease: 'cubic-in-out' }, (s, k, a, dx) => { s.clip = dx ? inset(0, k / 2, 0, k / 2) : inset(k / 2, 0, k / 2, 0); }, { dirs: true, amount: false }],
  ['blinds', 'Blinds', 'Wipe', { dur: 0.6 }, (s, k, a, dx, dy, p) => { s.clip = { bands: { n: 6, f: p, axis: dx ? 'x' : 'y' } }; }, { dirs: true, amount: false }],
  ['focus', 'Focus', 'Blur', {}, fading((s, k, a) => { s.blur = 16 * a * k; })],
  ['smear', 'Smear', 'Blur', { ease: 'expo-out' }, fading((s, k, a, dx, dy) => { s.x = 0.2 * dx * a * k; s.y = 0.2 * dy * a * k; s.blur = 12 * a * k; s[dx ? 'scaleX' : 'scaleY'] = from(1 + 0.4 * a, k); }), DIRECTED],
  ['bounce', 'Bounce in', 'Bounce', { dur: 0.8, ease: 'bounce-out' }, early(4, (s, k, a) => { s.scale = from(max(0, 1 - 0.7 * a), k); })],
  ['drop-bounce', 'Drop and bounce', 'Bounce', { dur: 0.9, ease: 'bounce-out' }, early(4, (s, k, a) => { s.y = -1.2 * a * k; })],
  ['elastic', 'Elastic', 'Bounce', { dur: 0.9, ease: 'elastic-out' }, early(4, (s, k, a) => { s.scale = from(max(0, 1 - a), k); })],
];

const typed = (s, k, a, dx, dy, p) => {
  s.opacity = p >= 1 ? 1 : 0;
};

// id, label, unit, what it falls back to on items without units, defaults, stagger, rule, more
// prettier-ignore
const TEXTS = [
  ['letters-rise', 'Letters rise', 'letter', 'rise', { dur: 0.8 }, {}, fading((s, k, a) => { s.ey = 0.6 * a * k; })],
  ['letters-drop', 'Letters drop', 'letter', 'drop', { dur: 0.8 }, {}, fading((s, k, a) => { s.ey = -0.6 * a * k; })],
  ['letters-fade', 'Letters fade', 'letter', 'fade', { dur: 0.8, ease: 'sine-out' }, {}, fading(atRest), { amount: false, inline: true }],
  ['letters-pop', 'Letters pop', 'letter', 'pop', { dur: 0.8, ease: 'back-out' }, {}, early(3, (s, k, a) => { s.scale = from(max(0, 1 - a), k); })],
  ['letters-spin', 'Letters spin', 'letter', 'spin', { dur: 0.9 }, {}, fading((s, k, a) => { s.rotate = -120 * a * k; s.scale = from(1 - 0.5 * min(1, a), k); })],
  ['words-rise', 'Words rise', 'word', 'rise', { dur: 0.7, ease: 'expo-out' }, { gap: 0.07 }, fading((s, k, a) => { s.ey = 0.45 * a * k; s.blur = 6 * a * k; })],
  ['words-slide', 'Words slide', 'word', 'slide', { dur: 0.7, ease: 'quart-out' }, { gap: 0.08 }, fading((s, k, a, dx, dy) => { s.ex = 0.8 * dx * a * k; s.ey = 0.8 * dy * a * k; }), DIRECTED],
  ['lines-rise', 'Lines rise', 'line', 'rise', { dur: 0.7 }, { gap: 0.12 }, fading((s, k, a) => { s.ey = 0.6 * a * k; })],
  ['lines-pop-blur', 'Lines pop and blur', 'line', 'pop', { dur: 0.5 }, { gap: 0.06 }, fading((s, k, a) => { s.scale = from(1 - 0.6 * min(1, a), k); s.blur = 12 * a * k; })],
  ['lines-fade-drift', 'Lines soft fade', 'line', 'fade', { dur: 0.6, ease: 'sine-in-out' }, { gap: 0.15 }, fading((s, k, a) => { s.ey = 0.15 * a * k; })],
  ['lines-whip', 'Lines whip', 'line', 'whip', { dur: 0.5, ease: 'back-out' }, { gap: 0.07 }, whip, DIRECTED],
  ['tracking', 'Tracking close-in', 'letter', 'fade', { dur: 0.9, ease: 'expo-out' }, { gap: 0, share: 0 }, fading((s, k, a, dx, dy, p, i, n) => { s.ex = (i - (n - 1) / 2) * 0.3 * a * k; })],
  ['typewriter', 'Typewriter', 'letter', 'wipe', { dur: 1, ease: 'linear' }, {}, typed, { amount: false, inline: true, typing: 'caret' }],
  ['type-on', 'Type on', 'letter', 'wipe', { dur: 0.6, ease: 'linear' }, {}, typed, { amount: false, inline: true, typing: 'at once' }],
  ['wave', 'Wave', 'letter', 'rise', { dur: 1, ease: 'sine-in-out' }, { share: 0.6 }, early(3, (s, k, a, dx, dy, p) => { s.ey = -0.5 * a * bump(p); })],
  ['scramble', 'Scramble and settle', 'letter', 'fade', { dur: 1, ease: 'linear' }, { share: 0.6 }, early(4, (s, k, a, dx, dy, p) => { s.scramble = p < 1 ? Math.floor(clamp(p, 0, 0.999) * 12) : null; }), { amount: false, inline: true }],
  ['bulge', 'Bulge', 'letter', 'pop', { dur: 0.7, ease: 'quad-out' }, { from: 'centre' }, early(3, (s, k, a, dx, dy, p) => { s.scale = 1 + 0.7 * a * bump(p); }), { group: 'Lens' }],
  ['letters-squash', 'Squash and spring', 'letter', 'squash', { dur: 0.8, ease: 'elastic-out' }, { from: 'centre', share: 0.4 }, early(3, (s, k, a) => { s.scaleY = from(max(0, 1 - 0.7 * a), k); s.scaleX = from(1 + 0.35 * a, k); }), { group: 'Lens' }],
];

/** Two beats a cycle: a quick swing out, then a slow way back. */
function beat(s, f, a) {
  const u = (2 * f) % 1;
  const g = u < 0.12 ? sin(((PI / 2) * u) / 0.12) : ((1 - u) / 0.88) ** 2;
  s.rotate = 10 * a * (f < 0.5 ? 1 : -1) * g;
  s.scale = 1 + 0.03 * a * g;
}

const T = 2 * PI;
// prettier-ignore
const LOOPS = [
  ['nod', 'Nod', 0.5, (s, f, a) => { s.rotate = 5 * a * sin(T * f); }],
  ['sway', 'Sway', 0.4, (s, f, a) => { s.x = 0.04 * a * sin(T * f); s.rotate = 2 * a * sin(T * f); }],
  ['bob', 'Bob', 0.6, (s, f, a) => { s.y = 0.06 * a * sin(T * f); }],
  ['float', 'Float', 0.2, (s, f, a) => { s.x = 0.03 * a * sin(T * f); s.y = 0.05 * a * sin(2 * T * f); s.rotate = 1.5 * a * sin(T * f + 1); }],
  ['pulse', 'Pulse', 1, (s, f, a) => { s.scale = 1 + 0.06 * a * (0.5 - 0.5 * cos(T * f)); }],
  ['beat', 'Beat', 1.1, beat],
  ['vibrate', 'Vibrate', 14, (s, f, a) => { s.x = 0.025 * a * sin(T * f); if (a) s.ghosts = { n: 7, spread: 0.1 * abs(a), opacity: 0.55 }; }],
  ['wiggle', 'Wiggle', 0.5, (s, f, a) => { s.x = 0.02 * a * (sin(T * f) + 0.5 * sin(3 * T * f + 1)); s.y = 0.02 * a * (sin(2 * T * f + 2) + 0.4 * sin(5 * T * f)); s.rotate = 2 * a * sin(2 * T * f + 0.5); }],
  ['slow-spin', 'Slow spin', 0.1, (s, f, a) => { s.rotate = (a < 0 ? -360 : 360) * f; }],
  ['blink', 'Blink', 1, (s, f, a) => { s.opacity = f >= 0.5 && f < 0.62 ? 1 - min(1, a) : 1; }],
];

const IN_OUT = {
  sides: ['in', 'out'],
  text: false,
  dirs: false,
  amount: true,
  defaults: { dur: 0.5, ease: 'cubic-out', amount: 1 },
};

export const PRESET_TABLE = [
  ...BLOCKS.map(([id, label, group, defaults, rule, more]) => ({
    id,
    label,
    group,
    ...IN_OUT,
    defaults: { ...IN_OUT.defaults, ...defaults },
    ...more,
    rule,
  })),
  ...TEXTS.map(([id, label, unit, fallback, defaults, stagger, rule, more]) => ({
    id,
    label,
    group: 'Text',
    ...IN_OUT,
    text: true,
    fallback,
    defaults: { ...IN_OUT.defaults, ...defaults },
    stagger: { unit, gap: null, share: 0.5, from: 'start', ...stagger },
    ...more,
    rule,
  })),
  ...LOOPS.map(([id, label, speed, rule]) => ({
    id,
    label,
    group: 'Loop',
    sides: ['loop'],
    text: false,
    dirs: false,
    amount: true,
    defaults: { speed, amount: 1, ease: 'linear' },
    rule,
  })),
];

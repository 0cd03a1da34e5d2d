// Motion: how an item comes in, goes out and moves in place between. Presets, their eases, the
// sides that an item stores, and what the item looks like at any moment.

import { num } from './draw/markup.js';
import { clamp, isPlain, roundMs, roundTo } from './model/numbers.js';
import { titleAnimIn, titleAnimOut } from './model/titles.js';
import { CLOSEST, bezierValue } from './motion/bezier.js';
import { PRESET_TABLE, VECTORS } from './motion/preset-table.js';

export { boxesOf, inReadingOrder, textDirection, wholeBoxesOf } from './motion/reading-order.js';

export const DUR_MIN = 0.05;
export const DUR_MAX = 5;
export const DUR_DEFAULT = 0.5;
export const LOOP_SPEED_MIN = 0.05; // cycles per second
export const LOOP_SPEED_MAX = 20;
export const LOOP_RAMP = 0.2; // seconds over which a loop grows from nothing and fades again
export const AMOUNT_MAX = 2;
export const STAGGER_GAP_MAX = 1;
export const SIDES = ['in', 'out', 'loop'];
export const DIRS = ['left', 'right', 'top', 'bottom'];
export const STAGGER_UNITS = ['letter', 'word', 'line'];
export const STAGGER_FROM = ['start', 'end', 'centre'];

const r4 = (v) => roundTo(v, 4);
const { sin, cos, PI, min, max, abs } = Math;

// ---------------------------------------------------------------- Eases

const S = 1.70158; // how far "Overshoot" swings back
const FAMILIES = [
  ['sine', 'Sine', (p) => 1 - cos((PI * p) / 2)],
  ['quad', 'Quad', (p) => p * p],
  ['cubic', 'Cubic', (p) => p ** 3],
  ['quart', 'Quart', (p) => p ** 4],
  ['quint', 'Quint', (p) => p ** 5],
  ['expo', 'Expo', (p) => (p <= 0 ? 0 : 2 ** (10 * (p - 1)))],
  ['back', 'Overshoot', (p) => p * p * ((S + 1) * p - S)],
];

/** A fall, then three smaller bounces, each a parabola that touches 1. */
function bounce(p) {
  const k = 7.5625;
  if (p < 1 / 2.75) return k * p * p;
  if (p < 2 / 2.75) return k * (p - 1.5 / 2.75) ** 2 + 0.75;
  if (p < 2.5 / 2.75) return k * (p - 2.25 / 2.75) ** 2 + 0.9375;
  return k * (p - 2.625 / 2.75) ** 2 + 0.984375;
}

const elastic = (p) => 2 ** (-10 * p) * sin(((10 * p - 0.75) * 2 * PI) / 3) + 1;

const linear = (p) => p;
const CURVES = new Map([
  ['linear', linear],
  ...FAMILIES.flatMap(([id, , f]) => [
    [`${id}-in`, f],
    [`${id}-out`, (p) => 1 - f(1 - p)],
    [`${id}-in-out`, (p) => (p < 0.5 ? f(2 * p) / 2 : 1 - f(2 * (1 - p)) / 2)],
  ]),
  ['elastic-out', elastic],
  ['bounce-out', bounce],
]);

/** "custom" stands for a curve of its own: {bezier: [x1, y1, x2, y2]}. */
export const EASES = [
  { id: 'linear', label: 'Linear', group: 'Basic' },
  ...FAMILIES.flatMap(([id, label]) => [
    { id: `${id}-in`, label: `${label} in`, group: label },
    { id: `${id}-out`, label: `${label} out`, group: label },
    { id: `${id}-in-out`, label: `${label} in and out`, group: label },
  ]),
  { id: 'elastic-out', label: 'Elastic', group: 'Springy' },
  { id: 'bounce-out', label: 'Bounce', group: 'Springy' },
  { id: 'custom', label: 'Custom curve', group: 'Custom' },
];

/** A curve of its own with clean numbers; null when one is out of range. */
export function cleanBezier(spec) {
  const b = isPlain(spec) ? spec.bezier : null;
  if (!Array.isArray(b) || b.length !== 4 || !b.every(Number.isFinite)) return null;
  if (b[0] < 0 || b[0] > 1 || b[2] < 0 || b[2] > 1) return null;
  if (b[1] < -1 || b[1] > 2 || b[3] < -1 || b[3] > 2) return null;
  return { bezier: b.map(r4) };
}

export function easeValid(spec) {
  return typeof spec === 'string' ? CURVES.has(spec) : cleanBezier(spec) !== null;
}

/** The eased value of a progress: exactly 0 at 0 and 1 at 1 for every ease. */
export function easeValue(spec, progress) {
  const p = Number.isFinite(progress) ? clamp(progress, 0, 1) : 0;
  if (p === 0 || p === 1) return p;
  if (typeof spec === 'string') return (CURVES.get(spec) ?? linear)(p);
  const curve = cleanBezier(spec);
  return curve ? bezierValue(curve.bezier, p) : p;
}

/** Points of the curve, for drawing it. */
export function easePoints(spec, n = 48) {
  const count = max(2, Math.round(n) || 0);
  return Array.from({ length: count }, (_, i) => {
    const x = i / (count - 1);
    return { x, y: easeValue(spec, x) };
  });
}

/** The closest cubic Bézier of an ease, where the curve editor begins; null when none is close. */
export function easeBezier(id) {
  if (typeof id !== 'string') return cleanBezier(id)?.bezier ?? null;
  if (id === 'linear' || id === 'custom') return [0, 0, 1, 1];
  return Object.hasOwn(CLOSEST, id) ? [...CLOSEST[id]] : null;
}

/** The ease for the other side: what slows down on arriving speeds up on leaving. */
export function mirrorEase(id) {
  if (typeof id !== 'string' || id.endsWith('-in-out')) return id;
  if (id === 'elastic-out' || id === 'bounce-out') return 'back-in';
  if (id.endsWith('-out')) return `${id.slice(0, -4)}-in`;
  return id.endsWith('-in') ? `${id.slice(0, -3)}-out` : id;
}

// ---------------------------------------------------------------- Presets

/**
 * What an item looks like. x and y are parts of its own size, ex and ey em, fx and fy parts of the
 * picture; angles are degrees, blur is pixels at 1080p.
 */
export const NEUTRAL = Object.freeze({
  opacity: 1,
  x: 0,
  y: 0,
  ex: 0,
  ey: 0,
  fx: 0,
  fy: 0,
  scale: 1,
  scaleX: 1,
  scaleY: 1,
  rotate: 0,
  rotateX: 0,
  rotateY: 0,
  skew: 0,
  blur: 0,
  clip: null,
  ghosts: null,
});

export const PRESET_GROUPS = [
  'Basic',
  'Slide',
  'Scale',
  'Rotate',
  'Wipe',
  'Blur',
  'Bounce',
  'Text',
  'Lens',
  'Loop',
];

export const PRESETS = PRESET_TABLE;

const BY_ID = new Map(PRESETS.map((preset) => [preset.id, preset]));

export function presetById(id) {
  return BY_ID.get(id) ?? null;
}

const isLoop = (preset) => preset.sides[0] === 'loop';

/** What the rule of an in or out preset gives at progress p, for unit i of n. */
function ruleState(preset, p, opts, i = 0, n = 1) {
  const s = { ...NEUTRAL };
  if (p === 1 || (p > 1 && preset.group === 'Wipe')) return s;
  const a = Number.isFinite(opts?.amount) ? clamp(opts.amount, -AMOUNT_MAX, AMOUNT_MAX) : 1;
  const [dx, dy] = VECTORS.get(opts?.dir) ?? VECTORS.get('left');
  preset.rule(s, 1 - p, a, dx, dy, p, i, n);
  s.opacity = clamp(s.opacity, 0, 1);
  s.blur = max(0, s.blur);
  return s;
}

/**
 * The look of a preset at eased progress p: 0 is fully out, 1 at rest; of a loop, p is the phase of
 * its cycle. `opts` holds `dir` and `amount`.
 */
export function presetState(id, side, p, opts) {
  const preset = presetById(id);
  if (!preset) return { ...NEUTRAL };
  if (isLoop(preset)) {
    const s = { ...NEUTRAL };
    const amount = Number.isFinite(opts?.amount) ? clamp(opts.amount, -AMOUNT_MAX, AMOUNT_MAX) : 1;
    preset.rule(s, p >= 0 && p <= 1 ? p : ((p % 1) + 1) % 1 || 0, amount);
    return s;
  }
  if (side === 'loop') return { ...NEUTRAL };
  if (!preset.text) return ruleState(preset, p, opts);
  const { stagger } = preset;
  return { ...NEUTRAL, letter: { unit: stagger.unit, stagger, state: ruleState(preset, p, opts) } };
}

/** A side with every field filled, as a click on the preset's card sets it. */
export function presetDefaults(id, side) {
  const preset = presetById(id);
  if (!preset) return null;
  if (isLoop(preset)) return { id, ...preset.defaults };
  const out = side === 'out';
  const { dur, ease, amount } = preset.defaults;
  const full = { id, dur, ease: out ? mirrorEase(ease) : ease, amount };
  if (preset.dirs) full.dir = 'left';
  if (preset.text) {
    const { unit, gap, from: first } = preset.stagger;
    full.stagger = { unit, gap, from: out && preset.typing ? 'end' : first };
  }
  return full;
}

// ---------------------------------------------------------------- What an item stores

const inRange = (v, lo, hi) => (Number.isFinite(v) ? r4(clamp(v, lo, hi)) : undefined);
const oneOf = (v, list) => (list.includes(v) ? v : undefined);

/** Only the fields that have a value. */
function given(fields) {
  return Object.fromEntries(Object.entries(fields).filter(([, v]) => v !== undefined));
}

/** A side as it is stored: valid fields only, no defaults added; null when it is none. */
export function cleanMotionSide(m, side) {
  const preset = isPlain(m) ? presetById(m.id) : null;
  if (!preset?.sides.includes(side)) return null;
  const ease = typeof m.ease === 'string' ? oneOf(m.ease, [...CURVES.keys()]) : cleanBezier(m.ease);
  const shared = { id: m.id, ease: ease ?? undefined };
  if (side === 'loop') {
    const speed = inRange(m.speed, LOOP_SPEED_MIN, LOOP_SPEED_MAX);
    return given({ ...shared, speed, amount: inRange(m.amount, -AMOUNT_MAX, AMOUNT_MAX) });
  }
  return given({
    ...shared,
    dur: inRange(m.dur, DUR_MIN, DUR_MAX),
    dir: preset.dirs ? oneOf(m.dir, DIRS) : undefined,
    amount: inRange(m.amount, 0, AMOUNT_MAX),
    stagger: preset.text ? cleanStagger(m.stagger) : undefined,
  });
}

function cleanStagger(value) {
  const s = typeof value === 'number' ? { gap: value } : isPlain(value) ? value : {};
  const clean = given({
    unit: oneOf(s.unit, STAGGER_UNITS),
    gap: inRange(s.gap, 0, STAGGER_GAP_MAX),
    from: oneOf(s.from, STAGGER_FROM),
  });
  return Object.keys(clean).length ? clean : undefined;
}

/** The valid sides of an item's `motion`, or null when none is left. */
export function cleanMotion(m) {
  if (!isPlain(m)) return null;
  const clean = given(
    Object.fromEntries(SIDES.map((side) => [side, cleanMotionSide(m[side], side) ?? undefined])),
  );
  return Object.keys(clean).length ? clean : null;
}

export function hasMotion(item) {
  return cleanMotion(item?.motion) !== null;
}

// ---------------------------------------------------------------- A title's older animations

/** The Motion that looks like a title's old animation. */
export function titleAnimToMotion(t) {
  const len = t.duration > 0 ? t.duration : 3;
  const { type: anim, dir } = titleAnimIn(t);
  const { type: animOut, dir: dirOut } = titleAnimOut(t);
  const inD = min(0.55, 0.4 * len);
  const outD = min(0.25, 0.2 * len);
  const words = String(t.text ?? '')
    .split(/[\s]+/u)
    .filter(Boolean);
  const side = (id, dur, ease, more) => {
    return { id, dur: roundMs(clamp(dur, DUR_MIN, DUR_MAX)), ease, amount: 1, ...more };
  };
  const sides = { in: null, out: null };
  if (anim === 'rise') {
    const gap = min(0.07, inD / max(1, words.length));
    const stagger = { unit: 'word', gap, from: 'start' };
    const dur = inD + gap * max(0, words.length - 1);
    sides.in = side('words-rise', dur, 'expo-out', { stagger });
  } else if (anim === 'pop') sides.in = side('pop', inD, 'back-out');
  else if (anim === 'typewriter') {
    const n = max(
      1,
      words.reduce((sum, word) => sum + [...word].length, 0),
    );
    const step = min(0.05, max(0.01, (0.5 * len) / n));
    const stagger = { unit: 'letter', gap: null, from: 'start' };
    sides.in = side('type-on', step * n, 'linear', { stagger });
  } else if (anim === 'slide') sides.in = side('slide-blur', inD, 'quint-out', { dir });
  else if (anim === 'fade') sides.in = side('fade', min(0.4, inD), 'quad-out');

  if (animOut === 'fade') sides.out = side('focus', outD, 'cubic-in', { amount: 0.5 });
  else if (animOut === 'pop') sides.out = side('pop', outD, 'back-in');
  else if (animOut === 'slide') {
    sides.out = side('slide-blur', min(0.45, 0.3 * len), 'quart-in', { dir: dirOut });
  }
  return sides;
}

// ---------------------------------------------------------------- What an item looks like at a time

const isTitle = (item) => typeof item?.text === 'string' && !item.kind && !item.def;

function fullSide(stored, side) {
  const clean = cleanMotionSide(stored, side);
  if (!clean) return null;
  const full = { ...presetDefaults(clean.id, side), ...clean };
  if (full.stagger) full.stagger = { ...presetDefaults(clean.id, side).stagger, ...clean.stagger };
  return full;
}

/** The full sides of an item, null where it has none; a title's old animation counts. */
export function motionOf(item) {
  const mo = Object.fromEntries(SIDES.map((side) => [side, fullSide(item?.motion?.[side], side)]));
  if (!isTitle(item) || (mo.in && mo.out)) return mo;
  const old = titleAnimToMotion(item);
  return { ...mo, in: mo.in ?? old.in, out: mo.out ?? old.out };
}

/** How long the sides really run in an item of that length, and when the loop does. */
export function motionTimes(mo, len) {
  const length = max(0, len);
  let inD = mo.in?.dur ?? 0;
  let outD = mo.out?.dur ?? 0;
  if (inD + outD > length) {
    const k = length / (inD + outD);
    inD *= k;
    outD *= k;
  }
  return { inD, outD, loopFrom: inD, loopTo: length - outD };
}

const sideProgress = (side, which, r) => {
  const eased = easeValue(side.ease, r);
  return which === 'out' ? 1 - eased : eased;
};

/** The states of a text preset's n units at the side's raw progress r; `dur` is its real length. */
export function unitStates(side, which, r, n, dur) {
  const preset = presetById(side?.id);
  if (!preset?.text || !(n > 0)) return [];
  const order = { start: (i) => i, end: (i) => n - 1 - i, centre: (i) => abs(i - (n - 1) / 2) };
  const states = [];
  if (preset.typing) return typedStates(preset, side, which, r, n);
  const start = side.stagger?.from ?? preset.stagger.from;
  const orderOf = order[start] ?? order.start;
  const last = start === 'centre' ? (n - 1) / 2 : n - 1;
  const length = max(0, dur || 0);
  const alone = n === 1 || length === 0;
  let gap = side.stagger?.gap;
  if (!Number.isFinite(gap)) gap = alone ? 0 : ((preset.stagger.share ?? 0.5) * length) / last;
  if (!alone && gap * last > 0.7 * length) gap = (0.7 * length) / last;
  const span = length - gap * last;
  for (let i = 0; i < n; i++) {
    const since = r * length - gap * orderOf(i);
    const raw = alone ? r : span > 0 ? clamp(since / span, 0, 1) : since >= 0 ? 1 : 0;
    states.push(ruleState(preset, sideProgress(side, which, raw), side, i, n));
  }
  return states;
}

function typedStates(preset, side, which, r, n) {
  const fromEnd = (side.stagger?.from ?? (which === 'out' ? 'end' : 'start')) === 'end';
  const k = easeValue(side.ease, r) * n;
  const states = [];
  let caret = -1;
  for (let i = 0; i < n; i++) {
    const j = fromEnd ? n - 1 - i : i;
    let shown = which === 'out' ? k <= j : k > j || r >= 1;
    if (which !== 'out' && preset.typing === 'at once') shown ||= k >= j - 1e-9;
    if (shown) caret = i;
    states.push({ ...NEUTRAL, opacity: shown ? 1 : 0 });
  }
  if (preset.typing === 'caret' && r > 0 && r < 1 && caret >= 0) states[caret].caret = true;
  return states;
}

/**
 * An item's state at timeline time t, and what is moving. `opts.motion` are its full sides, which
 * whoever asks for every frame works out once; `opts.text` says whether it can split into units.
 */
export function motionStateAt(item, t, opts = {}) {
  const result = { state: { ...NEUTRAL }, in: null, out: null, loop: null, units: null };
  const mo = opts.motion ?? motionOf(item);
  const len = max(0, item.duration || 0);
  const local = t - (item.start || 0);
  if (!(local >= 0 && local <= len)) return result;
  const { inD, outD, loopFrom, loopTo } = motionTimes(mo, len);

  const which =
    mo.in && inD > 0 && local < inD ? 'in' : mo.out && outD > 0 && local > len - outD ? 'out' : '';
  if (which) {
    const spec = mo[which];
    const dur = which === 'in' ? inD : outD;
    const raw = which === 'in' ? local / inD : (local - (len - outD)) / outD;
    const p = sideProgress(spec, which, raw);
    result[which] = { raw, p };
    const preset = presetById(spec.id);
    if (preset.text && (opts.text ?? isTitle(item))) result.units = { side: which, spec, raw, dur };
    else result.state = presetState(preset.fallback ?? spec.id, which, p, spec);
  } else if (mo.loop && loopTo > loopFrom) {
    const lt = local - loopFrom;
    const env = max(0, min(1, lt / LOOP_RAMP, (loopTo - loopFrom - lt) / LOOP_RAMP));
    const phase = easeValue(mo.loop.ease, (lt * mo.loop.speed) % 1);
    result.loop = { phase, env };
    result.state = mixState(presetState(mo.loop.id, 'loop', phase, mo.loop), env);
  }
  return result;
}

const NUMBERS = Object.keys(NEUTRAL).filter((key) => typeof NEUTRAL[key] === 'number');

/** A state only k of the way from rest. */
export function mixState(s, k) {
  if (k >= 1) return s;
  const mixed = { ...NEUTRAL };
  for (const key of NUMBERS) mixed[key] = NEUTRAL[key] + (s[key] - NEUTRAL[key]) * k;
  if (s.ghosts && k > 0) mixed.ghosts = { ...s.ghosts, opacity: s.ghosts.opacity * k };
  return mixed;
}

export function isNeutral(s) {
  if (s.clip || s.ghosts || s.caret || Number.isInteger(s.scramble)) return false;
  return NUMBERS.every((key) => s[key] === NEUTRAL[key]);
}

// ---------------------------------------------------------------- Letters

// Arabic, Syriac, Indic scripts, Thai, Lao, Myanmar, Khmer and their presentation forms.
const JOINED =
  '\\u0600-\\u0dff\\u0e00-\\u0eff\\u1000-\\u109f\\u1780-\\u17ff\\ua8e0-\\ua8ff\\ufb50-\\ufeff';

/** Matches a script whose letters join: such letters are never moved one by one. */
export const JOINED_SCRIPT = new RegExp(`[${JOINED}]`, 'u');

const segmenter = globalThis.Intl?.Segmenter ? new Intl.Segmenter() : null;

// For engines without a segmenter: signs that belong to the one before them.
const JOINS_ON = /^[\p{M}\u200d\ufe00-\ufe0f\u{1f3fb}-\u{1f3ff}\u{e0020}-\u{e007f}]/u;
const FLAG_HALF = /^[\u{1f1e6}-\u{1f1ff}]$/u;

/** The characters of a text put together sign by sign, as `graphemes` does without a segmenter. */
export function joinedSigns(text) {
  const letters = [];
  for (const sign of text) {
    const last = letters.at(-1) ?? '';
    const joins =
      JOINS_ON.test(sign) ||
      last.endsWith('\u200d') ||
      (FLAG_HALF.test(sign) && FLAG_HALF.test(last)) ||
      (sign === '\n' && last === '\r');
    if (joins && last) letters[letters.length - 1] += sign;
    else letters.push(sign);
  }
  return letters;
}

/** The characters of a word as people see them. */
export function graphemes(word) {
  return segmenter ? Array.from(segmenter.segment(word), (s) => s.segment) : joinedSigns(word);
}

const GLYPHS = 'ABCDEFGHJKLMNPQRSTUVWXYZ0123456789#%&*+?';

/** What scrambling letter i shows at a step. The products are floating-point ones on purpose. */
export function scrambleGlyph(i, step) {
  const h = (i * 374761393 + step * 668265263) >>> 0;
  return GLYPHS[(((h ^ (h >>> 13)) * 1274126177) >>> 0) % GLYPHS.length];
}

// ---------------------------------------------------------------- CSS

const n4 = (v) => num(v, 4);

/** A length of several units: [value, unit] pairs, those of value 0 left out. */
function sum(parts) {
  const written = parts.filter(([v]) => v).map(([v, unit]) => n4(v) + unit);
  if (!written.length) return '0px';
  return written.length === 1 ? written[0] : `calc(${written.join(' + ')})`;
}

function translation(own, em, frame, size, emPx, framePx) {
  return sum([
    size ? [own * size, 'px'] : [own * 100, '%'],
    emPx ? [em * emPx, 'px'] : [em, 'em'],
    framePx ? [frame * framePx, 'px'] : size ? [frame * 3 * size, 'px'] : [frame * 300, '%'],
  ]);
}

/**
 * The CSS of a state: {opacity, transform, clipPath, filter}, "" meaning nothing. `ctx` may give the
 * item's size w and h, `em`, frameW and frameH, `perspective`, `blurScale` and `box`, the item's
 * rectangle inside the element that the clip goes on (all px).
 */
export function stateCss(s, ctx = {}) {
  const { w, h, frameW, frameH, box } = ctx;
  const em = ctx.em ?? (w && h ? h : 0);
  const transform = [];
  if (s.x || s.y || s.ex || s.ey || s.fx || s.fy) {
    const x = translation(s.x, s.ex, s.fx, w, em, frameW);
    const y = translation(s.y, s.ey, s.fy, h, em, frameH);
    transform.push(`translate(${x}, ${y})`);
  }
  if (s.rotateX || s.rotateY) {
    const depth = w && h ? 3 * max(w, h) : (ctx.perspective ?? 600);
    transform.push(`perspective(${n4(depth)}px)`);
    if (s.rotateX) transform.push(`rotateX(${n4(s.rotateX)}deg)`);
    if (s.rotateY) transform.push(`rotateY(${n4(s.rotateY)}deg)`);
  }
  if (s.rotate) transform.push(`rotate(${n4(s.rotate)}deg)`);
  if (s.skew) transform.push(`skewX(${n4(s.skew)}deg)`);
  const sx = s.scale * s.scaleX;
  const sy = s.scale * s.scaleY;
  if (sx !== 1 || sy !== 1)
    transform.push(sx === sy ? `scale(${n4(sx)})` : `scale(${n4(sx)}, ${n4(sy)})`);
  const blur = s.blur * (ctx.blurScale ?? 1);
  return {
    opacity: s.opacity === 1 ? '' : n4(clamp(s.opacity, 0, 1)),
    transform: transform.join(' '),
    clipPath: s.clip ? clipCss(s.clip, box) : '',
    filter: blur > 0.001 ? `blur(${n4(blur)}px)` : '',
  };
}

function clipCss(clip, box) {
  if (clip.circle !== undefined) {
    const r = max(0, clip.circle);
    if (!box) return `circle(${n4(r * 70.72)}% at 50% 50%)`;
    const at = `${n4(box.x + box.w / 2)}px ${n4(box.y + box.h / 2)}px`;
    return `circle(${n4((r * Math.hypot(box.w, box.h)) / 2)}px at ${at})`;
  }
  if (clip.bands) {
    const { n, f, axis } = clip.bands;
    const point = (along, across) => {
      const [x, y] = axis === 'x' ? [along, across] : [across, along];
      if (!box) return `${n4(x * 100)}% ${n4(y * 100)}%`;
      return `${n4(box.x + x * box.w)}px ${n4(box.y + y * box.h)}px`;
    };
    const points = Array.from({ length: n }, (_, i) => {
      const a = i / n;
      const b = a + f / n;
      return [point(a, 0), point(b, 0), point(b, 1), point(a, 1), point(a, 0)];
    });
    return `polygon(evenodd, ${points.flat().join(', ')})`;
  }
  const { t, r, b, l } = clip;
  if (!box) return `inset(${[t, r, b, l].map((v) => `${n4(v * 100)}%`).join(' ')})`;
  const { x, y, w, h, W = x + w, H = y + h } = box;
  const edges = [y + t * h, W - (x + w) + r * w, H - (y + h) + b * h, x + l * w];
  return `inset(${edges.map((v) => `${n4(v)}px`).join(' ')})`;
}

// ---------------------------------------------------------------- Small moving previews

const frameCount = (n) => max(2, Math.round(n) || 30);

function keyframe(state, r, ctx) {
  const css = stateCss(state, ctx);
  return {
    opacity: css.opacity || '1',
    transform: css.transform || 'none',
    clipPath: css.clipPath || 'none',
    filter: css.filter || 'none',
    offset: r4(r),
  };
}

/** Keyframes of a preset for an animation of the page itself. */
export function previewKeyframes(id, side, opts = {}, n = 30) {
  const count = frameCount(n);
  const ease = opts.ease ?? presetDefaults(id, side)?.ease ?? 'linear';
  return Array.from({ length: count }, (_, i) => {
    const r = i / (count - 1);
    return keyframe(presetState(id, side, sideProgress({ ease }, side, r), opts), r, opts);
  });
}

/** The same for each of `count` units of a text preset: one list of keyframes a unit. */
export function previewUnits(id, side, opts = {}, count, n = 30) {
  if (!presetById(id)?.text) return [];
  const which = side === 'out' ? 'out' : 'in';
  const spec = fullSide({ ...opts, id }, which);
  if (opts.ease) spec.ease = opts.ease;
  const frames = frameCount(n);
  const units = Array.from({ length: count }, () => []);
  for (let f = 0; f < frames; f++) {
    const r = f / (frames - 1);
    const states = unitStates(spec, which, r, count, spec.dur || 1);
    states.forEach((state, i) => units[i].push(keyframe(state, r, {})));
  }
  return units;
}

// Colour grades, look-file settings and the names of prepared copies: what a project stores.

import { DENOISE_LEVELS } from './model/catalog.js';
import { clampNum, isPlain, roundTo } from './model/numbers.js';

/** A grade's plain numbers, each from -1 to 1. */
export const GRADE_FIELDS = [
  ['exposure', 'Exposure'],
  ['contrast', 'Contrast'],
  ['highlights', 'Highlights'],
  ['shadows', 'Shadows'],
  ['vibrance', 'Vibrance'],
  ['saturation', 'Saturation'],
  ['temperature', 'Temperature'],
  ['tint', 'Tint'],
].map(([key, label]) => ({ key, label, min: -1, max: 1, step: 0.01 }));

/** A grade's colour washes, each {color, amount}. */
export const GRADE_TINTS = [
  ['shadowsTint', 'Shadows tint'],
  ['midtonesTint', 'Midtones tint'],
  ['highlightsTint', 'Highlights tint'],
].map(([key, label]) => ({ key, label, min: 0, max: 1, step: 0.01 }));

export const VIGNETTE_FIELDS = [
  { key: 'amount', label: 'Amount', min: -1, max: 1, step: 0.01, def: 0 },
  { key: 'size', label: 'Size', min: 0, max: 1, step: 0.01, def: 0.5 },
  { key: 'feather', label: 'Feather', min: 0, max: 1, step: 0.01, def: 0.5 },
];

/** The colour families, round the wheel: `hue` in degrees, `color` of the family's dot. */
export const HSL_BANDS = [
  { key: 'red', label: 'Red', hue: 0, color: '#ff0000' },
  { key: 'orange', label: 'Orange', hue: 30, color: '#ff8000' },
  { key: 'yellow', label: 'Yellow', hue: 60, color: '#ffff00' },
  { key: 'green', label: 'Green', hue: 120, color: '#00ff00' },
  { key: 'aqua', label: 'Aqua', hue: 180, color: '#00ffff' },
  { key: 'blue', label: 'Blue', hue: 240, color: '#0000ff' },
  { key: 'purple', label: 'Purple', hue: 270, color: '#8000ff' },
  { key: 'magenta', label: 'Magenta', hue: 300, color: '#ff00ff' },
];

export const HSL_FIELDS = [
  { key: 'h', label: 'Hue' },
  { key: 's', label: 'Saturation' },
  { key: 'l', label: 'Lightness' },
];

export const CURVE_CHANNELS = [
  { key: 'all', label: 'All', color: '#ffffff' },
  { key: 'r', label: 'Red', color: '#ff4d4d' },
  { key: 'g', label: 'Green', color: '#4dd96b' },
  { key: 'b', label: 'Blue', color: '#4d8dff' },
];

export const CURVE_POINTS_MIN = 2;
export const CURVE_POINTS_MAX = 10;
export const CURVE_GAP = 0.01;

export const LUT_ID_RE = /^[a-z0-9]{1,32}$/;

/** A sentence for the person about a grade that can not be. */
export class GradeError extends Error {}

const isNumber = (v) => typeof v === 'number' && Number.isFinite(v);
const inRange = (v, min, max) => isNumber(v) && v >= min && v <= max;
const hasKey = (list, key) => list.some((entry) => entry.key === key);
const keysOf = (list) => list.map((entry) => entry.key).join(', ');
const filled = (o) => (Object.keys(o).length ? o : null);

// --- Cleaning -----------------------------------------------------------------------------------

function cleanTint(v) {
  const hex = isPlain(v) && /^#?([0-9a-f]{6})$/i.exec(v.color);
  const amount = hex ? roundTo(clampNum(v.amount, 0, 1, 0), 4) : 0;
  return amount > 0 ? { color: `#${hex[1].toLowerCase()}`, amount } : null;
}

export function cleanVignette(v) {
  if (!isPlain(v)) return null;
  const out = {};
  for (const f of VIGNETTE_FIELDS) out[f.key] = roundTo(clampNum(v[f.key], f.min, f.max, f.def), 4);
  return out.amount ? out : null;
}

export function cleanHsl(v) {
  if (!isPlain(v)) return null;
  const out = {};
  for (const band of HSL_BANDS) {
    const own = isPlain(v[band.key]) ? v[band.key] : {};
    const clean = {};
    for (const { key } of HSL_FIELDS) {
      const n = roundTo(clampNum(own[key], -1, 1, 0), 4);
      if (n) clean[key] = n;
    }
    if (filled(clean)) out[band.key] = clean;
  }
  return filled(out);
}

/** One curve as 2 to 10 points from x 0 to x 1, or null for a straight line. */
export function cleanCurve(points) {
  if (!Array.isArray(points)) return null;
  const all = points
    .map((p) => (Array.isArray(p) ? p : [p?.x, p?.y]))
    .map(([x, y]) => [clampNum(x, 0, 1, null), clampNum(y, 0, 1, null)])
    .filter(([x, y]) => x !== null && y !== null)
    .map(([x, y]) => [roundTo(x, 4), roundTo(y, 4)])
    .sort((a, b) => a[0] - b[0]);
  const near = (a, b) => b - a < CURVE_GAP - 1e-9;
  let out = [];
  for (const p of all) if (!out.length || !near(out.at(-1)[0], p[0])) out.push(p);
  if (!out.length) return null;
  if (near(0, out[0][0])) out[0] = [0, out[0][1]];
  else out.unshift([0, 0]);
  if (1 - out.at(-1)[0] <= CURVE_GAP + 1e-9) out[out.length - 1] = [1, out.at(-1)[1]];
  else out.push([1, 1]);
  if (out.length > CURVE_POINTS_MAX) out = [...out.slice(0, CURVE_POINTS_MAX - 1), out.at(-1)];
  return out.every(([x, y]) => x === y) ? null : out;
}

export function cleanCurves(v) {
  if (!isPlain(v)) return null;
  const out = {};
  for (const { key } of CURVE_CHANNELS) {
    const curve = cleanCurve(v[key]);
    if (curve) out[key] = curve;
  }
  return filled(out);
}

const EXTRA = { vignette: cleanVignette, hsl: cleanHsl, curves: cleanCurves };
const SETTINGS = new Set([
  ...GRADE_FIELDS.map((f) => f.key),
  ...GRADE_TINTS.map((f) => f.key),
  ...Object.keys(EXTRA),
]);

/**
 * A grade in its clean form: only what changes something. {} is a grade of its own that changes
 * nothing; null when `g` is no grade at all.
 */
export function cleanGrade(g) {
  if (!isPlain(g)) return null;
  const out = {};
  for (const { key } of GRADE_FIELDS) {
    const n = roundTo(clampNum(g[key], -1, 1, 0), 4);
    if (n) out[key] = n;
  }
  for (const { key } of GRADE_TINTS) {
    const tint = cleanTint(g[key]);
    if (tint) out[key] = tint;
  }
  for (const [key, clean] of Object.entries(EXTRA)) {
    const value = clean(g[key]);
    if (value) out[key] = value;
  }
  return out;
}

export function gradeIsEmpty(g) {
  const clean = cleanGrade(g);
  return !clean || !filled(clean);
}

/** The grade that an item shows: its own (also an empty one), else the project's. Null for none. */
export function resolveGrade(project, item) {
  const grade = cleanGrade(item?.grade) || cleanGrade((project?.root ?? project)?.look?.grade);
  return grade && filled(grade);
}

/** A grade brought towards "no change": 1 leaves it as it is, 0 takes it away. */
export function scaleGrade(g, strength) {
  const s = clampNum(strength, 0, 1, 1);
  const out = cleanGrade(g);
  if (!out || s === 1) return out;
  for (const { key } of GRADE_FIELDS) if (out[key]) out[key] *= s;
  for (const { key } of GRADE_TINTS) if (out[key]) out[key].amount *= s;
  if (out.vignette) out.vignette.amount *= s;
  for (const band of Object.values(out.hsl || {})) for (const key in band) band[key] *= s;
  for (const key in out.curves || {})
    out.curves[key] = out.curves[key].map(([x, y]) => [x, x + (y - x) * s]);
  return cleanGrade(out);
}

// --- Changing and checking ----------------------------------------------------------------------

const NOT_HSL = 'Grade hsl must be an object of colour families.';
const NOT_CURVES = 'Grade curves must be {all, r, g, b}.';
const NOT_VIGNETTE = 'Grade vignette must be {amount, size, feather}.';
const noSetting = (key) => `A grade has no setting "${key}".`;

// Puts the members of `patch` over those of `old`; null and missing ones are taken away.
function merge(old, patch, each = (was, now) => now) {
  const out = { ...old };
  for (const [key, value] of Object.entries(patch)) {
    if (value === null || value === undefined) delete out[key];
    else out[key] = each(out[key], value, key);
  }
  return out;
}

const PATCHES = {
  vignette(was, now) {
    if (!isPlain(now)) throw new GradeError(NOT_VIGNETTE);
    return merge(was, now);
  },
  hsl(was, now) {
    if (!isPlain(now)) throw new GradeError(NOT_HSL);
    return merge(was, now, (band, change, key) => {
      if (!hasKey(HSL_BANDS, key)) throw new GradeError(`Grade hsl has no colour "${key}".`);
      if (!isPlain(change)) throw new GradeError(`Grade hsl ${key} must be {h, s, l}.`);
      return merge(band, change);
    });
  },
  curves(was, now) {
    if (!isPlain(now)) throw new GradeError(NOT_CURVES);
    return merge(was, now, (curve, change, key) => {
      if (!hasKey(CURVE_CHANNELS, key))
        throw new GradeError(`Grade curves has no channel "${key}".`);
      return change;
    });
  },
};

/**
 * The grade `g` changed by `patch`; null takes a setting away. Tints, vignette, colour families
 * and curves merge by member. Throws a GradeError with a sentence for what a grade can not hold.
 */
export function patchGrade(g, patch) {
  for (const key of Object.keys(patch || {}))
    if (!SETTINGS.has(key)) throw new GradeError(noSetting(key));
  const next = merge(cleanGrade(g) || {}, patch || {}, (was, now, key) => {
    if (Object.hasOwn(PATCHES, key)) return PATCHES[key](was, now);
    if (hasKey(GRADE_TINTS, key)) {
      if (!isPlain(now))
        throw new GradeError(`Grade ${key} must be {color: "#rrggbb", amount 0..1}.`);
      return { color: '#ffffff', amount: 0, ...was, ...now };
    }
    if (clampNum(now, -1, 1, null) === null)
      throw new GradeError(`Grade ${key} must be a number from -1 to 1.`);
    return now;
  });
  return cleanGrade(next);
}

const CHECKS = {
  vignette(v) {
    if (!isPlain(v)) return NOT_VIGNETTE;
    const bad = VIGNETTE_FIELDS.find(
      (f) => v[f.key] !== undefined && !inRange(v[f.key], f.min, f.max),
    );
    return bad ? `Grade vignette ${bad.key} must be a number from ${bad.min} to ${bad.max}.` : null;
  },
  hsl(v) {
    if (!isPlain(v)) return NOT_HSL;
    for (const [name, band] of Object.entries(v)) {
      if (!hasKey(HSL_BANDS, name))
        return `Grade hsl has no colour "${name}". Colours: ${keysOf(HSL_BANDS)}.`;
      if (!isPlain(band)) return `Grade hsl ${name} must be {h, s, l}.`;
      for (const [key, n] of Object.entries(band))
        if (!hasKey(HSL_FIELDS, key) || !inRange(n, -1, 1))
          return `Grade hsl ${name} must be {h, s, l}, each a number from -1 to 1.`;
    }
    return null;
  },
  curves(v) {
    if (!isPlain(v)) return NOT_CURVES;
    for (const [name, points] of Object.entries(v)) {
      if (!hasKey(CURVE_CHANNELS, name))
        return `Grade curves has no channel "${name}". Channels: ${keysOf(CURVE_CHANNELS)}.`;
      const count = Array.isArray(points) ? points.length : 0;
      if (count < CURVE_POINTS_MIN || count > CURVE_POINTS_MAX)
        return `Grade curve ${name} must be a list of ${CURVE_POINTS_MIN} to ${CURVE_POINTS_MAX} points [x, y].`;
      if (
        !points.every((p) => Array.isArray(p) && p.length === 2 && p.every((n) => inRange(n, 0, 1)))
      )
        return `Grade curve ${name}: every point is [x, y], both from 0 to 1.`;
      if (points.some((p, i) => i && p[0] <= points[i - 1][0]))
        return `Grade curve ${name}: x must rise from point to point.`;
    }
    return null;
  },
};

/** What is wrong with a stored vignette, hsl or curves value, as a sentence; null when nothing. */
export function gradeExtraProblem(key, v) {
  if (!Object.hasOwn(CHECKS, key)) return noSetting(key);
  return v === undefined || v === null ? null : CHECKS[key](v);
}

// --- Curves -------------------------------------------------------------------------------------

// Slopes of a curve that never swings beyond its points.
function curveSlopes(points) {
  const wide = [];
  const chord = [];
  for (let i = 1; i < points.length; i += 1) {
    wide.push(points[i][0] - points[i - 1][0]);
    chord.push((points[i][1] - points[i - 1][1]) / wide[i - 1]);
  }
  return points.map((p, i) => {
    if (i === 0) return chord[0];
    if (i === points.length - 1) return chord[i - 1];
    const [h0, h1, d0, d1] = [wide[i - 1], wide[i], chord[i - 1], chord[i]];
    if (d0 * d1 <= 0) return 0;
    return (3 * (h0 + h1)) / ((2 * h1 + h0) / d0 + (h1 + 2 * h0) / d1);
  });
}

/** A curve as a function of x, for many values at once. No points are a straight line. */
export function curveFunction(points) {
  if (!points) return (x) => Math.min(1, Math.max(0, x));
  const slopes = curveSlopes(points);
  return (value) => {
    const x = Math.min(1, Math.max(0, value));
    let i = 1;
    while (i < points.length - 1 && x > points[i][0]) i += 1;
    const [x0, y0] = points[i - 1];
    const [x1, y1] = points[i];
    const h = x1 - x0;
    const t = (x - x0) / h;
    const u = 1 - t;
    const y =
      y0 * (1 + 2 * t) * u * u +
      y1 * t * t * (3 - 2 * t) +
      h * t * u * (slopes[i - 1] * u - slopes[i] * t);
    return Math.min(1, Math.max(0, y));
  };
}

/** The value of a curve at x. */
export const curveValue = (points, x) => curveFunction(points)(x);

// --- Look files and prepared copies -------------------------------------------------------------

/** A look file's strength in whole tens of per cent; 100 when it is missing. */
export const lutPercent = (strength) => Math.round(clampNum(strength, 0, 1, 1) * 10) * 10;

/** A stored look-file setting in its clean form, or null. {id: "none"} means none at all. */
export function cleanLut(v) {
  if (!isPlain(v) || typeof v.id !== 'string' || !LUT_ID_RE.test(v.id)) return null;
  return v.id === 'none' ? { id: 'none' } : { id: v.id, strength: lutPercent(v.strength) / 100 };
}

/** The look file that an item shows: its own, else the project's. Null for none. */
export function resolveLut(project, item) {
  const main = project?.root ?? project;
  const lut = cleanLut(item?.lut) || cleanLut(main?.look?.lut);
  if (!lut || lut.id === 'none' || !lut.strength) return null;
  return (main.luts || []).some((entry) => entry?.id === lut.id) ? lut : null;
}

/** The tag in the name of a prepared copy, such as "medium.lut-abc-70"; null when none is needed. */
export function preparedTag(denoise, lutId, strength) {
  const parts = [];
  if (DENOISE_LEVELS.includes(denoise)) parts.push(denoise);
  const percent = lutPercent(strength);
  if (typeof lutId === 'string' && LUT_ID_RE.test(lutId) && percent > 0)
    parts.push(`lut-${lutId}-${percent}`);
  return parts.length ? parts.join('.') : null;
}

/** What a tag says: {denoise, lut: {id, percent} or null}; null when it is no tag. */
export function parsePreparedTag(tag) {
  const parts = typeof tag === 'string' ? tag.split('.') : [];
  const denoise = DENOISE_LEVELS.includes(parts[0]) ? parts.shift() : '';
  if (!parts.length) return denoise ? { denoise, lut: null } : null;
  const lut = /^lut-([a-z0-9]{1,32})-([1-9]0|100)$/.exec(parts[0]);
  return parts.length === 1 && lut
    ? { denoise, lut: { id: lut[1], percent: Number(lut[2]) } }
    : null;
}

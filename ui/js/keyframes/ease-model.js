// The rules of a curve that a person draws between two keyframes, and of the list of saved ones. A curve is a
// list of parts [c1x, c1y, c2x, c2y, ex, ey]: two handles and the end, where the next part begins. Every
// function answers a new list. No page needed.
import { EASINGS, easeKey } from '../../stage/keyframes.js';
import { clamp, isPlain, roundTo } from '../../stage/model/numbers.js';

export const MAX_SEGS = 8;
export const MAX_SAVED = 40;
export const NAME_MAX = 40;
export const Y_MIN = -1;
export const Y_MAX = 2;
const X_GAP = 0.001; // the least that a curve takes between two ends
export const POINT_GAP = 0.02; // closer together, points could not be grabbed
export const LIMIT_SENTENCE = `You can keep up to ${MAX_SAVED} curves. Remove one to save a new one.`;
export const FULL_SENTENCE = `A curve can have ${MAX_SEGS - 1} points you add yourself at most. Remove one to add another.`;

const T = 1 / 3;
const BUILTIN = {
  linear: [[T, T, 2 * T, 2 * T, 1, 1]],
  'ease-in': [[T, 0, 2 * T, T, 1, 1]],
  'ease-out': [[T, 2 * T, 2 * T, 1, 1, 1]],
  'ease-in-out': [
    [1 / 6, 0, T, 1 / 6, 0.5, 0.5],
    [2 / 3, 5 / 6, 5 / 6, 1, 1, 1],
  ],
  'cubic-in': [[T, 0, 2 * T, 0, 1, 1]],
  'cubic-out': [[T, 1, 2 * T, 1, 1, 1]],
  'cubic-in-out': [
    [1 / 6, 0, T, 0, 0.5, 0.5],
    [2 / 3, 1, 5 / 6, 1, 1, 1],
  ],
  hold: [
    [0.3327, 0, 0.6653, 0, 0.998, 0],
    [0.9987, T, 0.9993, 2 * T, 1, 1],
  ],
};

// --- Parts ---------------------------------------------------------------------------------------------

const or = (v, usual) => (Number.isFinite(v) ? v : usual);
const r4 = (v) => roundTo(v, 4);
const height = (v, usual) => r4(clamp(or(v, usual), Y_MIN, Y_MAX));

/** The parts as a keyframe takes them unchanged, whatever is given. */
export function clampSegs(segs, gap = X_GAP) {
  if (!Array.isArray(segs) || !segs.length) return clampSegs(BUILTIN.linear);
  const n = Math.min(segs.length, MAX_SEGS);
  let x0 = 0;
  return segs.slice(0, n).map((given, i) => {
    const s = Array.isArray(given) ? given : [];
    const last = i === n - 1;
    const least = x0 + gap;
    const most = Math.max(least, 1 - gap * (n - 1 - i));
    const ex = last ? 1 : r4(clamp(or(s[4], x0 + (1 - x0) / (n - i)), least, most));
    const x = (v, share) => r4(clamp(or(v, x0 + (ex - x0) * share), x0, ex));
    const part = [x(s[0], T), height(s[1], 0), x(s[2], 2 * T), height(s[3], 1), ex, 1];
    if (!last) part[5] = height(s[5], 0.5);
    x0 = ex;
    return part;
  });
}

/** The parts of an ease: an id, or a curve of its own. */
export const segsOf = (ease) => clampSegs(BUILTIN[ease] ?? ease?.segs);
export const linearSegs = () => segsOf('linear');
export const segsKey = (segs) => easeKey({ segs });

/** The points between the parts, the first and the last included. */
export const pointsOf = (segs) => [[0, 0], ...segs.map(([, , , , x, y]) => [x, y])];

const copyOf = (segs) => segs.map((part) => [...part]);

/** Moves handle 1 or 2 of a part. */
export function setHandle(segs, i, which, x, y) {
  const next = copyOf(segs);
  next[i].splice(2 * which - 2, 2, x, y);
  return clampSegs(next);
}

/** Moves an inner point with its two handles. */
export function setPoint(segs, i, x, y, gap = POINT_GAP) {
  const next = copyOf(segs);
  const points = pointsOf(segs);
  const [before, after] = [points[i - 1][0] + gap, points[i + 1][0] - gap];
  const to = [clamp(x, before, Math.max(before, after)), clamp(y, Y_MIN, Y_MAX)];
  const by = [to[0] - points[i][0], to[1] - points[i][1]];
  const [a, b] = [next[i - 1], next[i]];
  a.splice(2, 4, a[2] + by[0], a[3] + by[1], ...to);
  b.splice(0, 2, b[0] + by[0], b[1] + by[1]);
  return clampSegs(next);
}

const mix = (a, b, u) => [a[0] + (b[0] - a[0]) * u, a[1] + (b[1] - a[1]) * u];

/** The part as two, cut at `u` of its way; the shape stays. */
function cutPart(start, [x1, y1, x2, y2, x3, y3], u) {
  const [p1, p2, p3] = [[x1, y1], [x2, y2], [x3, y3]]; // prettier-ignore
  const [a, b, c] = [mix(start, p1, u), mix(p1, p2, u), mix(p2, p3, u)];
  const [d, e] = [mix(a, b, u), mix(b, c, u)];
  const middle = mix(d, e, u);
  return [
    [...a, ...d, ...middle],
    [...e, ...c, ...p3],
  ];
}

/** Puts a point on the line at a time: {segs, index}; null where there is no room for one. */
export function insertPoint(segs, x, gap = POINT_GAP) {
  const points = pointsOf(segs);
  const i = segs.findIndex(([, , , , ex]) => x < ex);
  if (segs.length >= MAX_SEGS || i < 0 || x - points[i][0] < gap || points[i + 1][0] - x < gap)
    return null;
  let [low, high] = [0, 1];
  for (let round = 0; round < 60; round++) {
    const u = (low + high) / 2;
    if (cutPart(points[i], segs[i], u)[0][4] < x) low = u;
    else high = u;
  }
  const parts = cutPart(points[i], segs[i], (low + high) / 2);
  return { segs: clampSegs(segs.toSpliced(i, 1, ...parts)), index: i + 1 };
}

/** Takes an inner point away; its two parts become one that is as close as one can be. */
export function removePoint(segs, i) {
  const points = pointsOf(segs);
  const [a, b] = [segs[i - 1], segs[i]];
  const [start, at, end] = [points[i - 1], points[i], points[i + 1]];
  const before = Math.hypot(at[0] - a[2], at[1] - a[3]);
  const after = Math.hypot(b[0] - at[0], b[1] - at[1]);
  const s = before < 1e-9 && after < 1e-9 ? 0.5 : clamp(before / (before + after), 0.05, 0.95);
  const far = ([x0, y0], x, y, share) => [x0 + (x - x0) / share, y0 + (y - y0) / share];
  const joined = [...far(start, a[0], a[1], s), ...far(end, b[2], b[3], 1 - s), ...end];
  return clampSegs(segs.toSpliced(i - 1, 2, joined));
}

/** The path of the line, through the places that `mapX` and `mapY` give. */
export function segsToPath(segs, mapX, mapY) {
  const at = (x, y) => `${roundTo(mapX(x), 2)} ${roundTo(mapY(y), 2)}`;
  const parts = segs.map(([a, b, c, d, e, f]) => `C${at(a, b)} ${at(c, d)} ${at(e, f)}`);
  return `M${at(0, 0)}${parts.join('')}`;
}

// --- Saved curves: {id, name, segs} ----------------------------------------------------------------------

export const cleanName = (name) =>
  typeof name === 'string' ? name.toWellFormed().replace(/\s+/g, ' ').trim() : '';
const same = (a, b) => a.toLowerCase() === b.toLowerCase();

/** Why a curve can not have a name; empty when it can. `exceptId` is the curve that gets it. */
export function nameProblem(name, list, exceptId) {
  const text = cleanName(name);
  const { length } = [...text];
  if (!text) return 'Type a name for your curve.';
  if (length > NAME_MAX) return `Use ${NAME_MAX} letters or fewer. This name has ${length}.`;
  const taken = list.find((one) => one.id !== exceptId && same(one.name, text));
  return taken ? `You already have a curve called “${taken.name}”. Pick another name.` : '';
}

const usable = (segs) =>
  Array.isArray(segs) &&
  segs.length > 0 &&
  segs.every((s) => Array.isArray(s) && s.length === 6 && s.every(Number.isFinite));

/** What can be used of a stored list. */
export function cleanList(raw) {
  const list = [];
  for (const one of Array.isArray(raw) ? raw.slice(0, MAX_SAVED) : []) {
    if (!isPlain(one) || typeof one.id !== 'string' || !one.id || !usable(one.segs)) continue;
    if (list.some(({ id }) => id === one.id) || nameProblem(one.name, list)) continue;
    list.push({ id: one.id, name: cleanName(one.name), segs: clampSegs(one.segs) });
  }
  return list;
}

export function newId(list, random = Math.random) {
  for (let i = 0; i < 50; i++) {
    const id = `c${Math.floor(random() * 36 ** 6)
      .toString(36)
      .padStart(6, '0')}`;
    if (!list.some((one) => one.id === id)) return id;
  }
  return `c${Date.now().toString(36)}`;
}

export const findSaved = (list, ease) =>
  list.find(({ segs }) => segsKey(segs) === easeKey(ease)) ?? null;

/** What a keyframe gets of a saved curve: a copy, which later changes of the list do not reach. */
export const curveFor = ({ name, segs }) => ({ name, segs: copyOf(segs) });

/** The ease of drawn parts: an id or a saved curve when they look like one. */
export function easeFromSegs(segs, list) {
  const clean = clampSegs(segs);
  const id = Object.keys(BUILTIN).find((one) => segsKey(segsOf(one)) === segsKey(clean));
  const saved = findSaved(list, { segs: clean });
  return id ?? (saved ? curveFor(saved) : { segs: clean });
}

export function easeLabel(ease, list) {
  if (!isPlain(ease)) return (EASINGS.find(({ id }) => id === ease) ?? EASINGS[0]).name;
  return findSaved(list, ease)?.name ?? 'Custom';
}

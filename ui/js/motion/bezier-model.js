// Eases as people shape them: curves of their own (x1, y1, x2, y2) and the graph that shows them. No page
// needed.
import { clamp, roundTo } from '../../stage/model/numbers.js';

export const BEZ_Y_MIN = -1;
export const BEZ_Y_MAX = 2;
export const BEZIER_CHIPS = [
  { id: 'smooth', label: 'Smooth', bezier: [0.45, 0, 0.55, 1] },
  { id: 'snappy', label: 'Snappy', bezier: [0.16, 1, 0.3, 1] },
  { id: 'overshoot', label: 'Overshoot', bezier: [0.34, 1.56, 0.64, 1] },
  { id: 'anticipate', label: 'Anticipate', bezier: [0.68, -0.6, 0.32, 1.6] },
  { id: 'linear', label: 'Linear', bezier: [0, 0, 1, 1] },
];
export const DEFAULT_BEZIER = BEZIER_CHIPS[0].bezier;
export const NUDGE = 0.02;
export const NUDGE_FINE = 0.005;

// --- Curves --------------------------------------------------------------------------------------------

const within = (v, i) => roundTo(clamp(v, i % 2 ? BEZ_Y_MIN : 0, i % 2 ? BEZ_Y_MAX : 1), 3);

/** Four usable numbers, whatever is given. */
export function clampBezier(b) {
  if (!Array.isArray(b) || b.length < 4) return [...DEFAULT_BEZIER];
  return DEFAULT_BEZIER.map((usual, i) => within(Number.isFinite(b[i]) ? b[i] : usual, i));
}

/** "0.45, 0, 0.55, 1" */
export const formatBezier = (b) => clampBezier(b).join(', ');
export const formatCss = (b) => `cubic-bezier(${formatBezier(b)})`;

/** The curve of a text: "cubic-bezier(…)" or four numbers; null for anything else. */
export function parseBezier(text) {
  const [, inside = text] = /^\s*cubic-bezier\((.*)\)\s*;?\s*$/i.exec(text ?? '') ?? [];
  const parts = String(inside ?? '')
    .split(/[\s,;]+/)
    .filter(Boolean);
  const numbers = parts.map(Number);
  return parts.length === 4 && numbers.every(Number.isFinite) ? clampBezier(numbers) : null;
}

export const sameBezier = (a, b) => a.every((v, i) => Math.abs(v - b[i]) <= 0.0005);

/** The curve with its handle `which` (1 or 2) at another place. */
export function moveHandle(b, which, x, y) {
  const next = [...b];
  next.splice(2 * (which - 1), 2, x, y);
  return clampBezier(next);
}

/** Moves a handle by steps of the arrow keys. */
export function nudgeHandle(b, which, dx, dy, fine = false) {
  const by = fine ? NUDGE_FINE : NUDGE;
  const at = 2 * (which - 1);
  return moveHandle(b, which, b[at] + dx * by, b[at + 1] + dy * by);
}

// --- Eases: the name of one, or {bezier} ------------------------------------------------------------------

export const isCustomSpec = (spec) => Array.isArray(spec?.bezier);
export const specFromBezier = (b) => ({ bezier: clampBezier(b) });
/** What a list of eases shows as chosen. */
export const specChoice = (spec) =>
  isCustomSpec(spec) ? 'custom' : typeof spec === 'string' ? spec : 'linear';
/** The numbers of an ease, through `easeBezier` for a named one; null where none come close. */
export const bezierOfSpec = (spec, easeBezier) =>
  isCustomSpec(spec) ? clampBezier(spec.bezier) : (easeBezier(spec) ?? null);
export const sameSpec = (a, b) =>
  isCustomSpec(a) && isCustomSpec(b)
    ? sameBezier(clampBezier(a.bezier), clampBezier(b.bezier))
    : a === b;

/** [{group, items: [{id, label}]}] in the order of the list, curves of one's own last. */
export function groupEases(eases) {
  const groups = new Map();
  for (const { id, label, group } of eases) {
    if (!groups.has(group)) groups.set(group, []);
    groups.get(group).push({ id, label });
  }
  const list = [...groups].map(([group, items]) => ({ group, items }));
  const own = ({ items }) => items.some(({ id }) => id === 'custom');
  return [...list.filter((one) => !own(one)), ...list.filter(own)];
}

// --- The graph ------------------------------------------------------------------------------------------

export const GRAPH = { w: 200, h: 140, left: 30, right: 10, top: 10, bottom: 28 };

/** {low, high} of the values that are shown: 0 to 1 and whatever goes beyond. */
export function graphRange(points, extra = []) {
  const values = [0, 1, ...points.map(([, v]) => v), ...extra];
  return {
    low: Math.min(-0.25, Math.floor((Math.min(...values) - 0.15) * 4) / 4),
    high: Math.max(1.25, Math.ceil((Math.max(...values) + 0.15) * 4) / 4),
  };
}

/** Between time and value and the pixels of the graph: {x(t), y(v), t(px), v(py)}. */
export function graphMap({ low, high }) {
  const { w, h, left, right, top, bottom } = GRAPH;
  const width = w - left - right;
  const height = h - top - bottom;
  return {
    x: (t) => left + t * width,
    y: (v) => top + ((high - v) / (high - low)) * height,
    t: (px) => (px - left) / width,
    v: (py) => high - ((py - top) / height) * (high - low),
  };
}

export const graphPath = (points, map) =>
  points
    .map(([t, v], i) => `${i ? 'L' : 'M'} ${roundTo(map.x(t), 2)} ${roundTo(map.y(v), 2)}`)
    .join(' ');

/** [time, value] of a handle that is pulled to a place of the graph. */
export const handleFromPixels = (map, px, py) => [
  clamp(map.t(px), 0, 1),
  clamp(map.v(py), BEZ_Y_MIN, BEZ_Y_MAX),
];

// --- Lengths --------------------------------------------------------------------------------------------

/** An uneven slider from `min` to `max`, with more room for short lengths: {toPos(v), fromPos(p)}. */
export const logCurve = (min, max) => ({
  toPos: (v) => Math.log(Math.max(min, v) / min) / Math.log(max / min),
  fromPos: (p) => min * (max / min) ** p,
});

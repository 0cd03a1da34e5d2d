// The part of a sequence that is exported, {in, out} in seconds, and the words for it. null means the
// whole sequence.
import { roundMs } from '../stage/model/numbers.js';
import { clock } from './format.js';
import { comboOf } from './keys.js';
import { MIN_RANGE, dragEnd, setIn, setOut } from './source/media-range.js';

/** The shortest part, about one frame. */
export const MIN = MIN_RANGE;

const EDGE = 0.0005; // an end this close to the sequence's border stays open
const number = (v) => (v === null || v === undefined || v === '' ? NaN : Number(v));

function part(from, to) {
  return to - from >= MIN - 1e-6 ? { in: roundMs(from), out: roundMs(to) } : null;
}

export function clean(range) {
  if (!range || typeof range !== 'object') return null;
  const [from, to] = [number(range.in), number(range.out)];
  if (!Number.isFinite(from) || !Number.isFinite(to)) return null;
  return part(Math.max(0, from), Math.max(0, to));
}

/** The stored part of a sequence `P`; `M` is the project model. */
export function read(M, P) {
  if (!P) return null;
  return clean(M.getRenderRange(P));
}

/** What of the part lies in a sequence `L` seconds long. */
export function within(range, L) {
  const whole = clean(range);
  return whole && part(Math.min(whole.in, L), Math.min(whole.out, L));
}

/** Stores the part (null: none) in the sequence `P`, inside one edit; answers what is stored. */
export function write(M, P, next, L) {
  const range = clean(next);
  M.clearRenderRange(P);
  if (range) {
    // A part that runs to the end still does when the sequence grows.
    const from = range.in <= EDGE ? null : range.in;
    const to = L > 0 && range.out >= L - EDGE ? null : range.out;
    if (from !== null || to !== null) M.setRenderRange(P, from, to);
  }
  return read(M, P);
}

/** Key I: the part starts at `t`. */
export const markIn = (range, t, L) => setIn(within(range, L), t, L, MIN);
/** Key O: the part ends at `t`. */
export const markOut = (range, t, L) => setOut(within(range, L), t, L, MIN);
/** One handle of the part, "in" or "out", is dragged to `t`. */
export const dragSide = (range, which, t, L) => dragEnd(within(range, L), which, t, L, MIN);

const span = ({ in: from, out: to }) =>
  `${clock(from, 1)} – ${clock(to, 1)}, ${(to - from).toFixed(1)} s`;

/** Export part: 0:02.0 – 0:04.0 (2.0 s) */
export function label(range) {
  const whole = clean(range);
  return whole ? `Export part: ${span(whole).replace(/, (.*)$/, ' ($1)')}` : '';
}

export const clearTitle = 'Clear the export part (Option + X)';

/** What the export dialog offers for a sequence `L` seconds long. */
export function exportChoice(range, L) {
  const marked = within(range, L);
  if (!marked) return { has: false };
  return {
    has: true,
    marked: `Marked part (${span(marked)})`,
    all: `Whole video (${clock(L)})`,
    length: roundMs(marked.out - marked.in),
    whole: L,
    range: marked,
  };
}

/** The option `range` of an export; nothing is sent for a sequence without a part. */
export const renderOption = (choice, pick) =>
  choice.has ? (pick === 'all' ? 'all' : 'marked') : undefined;

export const lengthFor = (choice, pick, L) => (choice.has && pick !== 'all' ? choice.length : L);

const KEYS = new Map([
  ['i', 'in'],
  ['o', 'out'],
]);

/** What a key press does to the part: "in", "out", "clear" or "". `ctx` is {typing, source}. */
export function keyAction(event, { typing = false, source = false } = {}) {
  if (typing) return '';
  if (comboOf(event) === 'alt+x') return 'clear';
  return source ? '' : (KEYS.get(comboOf(event)) ?? '');
}

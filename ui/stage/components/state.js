// A stored definition as the stage and the project model see it: usable, or why not.
import { isPlain, roundTo } from '../model/numbers.js';
import { COMP_TEXT, isCompKey, LIMITS } from './basics.js';
import { cleanDef, frameScale } from './definition.js';
import { templateOf } from './template.js';
import { collapse, problemText } from './texts.js';

export const FILL_PART = /^ovr-fill-([a-z0-9]+)-([a-z0-9]+)$/;

function sameContent(a, b) {
  if (a === b) return true;
  if (!a || !b || typeof a !== 'object' || typeof b !== 'object') return false;
  if (Array.isArray(a) !== Array.isArray(b)) return false;
  const keys = Object.keys(a);
  return (
    keys.length === Object.keys(b).length &&
    keys.every((key) => Object.hasOwn(b, key) && sameContent(a[key], b[key]))
  );
}

const pair = (record, a, b) =>
  record?.[a] > 0 && record[b] > 0 ? { [a]: record[a], [b]: record[b] } : null;

/** What a definition is, whatever key it is stored under. */
function readState(entry, opts) {
  const { ok, def, errors } = cleanDef(entry, opts);
  const given = typeof entry.name === 'string' ? collapse(entry.name.slice(0, 1000)) : '';
  return {
    ok,
    def,
    problem: ok ? '' : problemText(errors[0]),
    name: given.slice(0, LIMITS.nameMax).toWellFormed() || 'Component',
    fileKey: isCompKey(entry.fileKey) ? entry.fileKey : null,
    size: ok ? def.size : pair(entry.size, 'w', 'h'),
    frame: ok ? def.frame : pair(entry.frame, 'width', 'height'),
    fill: ok && [...templateOf(def).parts.keys()].some((part) => FILL_PART.test(part)),
  };
}

const byEntry = new WeakMap(); // stored entry -> {fonts, entry, state}
const byKey = new Map(); // key -> what was read for it last
const KEPT = 300;

/** The state of an entry without its key, read once for all copies with the same content. */
function knownState(entry, key, opts) {
  const fonts = (opts.builtinFonts ?? []).join('\n');
  const own = byEntry.get(entry);
  if (own?.fonts === fonts) return own.state;
  // Every undo step copies the project, so the same definition comes as a new record again and again.
  const last = byKey.get(key);
  const known =
    last?.fonts === fonts && sameContent(last.entry, entry)
      ? last
      : { fonts, entry, state: readState(entry, opts) };
  byEntry.set(entry, known);
  if (!byKey.has(key) && byKey.size >= KEPT) byKey.clear();
  byKey.set(key, known);
  return known.state;
}

/**
 * The state of a stored definition: {ok, def, problem, name, fileKey, size, frame, fill}. Reading one
 * takes long; the answer is kept for the entry and for copies of it with the same content.
 */
export function defState(entry, key, opts = {}) {
  if (!isPlain(entry))
    return {
      ok: false,
      def: null,
      problem: COMP_TEXT.missing,
      name: 'Component',
      fileKey: key,
      size: null,
      frame: null,
      fill: false,
    };
  const state = knownState(entry, key, opts);
  return { ...state, fileKey: state.fileKey ?? key };
}

/** The box of an item in a W × H picture: {w, h, dw, dh, k}; dw × dh are its design pixels. */
export function compBox(state, W, H) {
  const n = (value) => roundTo(value, 6);
  const k = frameScale({ frame: state.frame }, W, H);
  if (state.fill) return { w: n(W), h: n(H), dw: n(W / k), dh: n(H / k), k: n(k) };
  if (!state.size) return { w: n(W / 2), h: n(0.12 * H), dw: n(W / 2), dh: n(0.12 * H), k: 1 };
  const { w, h } = state.size;
  return { w: n(w * k), h: n(h * k), dw: w, dh: h, k: n(k) };
}

const REST = [0.2, 2]; // seconds

/**
 * The second into a component's run at which it shows what it is for: half-way through, but never later than the
 * first moments of a long one.
 */
export const restOf = (length) => Math.min(REST[1], Math.max(REST[0], length / 2));

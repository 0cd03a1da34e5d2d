// Rules of the cuts of the main video layer and of their marks on the timeline. No page is touched here.
//
// A cut is named by the clip after it. `segs` are the main clips of the layout: [{clip, start, end, gap}].
import { clamp } from '../../stage/model/numbers.js';
import {
  PRESETS,
  cleanTransition,
  cutOfTr,
  dirParam,
  maxTransition,
  transitionDef,
  transitionSpan,
} from '../../stage/transitions.js';
import { ALIASES } from '../../stage/transitions/kinds.js';
import { durText } from '../format.js';

const EMPTY = 0.0005; // seconds of empty time that are none
const HALF_FRAME = 0.5;

/**
 * The cut into a clip: {index, clip, prev, at, lenA, lenB, tr, def, span}; `tr` is null for a plain cut.
 * Null where no clip stands right before this one.
 */
export const cutOf = (segs, id) =>
  cutInto(
    segs,
    segs.findIndex(({ clip }) => clip.id === id),
  );

/** The same for the clip at `index`. */
export function cutInto(segs, index) {
  if (index < 1 || segs[index].gap > EMPTY) return null;
  const [before, after] = [segs[index - 1], segs[index]];
  const [lenA, lenB] = [before, after].map(({ start, end }) => end - start);
  const tr = cleanTransition(after.clip.transition);
  return {
    index,
    clip: after.clip,
    prev: before.clip,
    at: after.start,
    lenA,
    lenB,
    tr,
    def: tr && transitionDef(tr.type),
    span: transitionSpan(tr, lenA, lenB),
  };
}

/** The clips that have a cut before them, in order. */
export const cutIds = (segs) =>
  segs.filter(({ gap }, i) => i > 0 && !(gap > EMPTY)).map(({ clip }) => clip.id);

/** The next cut (`dir` 1) or the one before (-1), or null. */
export function nextCut(segs, id, dir) {
  const ids = cutIds(segs);
  const at = ids.indexOf(id);
  return at < 0 ? null : (ids[at + dir] ?? null);
}

// --- Lengths --------------------------------------------------------------------------------------------

export const SPEEDS = [
  ['Fast', 0.3],
  ['Normal', 0.6],
  ['Slow', 1],
];

/** The share of a transition that runs before the cut. */
export const cutShare = (tr, def) => cutOfTr(def, tr);

export function durRange({ tr, def, lenA, lenB }) {
  const max = maxTransition(def, lenA, lenB, cutShare(tr, def));
  return { min: Math.min(def.min, max), max };
}

/** The nearest length of whole frames within a range. */
export function snapDur(d, fps, { min, max }) {
  const most = Math.max(1, Math.floor(max * fps + 1e-6));
  const least = Math.max(1, Math.min(Math.ceil(min * fps - 1e-6), most));
  const frames = clamp(Math.round(clamp(d, min, max) * fps), least, most);
  return Math.round((frames / fps) * 1000) / 1000;
}

/** The length when the end `side` ("l" or "r") of a mark is pulled to time `t`; the cut stays. */
export function durFromEdge(cut, side, t, fps) {
  const share = cutShare(cut.tr, cut.def);
  const part = (side === 'l' ? share : 1 - share) || 0.5;
  return snapDur((side === 'l' ? cut.at - t : t - cut.at) / part, fps, durRange(cut));
}

export const speedChips = (def) => SPEEDS.filter(([, d]) => d >= def.min && d <= def.max);

/** Says when short clips cut a transition short. */
export function shortNote({ tr, span }, fps) {
  const plays = span.pre + span.post;
  return tr && tr.duration > plays + HALF_FRAME / fps
    ? `The clips are short here, so it plays ${durText(plays, fps)}.`
    : '';
}

// --- The list -------------------------------------------------------------------------------------------

const words = new Map(
  PRESETS.map((preset) => {
    const def = transitionDef(preset.kind);
    const dirs = dirParam(def)?.options ?? [];
    const older = [...ALIASES].filter(([, now]) => now.type === preset.kind);
    const text = [
      preset.label,
      preset.group,
      def.label,
      preset.description,
      preset.kind,
      ...dirs.map(([, label]) => label),
      ...older.map(([id]) => id),
    ];
    return [preset.id, text.join(' ').toLowerCase()];
  }),
);

/** The ready-made transitions whose text holds every word of a search. */
export function searchTransitions(q) {
  const wanted = q.toLowerCase().split(/\s+/).filter(Boolean);
  return PRESETS.filter(({ id }) => wanted.every((word) => words.get(id).includes(word)));
}

// --- Marks on the timeline ------------------------------------------------------------------------------
// css/transitions.css draws them with the same sums.

export const CORE_MAX = 20; // px
export const CORE_MIN = 8;
export const EDGE = 8;
export const WIDE = 34;

/** Whether a mark shows between clips: two never touch, and plain cuts leave very short clips alone. */
export const hasRoom = ({ tr, lenA, lenB }, pps) =>
  !!tr || Math.min(lenA, lenB) * pps >= CORE_MIN + 4;

/**
 * Where the mark of a cut can be pressed, in px from the start of the film: {body, l, r}, each [from, to].
 * The ends lie inside a wide mark, else just outside it and only while it is picked.
 */
export function markerZones({ pps, at, pre, post, lenA, lenB, picked }) {
  const core = clamp(Math.min(lenA, lenB) * pps - 2, CORE_MIN, CORE_MAX);
  const from = at * pps - Math.max(core / 2, pre * pps);
  const to = at * pps + Math.max(core / 2, post * pps);
  const inside = to - from >= WIDE;
  const out = inside ? 0 : EDGE;
  const ends = inside || picked;
  return {
    body: [from, to],
    l: ends ? [from - out, from - out + EDGE] : null,
    r: ends ? [to + out - EDGE, to + out] : null,
  };
}

/** What of a mark is at `x`: "l", "r", "body" or null. */
export function zoneAt(zones, x) {
  const holds = (name) => zones[name] && x >= zones[name][0] && x <= zones[name][1];
  return ['l', 'r', 'body'].find(holds) ?? null;
}

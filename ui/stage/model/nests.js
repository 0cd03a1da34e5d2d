// Sequences inside sequences, as whoever draws or describes them reads them.
import { FIT_MODES } from './catalog.js';
import { cleanSequenceCanvas } from './clean.js';
import { findNest, itemsOf } from './items.js';

/** The frame of "main" or of a sequence: its own, else the project's. */
export function sequenceCanvas(project, id) {
  const own = id === 'main' ? null : cleanSequenceCanvas(findNest(project, id)?.canvas);
  if (own) return own;
  const { width, height, fps } = (project.root ?? project).canvas ?? {};
  return { width: width || 1080, height: height || 1920, fps: fps || 30 };
}

/** The ids of the sequences that a timeline shows directly, each once. */
export function shownIn(timeline) {
  const shown = new Set();
  for (const type of ['clip', 'overlay'])
    for (const item of itemsOf(timeline, type)) if (item.nest) shown.add(item.nest);
  return shown;
}

/** The ids that sequence "main" or `id` shows, at any depth; itself only when it shows itself. */
export function sequenceUses(project, id) {
  const main = project.root ?? project;
  const from = id === 'main' ? main : findNest(project, id);
  const found = new Set(from ? shownIn(from) : []);
  // A set also goes through what is added to it on the way.
  for (const next of found)
    for (const deeper of shownIn(findNest(project, next) ?? {})) found.add(deeper);
  return [...found];
}

/** How many levels a sequence holds, itself being one; 0 for an unknown one, infinite for a loop. */
export function nestDepth(project, nestId) {
  const known = new Map();
  const depth = (id) => {
    const nest = findNest(project, id);
    if (!nest) return 0;
    if (!known.has(id)) {
      known.set(id, Infinity);
      known.set(id, 1 + Math.max(0, ...[...shownIn(nest)].map(depth)));
    }
    return known.get(id);
  };
  return depth(nestId);
}

const OWN_LISTS = ['clips', 'titles', 'overlays', 'shapes', 'audio', 'adjust', 'markers', 'tracks'];

/** A sequence as a project of its own, in its own pixels; null when there is none. */
export function sequenceProject(host, id) {
  const nest = findNest(host, id);
  if (!nest) return null;
  const project = { ...host, name: nest.name, canvas: sequenceCanvas(host, id), seqId: id };
  project.look = FIT_MODES.includes(nest.look?.fit)
    ? { ...host.look, fit: nest.look.fit }
    : host.look;
  project.duration = nest.duration;
  for (const list of OWN_LISTS) project[list] = nest[list] ?? [];
  for (const name of ['comps', 'renderRange', 'captionsUsed', 'gapTrack']) {
    if (nest[name] === undefined) delete project[name];
    else project[name] = nest[name];
  }
  return project;
}

export const nestFit = (P, item) =>
  [item.fit, P.look?.fit].find((fit) => FIT_MODES.includes(fit)) ?? 'fit';

/** How a sequence item places its sequence's frame in the frame of P. */
export function nestFrame(P, item) {
  const { width: W, height: H } = P.canvas;
  const own = cleanSequenceCanvas(findNest(P, item.nest)?.canvas);
  if (!own || (own.width === W && own.height === H))
    return { k: 1, ox: 0, oy: 0, Wc: W, Hc: H, same: true };
  const ratios = [W / own.width, H / own.height];
  const k = nestFit(P, item) === 'fill' ? Math.max(...ratios) : Math.min(...ratios);
  return {
    k,
    ox: (W - k * own.width) / 2,
    oy: (H - k * own.height) / 2,
    Wc: own.width,
    Hc: own.height,
    same: false,
  };
}

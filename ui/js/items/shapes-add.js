// One click adds a shape or an adjustment layer at the playhead.
import { roundMs } from '../../stage/model/numbers.js';
import { M } from '../stage-api.js';
import { topLayer } from '../tracks.js';
import { toast } from '../ui.js';
import { groundEnd } from './ground.js';

export const SHAPE_CARDS = [
  { id: 'rect', label: 'Rectangle', path: 'M4 14h32v12H4z' },
  { id: 'ellipse', label: 'Circle', path: 'M20 6a14 14 0 1 0 .01 0z' },
  { id: 'triangle', label: 'Triangle', path: 'M20 7l15 26H5z' },
  {
    id: 'rounded',
    label: 'Rounded rectangle',
    path: 'M10 14h20a6 6 0 0 1 0 12H10a6 6 0 0 1 0-12z',
  },
];

const LENGTH = 3;

/**
 * Where something new of a length starts: at the playhead, but over footage so early that it ends with that,
 * and never so late that nobody sees it.
 */
export function newStart(S, length = 0.5) {
  const ground = groundEnd(S.project);
  const end = S.time <= ground ? ground - length : S.duration - 0.5;
  return roundMs(Math.min(S.time, Math.max(0, end)));
}

/** Circles and triangles look even on any canvas. */
function startSize(kind, { width, height }) {
  const across = { ellipse: 0.36, triangle: 0.34 }[kind];
  if (!across) return kind === 'rounded' ? { w: 0.5, h: 0.14, radius: 0.25 } : { w: 0.5, h: 0.16 };
  const d = across * Math.min(width, height);
  return { w: d / width, h: d / height };
}

/** One step; answers what `make` made, or null after telling why not. */
function add(S, label, usual, make) {
  try {
    let made = null;
    S.edit(label, (project) => (made = make(project)));
    return made;
  } catch (error) {
    toast(error.message || usual);
    return null;
  }
}

/** Answers the new shape's id, or null. */
export function addShapeAtPlayhead(S, kind) {
  const spec = {
    kind,
    start: newStart(S, LENGTH),
    duration: LENGTH,
    fill: '#2F6FE4',
    ...startSize(kind, S.project.canvas),
  };
  const [picked] = S.selection;
  const near = ['overlay', 'shape'].includes(picked?.type) && S.trackOf(picked.type, picked.id);
  const made = add(S, 'Add shape', 'The shape could not be added.', (project) => {
    const onTop = () =>
      M.addShape(project, { ...spec, track: topLayer(project, spec.start, LENGTH) });
    if (!near) return onTop();
    try {
      return M.addShape(project, { ...spec, track: near });
    } catch {
      return onTop(); // its layer has no room there
    }
  });
  if (made) S.select('shape', made.id);
  return made?.id ?? null;
}

/** Answers the new item's id, or null. */
export function addAdjustmentAtPlayhead(S) {
  const start = newStart(S);
  const duration = S.duration ? roundMs(Math.min(5, Math.max(0.5, S.duration - start))) : 5;
  const usual = 'The adjustment layer could not be added.';
  const id = add(S, 'Add adjustment layer', usual, (project) =>
    M.addAdjustment(project, { start, duration }),
  );
  if (!id) return null;
  S.activeTrack = S.trackOf('adjust', id);
  S.select('adjust', id);
  return id;
}

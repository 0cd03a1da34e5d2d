import { nearestFrame } from '../../stage/model/frames.js';
import { refuse } from '../../stage/model/refuse.js';
import { markersOf } from '../adv/items.js';
import { cutText } from '../dom.js';
import { M } from '../stage-api.js';
import { toast } from '../ui.js';
import { step } from './step.js';

const BLUE = 8;
const frameOf = (S, t) => nearestFrame(t, S.fps);

/** A marker at `t`; one that is already there is answered instead: {marker, existing}. */
export function addMarkerAt(S, t) {
  const there = markersOf(S.project).find((marker) => frameOf(S, marker.t) === frameOf(S, t));
  if (there) return { marker: there, existing: true };
  let marker = null;
  step(S, 'Add marker', (project) => (marker = M.addMarker(project, t, '', BLUE)));
  return { marker, existing: false };
}

/** Changes name, label (null removes it) or time of a marker. */
export const updateMarker = (S, id, fields, label = 'Change marker') =>
  step(
    S,
    label,
    (project) => {
      const marker = markersOf(project).find((one) => one.id === id);
      if (!marker) refuse(`There is no marker "${id}".`);
      if (fields.name !== undefined) marker.name = cutText(fields.name, 60);
      if (fields.label === null) delete marker.label;
      else if (fields.label !== undefined) marker.label = fields.label;
      if (fields.t !== undefined) M.moveMarker(project, id, fields.t);
    },
    { key: `marker-${id}` },
  );

export const removeMarkerById = (S, id) =>
  step(S, 'Delete marker', (project) => M.removeMarker(project, id));

/** To the next marker (`dir` 1) or the one before (-1). */
export function jumpMarker(S, dir) {
  const away = ({ t }) => (frameOf(S, t) - frameOf(S, S.time)) * dir > 0;
  const markers = markersOf(S.project);
  const next = dir > 0 ? markers.find(away) : markers.findLast(away);
  if (next) S.seekNear(next.t);
  else toast(`There is no marker ${dir > 0 ? 'after' : 'before'} the playhead.`);
}

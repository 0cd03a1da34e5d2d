// The sequences of a project as rows, and how they are named.
import { findNest } from '../../stage/model/items.js';
import { shownIn } from '../../stage/model/nests.js';
import { M } from '../stage-api.js';

export const sizeText = (width, height) => `${width}×${height}`;
export const fpsText = (fps) => `${Number(fps.toFixed(2))} fps`;
/** 1920×1080 · 30 fps */
export const frameLine = (row) => `${sizeText(row.width, row.height)} · ${fpsText(row.fps)}`;

/** The sequence that the timeline shows. */
export const openId = (S) => S.nestPath.at(-1) ?? 'main';

export const nameOf = (root, id) =>
  !id || id === 'main' ? 'Main' : findNest(root, id)?.name || 'Sequence';

/** {id, name, main, width, height, fps, duration, usedBy, own}; the main sequence comes first. */
export function listSequences(root) {
  const main = {
    id: 'main',
    name: root.name || 'Main',
    main: true,
    ...M.sequenceCanvas(root, 'main'),
    duration: M.layout(root).duration,
    usedBy: [],
    own: true,
  };
  const ids = Object.keys(root.nests ?? {});
  const users = new Map(ids.map((id) => [id, []]));
  const note = (timeline, name) => shownIn(timeline).forEach((id) => users.get(id)?.push(name));
  note(root, main.name);
  for (const id of ids) note(root.nests[id], nameOf(root, id));
  return [
    main,
    ...ids.map((id) => ({
      id,
      name: nameOf(root, id),
      main: false,
      ...M.sequenceCanvas(root, id),
      duration: root.nests[id].duration || 0,
      usedBy: users.get(id),
      own: !!root.nests[id].canvas,
    })),
  ];
}

// Runs operations on a project: which ones there are, where they work and what follows each of them.
import { noteCaptions } from '../captions-used.js';
import { withTracks } from '../model/clean.js';
import { eachItem, findNest } from '../model/items.js';
import { TrackError } from '../model/refuse.js';
import { openNest, refreshNest } from '../model/sequences.js';
import { settle } from '../model/settle.js';
import { fail, isMissing, OpError } from './args.js';
import { captionOps } from './captions.js';
import { clipOps } from './clips.js';
import { componentOps } from './components.js';
import { itemOps } from './items.js';
import { keyOps } from './keys.js';
import { layerOps } from './layers.js';
import { lookOps, pictureOps } from './looks.js';
import { pasteOp } from './paste.js';
import { fileOps, sequenceOps } from './sequences.js';
import { setTransition } from './transitions.js';

/** Every operation that changes a project: `(project, args) => answer`, changing it in place. */
const CHANGES = {
  ...clipOps,
  'set-transition': setTransition,
  ...captionOps,
  ...itemOps,
  ...layerOps,
  ...keyOps,
  ...lookOps,
  'paste-effects': pasteOp,
  ...pictureOps,
  ...sequenceOps,
  ...componentOps,
  ...fileOps,
  'add-text': itemOps['add-title'],
};

/** These work on the whole project, whichever sequence is named. */
const SEQ_SELF = [
  'add-sequence',
  'set-sequence',
  'remove-sequence',
  'add-imported-sequence',
  'replace-media',
];

export const CHANGE_NAMES = Object.keys(CHANGES).filter((name) => name !== 'add-text');
export const isChange = (name) => Object.hasOwn(CHANGES, name);

const needSequence = (project, id) =>
  findNest(project, id) ?? fail(`There is no sequence "${id}".`);

/** What an assistant may leave out of an item and every edit reads. */
function fillTimes(project) {
  for (const { type, item } of eachItem(project)) {
    if (type === 'clip') item.in ??= 0;
    else {
      item.start ??= 0;
      item.duration ??= type === 'sound' ? 1 : 3;
    }
  }
}

/** Runs one operation in place and answers what it tells. After a refusal the project is spoilt. */
export function change(project, op, args = {}) {
  project.canvas ??= { width: 1080, height: 1920, fps: 30 };
  const { sequence, ...rest } = args;
  const self = SEQ_SELF.includes(op);
  const inside = !self && !isMissing(sequence) && sequence !== 'main' ? sequence : null;
  if (inside !== null) needSequence(project, inside);
  try {
    const target = inside === null ? project : openNest(project, [inside]);
    withTracks(target);
    fillTimes(target);
    noteCaptions(target);
    const answer = CHANGES[op](target, self ? args : rest);
    settle(target);
    return inside === null ? answer : { ...answer, sequence: inside };
  } catch (error) {
    if (error instanceof TrackError) throw new OpError(error.message);
    throw error;
  }
}

/** The same for other scripts: `(raw, args) => [project, answer]`; `raw` stays as it is. */
export const OPS = Object.fromEntries(
  Object.keys(CHANGES).map((op) => [
    op,
    (raw, args) => {
      const project = structuredClone(raw);
      return [project, change(project, op, args)];
    },
  ]),
);

/** Runs `fn(project)` on a sequence opened as a project, in a copy of the whole: [project, answer]. */
export function inSequence(raw, id, fn) {
  const project = structuredClone(raw);
  if (isMissing(id) || id === 'main') return [project, fn(project)];
  needSequence(project, id);
  const answer = fn(openNest(project, [id]));
  refreshNest(project, id);
  return [project, { ...answer, sequence: id }];
}

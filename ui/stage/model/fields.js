// Setting plain fields of an item, and adding shapes.
import { LIMITS } from '../components/basics.js';
import { cutKeys, itemLength } from '../keyframes.js';
import { BLEND_MODES, FIT_MODES, TITLE_ANIMS, TITLE_ANIMS_OUT, TITLE_DIRS } from './catalog.js';
import { cleanInPlace } from './clean-items.js';
import { withTracks } from './clean.js';
import { compMerge } from './comp-values.js';
import { titleFontProblem, TITLE_FONT_FIELDS } from './fonts.js';
import { uid } from './ids.js';
import { numbersOf } from './item-fields.js';
import { ITEM } from './items.js';
import { needTrack, trackLabel } from './layers.js';
import { openItem } from './open-item.js';
import { checkLayerKind, freeSpot, videoTrackFor } from './places.js';
import { refuse } from './refuse.js';
import { checkSpeed, SEQUENCE_SPEED, setReversed, setSpeed } from './speed.js';

export const SEQUENCE_THROUGH =
  'Letting blend modes through a sequence is not available yet. Everything inside a sequence stays inside it.';

const EVERY = ['label', 'disabled', 'group', 'keys'];
const PLACE = ['start', 'duration', 'track'];
const FOOTAGE = ['crop', 'mask', 'reverse', 'reversed', 'filter', 'fit', 'blurEdgeDir'];
const TITLE = ['text', 'style', 'anim', 'animDir', 'animOut', 'animOutDir', 'color'];

// What is no number.
const OTHERS = {
  clip: [...FOOTAGE, 'transition', 'effect', 'detached'],
  overlay: [...FOOTAGE, 'track', 'mode'],
  title: ['crop', 'mask', 'track', ...TITLE, ...TITLE_FONT_FIELDS],
  shape: ['crop', 'mask', 'track', 'kind', 'fill', 'stroke'],
  sound: ['track'],
  adjust: ['track', 'filter', 'grade'],
  comp: ['mask', 'track', 'blurEdgeDir', 'values', 'timing', 'blend'],
};

/** The fields that each kind of item may be given. */
export const FIELDS = Object.fromEntries(
  Object.entries(OTHERS).map(([type, others]) => [type, [...EVERY, ...numbersOf(type), ...others]]),
);

const ids = (list) => list.map((entry) => entry.id);

function checkTitle(fields) {
  const listed = (name, anims, what, plural) => {
    const value = fields[name];
    if (value !== undefined && value !== null && !ids(anims).includes(value))
      refuse(`Unknown text ${what} "${value}". ${plural}: ${ids(anims).join(', ')}.`);
  };
  listed('anim', TITLE_ANIMS, 'animation', 'Animations');
  listed('animOut', TITLE_ANIMS_OUT, 'out animation', 'Out animations');
  for (const name of ['animDir', 'animOutDir'])
    if ((fields[name] ?? null) !== null && !TITLE_DIRS.includes(fields[name]))
      refuse(`"${name}" is one of: left, right, top, bottom.`);
  const problem = titleFontProblem(fields);
  if (problem) refuse(problem);
}

function checkFields(type, item, fields) {
  if (item.nest && 'through' in fields) refuse(SEQUENCE_THROUGH);
  const allowed = item.nest && type === 'overlay' ? [...FIELDS[type], 'blend'] : FIELDS[type];
  for (const name of Object.keys(fields))
    if (!allowed.includes(name)) refuse(`A ${type} has no field "${name}".`);
  const { blend, fit, volume } = fields;
  if ((blend ?? null) !== null && !BLEND_MODES.includes(blend))
    refuse(`Unknown blend mode "${blend}". Modes: ${BLEND_MODES.join(', ')}.`);
  if (type === 'title') checkTitle(fields);
  if ((fit ?? null) !== null && !FIT_MODES.includes(fit))
    refuse(
      '"fit" is "fit" (whole picture), "fill" (fill the frame) or null (use the project setting).',
    );
  if ((volume ?? null) !== null && !Number.isFinite(volume))
    refuse('"volume" is a number from 0 to 9 (1 = 100 %, 9 = 900 %).');
  if (item.nest && (fields.reverse || fields.reversed)) refuse(SEQUENCE_SPEED);
}

// A new time or layer must be free; an item that stays where it is need not ask.
function checkPlace(project, type, item, fields) {
  if (fields.track) checkLayerKind(project, fields.track, ITEM[type].kind);
  if (type === 'comp' && 'duration' in fields && !(fields.duration >= LIMITS.minLength))
    refuse('A component is at least 0.2 s long.');
  const to = Object.fromEntries(PLACE.map((name) => [name, fields[name] ?? item[name]]));
  if (type === 'clip' || PLACE.every((name) => to[name] === item[name])) return;
  if (!Number.isFinite(to.start) || !(to.duration > 0)) return;
  if (!freeSpot(project, to.track, Math.max(0, to.start), to.duration, item.id))
    refuse(`"${trackLabel(needTrack(project, to.track))}" already has something at that time.`);
}

/** Sets plain fields of an item; null takes a field away. */
export function setItemFields(project, id, fields) {
  withTracks(project);
  const { type, item } = openItem(project, id);
  checkFields(type, item, fields);
  const { speed, reverse, reversed, ...rest } = fields;
  checkPlace(project, type, item, rest);
  if (speed !== undefined) checkSpeed(project, id, speed);
  if ('values' in rest && rest.values !== null)
    rest.values = compMerge(project, item, rest.values).values;
  // Keys behind the new end give their value to one at the end before the others are cleaned.
  if (item.keys && rest.duration > 0 && rest.duration < itemLength(item))
    cutKeys(item, rest.duration);
  for (const [name, value] of Object.entries(rest)) {
    if (value === null && name !== 'fill' && name !== 'stroke') delete item[name];
    else item[name] = value;
  }
  cleanInPlace(type, item);
  if (speed !== undefined) setSpeed(project, id, speed);
  if (reverse !== undefined || reversed !== undefined) {
    const backwards = reverse === undefined ? item.reverse : reverse;
    setReversed(project, id, backwards ? (reversed ?? {}) : null);
  }
  return item;
}

/** Adds a shape, on the layer that `spec.track` names or on a free one. */
export function addShape(project, spec = {}) {
  withTracks(project);
  const item = { id: uid('s'), kind: 'rounded', start: 0, duration: 3, ...spec };
  cleanInPlace('shape', item);
  item.start = Math.max(0, item.start);
  item.track = videoTrackFor(project, spec.track, item.start, item.duration);
  (project.shapes ??= []).push(item);
  return item;
}

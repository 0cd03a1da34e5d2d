// How an item plays: its speed, backwards, switched off, without background noise.
import { scaleKeys } from '../keyframes.js';
import { COMP_TEXT } from '../components/basics.js';
import { DENOISE_LEVELS } from './catalog.js';
import { put } from './clean-items.js';
import { withTracks } from './clean.js';
import { findItem, findMedia } from './items.js';
import { SPEED_MAX, SPEED_MIN } from './limits.js';
import { clipStarts, followClips, keepNext, giveWay } from './main-clips.js';
import { present, roundMs } from './numbers.js';
import { checkOpen, openItem } from './open-item.js';
import { refuse } from './refuse.js';
import { nameReversed, playedPart } from './reversed.js';
import { linked } from './ties.js';
import { mainLayout, speedOf } from './time.js';

export const SEQUENCE_SPEED =
  'A sequence plays at its own speed. Change the speed of the items inside it.';

const HAS_SPEED = ['clip', 'overlay', 'sound'];

/** The items that a new speed is for: the item and what is linked to it; refuses what has none. */
export function checkSpeed(project, id, speed) {
  if (!Number.isFinite(speed) || speed < SPEED_MIN || speed > SPEED_MAX)
    refuse('Speed must be a number from 0.1 to 8.');
  const found = openItem(project, id);
  if (found.type === 'comp') refuse(COMP_TEXT.speed);
  if (!HAS_SPEED.includes(found.type)) refuse('Text and shapes have no speed.');
  const all = [found, ...linked(project, id).map((other) => findItem(project, other))];
  for (const { item } of all) if (item.nest && speed !== 1) refuse(SEQUENCE_SPEED);
  return all.filter(({ type }) => HAS_SPEED.includes(type)).map((one) => checkOpen(project, one));
}

/** Plays an item and what is linked to it faster or slower. */
export function setSpeed(project, id, speed) {
  withTracks(project);
  const all = checkSpeed(project, id, speed);
  const before = clipStarts(mainLayout(project));
  for (const { type, item } of all) {
    const old = speedOf(item);
    if (old === speed) continue;
    const laid = mainLayout(project).clips;
    const index = type === 'clip' ? laid.findIndex(({ clip }) => clip === item) : -1;
    scaleKeys(item, old / speed);
    item.speed = speed;
    if (index < 0) item.duration = roundMs((item.duration * old) / speed);
    else keepNext(laid[index + 1], mainLayout(project).clips[index].end);
  }
  followClips(project, before, { skip: new Set(all.map(({ item }) => item.id)), gentle: true });
  giveWay(
    project,
    all.filter(({ type }) => type !== 'clip'),
  );
  return findItem(project, id).item;
}

export function setDisabled(project, id, disabled = true) {
  const { item } = openItem(project, id);
  put(item, 'disabled', !!disabled);
  return item;
}

// The other items that are linked to one and play the same file; their layers must be open.
const sameFile = (project, { id, media }) =>
  linked(project, id)
    .map((other) => findItem(project, other))
    .filter((other) => other.item.media === media)
    .map((other) => checkOpen(project, other).item);

/**
 * Plays an item and what is linked to it from the same file backwards, or forwards again with null.
 * `reversed` {file, in, out} is the backwards copy when it was made already.
 */
export function setReversed(project, id, reversed) {
  const { type, item } = openItem(project, id);
  if (!HAS_SPEED.includes(type) || findMedia(project, item.media)?.kind === 'image')
    refuse('Only footage and sound can play backwards.');
  if (item.nest) refuse(SEQUENCE_SPEED);
  for (const one of [item, ...sameFile(project, item)]) {
    delete one.reverse;
    delete one.reversed;
    if (!reversed) continue;
    one.reverse = true;
    nameReversed(project, one);
  }
  if (reversed?.file) {
    const { in: from, out: to } = { ...playedPart(item), ...present(reversed) };
    item.reversed = { file: String(reversed.file), in: from, out: to };
  }
  return item;
}

/** Reduces the background noise of an item and of what is linked to it from the same file. */
export function setDenoise(project, id, level) {
  const off = !level || level === 'off';
  if (!off && !DENOISE_LEVELS.includes(level))
    refuse(`Unknown level "${level}". Use light, medium, strong or off.`);
  const { type, item } = openItem(project, id);
  if (!HAS_SPEED.includes(type)) refuse('Only videos and sounds have background noise to reduce.');
  if (item.kind === 'sfx' || item.pack) refuse('Sound effects have no background noise to reduce.');
  if (item.nest) refuse('A nest has no sound of its own. Change the items inside it.');
  const media = findMedia(project, item.media) ?? refuse("This item's file is not in the project.");
  if (media.kind !== 'video' && media.kind !== 'audio')
    refuse('Only videos and sounds have background noise to reduce.');
  if (media.hasAudio === false) refuse('This video has no sound.');
  for (const one of [item, ...sameFile(project, item)]) put(one, 'denoise', off ? null : level);
  return item;
}

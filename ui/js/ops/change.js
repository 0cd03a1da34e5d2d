// One property of the picked items.
import { lookup } from '../adv/items.js';
import { M } from '../stage-api.js';
import { toast } from '../ui.js';
import { step } from './step.js';

const real = (items) => items.filter(({ type }) => type !== 'caption' && type !== 'transition');
const idsOf = (items) => real(items).map(({ id }) => id);

/** The stored form of a clip effect: null for none. */
export function effectObject(id) {
  if (!id || id === 'none') return null;
  return { type: id, amount: M.EFFECTS.find((effect) => effect.id === id)?.amount ?? 0.1 };
}

export const setEffect = (S, clipId, id) =>
  S.updateItem('clip', clipId, (clip) => (clip.effect = effectObject(id)), {
    label: 'Change effect',
  });

const NO_SPEED = ['title', 'shape', 'adjust', 'comp'];

export function setSpeed(S, items, speed) {
  const ids = idsOf(items.filter(({ type }) => !NO_SPEED.includes(type)));
  if (!ids.length) return false;
  return step(S, 'Change speed', (project) => {
    for (const id of ids) M.setSpeed(project, id, speed);
  });
}

/** Turns every picked item off, or on again when all are off. */
export function toggleDisabled(S, items) {
  const ids = idsOf(items);
  if (!ids.length) return false;
  const off = !ids.every((id) => lookup(S.project, id)?.item.disabled);
  return step(S, off ? 'Turn off' : 'Turn on', (project) => {
    for (const id of ids) M.setDisabled(project, id, off);
  });
}

export const setLabel = (S, items, label) =>
  step(S, 'Change label', (project) => {
    for (const id of idsOf(items)) M.setItemFields(project, id, { label });
  });

export function groupSelection(S, items) {
  const ids = idsOf(items);
  if (ids.length < 2) {
    toast('Select two or more items to group them.');
    return false;
  }
  return step(S, 'Group', (project) => M.groupItems(project, ids));
}

export function ungroupSelection(S, items) {
  const ids = idsOf(items);
  if (!ids.some((id) => lookup(S.project, id)?.item.group)) return false;
  let count = 0;
  return step(S, 'Ungroup', (p) => (count = M.ungroupItems(p, ids))) && count > 0;
}

export const unlinkSound = (S, { id }) =>
  step(S, lookup(S.project, id)?.item.link ? 'Unlink' : 'Unlink sound', (project) =>
    M.unlinkSound(project, id),
  );

/** Links a clip and a sound; with `merge` the clip plays its own sound again instead. */
export const linkSound = (S, clipId, soundId, merge) =>
  step(S, merge ? 'Put the sound back' : 'Link', (project) =>
    M.linkSound(project, clipId, soundId, { merge: !!merge }),
  );

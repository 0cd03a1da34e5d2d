// The effects of an item as Effect Control shows, resets and removes them. No page is touched here.
import { cleanFilter } from '../../stage/filters.js';
import { assign, keysWithout } from '../../stage/model/drawn.js';
import {
  EFFECT_KINDS,
  effectWords,
  keyPropsOf,
  standardOf,
} from '../../stage/model/effect-kinds.js';
import { itemEffects, removeFx as removeEffect, setFxOff } from '../../stage/model/effects-off.js';
import { fieldOf } from '../../stage/model/item-fields.js';
import { findItem } from '../../stage/model/items.js';
import { changeTransition } from '../../stage/transition-sound.js';
import { M } from '../stage-api.js';

export { EFFECT_KINDS, itemEffects, setFxOff };

/** Where an item is: {type, item}, or null. */
export const locate = (project, id) => findItem(project, id);

/**
 * The effects that all of these items can have, in the order of their cards, and of several items only
 * those that make sense together: [{key, label, on, has}]. `has` tells whether one of them has it.
 */
export function sharedEffects(project, ids) {
  const [first = [], ...others] = ids.map((id) => itemEffects(project, id));
  return first
    .map((effect) => [effect, ...others.map((list) => list.find(({ key }) => key === effect.key))])
    .filter(
      ([{ key }, ...rest]) => rest.every(Boolean) && (!rest.length || EFFECT_KINDS[key].shared),
    )
    .map((all) => ({
      ...all[0],
      on: all.every(({ on }) => on),
      has: all.some(({ has }) => has),
    }));
}

/** Takes an effect away. A clip below a filter of the whole video stays without one. */
export function removeFx(project, id, key) {
  const { type, item } = locate(project, id);
  if (key === 'transition')
    changeTransition(project, item, () => removeEffect(project, id, key), '');
  else removeEffect(project, id, key);
  const whole = cleanFilter((project.root ?? project).look?.filter);
  if (key === 'filter' && type !== 'adjust' && whole && whole.id !== 'none')
    item.filter = { id: 'none', strength: 1 };
}

/** Brings the settings of an effect back; one whose standard setting is nothing is removed. */
export function resetFx(project, id, key) {
  const { item } = M.openItem(project, id);
  const standard = standardOf(key, item);
  if (!standard) {
    removeFx(project, id, key);
    return;
  }
  const keys = keysWithout(item.keys, keyPropsOf(key, item));
  assign(item, { ...standard, keys });
}

const sorted = (item) =>
  JSON.stringify(
    Object.entries(item)
      .filter(([name, v]) => name !== 'fxOff' && v !== undefined && v !== null)
      .sort(([a], [b]) => (a < b ? -1 : 1)),
  );

/** Whether a reset would change anything; tried on a copy of the one item. */
export function resetWouldChange(project, id, key) {
  const { item } = locate(project, id);
  const standard = standardOf(key, item);
  if (!standard) return true;
  const copy = assign(structuredClone(item), {
    ...standard,
    keys: keysWithout(item.keys, keyPropsOf(key, item)),
  });
  return sorted(copy) !== sorted(item);
}

const placeOf = (type) =>
  Object.fromEntries(
    ['x', 'y', 'scale', 'rotation', 'opacity'].map((prop) => [prop, fieldOf(prop, type).usual]),
  );

/** Puts an item back where new ones lie, without keyframes of its place. */
export function resetMotion(item, type) {
  const place = placeOf(type);
  assign(item, { ...place, keys: keysWithout(item.keys, Object.keys(place)) });
}

export const isAtRest = (item, type) =>
  Object.entries(placeOf(type)).every(
    ([prop, v]) => (item[prop] ?? v) === v && !item.keys?.[prop]?.length,
  );

/** One line about an effect that an item has. */
export function summaryOf(project, id, key) {
  const { item } = locate(project, id);
  const moves = keyPropsOf(key, item).some((prop) => item.keys?.[prop]?.length);
  if (key === 'lut') {
    const name = (project.root ?? project).luts?.find((one) => one.id === item.lut?.id)?.name;
    return effectWords(key, { lut: { ...item.lut, name } });
  }
  return moves ? 'Changes over time' : effectWords(key, item);
}

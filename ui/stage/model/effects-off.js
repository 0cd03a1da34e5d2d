// Which effects an item can have, and switching them off without losing their settings.
import { dropLostVfxKeys, put } from './clean-items.js';
import { assign, keysWithout, offKeys } from './drawn.js';
import {
  EFFECT_KEYS,
  EFFECT_KINDS,
  effectPossible,
  hasEffect,
  withoutEffect,
} from './effect-kinds.js';
import { effectKeyProps } from './item-fields.js';
import { eachItem, findItem, findMedia, itemsOf } from './items.js';
import { openItem } from './open-item.js';
import { refuse } from './refuse.js';

/** What of an item decides which effects it can have. */
function factsOf(project, { type, item }) {
  const media = item.nest ? null : findMedia(project, item.media);
  return {
    nest: !!item.nest,
    sound: media?.kind === 'audio',
    noisy: media?.kind === 'video' && media.hasAudio !== false,
    effectSound: item.kind === 'sfx' || !!item.pack,
    first: type === 'clip' && itemsOf(project, 'clip')[0]?.id === item.id,
  };
}

/** The effects that an item can have: [{key, label, on, has}], in the order of their cards. */
export function itemEffects(project, item) {
  const found = findItem(project, typeof item === 'string' ? item : item?.id);
  if (!found) return [];
  const { type, item: own } = found;
  const facts = factsOf(project, found);
  const off = offKeys(own);
  return EFFECT_KEYS.filter((key) => effectPossible(key, type, facts)).map((key) => {
    const { label } = EFFECT_KINDS[key];
    return { key, label, on: !off.includes(key), has: hasEffect(key, own) };
  });
}

const NAMES = { sound: 'sound', adjust: 'adjustment layer', overlay: 'item' };

// The item, and for noise reduction whatever is linked to it and plays the same file.
function itemsWith(project, itemId, key) {
  const found = openItem(project, itemId);
  if (!EFFECT_KEYS.includes(key))
    refuse(`Unknown effect "${key}". Effects: ${EFFECT_KEYS.join(', ')}.`);
  const { type, item } = found;
  if (!effectPossible(key, type, factsOf(project, found)))
    refuse(`This ${NAMES[type] ?? type} can not have the effect "${EFFECT_KINDS[key].label}".`);
  if (key !== 'denoise' || !item.link) return [item];
  const linked = [...eachItem(project)]
    .map((entry) => entry.item)
    .filter((one) => one !== item && one.link === item.link && one.media === item.media);
  return [item, ...linked.map((one) => openItem(project, one.id).item)];
}

const setOff = (item, keys) => put(item, 'fxOff', keys.length ? keys : null);

/** Switches an effect off, or on again; its settings stay. Answers the effects that are off. */
export function setFxOff(project, itemId, key, off) {
  const items = itemsWith(project, itemId, key);
  for (const item of items) {
    const now = offKeys(item).filter((one) => one !== key);
    if (off) now.push(key);
    setOff(item, offKeys({ fxOff: now }));
  }
  return items[0].fxOff ?? [];
}

/** Takes an effect away with its settings and keyframes; answers the item. */
export function removeFx(project, itemId, key) {
  const items = itemsWith(project, itemId, key);
  for (const item of items) {
    assign(item, { ...withoutEffect(key), keys: keysWithout(item.keys, effectKeyProps(key)) });
    dropLostVfxKeys(item);
    setOff(
      item,
      offKeys(item).filter((one) => one !== key),
    );
  }
  return items[0];
}

// Which effects an item can have, and switching them off without losing their settings.
import { cleanFilter } from '../filters.js';
import { cleanLut, gradeIsEmpty } from '../grade.js';
import { hasKeys } from '../keyframes.js';
import { cleanVlook, cleanVover } from '../vfx.js';
import { DENOISE_LEVELS, FX_KEYS } from './catalog.js';
import { dropLostVfxKeys, put } from './clean-items.js';
import { cleanTextFx, normalizeCrop, normalizeCutout } from './clean-members.js';
import { FX_KEY_PROPS, keysWithout, offKeys } from './drawn.js';
import { clipEffect } from './clips.js';
import { eachItem, findItem, findMedia, itemsOf } from './items.js';
import { openItem } from './open-item.js';
import { refuse } from './refuse.js';

const COLOUR = ['filter', 'grade', 'lut', 'vlook', 'vover'];

function possible(project, { type, item }) {
  const media = findMedia(project, item.media);
  const picture = !item.nest && media?.kind !== 'audio';
  const noisy = !item.nest && media?.kind === 'video' && media.hasAudio !== false;
  if (type === 'clip')
    return [
      ...['crop', 'mask', 'effect'],
      ...(itemsOf(project, 'clip')[0]?.id === item.id ? [] : ['transition']),
      ...(picture ? ['cutout', 'blur', ...COLOUR] : []),
      ...(noisy ? ['denoise'] : []),
    ];
  if (type === 'overlay') {
    if (item.nest) return ['mask', 'blend'];
    if (!picture) return ['denoise'];
    return [
      ...['crop', 'mask', 'cutout', 'blur', 'blend', ...COLOUR],
      ...(noisy ? ['denoise'] : []),
    ];
  }
  if (type === 'sound') return item.kind === 'sfx' || item.pack ? [] : ['denoise'];
  return {
    title: ['mask', 'blend', 'textfx'],
    shape: ['mask', 'blend'],
    comp: ['mask', 'blur', 'blend'],
    adjust: ['blur', 'filter', 'grade', 'vlook', 'vover'],
  }[type];
}

const keyed = (item, key) => FX_KEY_PROPS[key].some((prop) => hasKeys(item, prop));
const isSet = (value) => !!value && value.id !== 'none';

const HAS = {
  crop: (item) => !!normalizeCrop(item.crop) || keyed(item, 'crop'),
  mask: (item) => !!item.mask,
  cutout: (item) => !!normalizeCutout(item.cutout)?.on,
  blur: (item) => item.blur > 0 || keyed(item, 'blur'),
  effect: (item) => !!clipEffect(item),
  transition: (item) => !!item.transition?.type && item.transition.type !== 'none',
  filter: (item) => isSet(cleanFilter(item.filter)),
  grade: (item) => !gradeIsEmpty(item.grade),
  lut: (item) => isSet(cleanLut(item.lut)),
  vlook: (item) => !!cleanVlook(item.vlook),
  vover: (item) => !!cleanVover(item.vover),
  blend: (item) => !!item.blend && item.blend !== 'normal',
  textfx: (item) => !!cleanTextFx(item.fx),
  denoise: (item) => DENOISE_LEVELS.includes(item.denoise),
};

/** The effects that an item can have: [{key, label, on, has}], in the order of their cards. */
export function itemEffects(project, item) {
  const found = findItem(project, typeof item === 'string' ? item : item?.id);
  if (!found) return [];
  const can = possible(project, found);
  const off = offKeys(found.item);
  return FX_KEYS.filter(({ id }) => can.includes(id)).map(({ id: key, label }) => {
    return { key, label, on: !off.includes(key), has: HAS[key](found.item) };
  });
}

const NAMES = { sound: 'sound', adjust: 'adjustment layer', overlay: 'item' };

// The item, and for noise reduction whatever is linked to it and plays the same file.
function itemsWith(project, itemId, key) {
  const found = openItem(project, itemId);
  const effect =
    FX_KEYS.find((entry) => entry.id === key) ??
    refuse(`Unknown effect "${key}". Effects: ${FX_KEYS.map((entry) => entry.id).join(', ')}.`);
  const { type, item } = found;
  if (!possible(project, found).includes(key))
    refuse(`This ${NAMES[type] ?? type} can not have the effect "${effect.label}".`);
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

const MEMBERS = {
  blur: ['blur', 'blurEdge', 'blurEdgeDir'],
  textfx: ['fx'],
};

/** Takes an effect away with its settings and keyframes; answers the item. */
export function removeFx(project, itemId, key) {
  const items = itemsWith(project, itemId, key);
  for (const item of items) {
    if (key === 'effect' || key === 'transition') item[key] = null;
    else for (const member of MEMBERS[key] ?? [key]) delete item[member];
    if (FX_KEY_PROPS[key]) put(item, 'keys', keysWithout(item.keys, FX_KEY_PROPS[key]));
    dropLostVfxKeys(item);
    setOff(
      item,
      offKeys(item).filter((one) => one !== key),
    );
  }
  return items[0];
}

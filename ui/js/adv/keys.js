import { isSameTime } from '../../stage/model/frames.js';

/** Keyframed properties as the timeline names them. */
export const KEY_NAMES = Object.freeze({
  __proto__: null,
  x: 'Position X',
  y: 'Position Y',
  scale: 'Scale',
  rotation: 'Rotation',
  opacity: 'Opacity',
  blur: 'Blur',
  volume: 'Volume',
  'crop.l': 'Crop left',
  'crop.t': 'Crop top',
  'crop.r': 'Crop right',
  'crop.b': 'Crop bottom',
  'mask.x': 'Mask X',
  'mask.y': 'Mask Y',
  'mask.w': 'Mask width',
  'mask.h': 'Mask height',
  'mask.feather': 'Mask softness',
});

/** The properties of an item that have keyframes. */
export const keyProps = (item) =>
  Object.keys(item?.keys ?? {}).filter((prop) => item.keys[prop]?.length);

/** The easing of the first key at `t` (seconds from the item's start). */
export function easeAt(item, t) {
  for (const prop of keyProps(item)) {
    const key = item.keys[prop].find((k) => isSameTime(k.t, t));
    if (key) return key.ease ?? 'linear';
  }
  return 'linear';
}

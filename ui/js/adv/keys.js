import { EFFECT_KINDS } from '../../stage/model/effect-kinds.js';
import { isSameTime } from '../../stage/model/frames.js';
import { ITEM_FIELDS } from '../../stage/model/item-fields.js';
import { vfxKeyLabel } from '../../stage/vfx.js';

/** A keyframed property of an item as the timeline names it, such as "Crop left" or "Look dot size". */
export function keyName(item, prop) {
  if (Object.hasOwn(ITEM_FIELDS, prop)) return ITEM_FIELDS[prop].full ?? ITEM_FIELDS[prop].label;
  const [effect] = prop.split('.');
  const setting = vfxKeyLabel(item[effect], prop);
  return setting ? `${EFFECT_KINDS[effect].label} ${setting.toLowerCase()}` : prop;
}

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

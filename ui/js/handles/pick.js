// Which item lies on top at a point of the picture.
import { textBox } from '../../stage/draw/text-box.js';
import { listFor } from '../adv/items.js';
import { isPopCopy } from '../cutout/pop-out.js';
import { insideItem, localTime } from '../items/item-api.js';
import { trackIdOf } from '../tracks.js';
import { covers, poseOf } from './pose.js';

/** Kinds of one layer, the one drawn last first. */
const KINDS = { text: ['title'], video: ['comp', 'shape', 'overlay'] };

/**
 * The size of a drawn text in canvas pixels and where its middle lies from its turning point; null
 * while it is not drawn.
 */
export function drawnText(area, id) {
  const box = area.querySelector(`.ovr-title[data-title="${CSS.escape(id)}"]`);
  const text = textBox(box);
  return text && { w: text.w, h: text.h, dx: text.x + (text.w - box.clientWidth) / 2, dy: 0 };
}

/** An item's pose at the playhead. */
export const poseNow = (S, area, type, item) =>
  poseOf(
    S.project,
    type,
    item,
    localTime(S, type, item),
    type === 'title' ? drawnText(area, item.id) : null,
  );

/** The item {type, id, item} that is seen on top at a canvas point, or null. */
export function itemAt(S, area, X, Y) {
  const { project } = S;
  const open = (project.tracks ?? []).filter((track) => !track.hidden && !track.locked);
  const rows = ['text', 'video'].flatMap((kind) => open.filter((track) => track.kind === kind));
  for (const track of rows)
    for (const type of track.main && track.kind === 'video' ? ['clip'] : (KINDS[track.kind] ?? []))
      for (const item of listFor(project, type)) {
        // A copy that pops out of its card moves with it and cannot be taken alone.
        if (item.disabled || isPopCopy(item) || !insideItem(S, type, item)) continue;
        if (type !== 'clip' && trackIdOf(project, type, item) !== track.id) continue;
        if (covers(poseNow(S, area, type, item), X, Y)) return { type, id: item.id, item };
      }
  return null;
}

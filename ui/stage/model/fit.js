// Where a picture lies in the frame before its own move, scale and turn.
import { valueAt } from '../keyframes.js';
import { FIT_MODES } from './catalog.js';
import { findMedia } from './items.js';
import { FIT_SNAP } from './limits.js';
import { nestFrame } from './nests.js';
import { clampNum } from './numbers.js';

/** Whether an item shows its whole picture or fills the frame; only footage can fit. */
export function resolveFit(project, item) {
  if (item.nest || !item.media || (item.mode && item.mode !== 'full')) return 'fill';
  const kind = findMedia(project, item.media)?.kind;
  if (kind !== 'video' && kind !== 'image') return 'fill';
  return [item.fit, project.look?.fit].find((fit) => FIT_MODES.includes(fit)) ?? 'fit';
}

function cropAt(item, local) {
  const side = (name) => clampNum(valueAt(item, `crop.${name}`, local), 0, 0.95, 0);
  const crop = { l: side('l'), t: side('t'), r: side('r'), b: side('b') };
  return crop.l || crop.t || crop.r || crop.b ? crop : null;
}

/**
 * Where a fitted picture goes, in canvas pixels: `{x, y, w, h, crop}`. Undefined when the item does
 * not fit; null when it fits but looks exactly like one that fills.
 */
export function fitLayout(project, item, local) {
  if (resolveFit(project, item) !== 'fit') return undefined;
  const media = findMedia(project, item.media);
  const { width: W, height: H } = project.canvas;
  if (!(media.width > 0) || !(media.height > 0)) return null;
  const crop = cropAt(item, local);
  const fw = Math.max(0.05, 1 - (crop?.l ?? 0) - (crop?.r ?? 0));
  const fh = Math.max(0.05, 1 - (crop?.t ?? 0) - (crop?.b ?? 0));
  const a = (media.width * fw) / (media.height * fh) / (W / H);
  const w = a < 1 - FIT_SNAP ? W * a : W;
  const h = a > 1 + FIT_SNAP ? H / a : H;
  if (!crop && w === W && h === H) return null;
  return { x: (W - w) / 2, y: (H - h) / 2, w, h, crop };
}

/** The box that an item's picture fills; the handles in the player are drawn from it too. */
export function pictureBox(project, item, local) {
  const { width: W, height: H } = project.canvas;
  if (item.mode === 'card') return { x: 0.08 * W, y: 0.14 * H, w: 0.84 * W, h: 0.34 * H };
  if (item.mode === 'top') return { x: 0, y: 0, w: W, h: H / 2 };
  if (item.nest) {
    const { k, ox, oy, Wc, Hc } = nestFrame(project, item);
    return { x: ox, y: oy, w: Wc * k, h: Hc * k };
  }
  const fitted = fitLayout(project, item, local);
  return fitted
    ? { x: fitted.x, y: fitted.y, w: fitted.w, h: fitted.h }
    : { x: 0, y: 0, w: W, h: H };
}

// The still cards of the filters library: one picture in the colours of a filter.
import { clampNum } from '../model/numbers.js';
import { filterElementId, filterLayers, filterSvg } from './colour-filter.js';
import { hiddenSvg } from './colour-grade.js';
import { attr, num } from './markup.js';

const BOX = 540; // px that the picture is drawn at, so that glow and soft focus read as on footage

/**
 * Fills `el` with a picture in the colours of a filter. Options: {strength, image (its address),
 * width, height}; without a size the card is as large as `el`.
 */
export function filterSample(el, id, { strength = 1, image = '', width, height } = {}) {
  const w = Math.max(20, clampNum(width, 1, 4096, el.clientWidth || 160));
  const h = Math.max(20, clampNum(height, 1, 4096, el.clientHeight || 200));
  const unit = BOX / 1080;
  const name = filterElementId(id, strength, unit);
  const tall = (BOX * h) / w;
  const picture = `<img src="${attr(image)}" alt="" style="object-position:50% 18%">`;
  const box = `<div class="ovrf-w" style="filter:url(#${attr(name)});">${picture}</div>${filterLayers(id, strength)}`;
  el.innerHTML = `${hiddenSvg('ovrf-defs', filterSvg(id, strength, unit))}<div class="ovr-canvas" style="position:absolute;left:0;top:0;width:${BOX}px;height:${num(tall)}px;transform-origin:0 0;transform:scale(${num(w / BOX, 6)});isolation:isolate;">${box}</div>`;
  Object.assign(el.style, { position: 'relative', overflow: 'hidden' });
  el.__ovrFilter = { id, strength };
  return el;
}

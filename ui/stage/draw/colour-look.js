// The look and the overlay of one item: their markup, and what of them follows the clock.
import { hasKeys, valueAt } from '../keyframes.js';
import { clampNum, roundTo } from '../model/numbers.js';
import { blendCss, cleanVlook, cleanVover } from '../vfx.js';
import { lookAttr, lookDyn, lookMoves, vfxAt, weaveAt } from './looks.js';
import { drawOverlay, overlayKey, vignetteCss } from './looks-overlay.js';
import { updateLook, vfxFilterSvg } from './looks-svg.js';
import { attr, num } from './markup.js';

const hasKeysOf = (item, field) =>
  Object.keys(item.keys ?? {}).some((prop) => prop.startsWith(`${field}.`) && hasKeys(item, prop));

/**
 * What an item's look and overlay need: {id, at(local), filterOn, moves, …}, or null without
 * either. `size` is the box {w, h} that they cover, `span` the item's length.
 */
export function lookSpec(P, item, { id, size, span, strength = 1 }) {
  const look = cleanVlook(item.vlook);
  const over = cleanVover(item.vover);
  if (!look && !over) return null;
  const u = roundTo(Math.min(P.canvas.width, P.canvas.height) / 1080, 4);
  const valueOf = (prop, t) => (hasKeys(item, prop) ? valueAt(item, prop, t) : null);
  const weaveOn = over?.id === 'film-edge' && (over.weave > 0 || hasKeys(item, 'vover.weave'));
  const keyed = !!look && hasKeysOf(item, 'vlook');
  return {
    id,
    u,
    strength,
    span,
    W: size.w,
    H: size.h,
    weaveOn,
    keyed,
    filterOn: !!look || weaveOn,
    hasOverlay: !!over,
    moves: keyed || weaveOn || lookMoves(look),
    /** Everything as it is `local` seconds into the item. */
    at(local) {
      const now = {
        look: look && vfxAt(look, local, valueOf),
        over: over && vfxAt(over, local, valueOf),
      };
      return { ...now, weave: weaveAt(now.over, local, u), dyn: lookDyn(now.look, local, u) };
    },
  };
}

/** The look's SVG filter as it is `local` seconds into the item. */
export function lookFilter(spec, local) {
  const { look, weave, dyn } = spec.at(local);
  return vfxFilterSvg(spec.id, look, { ...spec, weave, dyn });
}

/** The text that the preview's WebGL pass reads. */
export function lookText(spec, local) {
  const { look, weave, dyn } = spec.at(local);
  return lookAttr(look, weave, dyn, spec.u, spec.strength);
}

/**
 * The overlay over a picture: dark corners and a canvas of the box's own pixels, so that drawing
 * never measures the page. `z` are the two z-indexes as styles.
 */
export function overlayLayers(spec, z = ['z-index:2;', 'z-index:3;']) {
  if (!spec?.hasOverlay) return '';
  const { over } = spec.at(0);
  const dark = over.id === 'film-edge' ? vignetteLook(over, spec.strength) : null;
  const corners = dark
    ? `<i class="ovrv-vig" data-ovrvv="${attr(spec.id)}" style="${z[0]}background:${dark.background};opacity:${dark.opacity};"></i>`
    : '';
  const opacity = num(over.opacity * spec.strength, 4);
  return `${corners}<canvas class="ovrv-c" data-fixed="1" width="${num(spec.W, 0)}" height="${num(spec.H, 0)}" style="${z[1]}mix-blend-mode:${blendCss(over.blend)};opacity:${opacity};"></canvas>`;
}

const CORNERS = { id: 'film-edge', vignette: 1 };
const vignetteLook = (over, strength) => ({
  background: vignetteCss(CORNERS).background,
  opacity: num(over.vignette * strength, 4),
});

/** Draws the overlay in `layers` whenever it changes: answers a function of the item's own time. */
export function overlayDrawer(spec, layers) {
  const canvas = layers?.querySelector('.ovrv-c');
  if (!spec?.hasOverlay || !canvas) return null;
  const corners = layers.querySelector('.ovrv-vig');
  const ctx = canvas.getContext('2d');
  let drawn = '';
  return (local) => {
    const { over } = spec.at(local);
    canvas.style.opacity = num(over.opacity * spec.strength, 4);
    if (corners) corners.style.opacity = vignetteLook(over, spec.strength).opacity;
    // How strong it is takes no part in what is painted.
    const key = `${overlayKey(over, local, spec.span)} ${JSON.stringify({ ...over, opacity: 0, vignette: 0 })}`;
    if (key === drawn) return;
    drawn = key;
    drawOverlay(ctx, over, local, spec.span, canvas.width, canvas.height, spec.u);
    canvas.dataset.drawn = over.id;
  };
}

/** Keeps the look's filter in the page in step: answers a function of the item's own time. */
export function lookDrawer(spec, filter) {
  if (!spec?.filterOn || !spec.moves || !filter) return null;
  let drawn = '';
  return (local) => {
    const now = spec.at(local);
    if (spec.keyed) {
      const key = JSON.stringify(now.look);
      if (key !== drawn) {
        drawn = key;
        const fresh = filter.ownerDocument.createElement('div');
        fresh.innerHTML = `<svg>${lookFilter(spec, local)}</svg>`;
        takeOver(filter, fresh.firstChild.firstChild);
      }
    }
    updateLook(filter, now);
  };
}

/** Gives `el` the attributes and content of `fresh`, touching only what differs. */
function takeOver(el, fresh) {
  if (el.children.length !== fresh.children.length || el.nodeName !== fresh.nodeName) {
    el.replaceChildren(...fresh.children);
    return;
  }
  for (const { name, value } of [...fresh.attributes])
    if (el.getAttribute(name) !== value) el.setAttribute(name, value);
  for (let i = 0; i < el.children.length; i += 1) takeOver(el.children[i], fresh.children[i]);
}

/** A number of an item at a time, kept from 0 to 1. */
export const shareAt = (item, prop, local) => clampNum(valueAt(item, prop, local), 0, 1, 0);

// How the stage lies in its host: fitted or zoomed, with the safe-area guide over it.
import { SAFE_AREA_BOXES } from '../model/catalog.js';
import { clamp } from '../model/numbers.js';
import { num } from '../draw/markup.js';

const ZOOM = [0.02, 32];

const finite = (v, other) => (typeof v === 'number' && Number.isFinite(v) ? v : other);

/** Where a canvas of w × h lies in a host, for a view {zoom, x, y}: {zoom, left, top, width, height}. */
export function placeCanvas({ zoom, x, y }, canvas, host) {
  const isFit = finite(zoom, null) === null;
  const k = isFit
    ? Math.min(host.width / canvas.width, host.height / canvas.height)
    : clamp(zoom, ...ZOOM);
  const width = canvas.width * k;
  const height = canvas.height * k;
  return {
    zoom: k,
    left: (host.width - width) / 2 + (isFit ? 0 : finite(x, 0)),
    top: (host.height - height) / 2 + (isFit ? 0 : finite(y, 0)),
    width,
    height,
  };
}

/** Draws the guide of a phone app's buttons over the canvas; none for an unknown `mode`. */
export function drawSafeArea(canvas, mode) {
  canvas.querySelector(':scope > .ovr-safe')?.remove();
  const box = Object.hasOwn(SAFE_AREA_BOXES, mode ?? '') ? SAFE_AREA_BOXES[mode] : null;
  if (!box) return;
  const guide = canvas.ownerDocument.createElement('div');
  guide.className = 'ovr-safe';
  guide.dataset.safe = mode;
  const share = (v) => `${num(100 * v, 3)}%`;
  Object.assign(guide.style, {
    left: share(box.left),
    top: share(box.top),
    width: share(box.right - box.left),
    height: share(box.bottom - box.top),
  });
  canvas.append(guide);
}

const LAYERS = 'video, img, .ovr-xf, .ovr-oxf, .ovr-nest, canvas.ovrf-gl';

/**
 * Sets the inline style of every layer again, which makes a web view that was covered build them
 * anew and changes nothing that is drawn. Answers how many.
 */
export function wakeLayers(root) {
  const layers = root.querySelectorAll(LAYERS);
  for (const el of layers) el.setAttribute('style', el.getAttribute('style') ?? '');
  return layers.length;
}

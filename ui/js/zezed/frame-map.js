// From the pixels of a composition's picture to those of the screen, as numbers only.

/**
 * Where the picture lies: {kx, ky, ox, oy, sx, sy}. Its point (x, y) is at (sx + x·kx, sy + y·ky) in the
 * window and at (ox + x·kx, oy + y·ky) in the layer over it. `frame` is the drawn box of the page's
 * frame, `layout` {w, h} its own size, `origin` the box of the layer; without a frame `fallback` {k,
 * left, top} of the view counts. Null when neither is known.
 */
export function frameMap(frame, layout, origin, fallback) {
  if (!origin) return null;
  if (frame?.width > 0 && frame.height > 0 && layout?.w > 0 && layout.h > 0) {
    return {
      kx: frame.width / layout.w,
      ky: frame.height / layout.h,
      ox: frame.left - origin.left,
      oy: frame.top - origin.top,
      sx: frame.left,
      sy: frame.top,
    };
  }
  if (!(fallback?.k > 0)) return null;
  const { k, left, top } = fallback;
  return { kx: k, ky: k, ox: left, oy: top, sx: origin.left + left, sy: origin.top + top };
}

/** The point of the picture under a point of the window. */
export const toPicture = (map, cx, cy) => ({
  x: (cx - map.sx) / map.kx,
  y: (cy - map.sy) / map.ky,
});

/** A box {l, t, w, h} of the picture in the layer over it. */
export const toLayer = (map, { l, t, w, h }) => ({
  l: map.ox + l * map.kx,
  t: map.oy + t * map.ky,
  w: w * map.kx,
  h: h * map.ky,
});

/** So many pixels of the screen, in pixels of the picture. */
export const pictureDist = (map, px) => px / Math.min(map.kx, map.ky);

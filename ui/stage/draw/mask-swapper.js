// The preview's masks. A browser loads a mask picture in its own time and would draw the item
// without any mask meanwhile, so a new mask is put on only once its picture is ready.
import { applyItemCss } from './css.js';

const MOST = 240; // loaded pictures that are kept
const BEHIND = 3; // frames whose masks are loaded ahead of need
const AHEAD = 8;

const addressOf = (url) => url.slice(url.indexOf('"') + 1, url.lastIndexOf('"'));

/**
 * Holds masks back until they can be drawn: {fps, set(el, url, put), warm(url), update(el, cssAt,
 * u, len), size, has(url)}. `opts.load(url)` loads a picture (a promise); the page's own way else.
 */
export function maskSwapper(win, opts = {}) {
  const load =
    opts.load ??
    ((url) => {
      const image = new win.Image();
      image.src = addressOf(url);
      return image.decode();
    });
  const pictures = new Map(); // url -> {ready, loaded}, most recently used last
  const wanted = new WeakMap();

  const picture = (url) => {
    let entry = pictures.get(url);
    if (entry) pictures.delete(url);
    else {
      entry = { ready: false };
      const done = () => {
        entry.ready = true;
      };
      entry.loaded = load(url).then(done, done);
    }
    pictures.set(url, entry);
    if (pictures.size > MOST) pictures.delete(pictures.keys().next().value);
    return entry;
  };

  const swapper = {
    fps: 30,

    /** Puts a mask on as soon as it can be drawn, unless another one is wanted by then. */
    set(el, url, put) {
      wanted.set(el, url);
      const entry = url ? picture(url) : null;
      if (!entry || entry.ready) put(url);
      else entry.loaded.then(() => wanted.get(el) === url && put(url));
    },

    warm(url) {
      if (url) picture(url);
    },

    /** Puts an item's CSS on at `u` seconds of its `len`; its mask is that of the nearest frame. */
    update(el, cssAt, u, len) {
      const frame = 1 / swapper.fps;
      const maskAt = (t) => {
        const css = cssAt(Math.min(len, Math.max(0, t)));
        return css.spill ? css.se.mask : css.mask;
      };
      const nearest = Math.round(u / frame) * frame;
      const mask = maskAt(nearest);
      const css = cssAt(u);
      if (css.spill) css.se = { ...css.se, mask };
      else css.mask = mask;
      applyItemCss(el, css, swapper.set);
      if (maskAt(nearest - frame) === mask && maskAt(nearest + frame) === mask) return;
      for (let i = -BEHIND; i <= AHEAD; i += 1) swapper.warm(maskAt(nearest + i * frame));
    },

    get size() {
      return pictures.size;
    },
    has: (url) => pictures.has(url),
  };
  return swapper;
}

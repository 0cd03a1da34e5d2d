// The canvas that the player draws on: its elements, how it lies in its host, and the guide over it.
import { maskSwapper } from '../draw/mask-swapper.js';
import { stageMarkup } from '../draw/tree.js';
import { setSource } from './media.js';
import { drawSafeArea, placeCanvas, wakeLayers } from './view.js';

// Those inside a component are moved by it, and must begin anew with it.
const PICTURES = 'img[src]:not([data-ci] img)';

/**
 * Adds a canvas to `host`, and a park for media elements that are not shown. `moved(view)` tells that it
 * lies elsewhere, and `shown()` that the page can be seen again.
 */
export function createCanvas(host, { asset, moved, shown }) {
  const doc = host.ownerDocument;
  const win = doc.defaultView;
  host.classList.add('ovr-host');
  const el = doc.createElement('div');
  el.className = 'ovr-canvas';
  el.ovrMasks = maskSwapper(win);
  const park = doc.createElement('div');
  park.className = 'ovr-park';
  host.append(el, park);

  let project = null;
  let wanted = { zoom: null, x: 0, y: 0 };
  let placed = null;
  let size = { width: 0, height: 0 }; // of the host; reading it at every edit would lay the page out again
  let safeArea;
  let gone = false;

  const measure = () => (size = { width: host.clientWidth, height: host.clientHeight });

  function place() {
    if (!size.width || !size.height) measure();
    if (!project || !size.width || !size.height) return;
    const now = placeCanvas(wanted, project.canvas, size);
    el.style.transform = `translate(${now.left}px, ${now.top}px) scale(${now.zoom})`;
    const changed = !placed || Object.keys(now).some((k) => Math.abs(now[k] - placed[k]) > 1e-6);
    placed = now;
    if (changed) moved(now);
  }
  function resized() {
    measure();
    place();
  }
  const observer = win.ResizeObserver ? new win.ResizeObserver(resized) : null;
  observer?.observe(host);
  if (!observer) win.addEventListener('resize', resized);

  /** A window that was covered may have lost its layers. */
  function shownAgain() {
    if (doc.visibilityState === 'hidden' || !project) return;
    resized();
    wakeLayers(el);
    shown();
    win.setTimeout(() => !gone && wakeLayers(el), 250);
  }
  doc.addEventListener('visibilitychange', shownAgain);
  win.addEventListener('pageshow', shownAgain);

  return {
    el,
    park,
    get view() {
      return placed;
    },

    /** The pictures that stand on it. */
    pictures: () => [...el.querySelectorAll(PICTURES)],

    /**
     * Puts the markup of a drawn project on the canvas. Videos have no file yet: they get it around
     * their time. The elements `kept` of the scene before are used again, each for its own item if that
     * is still there, so that nothing flashes after an edit.
     */
    write(P, kept) {
      project = P;
      const { width, height } = P.canvas;
      Object.assign(el.style, { width: `${width}px`, height: `${height}px` });
      const template = doc.createElement('template');
      template.innerHTML = stageMarkup(P, { mode: 'preview', asset });
      for (const video of template.content.querySelectorAll('video[src]')) {
        video.dataset.src = video.getAttribute('src');
        video.removeAttribute('src');
      }
      el.replaceChildren(template.content);
      const known = new Map();
      for (const old of kept) {
        const url = old.dataset.src ?? old.src;
        known.set(url, [...(known.get(url) ?? []), old]);
      }
      let left = [...el.querySelectorAll(`video[data-src], ${PICTURES}`)];
      for (const fits of [(a, b) => a.dataset.item === b.dataset.item, () => true])
        left = left.filter((fresh) => {
          const olds = known.get(fresh.dataset.src ?? fresh.src) ?? [];
          const at = olds.findIndex((old) => fits(old, fresh));
          if (at < 0) return true;
          const [old] = olds.splice(at, 1);
          if (fresh.dataset.item) old.dataset.item = fresh.dataset.item;
          fresh.replaceWith(old);
          return false;
        });
      for (const old of kept) if (old.nodeName === 'VIDEO' && !old.isConnected) setSource(old, '');
    },

    place,

    setView(view) {
      wanted = { zoom: view?.zoom ?? null, x: view?.x, y: view?.y };
      place();
    },

    /** Draws the guide again; with a `mode` that one from now on, undefined for the project's own. */
    guide(...mode) {
      if (mode.length) [safeArea] = mode;
      if (project) drawSafeArea(el, safeArea === undefined ? project.safeArea : safeArea);
    },

    destroy() {
      gone = true;
      observer?.disconnect();
      win.removeEventListener('resize', resized);
      doc.removeEventListener('visibilitychange', shownAgain);
      win.removeEventListener('pageshow', shownAgain);
      el.remove();
      park.remove();
      host.classList.remove('ovr-host');
    },
  };
}

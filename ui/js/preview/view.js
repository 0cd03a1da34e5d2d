// The picture of the player: zoomed and moved, with rulers in canvas pixels. The hand that moves it stands in
// hand.js, the guide lines in guide-lines.js.
import { clamp, el, raf } from '../dom.js';
import { ZOOM_MAX, ZOOM_MIN, nextZoom, viewGeometry } from './geometry.js';
import { createGuideLines } from './guide-lines.js';
import { createHand } from './hand.js';
import { RULER, drawRuler } from './ruler.js';
import { onRulers, rulersOn } from './rulers.js';

export { ZOOM_STEPS } from './geometry.js';

const KEEP = 48; // px of the picture that always stay in the area
const WHEEL = 0.006;
const LINE = 16; // px of a wheel's line

/**
 * Keeps the view of a player. `els` is {frame, area, guides}: the box that also gets the rulers, the
 * area of the picture in it, and the layer of the guide lines over the area. `state` {fit, zoom, x, y}
 * is kept by the caller. `opts`: onChange(geometry), onSpaceTap(), readout(text), onHand(on),
 * onGuides(list).
 */
export function createView(S, els, state, opts = {}) {
  const { frame, area, guides: layer } = els;
  const top = el('<canvas class="cv-ruler cv-top" aria-hidden="true"></canvas>');
  const side = el('<canvas class="cv-ruler cv-side" aria-hidden="true"></canvas>');
  const markX = el('<i class="cv-mark cv-mark-x" hidden></i>');
  const markY = el('<i class="cv-mark cv-mark-y" hidden></i>');
  frame.classList.add('cv-frame');
  frame.append(el('<i class="cv-corner"></i>'), top, side, markX, markY);

  let stage = null;
  let over = false; // whether the pointer is over the picture
  let drawn = '';

  const canvas = () => S.project.canvas;
  // Read when it changes: at every edit it would lay the page out once more.
  let size = { width: 0, height: 0 };
  const measure = () => (size = { width: area.clientWidth, height: area.clientHeight });
  const geom = () => viewGeometry(canvas(), size.width ? size : measure(), state);

  // --- Zoom and place --------------------------------------------------------------------------------

  function apply() {
    if (!state.fit) {
      const g = geom();
      const most = (all, part) => Math.max(0, (all + part) / 2 - KEEP);
      state.x = clamp(state.x || 0, -most(g.aw, g.w), most(g.aw, g.w));
      state.y = clamp(state.y || 0, -most(g.ah, g.h), most(g.ah, g.h));
    }
    const g = geom();
    stage?.setView({ zoom: g.k, x: state.fit ? 0 : state.x, y: state.fit ? 0 : state.y });
    redraw();
    opts.onChange?.(g);
  }

  /** The canvas point under the anchor (px in the area) stays under it. */
  function zoomTo(z, ax = geom().aw / 2, ay = geom().ah / 2) {
    const g = geom();
    const zoom = clamp(z, ZOOM_MIN, ZOOM_MAX);
    const { width, height } = canvas();
    const x = (ax - g.left) / g.k;
    const y = (ay - g.top) / g.k;
    Object.assign(state, {
      fit: false,
      zoom,
      x: ax - x * zoom - (g.aw - width * zoom) / 2,
      y: ay - y * zoom - (g.ah - height * zoom) / 2,
    });
    apply();
  }

  function fit() {
    Object.assign(state, { fit: true, zoom: null, x: 0, y: 0 });
    apply();
  }

  function panBy(dx, dy) {
    if (state.fit) Object.assign(state, { fit: false, zoom: geom().k, x: 0, y: 0 });
    state.x += dx;
    state.y += dy;
    apply();
  }

  const inArea = (event) => {
    const box = area.getBoundingClientRect();
    return { x: event.clientX - box.left, y: event.clientY - box.top };
  };

  function wheel(event) {
    const unit = event.deltaMode ? LINE : 1;
    if (event.ctrlKey || event.metaKey) {
      event.preventDefault();
      const by = clamp(event.deltaY * unit, -40, 40);
      const { x, y } = inArea(event);
      zoomTo(geom().k * Math.exp(-by * WHEEL), x, y);
    } else if (!state.fit) {
      event.preventDefault();
      const [dx, dy] =
        event.shiftKey && !event.deltaX ? [event.deltaY, 0] : [event.deltaX, event.deltaY];
      panBy(-dx * unit, -dy * unit);
    }
  }

  const hand = createHand(area, {
    panBy,
    isOver: () => over,
    onTap: opts.onSpaceTap,
    onHand: opts.onHand,
  });

  // --- Rulers and the pointer on them -----------------------------------------------------------------------

  const redraw = raf(() => {
    const on = rulersOn();
    const g = geom();
    const { width, height } = canvas();
    frame.classList.toggle('cv-bare', !on);
    const now = JSON.stringify([on, g, width, height, devicePixelRatio]);
    if (now !== drawn) {
      drawn = now;
      if (on) {
        drawRuler(top, { length: g.aw, start: g.left, k: g.k, size: width });
        drawRuler(side, { length: g.ah, start: g.top, k: g.k, size: height, upright: true });
      }
    }
    guides.place(g);
  });

  function point(event) {
    const g = geom();
    const { x, y } = inArea(event);
    over = true;
    const inside = x >= g.left && y >= g.top && x <= g.left + g.w && y <= g.top + g.h;
    markX.hidden = markY.hidden = !inside;
    if (!inside) return opts.readout?.('');
    const shift = rulersOn() ? RULER : 0;
    markX.style.transform = `translateX(${x + shift}px)`;
    markY.style.transform = `translateY(${y + shift}px)`;
    const at = (v, start) => Math.round((v - start) / g.k);
    opts.readout?.(`x ${at(x, g.left)}   y ${at(y, g.top)}`);
  }
  function leave() {
    over = false;
    markX.hidden = markY.hidden = true;
    opts.readout?.('');
  }

  const guides = createGuideLines(S, layer, {
    geom,
    inArea,
    redraw,
    readout: opts.readout,
    onGuides: opts.onGuides,
  });

  const ends = [onRulers(apply)];
  function listen(target, name, fn, options) {
    target.addEventListener(name, fn, options);
    ends.push(() => target.removeEventListener(name, fn, options));
  }
  listen(area, 'wheel', wheel, { passive: false });
  listen(area, 'pointerdown', hand.press, true);
  listen(area, 'pointermove', point);
  listen(area, 'pointerleave', leave);
  listen(window, 'keydown', hand.keyDown, true);
  listen(window, 'keyup', hand.keyUp, true);
  listen(window, 'blur', hand.lost);
  listen(layer, 'pointerdown', (event) => {
    if (event.button === 0 && !hand.active) guides.press(event);
  });
  listen(layer, 'dblclick', guides.remove);
  listen(top, 'pointerdown', (event) => event.button === 0 && guides.pull(event, 'y'));
  listen(side, 'pointerdown', (event) => event.button === 0 && guides.pull(event, 'x'));
  const observer = new ResizeObserver(() => {
    measure();
    apply();
  });
  observer.observe(area);
  ends.push(() => observer.disconnect(), redraw.cancel);
  frame.classList.toggle('cv-bare', !rulersOn());
  guides.rebuild();

  return {
    state,
    geom,
    zoomTo,
    fit,
    stepZoom: (dir) => zoomTo(nextZoom(geom().k, dir)),
    panBy,
    setHand: hand.choose,
    apply,
    get hand() {
      return hand.chosen;
    },
    attachStage(next) {
      stage = next;
      apply();
    },
    centreLines: guides.centre,
    thirds: guides.thirds,
    clearGuides: guides.clear,
    guideCount: guides.count,
    rebuildGuides: guides.rebuild,
    destroy: () => ends.forEach((end) => end()),
  };
}

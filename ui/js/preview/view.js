// The picture of the player: zoomed and moved, with rulers and guide lines in canvas pixels.
import { clamp, el, isTyping, raf } from '../dom.js';
import { startDrag } from '../drag.js';
import { hasOverlay } from '../ui.js';
import { ZOOM_MAX, ZOOM_MIN, nextZoom, viewGeometry } from './geometry.js';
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
  let hand = false;
  let space = null; // {dragged} while the key is held over the picture
  let over = false;
  let drawn = '';
  const lines = new Map(); // element to its place in the list of guides

  const canvas = () => S.project.canvas;
  const geom = () =>
    viewGeometry(canvas(), { width: area.clientWidth, height: area.clientHeight }, state);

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
  function zoomTo(z, ax = area.clientWidth / 2, ay = area.clientHeight / 2) {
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

  function setHand(on) {
    hand = !!on;
    paintHand();
    opts.onHand?.(hand);
  }
  const paintHand = () => area.classList.toggle('cv-hand', hand || !!space);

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

  function press(event) {
    const pans = event.button === 1 || (event.button === 0 && (hand || space));
    if (!pans) return;
    event.preventDefault();
    event.stopPropagation();
    let last = { dx: 0, dy: 0 };
    startDrag(
      event,
      {
        move(at) {
          if (space) space.dragged = true;
          panBy(at.dx - last.dx, at.dy - last.dy);
          last = at;
        },
      },
      { threshold: 2, cursor: 'grabbing' },
    );
  }

  // --- Space: the hand while it is held, play or pause when it is tapped -----------------------------------

  function keyDown(event) {
    if (event.key !== ' ' || event.ctrlKey || event.metaKey || event.altKey) return;
    if (!space && (!over || isTyping(event.target) || hasOverlay())) return;
    // Handled: the editor's own Space must not play as well.
    event.preventDefault();
    if (space || event.repeat) return;
    space = { dragged: false };
    paintHand();
  }
  function keyUp(event) {
    if (event.key !== ' ' || !space) return;
    event.preventDefault();
    const { dragged } = space;
    space = null;
    paintHand();
    if (!dragged) opts.onSpaceTap?.();
  }
  function lost() {
    space = null;
    paintHand();
  }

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
    placeGuides(g);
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

  // --- Guides ---------------------------------------------------------------------------------------------------

  const guideList = () => {
    const list = S.root.view?.guides;
    return Array.isArray(list) ? list.filter((guide) => Number.isFinite(guide?.pos)) : [];
  };

  function saveGuides(list) {
    S.root.view = { ...S.root.view, guides: list };
    S.touch();
    rebuildGuides();
    opts.onGuides?.(list);
  }

  function rebuildGuides() {
    lines.clear();
    layer.replaceChildren(
      ...guideList().map((guide, i) => {
        const line = el('<i class="cv-guide"></i>');
        line.classList.add(guide.axis === 'x' ? 'x' : 'y');
        lines.set(line, i);
        return line;
      }),
    );
    redraw();
  }

  const putLine = (line, { axis, pos }, g) =>
    (line.style.transform =
      axis === 'x' ? `translateX(${g.left + pos * g.k}px)` : `translateY(${g.top + pos * g.k}px)`);

  function placeGuides(g) {
    const list = guideList();
    for (const [line, i] of lines) if (list[i]) putLine(line, list[i], g);
  }

  /** Drags a guide: the one at `index`, or a new one out of a ruler. */
  function dragGuide(event, axis, index = -1) {
    event.preventDefault();
    event.stopPropagation();
    const fresh = index < 0;
    const line = fresh
      ? el(`<i class="cv-guide ${axis}"></i>`)
      : [...lines].find(([, i]) => i === index)[0];
    if (fresh) layer.append(line);
    let pos = 0;
    let outside = true;
    let moved = false;
    startDrag(
      event,
      {
        start: () => void (moved = true),
        move(at) {
          const g = geom();
          const { x, y } = inArea({ clientX: at.x, clientY: at.y });
          pos = Math.round(axis === 'x' ? (x - g.left) / g.k : (y - g.top) / g.k);
          outside = x < 0 || y < 0 || x > g.aw || y > g.ah;
          line.classList.toggle('out', outside);
          putLine(line, { axis, pos }, g);
          opts.readout?.(`${axis} ${pos}`);
        },
        drop() {
          const list = guideList().map((guide) => ({ ...guide }));
          if (outside && fresh) return;
          if (outside) list.splice(index, 1);
          else if (fresh) list.push({ axis, pos });
          else list[index] = { axis, pos };
          saveGuides(list);
        },
        finish() {
          opts.readout?.('');
          // A click leaves the line in the page: the second one of a double-click looks for it.
          if (moved || fresh) rebuildGuides();
        },
      },
      { threshold: 2, cursor: axis === 'x' ? 'ew-resize' : 'ns-resize' },
    );
  }

  function addGuides(wanted) {
    const list = [...guideList()];
    for (const guide of wanted) {
      if (!list.some(({ axis, pos }) => axis === guide.axis && pos === guide.pos)) list.push(guide);
    }
    if (list.length > guideList().length) saveGuides(list);
  }
  const parts = (shares) => {
    const { width, height } = canvas();
    return shares.flatMap((share) => [
      { axis: 'x', pos: Math.round(width * share) },
      { axis: 'y', pos: Math.round(height * share) },
    ]);
  };

  const pressLine = (event) => {
    const index = lines.get(event.target);
    if (index !== undefined && event.button === 0 && !hand && !space) {
      dragGuide(event, guideList()[index].axis === 'x' ? 'x' : 'y', index);
    }
  };
  const removeLine = (event) => {
    const index = lines.get(event.target);
    if (index !== undefined) saveGuides(guideList().toSpliced(index, 1));
  };

  const ends = [onRulers(apply)];
  function listen(target, name, fn, options) {
    target.addEventListener(name, fn, options);
    ends.push(() => target.removeEventListener(name, fn, options));
  }
  listen(area, 'wheel', wheel, { passive: false });
  listen(area, 'pointerdown', press, true);
  listen(area, 'pointermove', point);
  listen(area, 'pointerleave', leave);
  listen(window, 'keydown', keyDown, true);
  listen(window, 'keyup', keyUp, true);
  listen(window, 'blur', lost);
  listen(layer, 'pointerdown', pressLine);
  listen(layer, 'dblclick', removeLine);
  listen(top, 'pointerdown', (event) => event.button === 0 && dragGuide(event, 'y'));
  listen(side, 'pointerdown', (event) => event.button === 0 && dragGuide(event, 'x'));
  const observer = new ResizeObserver(apply);
  observer.observe(area);
  ends.push(() => observer.disconnect(), redraw.cancel);
  frame.classList.toggle('cv-bare', !rulersOn());
  rebuildGuides();

  return {
    state,
    geom,
    zoomTo,
    fit,
    stepZoom: (dir) => zoomTo(nextZoom(geom().k, dir)),
    panBy,
    setHand,
    apply,
    get hand() {
      return hand;
    },
    attachStage(next) {
      stage = next;
      apply();
    },
    centreLines: () => addGuides(parts([1 / 2])),
    thirds: () => addGuides(parts([1 / 3, 2 / 3])),
    clearGuides: () => guideList().length && saveGuides([]),
    guideCount: () => guideList().length,
    rebuildGuides,
    destroy: () => ends.forEach((end) => end()),
  };
}

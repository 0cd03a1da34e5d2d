// Puts a transition's frames onto the elements of the stage.

import { blendCss } from '../vfx.js';
import { fullTransition, progressAt, transitionDef } from '../transitions.js';
import { clamp } from '../model/numbers.js';
import { putStyle } from './clock.js';
import { num } from './markup.js';
import { drawCommands } from './transition-canvas.js';
import { layerCss } from './transition-css.js';
import { blurUnit, drawingOf, frameOf, sizeOf } from './transition-frames.js';
import { detailOf, drawPass, seenScale } from './transition-pass.js';

const PLAIN = { show: true };

/**
 * The elements of one clip that transitions move: its `box`, the moving picture `trx` in it and, in the
 * player, what that holds (`inner`), the tint, the canvas of the picture pass with its host, and the film's filters for a blur along a direction.
 */
export function kitBoxes(box, film) {
  const trx = box.firstElementChild;
  if (!trx?.classList.contains('ovr-trx')) return null;
  const pass = trx.querySelector('canvas.ovr-trp');
  return {
    box,
    trx,
    inner: trx.querySelector(':scope > .ovr-trs'),
    pass,
    host: pass?.parentElement ?? null,
    film,
    tint: trx.querySelector('i.ovr-trt'),
    // By its own name: the clip's blur has a filter too, and that one must stay as it is.
    streak: trx.querySelector('filter[data-ovrb^="ovrtb-"]'),
    owner: null, // the transition that moves it now
    redraw: null, // draws the same moment again, when the film's picture has come
  };
}

/** The blur along a direction; answers what it adds to the filter. */
function streakFilter(e, streak) {
  const text = streak ? streak.map((v) => num(v, 3)).join(' ') : '';
  if (e.film) {
    for (const blur of e.streak?.querySelectorAll('[data-ovrb-s]') ?? [])
      blur.setAttribute('stdDeviation', text || '0');
    return text && e.streak ? `url(#${e.streak.id})` : '';
  }
  const coloured = e.trx.querySelectorAll('[data-ovrf]');
  for (const el of coloured)
    if (text) el.setAttribute('data-ovrtb', text);
    else el.removeAttribute('data-ovrtb');
  return text && !coloured.length ? `blur(${num((streak[0] + streak[1]) / 2.5, 3)}px)` : '';
}

/**
 * How the player filters a picture: {share (of its size), least (px of a blur)}. WebKitGTK without a
 * graphics card filters every px of the frame, however small that is seen, and takes ten times as long for
 * blurs below 2 px: while the film plays, they get room to be larger, or are left out.
 */
function quickFilter({ inner }, sigma) {
  const root = inner.closest('.ovr-canvas');
  const seen = clamp((Math.ceil(8 * seenScale(root)) / 8) * detailOf(root), 1 / 8, 1);
  if (root.ovrDetail === undefined) return { share: seen };
  return { share: Math.max(seen, Math.min(5 / 8, 2 / sigma)), least: 2 };
}

/** Shows one clip's picture as a layer says. `k` is px per px of a 1080 px frame. */
export function applyLayer(e, layer, W, H, k) {
  let L = layer;
  e.redraw = null;
  if (e.pass) {
    if (L.cam && L.show) {
      e.redraw = () => applyLayer(e, layer, W, H, k);
      if (drawPass(e.pass, e.host, e.box, L.cam, W, H)) {
        const { show, opacity, tint, clip, mask } = L;
        L = { show, opacity, tint, clip, mask };
      }
    } else e.pass.style.display = 'none';
  }
  let css = layerCss(L, W, H, k);
  if (css.filter && e.inner && !L.carry)
    css = layerCss(L, W, H, k, quickFilter(e, (L.blur || 0) * k));
  const streak = streakFilter(e, css.streak);
  const size = css.share < 1 ? `${num(100 * css.share, 4)}%` : '';
  const whole = css.share < 1 ? `${num(100 / css.share, 4)}%` : '';
  const shape = { 'clip-path': css.clip, 'mask-image': css.mask };
  const none = { 'clip-path': '', 'mask-image': '' };
  // The film's pictures are set visible one by one, so only opacity hides a whole box.
  putStyle(e.box, { opacity: L.show ? '' : '0', ...(L.carry ? none : shape) });
  putStyle(e.trx, {
    transform: css.transform,
    width: size,
    height: size,
    opacity: css.opacity,
    'transform-origin': css.origin === '50% 50%' ? '' : css.origin,
    filter: [streak, css.filter].filter(Boolean).join(' '),
    ...(L.carry ? shape : none),
  });
  if (e.inner)
    putStyle(e.inner, {
      transform: size && `scale(${num(css.share, 4)})`,
      width: whole,
      height: whole,
    });
  putStyle(e.tint, {
    'background-color': css.tint?.color ?? '',
    opacity: css.tint ? num(css.tint.amount, 4) : '',
  });
}

/** Gives a canvas the pixels that it is shown with, unless its size is fixed. */
export function fitCanvas(canvas) {
  if (canvas.hasAttribute('data-fixed')) return;
  const detail = detailOf(canvas.closest('.ovr-canvas'));
  const ratio = detail * (canvas.ownerDocument.defaultView.devicePixelRatio || 1);
  const box = canvas.getBoundingClientRect();
  const width = Math.max(1, Math.round(box.width * ratio));
  const height = Math.max(1, Math.round(box.height * ratio));
  if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
}

function paintOn(canvas, size, paint) {
  fitCanvas(canvas);
  const g = canvas.getContext('2d');
  g.clearRect(0, 0, canvas.width, canvas.height);
  g.save();
  paint(g, { ...size, w: canvas.width, h: canvas.height });
  g.restore();
}

/** Draws the moment p of a transition on `els`: {a, b, canvas, glow, flash}, each may be missing. */
export function applyFrame(els, def, t, p, size) {
  const { w: W, h: H } = size;
  const drawing = drawingOf(def);
  const k = blurUnit(def, t, W, H);
  const F = frameOf(def, t, p, size);
  if (els.a) applyLayer(els.a, F.out, W, H, k);
  if (els.b) applyLayer(els.b, F.in, W, H, k);
  if (els.a) putStyle(els.a.box, { 'z-index': F.top === 'out' ? '1' : '' });
  if (els.flash)
    putStyle(els.flash, {
      'background-color': F.flash?.color ?? '',
      opacity: F.flash ? num(F.flash.opacity, 4) : '',
    });
  if (els.glow && def.glow) {
    putStyle(els.glow, { display: 'block' });
    paintOn(els.glow, size, (g, full) => drawing.paintGlow(g, t, p, full));
  }
  if (els.canvas && def.canvas) {
    putStyle(els.canvas, {
      display: 'block',
      'mix-blend-mode': def.blend ? blendCss(def.blend) : '',
    });
    paintOn(els.canvas, size, (g, full) => {
      drawCommands(g, F.draw ?? [], full.w, full.h);
      drawing.paint?.(g, t, p, full);
    });
  }
}

/** Takes away what a transition has painted over the pictures. */
function clearShared({ flash, canvas, glow }) {
  if (flash) putStyle(flash, { opacity: '', 'background-color': '' });
  for (const layer of [canvas, glow]) if (layer) putStyle(layer, { display: '' });
}

/**
 * Lets the clock draw a transition: `cut` is when the clips change, `span` {pre, post} how long it runs
 * on both sides. `els` are {a, b, shared: {canvas, glow, flash}}; `shared` is one object for all
 * transitions of a scene.
 */
export function addTransition(clock, tr, { a, b, shared }, cut, span, W, H) {
  const t = fullTransition(tr);
  const dur = span.pre + span.post;
  if (!t || !(dur > 0)) return;
  const def = transitionDef(t.type);
  const size = sizeOf(def, t, span, W, H);
  const start = cut - span.pre;
  const parts = [a, b, shared].filter(Boolean);
  const me = {};
  // When time jumped, a neighbouring transition may hold the same parts already, or still.
  const take = (part) => {
    if (part === shared && part.owner && part.owner !== me) clearShared(part);
    part.owner = me;
  };
  const leave = (part) => {
    if (part.owner !== me) return;
    part.owner = null;
    if (part === shared) {
      clearShared(part);
      return;
    }
    applyLayer(part, PLAIN, W, H, 1);
    putStyle(part.box, { 'z-index': '' });
  };
  clock.during(start, start + dur, {
    show: (on) => {
      if (!on) parts.forEach(leave);
    },
    draw: (local) => {
      parts.forEach(take);
      applyFrame({ a, b, ...shared }, def, t, progressAt(def, span, local, size.cut), size);
    },
  });
}

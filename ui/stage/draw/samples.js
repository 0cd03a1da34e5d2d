// The moving cards of the transition, effect and look galleries, drawn with the real stage.
import { EFFECTS } from '../model/catalog.js';
import {
  fullTransition,
  hasPass,
  isStyledBurn,
  transitionDef,
  transitionSpan,
} from '../transitions.js';
import { blendCss, isLookId, isOverlayId, vfxDefaults } from '../vfx.js';
import { startClock } from './clock.js';
import { addEffect } from './effects.js';
import { lookDyn, lookParts, lookPixels } from './looks.js';
import { drawOverlay, overlayKey, vignetteCss } from './looks-overlay.js';
import { attr, num } from './markup.js';
import { addTransition, kitBoxes } from './transition-draw.js';
import { addBurn } from './transition.js';

/** How long a card's loop is, in seconds. */
export const LOOP = 2.6;

const CUTS = [0.95, 2.25];
const CLIP = 1.3;
const FACE = 'object-position:50% 18%;'; // keeps a face in view
const OTHER = 'transform:scaleX(-1);filter:hue-rotate(200deg) saturate(0.75) brightness(0.9);';

// Two plain pictures of 100 × 100, for cards whose motion should speak alone.
const PLAIN = [
  ['#2F6BFF', '#BFD4FF', '#173A9E'],
  ['#BFD4FF', '#2F6BFF', '#6E9BFF'],
];
const HILLS = 'M0 78 Q22 56 46 72 T100 64 V100 H0Z';
const WAVE = 'M0 80 Q25 68 50 80 T100 80 V100 H0Z';

const plainSvg = (k) => {
  const [field, form, ground] = PLAIN[k];
  const shape = k
    ? `<rect x="22" y="22" width="34" height="34" rx="7" fill="${form}"/><path d="${WAVE}" fill="${ground}"/>`
    : `<circle cx="68" cy="32" r="13" fill="${form}"/><path d="${HILLS}" fill="${ground}"/>`;
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100" preserveAspectRatio="xMidYMid slice" width="100%" height="100%"><rect width="100" height="100" fill="${field}"/>${shape}</svg>`;
};

/** Paints a plain picture like `plainSvg`, for the picture pass, which reads pixels. */
function paintPlain(canvas, k) {
  const ctx = canvas.getContext('2d');
  const { width, height } = canvas;
  const side = Math.max(width, height);
  const [field, form, ground] = PLAIN[k];
  const view = canvas.ownerDocument.defaultView;
  ctx.translate((width - side) / 2, (height - side) / 2);
  ctx.scale(side / 100, side / 100);
  ctx.fillStyle = field;
  ctx.fillRect(0, 0, 100, 100);
  ctx.fillStyle = form;
  ctx.beginPath();
  if (k) ctx.roundRect(22, 22, 34, 34, 7);
  else ctx.arc(68, 32, 13, 0, 2 * Math.PI);
  ctx.fill();
  ctx.fillStyle = ground;
  ctx.fill(new view.Path2D(k ? WAVE : HILLS));
}

/** A loop card's element with its size and page, from the options that all cards share. */
function frameOf(options, inside) {
  const doc = options.document ?? document;
  const gsap = options.gsap ?? doc.defaultView.gsap;
  const width = Math.max(20, options.width ?? 160);
  const height = Math.max(20, options.height ?? 120);
  const card = doc.createElement('div');
  card.className = 'ovr-loop';
  card.style.cssText = `width:${num(width)}px;height:${num(height)}px;`;
  card.innerHTML = `<div class="ovr-canvas"><div class="ovr-layer ovr-main">${inside(width, height)}</div><div class="ovr-layer ovr-flash"></div></div>`;
  const tl = gsap.timeline({ repeat: -1 });
  return { card, doc, width, height, tl, clock: startClock(tl, gsap) };
}

/** A clip's box around a picture. */
const pictureBox = (picture, pass = '') =>
  `<div class="ovr-clip"><div class="ovr-trx"><div class="ovr-fx"><div class="ovr-xf">${picture}${pass}</div></div><i class="ovr-trt"></i></div></div>`;

const image = (options, other) =>
  `<img src="${attr(options.image)}" alt="" style="${FACE}${other ? OTHER : ''}">`;

/**
 * A card that shows a transition again and again. Options: {document, gsap, width, height, image,
 * standIn (plain pictures), transition (its settings)}.
 */
export function transitionSample(typeId, options = {}) {
  const settings = fullTransition({ ...options.transition, ...options.burn, type: typeId });
  const def = transitionDef(typeId);
  const painted = !!def?.burn && !isStyledBurn(settings);
  const pass = !!settings && hasPass(settings);
  const picture = (k) => {
    if (!options.standIn && options.image) return image(options, k === 1);
    return pass ? `<canvas data-standin="${k}"></canvas>` : plainSvg(k);
  };
  const frame = frameOf(options, () => {
    const over = pass ? '<canvas class="ovr-trp"></canvas>' : '';
    const boxes = [0, 1].map((k) => pictureBox(picture(k), over)).join('');
    return `${boxes}<canvas class="ovr-burn"></canvas><canvas class="ovr-trg"></canvas><canvas class="ovr-trc"></canvas>`;
  });
  const { card, width: W, height: H, tl, clock } = frame;
  for (const canvas of card.querySelectorAll('[data-standin]')) {
    canvas.width = Math.min(640, 2 * W);
    canvas.height = Math.round((canvas.width * H) / W);
    paintPlain(canvas, Number(canvas.getAttribute('data-standin')));
  }
  const [a, b] = card.querySelectorAll('.ovr-clip');
  const tr = settings && {
    ...settings,
    duration: Math.min(settings.duration, painted ? 0.8 : 1.2),
  };
  const span = tr ? transitionSpan(tr, CLIP, CLIP) : { pre: 0, post: 0 };
  const early = def?.overlap ? span.pre : 0;
  const late = def?.overlap ? span.post : 0;
  const showing = (el, spans) => {
    el.style.display = 'none';
    for (const [from, to] of spans)
      clock.during(from, to, { show: (on) => (el.style.display = on ? '' : 'none') });
  };
  showing(a, [
    [0, CUTS[0] + late],
    [CUTS[1] - early, LOOP],
  ]);
  showing(b, [[CUTS[0] - early, CUTS[1] + late]]);
  const shared = {
    canvas: card.querySelector('.ovr-trc'),
    glow: card.querySelector('.ovr-trg'),
    flash: card.querySelector('.ovr-flash'),
  };
  const kit = [a, b].map((box) => kitBoxes(box, false));
  CUTS.forEach((cut, i) => {
    if (!tr || span.pre + span.post <= 0) return;
    if (painted) addBurn(clock, { tr, cut, span }, card.querySelector('.ovr-burn'));
    else addTransition(clock, tr, { a: kit[i], b: kit[1 - i], shared }, cut, span, W, H);
  });
  clock.run(LOOP);
  card.__ovrLoop = { tl, cut: CUTS[0], pre: span.pre, post: span.post };
  return card;
}

/** The pixels of a picture as a card of w × h shows it; null until it is loaded. */
function pixelsOf(img, w, h) {
  if (!img.complete || !img.naturalWidth) return null;
  const canvas = img.ownerDocument.createElement('canvas');
  [canvas.width, canvas.height] = [w, h];
  const ctx = canvas.getContext('2d');
  const k = Math.max(w / img.naturalWidth, h / img.naturalHeight);
  const [iw, ih] = [img.naturalWidth * k, img.naturalHeight * k];
  ctx.drawImage(img, (w - iw) * 0.5, (h - ih) * 0.18, iw, ih);
  return ctx.getImageData(0, 0, w, h);
}

function animateLook(frame, spec) {
  const { card, clock, width, height } = frame;
  const canvas = card.querySelector('.ovrv-c');
  const img = card.querySelector('img');
  const ctx = canvas.getContext('2d');
  let source = null;
  let drawn = '';
  const draw = (local) => {
    source ??= pixelsOf(img, canvas.width, canvas.height);
    const dyn = lookDyn(spec, local, 1);
    const key = JSON.stringify(dyn);
    if (!source || key === drawn) return;
    drawn = key;
    const out = ctx.createImageData(canvas.width, canvas.height);
    // A box of twice the size: dots and stripes look as on footage.
    lookPixels(
      source.data,
      out.data,
      canvas.width,
      canvas.height,
      lookParts(spec, { u: 1, dyn }),
      2 * width,
      2 * height,
    );
    ctx.putImageData(out, 0, 0);
  };
  clock.during(0, LOOP, { draw });
}

function animateOverlay(frame, spec) {
  const { card, clock, width, height } = frame;
  const canvas = card.querySelector('.ovrv-c');
  const ctx = canvas.getContext('2d');
  const unit = Math.max(0.3, Math.min(width, height) / 300);
  canvas.style.mixBlendMode = blendCss(spec.blend);
  canvas.style.opacity = num(spec.opacity, 4);
  const corners = card.querySelector('.ovrv-vig');
  const dark = spec.id === 'film-edge' ? vignetteCss(spec) : null;
  if (dark) Object.assign(corners.style, dark);
  else corners.remove();
  let drawn = '';
  const draw = (local) => {
    const key = overlayKey(spec, local, LOOP);
    if (key === drawn) return;
    drawn = key;
    drawOverlay(ctx, spec, local, LOOP, canvas.width, canvas.height, unit);
  };
  clock.during(0, LOOP, { draw });
}

/**
 * A card that shows a motion effect, a look or an overlay again and again. Options: {document, gsap,
 * width, height, image, values (settings of a look or an overlay)}.
 */
export function effectSample(effectId, options = {}) {
  const isVfx = isLookId(effectId) || isOverlayId(effectId);
  const frame = frameOf(options, (w, h) => {
    const over = isVfx
      ? `<i class="ovrv-vig"></i><canvas class="ovrv-c" width="${num(w, 0)}" height="${num(h, 0)}"></canvas>`
      : '';
    return pictureBox((options.image ? image(options) : plainSvg(0)) + over);
  });
  const { card, tl, clock, width } = frame;
  if (isVfx) {
    card.querySelector('.ovr-xf').style.isolation = 'isolate';
    const spec = { ...vfxDefaults(effectId), ...options.values };
    if (isLookId(effectId)) {
      card.querySelector('.ovrv-vig').remove();
      animateLook(frame, spec);
    } else animateOverlay(frame, spec);
  } else {
    const effect = EFFECTS.find(({ id }) => id === effectId && id !== 'none');
    const el = card.querySelector('.ovr-fx');
    if (effect) addEffect(tl, { type: effect.id, amount: effect.amount }, el, 0, 2.4, width, 1);
  }
  clock.run(LOOP);
  card.__ovrLoop = { tl };
  return card;
}

/** Stops a card for good. */
export function sampleDestroy(card) {
  card.__ovrLoop?.tl.kill();
  if (card.__ovrSample) {
    card.__ovrSample.dead = true;
    card.__ovrSample.tl?.kill();
  }
  delete card.__ovrLoop;
  delete card.__ovrSample;
}

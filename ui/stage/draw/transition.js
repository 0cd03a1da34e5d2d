// What transitions add to the main clips of a scene.
import { clipTransition } from '../model/clips.js';
import { cutoutCopy } from '../model/cutout.js';
import { onFrame } from '../model/frames.js';
import { findMedia } from '../model/items.js';
import { reversedPart } from '../model/reversed.js';
import { speedOf } from '../model/time.js';
import { hasPass, isStyledBurn, transitionDef, transitionSpan, zoomPeak } from '../transitions.js';
import { clockOf, putStyle } from './clock.js';
import { mediaHost } from './colour.js';
import { burnPhase, drawBurn } from './looks-burn.js';
import { itemSource, lastPlace } from './sources.js';
import { hasStreak } from './transition-frames.js';
import { addTransition, fitCanvas, kitBoxes } from './transition-draw.js';
import { isNear } from './times.js';
import { hasPassKit, watchFrames } from './transition-pass.js';

const USUAL_ZOOM = 1.6; // how far a transition may enlarge a clip
const SLOWEST = 0.1; // the slowest rate that the renderer plays

/** The transition into main clip `i`: {tr, def, cut, span, lenA, lenB}, or null. */
function cutInto(P, L, i) {
  const tr = i > 0 && L.clips[i] ? clipTransition(P, i) : null;
  if (!tr) return null;
  const [a, b] = [L.clips[i - 1], L.clips[i]];
  const span = transitionSpan(tr, a.end - a.start, b.end - b.start);
  return span.pre + span.post > 0 ? { tr, def: transitionDef(tr.type), cut: b.start, span } : null;
}

const cuts = (P, L) => L.clips.map((_, i) => cutInto(P, L, i));

/** The transitions between main clips: [{i (index of the second clip), tr, def, cut, span}]. */
export const mainTransitions = (P, L) =>
  cuts(P, L).flatMap((one, i) => (one ? [{ ...one, i }] : []));

/** The film burn with painted streaks has a canvas of its own. */
const isPaintedBurn = ({ def, tr }) => !!def.burn && !isStyledBurn(tr);

/** Pieces that stand still: each is so short that it stays on the source frame at `at`. */
export function heldPieces(start, length, at, fps) {
  const n = length > 0 ? Math.max(1, Math.ceil(length / (0.9 / fps / SLOWEST))) : 0;
  const duration = length / n;
  return Array.from({ length: n }, (_, k) => ({
    start: start + k * duration,
    duration,
    at,
    rate: SLOWEST,
    still: true,
  }));
}

/**
 * Whether clip `b` goes on in the file where `a` stops. What lies beyond such a cut is the other clip's
 * picture: both clips then hold their frame at the cut, or nobody would see the transition.
 */
function goesOn({ clip: a, start, end }, { clip: b }, fps) {
  const speed = speedOf(a);
  if (a.media !== b.media || speed !== speedOf(b) || a.reversed || b.reversed) return false;
  return Math.abs((a.in || 0) + (end - start) * speed - (b.in || 0)) < 0.5 / fps;
}

function headPieces(P, seg, length, fps) {
  const { clip, start } = seg;
  const { start: from, speed } = itemSource(clip, P);
  const have = Math.min(length, from / speed);
  const rest = have >= length - 1.5 / fps ? 0 : length - have;
  const pieces = heldPieces(start - length, rest, 0, fps); // before the file's first frame
  if (length - rest > 0.001) {
    const at = Math.max(0, from - (length - rest) * speed);
    pieces.push({ start: start - length + rest, duration: length - rest, at, rate: speed });
  }
  return pieces;
}

function tailPiece(P, seg, length, fps) {
  const { clip, end } = seg;
  const { start: from, speed, rev, cut } = itemSource(clip, P);
  const to = from + (end - seg.start) * speed;
  let last = findMedia(P, clip.media)?.duration || to;
  if (rev) {
    const copy = reversedPart(clip);
    last = copy.to - copy.from;
  } else if (cut) {
    const copy = cutoutCopy(P, clip);
    last = copy.to - copy.from;
  }
  return {
    start: end,
    duration: length,
    at: Math.max(0, Math.min(to, last - 1.5 / fps)),
    rate: speed,
  };
}

/** What a clip shows before ("head") or after its own time; `other` is the clip on that side. */
function ownPieces(P, seg, other, side, length, fps) {
  const head = side === 'head';
  if (head ? !goesOn(other, seg, fps) : !goesOn(seg, other, fps))
    return head ? headPieces(P, seg, length, fps) : [tailPiece(P, seg, length, fps)];
  const { start, speed } = itemSource(seg.clip, P);
  if (head) return heldPieces(seg.start - length, length, start, fps);
  const last = lastPlace({ start, speed }, seg.end - seg.start, fps);
  return heldPieces(seg.end, length, last, fps);
}

/**
 * The pictures that a transition shows outside their clip's own time: {i (index of the main clip),
 * side ("head" or "tail"), start, duration, at (place in the file), rate, still, image}.
 */
export function transitionPieces(P, L) {
  const pieces = [];
  const add = (i, side, length, other) => {
    const seg = L.clips[i];
    const media = findMedia(P, seg.clip.media);
    if (length <= 0.001 || seg.clip.disabled || seg.clip.nest || !media || media.kind === 'audio')
      return;
    const base = { i, side, still: false, image: media.kind === 'image' };
    const fps = media.fps > 0 ? media.fps : 30;
    if (base.image) {
      const start = side === 'head' ? seg.start - length : seg.end;
      pieces.push({ ...base, start, duration: length, at: 0, rate: 1 });
    } else {
      const own = ownPieces(P, seg, other, side, length, fps);
      const start = (piece) => onFrame(piece.start, P.canvas.fps);
      pieces.push(...own.map((piece) => ({ ...base, ...piece, start: start(piece) })));
    }
  };
  cuts(P, L).forEach((cut, i) => {
    if (!cut?.def.overlap) return;
    const [a, b] = [L.clips[i - 1], L.clips[i]];
    add(i, 'head', cut.span.pre, a);
    add(i - 1, 'tail', cut.span.post, b);
  });
  return pieces;
}

/** The same of each main clip, in a list by its index. */
export function piecesByClip(P, L) {
  const all = L.clips.map(() => []);
  for (const piece of transitionPieces(P, L)) all[piece.i].push(piece);
  return all;
}

/** How long transitions keep main clip `i` on screen {before, after} its own time. */
export function heldAround(P, L, i) {
  const [into, out] = [cutInto(P, L, i), cutInto(P, L, i + 1)];
  return {
    before: into?.def.overlap ? into.span.pre : 0,
    after: out?.def.overlap ? out.span.post : 0,
  };
}

const NOTHING = { open: '', close: '', pass: '', zoom: 1 };

/**
 * What main clip `i` needs around and over its picture: `open` and `close` around its `ovr-fx`,
 * `pass` after the media, and how far a transition enlarges it (`zoom`, 1 without).
 */
export function transitionBox(P, L, i, film) {
  const both = [cutInto(P, L, i), cutInto(P, L, i + 1)].filter((cut) => cut && !isPaintedBurn(cut));
  if (!both.length) return NOTHING;
  const id = `ovrtb-${i}`;
  // The sharp picture below keeps the edge of the blurred one from becoming see-through.
  const streak =
    film && both.some(({ tr }) => hasStreak(tr))
      ? `<svg class="ovr-defs" width="0" height="0" aria-hidden="true"><filter id="${id}" data-ovrb="${id}" x="0" y="0" width="1" height="1" color-interpolation-filters="sRGB"><feGaussianBlur data-ovrb-s="" in="SourceGraphic" stdDeviation="0" result="b"/><feMerge><feMergeNode in="SourceGraphic"/><feMergeNode in="b"/></feMerge></filter></svg>`
      : '';
  const passes = !P.clips[i].nest && both.some(({ tr }) => hasPass(tr));
  return {
    open: `<div class="ovr-trx">${film ? '' : '<div class="ovr-trs">'}`,
    close: `<i class="ovr-trt"></i>${streak}${film ? '' : '</div>'}</div>`,
    pass: passes ? `<canvas class="ovr-trp"${film ? ' data-fixed=""' : ''}></canvas>` : '',
    zoom: Math.max(USUAL_ZOOM, ...both.map(({ tr }) => zoomPeak(tr))),
  };
}

/** The canvases that the transitions of the main track share. */
export function transitionLayers(P, L, film) {
  const all = cuts(P, L).filter(Boolean);
  const { width, height } = P.canvas;
  const size = film ? ` width="${width}" height="${height}" data-fixed=""` : '';
  const canvas = (name, needs) =>
    all.some(needs) ? `<canvas class="${name}"${size}></canvas>` : '';
  const drawn = (key) => (cut) => !!cut.def[key] && !isPaintedBurn(cut);
  return (
    canvas('ovr-burn', isPaintedBurn) +
    canvas('ovr-trg', drawn('glow')) +
    canvas('ovr-trc', drawn('canvas'))
  );
}

/** Lets the clock paint a film burn; its picture changes in steps. */
export function addBurn(clock, { tr, cut, span }, canvas) {
  const length = span.pre + span.post;
  const burn = { ...tr, cut: span.pre / length };
  let painted = '';
  clock.during(cut - span.pre, cut + span.post, {
    show: (on) => {
      putStyle(canvas, { display: on ? 'block' : '' });
      painted = '';
    },
    draw: (local) => {
      fitCanvas(canvas);
      const { width, height } = canvas;
      const { step, phase } = burnPhase(local, length, burn);
      const key = `${step} ${phase} ${width} ${height}`;
      if (key === painted) return;
      painted = key;
      drawBurn(canvas.getContext('2d'), burn, local, length, width, height);
      canvas.dataset.drawn = 'film-burn';
    },
  });
}

/** In the preview only the colour pass can blur footage along a direction. */
function drawnByColourPass(xf) {
  if (xf && !xf.querySelector('.ovr-nest, [data-ovrf]'))
    mediaHost(xf).setAttribute('data-ovrf', 'none:0');
}

/**
 * Puts the transitions on the timeline. `clips` are the scene's main clips [{seg, box, fx, xf,
 * host}], `canvas` the stage's element.
 */
export function animateTransitions(tl, P, L, { canvas, clips, film }) {
  if (!clips.length) return; // what lies over them may be drawn alone
  const clock = clockOf(tl);
  const { width: W, height: H } = P.canvas;
  const boxes = new Map(clips.map(({ seg, box }) => [seg.index, kitBoxes(box, film)]));
  const shown = new Map(clips.map(({ seg, xf }) => [seg.index, xf]));
  const shared = {
    canvas: canvas.querySelector('canvas.ovr-trc'),
    glow: canvas.querySelector('canvas.ovr-trg'),
    flash: canvas.querySelector('.ovr-flash'),
  };
  cuts(P, L).forEach((cut, i) => {
    if (!cut || !isNear(P, cut.cut - cut.span.pre, cut.cut + cut.span.post)) return;
    const { tr, span } = cut;
    if (isPaintedBurn(cut)) {
      addBurn(clock, cut, canvas.querySelector('canvas.ovr-burn'));
      return;
    }
    if (!film && hasStreak(tr)) for (const k of [i - 1, i]) drawnByColourPass(shown.get(k));
    addTransition(clock, tr, { a: boxes.get(i - 1), b: boxes.get(i), shared }, cut.cut, span, W, H);
  });
  const passes = [...boxes.values()].filter((e) => e?.pass);
  if (!film || !passes.length) return;
  if (!hasPassKit(canvas.ownerDocument))
    console.warn('Camera transitions are drawn as plain moves: there is no WebGL 2 here.');
  watchFrames(canvas, () => {
    for (const e of passes) e.redraw?.();
  });
}

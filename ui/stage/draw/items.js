// The boxes of footage and shapes, with the media tags inside them.
import { hasKeys } from '../keyframes.js';
import { ON_FRAME } from '../model/frames.js';
import { findMedia } from '../model/items.js';
import { itemSoundOn } from '../model/layers.js';
import { clipEffect } from '../model/clips.js';
import { fitLayout } from '../model/fit.js';
import { safeColor } from '../model/clean-members.js';
import { hasMotion } from '../motion.js';
import { itemColour } from './colour.js';
import {
  CARD_RADIUS,
  isCropped,
  itemCss,
  itemStyle,
  modeBox,
  spillInner,
  spillText,
  spillValues,
  styleText,
  unitOf,
} from './css.js';
import { attr, num } from './markup.js';
import { itemSource, lastPlace, loudest, soundAttrs, sourceAsset } from './sources.js';
import { pictureTimes } from './times.js';
import { heldPieces, transitionBox } from './transition.js';

const MODES = ['full', 'top', 'card'];
const EFFECT_ZOOM = 1.6; // how far an effect may enlarge a main clip

/** The shape of a video-layer item's box. */
export const modeOf = (item) => (MODES.includes(item.mode) ? item.mode : 'full');

/** Whether a card is moved, turned or made smaller at some time; a picture that is only enlarged lies still in it. */
const isMoved = (item) =>
  ['x', 'y', 'rotation'].some((prop) => item[prop] || hasKeys(item, prop)) ||
  (hasKeys(item, 'scale') ? item.keys.scale.some(({ v }) => v < 1) : item.scale < 1);

/** Whether a card's corners and shadow go along with what shows of its picture. */
const goesAlong = (item) =>
  modeOf(item) === 'card' && (isCropped(item) || !!item.mask || isMoved(item));

/** What `itemCss` needs to know of a video-layer item's box. */
export function overlayOpts(P, item) {
  return { box: modeBox(P, modeOf(item)), radius: goesAlong(item) ? CARD_RADIUS : 0 };
}

/** Markup in the wrapper that an item's Motion moves, when it has Motion. */
export const inMotion = (item, markup) =>
  hasMotion(item) ? `<div class="ovr-mo">${markup}</div>` : markup;

/** Film pixels per source pixel of a video, at its largest; null when its size is not known. */
function drawnScale(P, item, media, outer) {
  if (!(media?.width > 0 && media.height > 0)) return null;
  const fit = fitLayout(P, item, 0);
  const box = fit || modeBox(P, modeOf(item));
  const crop = fit?.crop;
  const kw = crop ? Math.max(0.05, 1 - crop.l - crop.r) : 1;
  const kh = crop ? Math.max(0.05, 1 - crop.t - crop.b) : 1;
  const cover = Math.max(box.w / (media.width * kw), box.h / (media.height * kh));
  const scales = hasKeys(item, 'scale') ? item.keys.scale.map((key) => Math.abs(key.v)) : [];
  return cover * Math.max(Math.abs(item.scale ?? 1), ...scales) * outer;
}

/** Marks a see-through copy, which has no black behind it. */
const alphaAttr = (src) => (src.cut ? ' data-alpha="1"' : '');

/**
 * One timed tag of the film. `id` is the element's id, `lane` its track, `level` how loud it is (0
 * for silence) and `outer` how far the boxes around it enlarge it.
 */
function timedTag(ctx, P, item, { id, start, end, lane, level, outer, piece }) {
  const media = findMedia(P, item.media);
  const src = itemSource(item, P);
  const times = pictureTimes(start, end, ctx.P.canvas.fps);
  if (!ctx.plays(Number(times.start), Number(times.start) + Number(times.duration))) return '';
  const heard =
    level > 0 && ctx.only !== 'picture' && media?.kind !== 'image' && media?.hasAudio !== false;
  if (ctx.only === 'sound' && !heard) return '';
  const timed = `id="${attr(id)}" class="clip" data-start="${times.start}" data-duration="${times.duration}" data-track-index="${lane}"`;
  if (media?.kind === 'image')
    return `<img ${timed} src="${attr(sourceAsset(ctx.asset, item, src, { item }))}" alt="">`;
  const use = { item, media: item.media, scale: drawnScale(P, item, media, outer) };
  const file = sourceAsset(ctx.asset, item, src, use);
  const url = attr(file);
  const speed = piece?.rate ?? src.speed;
  const rate = speed === 1 && !id.startsWith('v-') ? '' : ` data-playback-rate="${num(speed, 4)}"`;
  const place = (piece?.at ?? src.start) + ON_FRAME;
  const at = ` data-media-start="${num(place, 6)}"`;
  ctx.footage?.set(id, { file, at: place, speed });
  if (ctx.only === 'over') return '';
  if (ctx.only === 'sound')
    return `<audio ${timed} src="${url}"${at}${rate}${soundAttrs(item, level)}></audio>`;
  const silent = ' muted data-volume="0"';
  const slow =
    !Number.isInteger(speed) &&
    !piece?.still &&
    ctx.slowed?.({ file, at: place, speed, length: end - start });
  if (slow) {
    const picture = `<video ${timed} src="${attr(slow.file)}" playsinline data-media-start="${num(slow.at, 6)}"${silent}${alphaAttr(src)}></video>`;
    if (!heard) return picture;
    const own = `id="${attr(id)}-sound" class="clip" data-start="${times.start}" data-duration="${times.duration}" data-track-index="${ctx.newLane()}"`;
    return `${picture}<audio ${own} src="${url}"${at}${rate}${soundAttrs(item, level)}></audio>`;
  }
  const sound = heard ? ` data-has-audio="true"${soundAttrs(item, level)}` : silent;
  return `<video ${timed} src="${url}" playsinline${at}${rate}${sound}${alphaAttr(src)}></video>`;
}

/** What shows the first and the last picture of an item that is held on screen around its time. */
function heldTags(ctx, P, item, { id, start, end, outer }) {
  if (!item.held) return '';
  const { before, after } = item.held;
  const src = itemSource(item, P);
  const fps = findMedia(P, item.media)?.fps || 30;
  const last = lastPlace(src, end - start, fps);
  const pieces = [
    ...heldPieces(start - before, before, src.start, fps),
    ...heldPieces(end, after, last, fps),
  ];
  return pieces
    .map((piece, k) => {
      const time = { start: piece.start, end: piece.start + piece.duration };
      const place = { id: `${id}-h${k}`, ...time, lane: ctx.newLane(), level: 0 };
      return timedTag(ctx, P, item, { ...place, outer, piece });
    })
    .join('');
}

/** The picture of a video-layer item in the preview, which the player keeps in step. */
function previewTag(ctx, P, item) {
  const media = findMedia(P, item.media);
  const src = itemSource(item, P);
  const url = attr(sourceAsset(ctx.asset, item, src));
  if (media?.kind === 'image') return `<img src="${url}" alt="">`;
  const name = attr(`${item.id}${item.nkey ?? ''}`);
  return `<video src="${url}" data-item="${name}" playsinline preload="auto"${loudest(item, 0) > 0 ? '' : ' muted'}${alphaAttr(src)} hidden></video>`;
}

/** Media with the elements that a soft edge needs when it fades outwards. */
export const inSpill = (css, inner) =>
  css.spill
    ? `<div class="ovr-se" style="${attr(styleText(spillValues(css)))}"><div class="ovr-sei" style="${attr(styleText(spillInner(css)))}">${inner}</div></div>`
    : inner;

/** What tells the blur about such an edge. */
export const spillAttr = (css) => (css.spill ? ` data-ovrse="${spillText(css)}"` : '');

/** A main clip's box; a disabled clip keeps its time and shows nothing. `nest(outer)` draws a sequence. */
export function clipBox(ctx, seg, nest) {
  const { P, film } = ctx;
  const { clip, index, start, end } = seg;
  const name = `class="ovr-clip" data-i="${index}"`;
  if (clip.disabled) return `<div ${name}></div>`;
  const holes = !clip.nest && itemSource(clip, P).cut ? ' data-ovr-holes=""' : '';
  const css = itemCss(P, clip, 0);
  const kit = transitionBox(P, ctx.L, index, film);
  const outer = Math.max(kit.zoom, kit.zoom > 1 || clipEffect(clip) ? EFFECT_ZOOM : 1);
  const colour = itemColour(P, clip, { film, kind: 'm' });
  let media = '';
  if (clip.nest) media = nest(outer);
  else if (film) {
    const level = itemSoundOn(P, clip) && !ctx.inRun(index) ? loudest(clip, 1) : 0;
    const lane = ctx.laneOf(null);
    media = timedTag(ctx, P, clip, { id: `v-${clip.id}`, start, end, lane, level, outer });
    ctx.pieces[index].forEach((piece, k) => {
      const time = { start: piece.start, end: piece.start + piece.duration };
      media += timedTag(ctx, P, clip, {
        id: `v-${clip.id}-g${k}`,
        ...time,
        lane: ctx.newLane(),
        level: 0,
        outer,
        piece,
      });
    });
  } else if (findMedia(P, clip.media)?.kind === 'image') media = previewTag(ctx, P, clip);
  // The transition's drawing lies with the media, so that the clip's colour covers both.
  const inner = `${colour.open}${media}${kit.pass}${colour.close}${colour.after}`;
  const xf = `<div class="ovr-xf" style="${colour.style}${attr(itemStyle(css))}"${colour.attrs}${spillAttr(css)}>${inSpill(css, inner)}</div>`;
  return `<div ${name}${holes}>${kit.open}<div class="ovr-fx">${xf}</div>${kit.close}</div>`;
}

/**
 * The box of a video or picture on a video layer. `name` is the attribute that finds it again
 * (finished markup), `lane` its track in the film, `heard` whether its sound counts.
 */
export function overlayBox(ctx, P, item, { name, lane, heard, outer = 1 }) {
  const mode = modeOf(item);
  const css = itemCss(P, item, 0, overlayOpts(P, item));
  const colour = itemColour(P, item, { film: ctx.film, kind: 'o' });
  const classes = ['ovr-ov', `ovr-ov--${mode}`];
  if (goesAlong(item)) classes.push('ovr-ov--cropped');
  if (mode === 'card' && css.soft) classes.push('ovr-ov--soft');
  if (css.spill) classes.push('ovr-ov--spill');
  const id = `o-${item.id}${item.nkey ? `-${item.nkey}` : ''}`;
  const time = { start: item.start, end: item.start + item.duration };
  const media = ctx.film
    ? timedTag(ctx, P, item, { id, ...time, lane, level: heard ? loudest(item, 0) : 0, outer }) +
      heldTags(ctx, P, item, { id, ...time, outer })
    : previewTag(ctx, P, item);
  const inner = inSpill(css, `${colour.open}${media}${colour.close}${colour.after}`);
  const oxf = `<div class="ovr-oxf" style="${colour.style}${attr(itemStyle(css))}"${colour.attrs}${spillAttr(css)}>${inner}</div>`;
  return inMotion(item, `<div class="${classes.join(' ')}" ${name}>${oxf}</div>`);
}

/** The box in px of a shape. */
export const shapeSize = (P, item) => ({ w: item.w * P.canvas.width, h: item.h * P.canvas.height });

/** A shape, centred on the frame before its own move. */
export function shapeBox(P, item, name) {
  const { width: W, height: H } = P.canvas;
  const { w, h } = shapeSize(P, item);
  const fill = item.fill ? safeColor(item.fill, '#FFFFFF') : 'none';
  const width = item.stroke ? item.stroke.width * unitOf(P) : 0;
  const stroke =
    width > 0
      ? ` stroke="${safeColor(item.stroke.color, '#FFFFFF')}" stroke-width="${num(width)}"`
      : '';
  let form;
  if (item.kind === 'ellipse')
    form = `<ellipse cx="${num(w / 2)}" cy="${num(h / 2)}" rx="${num(w / 2)}" ry="${num(h / 2)}"`;
  else if (item.kind === 'triangle')
    form = `<polygon points="${num(w / 2)},0 ${num(w)},${num(h)} 0,${num(h)}" stroke-linejoin="round"`;
  else {
    const round = item.kind === 'rounded' ? ` rx="${num(item.radius * Math.min(w, h))}"` : '';
    form = `<rect width="${num(w)}" height="${num(h)}"${round}`;
  }
  const place = `left:${num((W - w) / 2)}px;top:${num((H - h) / 2)}px;width:${num(w)}px;height:${num(h)}px;`;
  const style = place + itemStyle(itemCss(P, item, 0, { box: { w, h } }));
  const svg = `<svg width="${num(w)}" height="${num(h)}" viewBox="0 0 ${num(w)} ${num(h)}">${form} fill="${fill}"${stroke}/></svg>`;
  return inMotion(item, `<div class="ovr-shp" ${name} style="${attr(style)}">${svg}</div>`);
}

// A transition's layer as CSS.

import { clamp } from '../model/numbers.js';
import { num } from './markup.js';
import { farCorner } from './transition-plain.js';

const n3 = (v) => num(v, 3);
const n4 = (v) => num(v, 4);
const percent = (v) => `${n4(v * 100)}%`;
const place = ([x, y]) => `${percent(x)} ${percent(y)}`;

/** A hard shape, in parts of the frame, as a clip-path. */
export function clipCss(clip, W, H) {
  if (!clip) return '';
  if (clip.inset) {
    const round = clip.round ? ` round ${n3(clip.round * Math.min(W, H))}px` : '';
    return `inset(${clip.inset.map(percent).join(' ')}${round})`;
  }
  if (clip.circle) {
    const [x, y, r] = clip.circle;
    return `circle(${n3(r * farCorner(x, y, W, H))}px at ${place([x, y])})`;
  }
  if (clip.ellipse) {
    const [x, y, rx, ry] = clip.ellipse;
    return `ellipse(${percent(rx)} ${percent(ry)} at ${place([x, y])})`;
  }
  if (clip.poly) return `polygon(${clip.poly.map(place).join(', ')})`;
  const outlines = clip.polys.map((points) => {
    const at = points.map(([x, y]) => `${n3(x * W)} ${n3(y * H)}`);
    return `M${at.join('L')}Z`;
  });
  return `path(${clip.holes ? 'evenodd, ' : ''}"${outlines.join('') || 'M0 0Z'}")`;
}

/**
 * The edge of a soft shape: [[place, cover], [place, cover]], where on its way it begins and ends to fade and how
 * much it covers there.
 */
export function softEdge({ soft: softness = 0, at: part = 1, invert }) {
  const soft = clamp(softness, 0, 1);
  const at = clamp(part, 0, 1);
  const a = at * (1 + soft) - soft;
  const b = at * (1 + soft);
  const from = Math.max(0, a);
  // The edge begins outside of the frame: what the frame shows first is on its way already.
  const begun = a < 0 && b > 0 ? b / soft : 1;
  return [
    [from, invert ? 1 - begun : begun],
    [Math.max(from, b), invert ? 1 : 0],
  ];
}

const coverCss = (cover) =>
  cover === 1 ? '#000' : cover === 0 ? 'transparent' : `rgba(0, 0, 0, ${n4(cover)})`;

/** A soft shape as a mask image. */
export function maskCss(mask, W, H) {
  if (!mask) return '';
  if (mask.css) return mask.css;
  const [[from, begin], [to, end]] = softEdge(mask);
  const [first, off] = [begin, end].map(coverCss);
  if (mask.circle) {
    const R = farCorner(...mask.circle, W, H);
    const stops = `${first} ${n3(from * R)}px, ${off} ${n3(to * R)}px`;
    return `radial-gradient(circle at ${place(mask.circle)}, ${stops})`;
  }
  if (mask.clock) {
    const start = `conic-gradient(from ${n4(mask.from ?? 0)}deg at ${place(mask.clock)}`;
    if (!mask.ccw) return `${start}, ${first} ${n4(360 * from)}deg, ${off} ${n4(360 * to)}deg)`;
    return `${start}, ${off} ${n4(360 * Math.max(0, 1 - to))}deg, ${first} ${n4(360 * (1 - from))}deg)`;
  }
  const angle = `${n4(mask.angle ?? 90)}deg`;
  if (mask.bars > 1) {
    const q = 100 / mask.bars;
    const stops = `${first} 0%, ${first} ${n4(from * q)}%, ${off} ${n4(Math.min(1, to) * q)}%`;
    return `repeating-linear-gradient(${angle}, ${stops}, ${off} ${n4(q)}%)`;
  }
  return `linear-gradient(${angle}, ${first} ${percent(from)}, ${off} ${percent(to)})`;
}

/**
 * The values of a layer that CSS draws; `k` is pixels per pixel of a 1080 px frame. `share` is the part of
 * its size at which the picture is filtered: it is drawn that much smaller, and enlarged again. Below
 * `least` px there is no blur.
 */
export function layerCss(L, W, H, k, { share = 1, least = 0 } = {}) {
  const transform = [];
  if (L.rotateX || L.rotateY)
    transform.push(`perspective(${n3((L.perspective ?? 1.2) * Math.max(W, H))}px)`);
  if (L.x || L.y) transform.push(`translate(${n3((L.x ?? 0) * W)}px, ${n3((L.y ?? 0) * H)}px)`);
  for (const [name, value] of [
    ['rotate', L.rotate],
    ['rotateX', L.rotateX],
    ['rotateY', L.rotateY],
    ['skewX', L.skewX],
    ['skewY', L.skewY],
  ])
    if (value) transform.push(`${name}(${n4(value)}deg)`);
  const sx = (L.scale ?? 1) * (L.scaleX ?? 1);
  const sy = (L.scale ?? 1) * (L.scaleY ?? 1);
  if (sx !== 1 || sy !== 1)
    transform.push(sx === sy ? `scale(${n4(sx)})` : `scale(${n4(sx)}, ${n4(sy)})`);

  const filter = [];
  let streak = null;
  if (Array.isArray(L.blur)) {
    streak = L.blur.map((v) => v * k);
    if (!streak.some((v) => v > 0.01)) streak = null;
  } else if (L.blur > 0) {
    const blur = L.blur * k * share;
    if (blur >= least / 2) filter.push(`blur(${n3(Math.max(blur, least))}px)`);
  }
  for (const [name, value, rest, unit] of [
    ['brightness', L.brightness, 1, ''],
    ['contrast', L.contrast, 1, ''],
    ['saturate', L.saturate, 1, ''],
    ['hue-rotate', L.hue, 0, 'deg'],
    ['grayscale', L.gray, 0, ''],
  ])
    if (value !== undefined && value !== rest) filter.push(`${name}(${n4(value)}${unit})`);

  const [x, y] = L.origin ?? [0.5, 0.5];
  const small = share < 1 && filter.length > 0;
  if (small) {
    transform.unshift(`translate(${n3(x * W)}px, ${n3(y * H)}px)`);
    transform.push(`translate(${n3(-x * W)}px, ${n3(-y * H)}px)`, `scale(${n4(1 / share)})`);
  }
  return {
    transform: transform.join(' '),
    origin: small ? '0 0' : place([x, y]),
    share: small ? share : 1,
    opacity: L.opacity === undefined || L.opacity === 1 ? '' : n4(clamp(L.opacity, 0, 1)),
    filter: filter.join(' '),
    streak,
    clip: clipCss(L.clip, W, H),
    mask: maskCss(L.mask, W, H),
    tint: L.tint?.amount > 0 ? L.tint : null,
  };
}

// A look as an SVG filter, for the film's page. Its pictures (dots, stripes) are still data URLs: a
// picture that points at an element of the page is drawn again for every frame.
import {
  filterElement,
  LUMA,
  matrixPrimitive,
  mixPrimitive,
  opaquePrimitive,
} from './colour-grade.js';
import { lookParts, wholeMoves } from './looks.js';
import { attr, num } from './markup.js';

const svgUrl = (w, h, content) =>
  attr(
    `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="${num(w)}" height="${num(h)}">${content}</svg>`)}`,
  );

const still = (result, { x = 0, y = 0, w, h }, content, more = '') =>
  `<feImage result="${result}" href="${svgUrl(w, h, content)}" x="${num(x)}" y="${num(y)}" width="${num(w)}" height="${num(h)}" preserveAspectRatio="none"${more}/>`;

const offset = (input, result, dx, dy, more = '') =>
  `<feOffset in="${input}" result="${result}" dx="${num(dx, 4)}" dy="${num(dy, 4)}"${more}/>`;

const merge = (result, ...inputs) =>
  `<feMerge result="${result}">${inputs.map((input) => `<feMergeNode in="${input}"/>`).join('')}</feMerge>`;

const transfer = (input, result, funcs, more = '') =>
  `<feComponentTransfer in="${input}" result="${result}"${more}>${['R', 'G', 'B'].map((c, i) => `<feFunc${c} ${funcs(i)}/>`).join('')}</feComponentTransfer>`;

const linear = (slope, intercept) =>
  `type="linear" slope="${num(slope, 5)}" intercept="${num(intercept, 5)}"`;

const OPAQUE = '0 0 0 0 1';
const grey = (k) => [0, 1, 2].map(() => LUMA.map((l) => k * l));
const only = (c) => [0, 1, 2].map((i) => [0, 1, 2].map((j) => (i === c && j === c ? 1 : 0)));

// Each draws `lc`, the opaque picture, as `ll`.
const DRAW = {
  halftone({ P, angle, G, k, ox, oy, ink, paper }, { W, H }) {
    const room = Math.ceil(2 * P);
    const box = { x: ox - room, y: oy - room, w: W + 2 * room, h: H + 2 * room };
    // The distance from the nearest dot, squared: one gradient for each way, added up. A turned
    // pattern of dots would be blurred.
    const squares = Array.from({ length: 9 }, (_, i) => {
      const grey = num(50 * (i / 8) ** 2, 3);
      return `<stop offset="${i / 8}" stop-color="rgb(${grey}%,${grey}%,${grey}%)"/>`;
    }).join('');
    const way = (id, x, y) =>
      `<linearGradient id="${id}" gradientUnits="userSpaceOnUse" x1="${num(room + x / 2, 4)}" y1="${num(room + y / 2, 4)}" x2="${num(room + x, 4)}" y2="${num(room + y, 4)}" spreadMethod="reflect">${squares}</linearGradient>`;
    const [c, s] = [P * Math.cos(angle), P * Math.sin(angle)];
    const area = 'width="100%" height="100%"';
    const dots = `${way('a', c, s)}${way('b', -s, c)}<rect ${area} fill="url(#a)"/><rect ${area} fill="url(#b)" style="mix-blend-mode:plus-lighter"/>`;
    const half = 0.5 + 0.5 * k;
    return (
      matrixPrimitive(grey(-k), {
        input: 'lc',
        result: 'ld',
        offset: [half, half, half],
        alpha: OPAQUE,
      }) +
      still('lt', box, dots, ` data-ovrlp="${room}"`) +
      transfer('lt', 'lp', () => 'type="gamma" amplitude="-1" exponent="0.5" offset="1"') +
      mixPrimitive('ld', 'lp', 'li', { k2: G, k3: G, k4: 0.5 - G }) +
      matrixPrimitive(
        ink.map((v, i) => [v - paper[i], 0, 0]),
        { input: 'li', result: 'll', offset: paper, alpha: OPAQUE },
      )
    );
  },

  crt({ vertical, S, F, phi, slopes, cuts, bloom, sigma, dim, gain }, { W, H }) {
    const box = { w: W, h: H };
    let svg = '';
    let last = 'lc';
    if (F > 0) {
      const side = (name, c, dx) =>
        offset('lc', `${name}o`, dx, 0) +
        matrixPrimitive(only(c), { input: `${name}o`, result: name, alpha: OPAQUE });
      // Outermost, where the moved colours have nothing to show, the picture stays as it is.
      const rim = num(F / W, 5);
      const stops = [
        [rim, 0],
        [rim, 1 - (2 * F) / W / 0.6],
        [0.3, 0],
      ];
      const both = [...stops, ...stops.map(([at, alpha]) => [1 - at, alpha]).reverse()];
      const ramp = `<linearGradient id="g">${both.map(([at, alpha]) => `<stop offset="${num(at, 5)}" stop-opacity="${num(alpha, 4)}"/>`).join('')}</linearGradient><rect width="100%" height="100%" fill="url(#g)"/>`;
      svg +=
        side('lr', 0, F) +
        side('lb', 2, -F) +
        matrixPrimitive(only(1), { input: 'lc', result: 'lg', alpha: OPAQUE }) +
        '<feComposite operator="lighter" in="lr" in2="lg" result="lrg"/><feComposite operator="lighter" in="lrg" in2="lb" result="lrgb"/>' +
        still('le', box, ramp) +
        '<feComposite operator="in" in="lrgb" in2="le" result="lf"/>' +
        merge('lm', 'lc', 'lf');
      last = 'lm';
    }
    const funcs = (i) =>
      `${linear(phi * slopes[i], phi * cuts[i])} data-s="${num(slopes[i], 5)}" data-i="${num(cuts[i], 5)}"`;
    const screen = (input, result) => transfer(input, result, funcs, ' data-ovrlg=""');
    svg += screen(last, 'lv');
    last = 'lv';
    if (bloom > 0) {
      // From the picture itself: the browser works out again whatever two steps ask for.
      svg +=
        screen('lc', 'lu') +
        transfer('lu', 'lh', () => linear(2.5 * bloom, -1.5 * bloom)) +
        `<feGaussianBlur in="lh" result="lk" stdDeviation="${num(sigma, 3)}"/>` +
        '<feComposite operator="lighter" in="lv" in2="lk" result="lw"/>';
      last = 'lw';
    }
    // A gradient that jumps: unlike a pattern it is exact on every pixel, whatever the width.
    const colour = (c) =>
      `rgb(${[0, 1, 2].map((i) => (i === c ? '100%' : `${num(dim * 100, 3)}%`)).join(',')})`;
    const stops = [0, 1, 2].map((c) =>
      [c / 3, (c + 1) / 3].map((at) => `<stop offset="${num(at, 8)}" stop-color="${colour(c)}"/>`),
    );
    const end = vertical ? `x2="${num(S, 8)}" y2="0"` : `x2="0" y2="${num(S, 8)}"`;
    const stripes = `<linearGradient id="g" gradientUnits="userSpaceOnUse" x1="0" y1="0" ${end} spreadMethod="repeat">${stops.flat().join('')}</linearGradient><rect width="100%" height="100%" fill="url(#g)"/>`;
    return (
      svg +
      still('ls', box, stripes) +
      `<feBlend mode="multiply" in="${last}" in2="ls" result="lx"/>` +
      transfer('lx', 'll', () => linear(gain, 0))
    );
  },

  duotone({ colours }) {
    const table = (i) => `type="table" tableValues="${colours.map((c) => num(c[i], 4)).join(' ')}"`;
    return (
      matrixPrimitive(grey(1), { input: 'lc', result: 'ly', alpha: OPAQUE }) +
      transfer('ly', 'll', table)
    );
  },
};

/**
 * The SVG filter of a look and of the gate weave. `look` is clean or null, the box is W × H px;
 * `weaveOn` keeps room for a weave that comes later. The rest is as for `lookParts`.
 */
export function vfxFilterSvg(id, look, options) {
  const { W = 1080, H = 1920, weaveOn = false } = options;
  const parts = lookParts(look, options);
  const [dx, dy] = parts.weave;
  const src = weaveOn ? 'src' : 'SourceGraphic';
  let svg = weaveOn
    ? offset('SourceGraphic', 'lmo', dx, dy, ' data-ovrlw=""') +
      merge('src', 'SourceGraphic', 'lmo')
    : '';
  if (look) {
    svg += opaquePrimitive(src, 'lc') + DRAW[look.id](parts, { W, H });
    if (parts.mix < 1) svg += mixPrimitive('ll', 'lc', 'lz', { k2: parts.mix, k3: 1 - parts.mix });
    // A clip that is not on screen is see-through: without this it would cover what is.
    svg += `<feComposite operator="in" in="${parts.mix < 1 ? 'lz' : 'll'}" in2="${src}"/>`;
  }
  return filterElement(id, svg, ` data-ovrlf="${attr(id)}"`);
}

/** Writes the parts that move by themselves into a filter that stands in the page. */
export function updateLook(filter, now) {
  const { weave, dyn } = wholeMoves(now);
  const put = (part, values) => {
    for (const [name, value] of Object.entries(values)) {
      const text = num(value, 5);
      if (part.getAttribute(name) !== text) part.setAttribute(name, text);
    }
  };
  for (const part of filter.children) {
    if (part.hasAttribute('data-ovrlw')) put(part, { dx: weave[0], dy: weave[1] });
    if (part.hasAttribute('data-ovrlp')) {
      const room = Number(part.getAttribute('data-ovrlp'));
      put(part, { x: dyn.ox - room, y: dyn.oy - room });
    }
    if (part.hasAttribute('data-ovrlg'))
      for (const func of part.children) {
        const at = (name) => Number(func.getAttribute(name)) * dyn.phi;
        put(func, { slope: at('data-s'), intercept: at('data-i') });
      }
  }
}

// A colour filter as numbers, as an SVG filter, and as the layers (vignette, grain) over the picture.
import { filterDef } from '../filters.js';
import { gradeIsEmpty } from '../grade.js';
import { clamp, clampNum, roundTo } from '../model/numbers.js';
import {
  applyRows,
  filterElement,
  gradeKey,
  gradePrimitives,
  isIdentity,
  LUMA,
  matrixPrimitive,
  mixPrimitive,
  rgbOf,
  saturationRows,
  tableAt,
  tableOf,
  tablePrimitive,
  timesRows,
} from './colour-grade.js';
import { cornersLayer } from './corners.js';
import { num } from './markup.js';

export const FILTER_TABLE = 33;
const SOFT_BLUR = 5; // px, as all lengths here, at a box 1080 px wide
const GLOW_BLUR = 22;

const AMOUNTS = [
  'exposure',
  'contrast',
  'saturation',
  'temperature',
  'tint',
  'fade',
  'mono',
  'vignette',
  'grain',
  'glow',
  'sharpen',
  'soft',
];

const toneOf = (tone, s) =>
  tone?.amount * s > 0
    ? {
        color: /^#[0-9a-f]{6}$/i.test(tone.color) ? rgbOf(tone.color) : [0.5, 0.5, 0.5],
        amount: tone.amount * s,
      }
    : null;

/** A filter's recipe at a strength, with every amount given. */
export function scaledRecipe(id, strength) {
  const recipe = filterDef(id)?.recipe ?? {};
  const s = clampNum(strength, 0, 1, 1);
  const out = Object.fromEntries(AMOUNTS.map((key) => [key, (recipe[key] || 0) * s]));
  out.monoWeights = recipe.monoWeights ?? LUMA;
  out.shadows = toneOf(recipe.shadows, s);
  out.highlights = toneOf(recipe.highlights, s);
  out.curves = ['r', 'g', 'b'].map((key) => (recipe.curves?.[key] || 0) * s);
  return out;
}

function colourRows(r) {
  const sum = r.monoWeights[0] + r.monoWeights[1] + r.monoWeights[2];
  const mono = [0, 1, 2].map((i) =>
    r.monoWeights.map((w, j) => (i === j ? 1 - r.mono : 0) + (r.mono * w) / sum),
  );
  const gains = [
    1 + 0.14 * r.temperature + 0.04 * r.tint,
    1 + 0.02 * r.temperature - 0.1 * r.tint,
    1 - 0.2 * r.temperature + 0.04 * r.tint,
  ];
  const rows = timesRows(saturationRows(1 + r.saturation), mono);
  return rows.map((row, i) => row.map((v) => roundTo(v * gains[i], 4)));
}

const push = ({ color, amount }, c) =>
  0.55 * amount * (color[c] - (color[0] + color[1] + color[2]) / 3);

const channelCurve = (r, c) => (x) => {
  let y = x ** (2 ** (-1.2 * r.exposure));
  y **= 2 ** (-1.5 * r.curves[c]);
  if (r.contrast > 0) y += (y * y * (3 - 2 * y) - y) * Math.min(1, r.contrast);
  else y = 0.5 + (y - 0.5) * (1 + 0.5 * r.contrast);
  if (r.shadows) y += push(r.shadows, c) * (1 - y) ** 2;
  if (r.highlights) y += push(r.highlights, c) * y * y;
  return clamp(0.22 * r.fade + y * (1 - 0.28 * r.fade), 0, 1);
};

/**
 * The numbers of a filter: {matrix (3 rows of 3), tables {r, g, b}, sharpen, soft, glow, vignette,
 * grain}. `useMatrix` and `useTables` tell whether those change anything.
 */
export function filterParts(id, strength) {
  const r = scaledRecipe(id, strength);
  const matrix = colourRows(r);
  const tables = {};
  ['r', 'g', 'b'].forEach((key, c) => (tables[key] = tableOf(FILTER_TABLE, channelCurve(r, c))));
  const straight = (table) => table.every((y, i) => Math.abs(y - i / (FILTER_TABLE - 1)) <= 1e-4);
  const { sharpen, soft, glow, vignette, grain } = r;
  return {
    matrix,
    useMatrix: !isIdentity(matrix),
    tables,
    useTables: !Object.values(tables).every(straight),
    sharpen,
    soft,
    glow,
    vignette,
    grain,
  };
}

/** How soft focus, glow and sharpening are drawn, for the SVG filter and the WebGL pass alike. */
export function filterAmounts({ sharpen, soft, glow }) {
  const g = Math.min(1.2, 1.1 * glow);
  return {
    sharpen: 0.5 * sharpen,
    soft: Math.min(0.85, 0.7 * soft),
    softBlur: SOFT_BLUR,
    glowSlope: 2.2 * g,
    glowCut: -0.55 * 2.2 * g,
    glowBlur: GLOW_BLUR,
  };
}

const percent = (strength) => Math.round(clampNum(strength, 0, 1, 1) * 100);

/**
 * A filter as a function from colour to colour, [r, g, b] from 0 to 1; null for one that also looks at
 * what lies beside a pixel, or has grain. Dark corners take no part in it.
 */
export function filterFunction(id, strength) {
  const parts = filterParts(id, percent(strength) / 100);
  if (['sharpen', 'soft', 'glow', 'grain'].some((name) => parts[name] > 0)) return null;
  const { matrix, tables, useMatrix, useTables } = parts;
  return (rgb) => {
    const c = useMatrix ? applyRows(matrix, rgb).map((v) => clamp(v, 0, 1)) : rgb;
    return useTables ? ['r', 'g', 'b'].map((key, i) => tableAt(tables[key], c[i])) : c;
  };
}

/** The id of the SVG filter that draws a filter, with a grade before it when one is given. */
export function filterElementId(id, strength, unit = 1, grade = null) {
  const size = unit === 1 ? '' : `-u${Math.round(unit * 100)}`;
  return `ovrf-${id}-${percent(strength)}${size}${gradeIsEmpty(grade) ? '' : `-g${gradeKey(grade)}`}`;
}

/** The SVG filter of a colour filter; `unit` is the box's width in 1080 px. */
export function filterSvg(id, strength, unit = 1, grade = null) {
  const parts = filterParts(id, percent(strength) / 100);
  const { sharpen, soft, softBlur, glowSlope, glowCut, glowBlur } = filterAmounts(parts);
  let { svg, last } = gradeIsEmpty(grade)
    ? { svg: '', last: 'SourceGraphic' }
    : gradePrimitives(grade, 'SourceGraphic', 'g');
  const add = (result, primitives) => {
    svg += primitives;
    last = result;
  };
  if (sharpen > 0) {
    const [side, middle] = [num(-sharpen, 4), num(1 + 4 * sharpen, 4)];
    const kernel = `0 ${side} 0 ${side} ${middle} ${side} 0 ${side} 0`;
    add(
      'fs',
      `<feConvolveMatrix in="${last}" result="fs" order="3" kernelMatrix="${kernel}" divisor="1" edgeMode="duplicate" preserveAlpha="true"/>`,
    );
  }
  if (parts.useMatrix) add('fm', matrixPrimitive(parts.matrix, { input: last, result: 'fm' }));
  if (parts.useTables) add('fc', tablePrimitive(parts.tables, { input: last, result: 'fc' }));
  // The glow is that of the sharp picture: the browser would work out the soft one a second time.
  const sharp = last;
  if (soft > 0)
    add(
      'fo',
      `<feGaussianBlur in="${last}" result="fb" stdDeviation="${num(softBlur * unit, 3)}"/>` +
        mixPrimitive('fb', last, 'fx', { k2: soft, k3: 1 - soft }) +
        // The blur lets the edges fade; the picture itself shows there.
        '<feMerge result="fo"><feMergeNode in="SourceGraphic"/><feMergeNode in="fx"/></feMerge>',
    );
  if (glowSlope > 0) {
    const light = ['R', 'G', 'B'].map(
      (c) =>
        `<feFunc${c} type="linear" slope="${num(glowSlope, 4)}" intercept="${num(glowCut, 4)}"/>`,
    );
    add(
      'fg',
      `<feComponentTransfer in="${sharp}" result="fl">${light.join('')}</feComponentTransfer>` +
        `<feGaussianBlur in="fl" result="fh" stdDeviation="${num(glowBlur * unit, 3)}"/>` +
        `<feBlend mode="screen" in="fh" in2="${last}" result="fg"/>`,
    );
  }
  return filterElement(filterElementId(id, strength, unit, grade), svg);
}

// What a filter with the strongest vignette covers.
const CORNERS = { x: 0.5, y: 0.46, rx: 0.78, ry: 0.62, light: false };
const CORNER_STOPS = [
  [0.42, 0],
  [0.82, 0.55],
  [1.18, 0.9],
];

/** The vignette of a filter as `cornersLayer` takes it; null without one. */
export function filterCorners(id, strength) {
  const amount = Math.min(1, filterParts(id, percent(strength) / 100).vignette);
  return amount > 0
    ? { ...CORNERS, stops: CORNER_STOPS.map(([at, cover]) => [at, amount * cover]) }
    : null;
}

/** Vignette and grain of a filter, over the picture. `attrs` and `style` are finished markup. */
export function filterLayers(id, strength, { attrs = '', style = '' } = {}) {
  const corners = filterCorners(id, strength);
  const grain = Math.min(0.6, 0.45 * filterParts(id, percent(strength) / 100).grain);
  const grains = `<i class="ovrf-l ovrf-grain"${attrs} style="opacity:${num(grain, 4)};${style}"></i>`;
  return (corners ? cornersLayer(corners, { attrs, style }) : '') + (grain > 0 ? grains : '');
}

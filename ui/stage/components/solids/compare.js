// Compare: two solids whose sizes are true to two numbers, with how many times one is larger.
import { clamp } from '../../model/numbers.js';
import { html, num } from '../../draw/markup.js';
import { clockOf, countEase, fitSize, textWidth } from '../counters/count.js';
import { drawSolids } from './paint.js';
import { wordsIn } from './pieces.js';
import {
  camerasOf,
  cornersOf,
  drawScene,
  entering,
  entranceState,
  groupArea,
  paletteOf,
  partAt,
  words,
} from './scene.js';
import { shapeSolid, shapeVolume } from './shapes.js';
import { fitScale, project } from './space.js';
import { decimalsFor, ratioWords, valueText } from './words.js';

export const MIN_PX = 8; // a smaller solid would not be seen

const LARGEST = 3; // units
const ASPECTS = {
  cube: [1, 1, 1],
  slab: [1.8, 1.8, 0.42],
  cylinder: [1, 1, 1.1],
  pyramid: [1, 1, 0.95],
  wedge: [1.15, 1, 0.8],
};

/** Both solids {w, d, h}, in the ratio of the numbers by "volume", "height" or "area". */
export function compareSizes(v) {
  const values = [v.valueA, v.valueB].map((n) => Math.max(1e-9, Math.abs(n) || 0));
  const most = Math.max(...values);
  const sized = values.map((value, i) => {
    if (v.scaleBy === 'height') return [1.5, 1.5, (LARGEST * value) / most];
    const shape = [v.shapeA, v.shapeB][i];
    const aspect = ASPECTS[shape] ?? ASPECTS.cube;
    if (v.scaleBy === 'area') {
      const k = Math.sqrt(value / most / (aspect[0] * aspect[1]));
      return [aspect[0] * k, aspect[1] * k, null];
    }
    const k = Math.cbrt(value / most / shapeVolume(shape, ...aspect));
    return aspect.map((side) => side * k);
  });
  const k = v.scaleBy === 'height' ? 1 : LARGEST / Math.max(...sized.flat());
  return sized.map(([w, d, h]) => ({ w: w * k, d: d * k, h: h === null ? 0.3 : h * k }));
}

/** How a solid of `px` is shown: {scale (how much larger it is drawn), zoom (of its inset, or 0)}. */
export function smallRule(px, inset) {
  if (px >= MIN_PX) return { scale: 1, zoom: 0 };
  const most = inset / Math.max(1e-9, px);
  const ten = 10 ** Math.floor(Math.log10(most));
  const step = [5, 2, 1].find((n) => n * ten <= most) ?? 1;
  return { scale: MIN_PX / Math.max(1e-9, px), zoom: step * ten };
}

/** The largest side of a solid on the screen, or its height, at the smallest of the move. */
function pixelsOf({ w, d, h }, cams, scale, tall) {
  const sides = tall ? [[0, 0, h]] : [[w, 0, 0], [0, d, 0], [0, 0, h]]; // prettier-ignore
  const seen = cams.map((cam) => {
    const bare = { ...cam, scale, kind: 'iso' };
    const [x, y] = project([0, 0, 0], bare);
    return Math.max(
      ...sides.map((side) => {
        const [x2, y2] = project(side, bare);
        return Math.hypot(x2 - x, y2 - y);
      }),
    );
  });
  return Math.min(...seen);
}

const inset = (W, H) => Math.max(40, 0.11 * Math.min(W, H)); // its radius

/** The small solid as a magnifying glass shows it. */
function glass({ C, id, lt }, cam, style, place, solid, { zoom, radius, at, opacity }) {
  const { shape, size, color, tall } = solid;
  const near = [-cam.sinYaw, -cam.cosYaw].map((n) => Math.sign(n) || 1);
  // Where only the height is small, the glass stands on the edge that is nearest.
  const edge = tall ? [(near[0] * size.w) / 2, (near[1] * size.d) / 2] : [0, 0];
  const round = tall && shape === 'cylinder' ? Math.SQRT1_2 : 1;
  const target = [edge[0] * round, edge[1] * round, size.h / 2];
  const lens = {
    ...cam,
    kind: 'iso',
    target,
    scale: cam.scale * zoom,
    zoom: 1,
    cx: at[0],
    cy: at[1],
  };
  const drawn = drawSolids([shapeSolid(shape, size, { id: 'magnified', color })], lens, style);
  const [x, y, r] = [...at, radius].map((n) => num(n));
  const [px, py] = place;
  const far = Math.hypot(px - at[0], py - at[1]) || 1;
  const [ex, ey] = [px - at[0], py - at[1]].map((n, i) => at[i] + (n * radius) / far);
  return html`<g opacity="${num(opacity, 3)}" data-s="${lt >= 0 ? zoom : 0}">
    <defs
      ><clipPath id="${id}glass"><circle cx="${x}" cy="${y}" r="${r}" /></clipPath
    ></defs>
    <path class="${C}lead" d="M${num(px)} ${num(py)}L${num(ex)} ${num(ey)}" />
    <circle class="${C}lens" cx="${x}" cy="${y}" r="${r}" />
    <g clip-path="url(#${id}glass)">${drawn.markup}</g>
    <circle class="${C}rim" cx="${x}" cy="${y}" r="${r}" />
  </g>`;
}

export function isocompare(m) {
  const { v, C, lt, tm, W, H } = m;
  const c = clockOf(v, tm);
  const true_ = compareSizes(v);
  const { size } = v;
  const wider = Math.max(true_[0].w, true_[1].w);
  const gap = 0.35 * wider + 0.25;
  const half = (true_[0].w + gap + true_[1].w) / 2;
  const xs = [-half + true_[0].w / 2, half - true_[1].w / 2];
  const deep = Math.max(true_[0].d, true_[1].d) / 2;
  const high = Math.max(true_[0].h, true_[1].h);
  const points = cornersOf([-half, -deep, 0], [half, deep, high]);
  const area = groupArea(v, points, W, H, v.ratio ? 3.2 * size : 0, 4.2 * size);
  const cams = camerasOf(v);
  const { scale } = fitScale(points, cams, area);
  const radius = inset(W, H);
  const tall = v.scaleBy === 'height';
  const small = true_.map((one) => smallRule(pixelsOf(one, cams, scale, tall), 1.3 * radius));
  const drawnSize = true_.map((one, i) => {
    const k = small[i].scale;
    return tall ? { ...one, h: one.h * k } : { w: one.w * k, d: one.d * k, h: one.h * k };
  });
  const colours = [v.colourA, paletteOf(v)[0]];
  const shapes = [v.shapeA, v.shapeB];
  const ways = v.entrance === 'mix' ? ['grow', 'drop'] : [v.entrance, v.entrance];
  const parts = [0, 1, 2].map((i) => partAt(c, lt, i, 3).u);
  const solids = drawnSize.flatMap((one, i) => {
    if (parts[i] <= 0) return [];
    const state = entranceState(ways[i], parts[i]);
    const meta = { id: 'AB'[i], color: colours[i], opacity: state.opacity };
    return [shapeSolid(shapes[i], entering({ ...one, x: xs[i], y: 0 }, state, 2.4), meta)];
  });

  const room = 0.42 * W;
  const numbers = [v.valueA, v.valueB].map((value, i) => {
    const shown = value * countEase(c.ease, parts[i]);
    return valueText(shown, [v.unitA, v.unitB][i], decimalsFor(v.decimals, value));
  });
  const names = [v.labelA, v.labelB];
  const over = (cam, style) => {
    const feet = area.y + area.h + 3.9 * size;
    const columns = names.map((name, i) => {
      const [x] = project([xs[i], 0, 0], cam);
      const wide = Math.min(
        room,
        Math.max(textWidth(name) * size, textWidth(numbers[i]) * 1.3 * size),
      );
      const [from, to] = i ? [W / 2 + 12, 0.95 * W] : [0.05 * W, W / 2 - 12];
      return clamp(x, from + wide / 2, to - wide / 2);
    });
    const ratio = ratioWords(v.valueA, v.valueB, { text: v.ratioText, a: v.labelA, b: v.labelB });
    const notes = small.map(({ zoom }, i) => {
      if (!zoom || parts[i] <= 0) return null;
      const [px, py] = project([xs[i], 0, drawnSize[i].h], cam);
      const x = clamp(px + (i ? 1.5 : -1.5) * radius, radius + 0.05 * W, 0.95 * W - radius);
      const at = [x, clamp(py - 2 * radius, area.y + radius + size, H)];
      const opacity = wordsIn(parts[i]);
      const text = `${v.noteText} · ${num(zoom)}× zoom`.replace(/^ · /, '');
      const look = { size: 0.62 * size, room, name: 'small', opacity, of: 'noteText' };
      const wide = fitSize(look.size, textWidth(text), room) * textWidth(text);
      const under = clamp(x, 0.04 * W + wide / 2, 0.96 * W - wide / 2);
      const solid = { shape: shapes[i], size: true_[i], color: colours[i], tall };
      return html`${glass(m, cam, style, [px, py], solid, { zoom, radius, at, opacity })}
      ${words(C, text, under, at[1] - radius - 0.5 * size, look)}`;
    });
    return [
      ...notes,
      ...names.map((name, i) => {
        const opacity = wordsIn(parts[i]);
        return html`<g data-v="${numbers[i]}">
          ${words(C, name, columns[i], feet - 1.6 * size, {
            size,
            room,
            name: 'small',
            opacity,
            of: `label${'AB'[i]}`,
          })}
          ${words(C, numbers[i], columns[i], feet, {
            size: 1.3 * size,
            room,
            opacity,
            of: `value${'AB'[i]}`,
          })}
        </g>`;
      }),
      v.ratio &&
        words(C, ratio.text, W / 2, area.y - 1.6 * size, {
          size: 1.8 * size,
          room: 0.88 * W,
          opacity: wordsIn(parts[2]),
          of: 'ratioText',
        }),
    ];
  };
  const extent = half + 2.5;
  return drawScene(m, { area, over, points, solids, floor: { extent } });
}

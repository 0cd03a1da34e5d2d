// Scenes of single solids and of rows of them: Block, Stack, Bars 3D and Flow.
import { easeValue } from '../../motion.js';
import { clamp } from '../../model/numbers.js';
import { html, num, wordOf } from '../../draw/markup.js';
import { clockOf, countEase, fitSize, shownAt, textWidth } from '../counters/count.js';
import { arrow, box, shapeSolid } from './shapes.js';
import {
  cameraAt,
  camerasOf,
  cornersOf,
  drawScene,
  entering,
  entranceState,
  groupArea,
  mixed,
  paletteOf,
  partAt,
  words,
} from './scene.js';
import { fitArea, fitScale, planeMatrix, project } from './space.js';
import { BARS_MAX, decimalsFor, listOf, parseData, rowLines, valueText } from './words.js';

/** A solid on its way in; null before it begins. */
function arriving(v, o, u, meta, drop) {
  if (u <= 0) return null;
  const state = entranceState(v.entrance, u);
  return shapeSolid(v.shape, entering(o, state, drop), { ...meta, opacity: state.opacity });
}
const there = (list) => list.filter(Boolean);

/** How far words have come in that follow a solid. */
export const wordsIn = (u) => clamp((u - 0.5) / 0.3, 0, 1);

// ---- Block -------------------------------------------------------------------------------------

/** The sides of a block {w, d, h}; the largest is 2 units. */
export function blockSize(v) {
  const sides = [v.w, v.d, v.h].map((n) => Math.max(0.01, n || 1));
  const most = Math.max(...sides);
  const [w, d, h] = v.shape === 'cube' ? [2, 2, 2] : sides.map((n) => (2 * n) / most);
  return { w, d, h };
}

export function isoblock(m) {
  const { v, C, lt, tm, W, H } = m;
  const c = clockOf(v, tm);
  const { u } = partAt(c, lt);
  const { w, d, h } = blockSize(v);
  const solid = arriving(v, { w, d, h }, u, { id: 'block', color: paletteOf(v)[0] }, 1.2);
  const value = v.value * shownAt(c, lt);
  const number = valueText(value, v.unit, decimalsFor(v.decimals, v.value), v.sep);
  const { size } = v;
  const side = v.labelPos === 'side';
  const lines = (v.label ? 1.3 * size : 0) + (v.badge ? 1.9 * size : 0);
  const area = side
    ? fitArea(W, H, { top: 0.14, bottom: 0.14, left: 0.06, right: 0.46 })
    : fitArea(W, H, { top: 0.08, bottom: 0.12, topPx: lines + 30 });
  const over = (cam) => {
    const opacity = wordsIn(u);
    const wide = (text, big) => textWidth(text) * big;
    const room = side ? 0.4 * W : 0.84 * W;
    const start = side ? H / 2 - lines / 2 : 0.08 * H;
    const x = side ? 0.58 * W : W / 2;
    const anchor = side ? 'start' : 'middle';
    const pill = Math.min(room, wide(number, size) + 1.2 * size);
    const top = start + (v.label ? 1.45 * size : 0);
    const left = side ? x : x - pill / 2;
    const [ex, ey] = project([w / 2, 0, h / 2], cam);
    return [
      side &&
        html`<path
          class="${C}lead"
          d="M${num(ex + 12)} ${num(ey)}L${num(x - 24)} ${num(H / 2)}"
          opacity="${num(opacity, 3)}"
        />`,
      words(C, v.label, x, start + size, { size: 1.1 * size, room, anchor, opacity, of: 'label' }),
      v.badge &&
        html`<g opacity="${num(opacity, 3)}" data-v="${number}">
          <rect
            class="${C}pill"
            x="${num(left)}"
            y="${num(top)}"
            width="${num(pill)}"
            height="${num(1.6 * size)}"
            rx="${num(0.8 * size)}"
          />
          ${words(C, number, left + pill / 2, top + 1.15 * size, {
            size,
            room: pill - size,
            name: 'plain',
            of: 'value',
          })}
        </g>`,
    ];
  };
  return drawScene(m, {
    area,
    over,
    solids: there([solid]),
    floor: { extent: 4, step: 0.5 },
    points: cornersOf([-w / 2, -d / 2, 0], [w / 2, d / 2, h]),
  });
}

// ---- Stack -------------------------------------------------------------------------------------

/** Where the blocks of a stack stand, in the order in which they land: [{x, y, z}]. */
export function stackSlots({ count, layout, gap }, h = 1) {
  const n = clamp(Math.round(count) || 1, 1, 24);
  if (layout === 'stack')
    return Array.from({ length: n }, (_, i) => ({ x: 0, y: 0, z: i * (h + 0.25 * gap) }));
  const across = layout === 'row' ? n : Math.ceil(Math.sqrt(n));
  const rows = Math.ceil(n / across);
  const step = 1 + gap;
  return Array.from({ length: n }, (_, i) => ({
    x: ((i % across) - (across - 1) / 2) * step,
    y: ((rows - 1) / 2 - Math.floor(i / across)) * step,
    z: 0,
  }));
}

const bounds = (places, w, h) => {
  const of = (key) => places.map((place) => place[key]);
  return cornersOf(
    [Math.min(...of('x')) - w / 2, Math.min(...of('y')) - w / 2, 0],
    [Math.max(...of('x')) + w / 2, Math.max(...of('y')) + w / 2, Math.max(...of('z')) + h],
  );
};

export function isostack(m) {
  const { v, C, lt, tm, W, H } = m;
  const c = clockOf(v, tm);
  const h = v.shape === 'slab' ? 0.32 : 1;
  const places = stackSlots(v, h);
  const n = places.length;
  const [first, second] = paletteOf(v);
  const colourOf = (i) => {
    if (v.colours === 'gradient') return mixed(first, second, n > 1 ? i / (n - 1) : 0);
    return v.colours === 'alternate' && i % 2 ? second : first;
  };
  const solids = places.map((place, i) =>
    arriving(
      v,
      { ...place, w: 1, h },
      partAt(c, lt, i, n).u,
      { id: `b${i + 1}`, color: colourOf(i) },
      2,
    ),
  );
  const total = v.each * n;
  const decimals = decimalsFor(v.decimals, total);
  const number = valueText(total * countEase(c.ease, partAt(c, lt).u), v.unit, decimals);
  const { size } = v;
  const room = 0.86 * W;
  // Below the blocks, because they fall from above.
  const points = bounds(places, 1, h);
  const area = groupArea(v, points, W, H, 0, v.total ? 4.6 * size : 0);
  const over = () => {
    const y = area.y + area.h + 1.2 * size;
    if (!v.total) return null;
    return html`<g data-v="${number}">
      ${words(C, v.totalLabel, W / 2, y + size, { size, room, name: 'small', of: 'totalLabel' })}
      ${words(C, number, W / 2, y + 3.2 * size, { size: 2.2 * size, room, of: 'each' })}
    </g>`;
  };
  const wide = Math.max(...points.map(([x, y]) => Math.hypot(x, y)));
  return drawScene(m, {
    area,
    over,
    points,
    solids: there(solids),
    floor: { extent: Math.max(4, 1.8 * wide) },
  });
}

// ---- Bars 3D -----------------------------------------------------------------------------------

const BAR = 0.9;
const STEP = BAR + 0.55;
const TALL = 3;

/** The bars that a typed list gives: [{label, value, x, h}]; there is always one. */
export function barsOf(data, sep) {
  const read = parseData(data, BARS_MAX, sep);
  const list = read.length ? read : [{ label: '', value: 1 }];
  const most = Math.max(...list.map(({ value }) => value)) || 1;
  return list.map((one, i) => ({
    ...one,
    x: (i - (list.length - 1) / 2) * STEP,
    h: Math.max(0.02, (TALL * one.value) / most),
  }));
}

const widest = (texts) => Math.max(...texts.map(textWidth));

/** How far apart on the screen two neighbours of a row stand. */
const apart = (cam, step) => Math.abs(project([step, 0, 0], cam)[0] - project([0, 0, 0], cam)[0]);

/**
 * In an upright picture words at the bars are turned where nobody could read them side by side: their size
 * in px, or 0. `across` is the size that they would have, `near` how far apart the bars stand.
 */
function turnedSize(size, texts, across, near, { W, H }) {
  if (H <= W || across >= 0.55 * size) return 0;
  const turned = Math.min(size, near / 1.25, (0.2 * H) / widest(texts));
  return turned > 1.2 * across ? turned : 0;
}

/** Words that are read upwards, from or (`anchor` "end") to a point. */
const turnedWords = (C, text, x, y, look) =>
  html`<g transform="rotate(-90 ${num(x)} ${num(y)})">${words(C, text, x, y, look)}</g>`;

export function isobars(m) {
  const { v, C, lt, tm, W, H } = m;
  const c = clockOf(v, tm);
  const bars = barsOf(v.data, v.sep);
  const n = bars.length;
  const [first, second] = paletteOf(v);
  const picked = v.highlight >= 1 && v.highlight <= n;
  const muted = mixed(first, '#7A8290', 0.78);
  const colourOf = (i) => {
    if (picked) return i + 1 === v.highlight ? first : muted;
    return v.colours === 'alternate' && i % 2 ? second : first;
  };
  const half = (n * STEP) / 2;
  const plate = v.baseline ? 0.08 : 0;
  const solids = bars.map(({ x, h }, i) =>
    arriving(
      v,
      { x, z: plate, w: BAR, h },
      partAt(c, lt, i, n).u,
      { id: `bar${i + 1}`, color: colourOf(i), noShadow: plate > 0 },
      2,
    ),
  );
  const base = { w: 2 * half, d: BAR + 0.5, z: 0, h: plate };
  if (plate) solids.unshift(box(base, { id: 'base', color: mixed(v.dim, v.bgc, 0.6) }));
  const { size } = v;
  const labels = bars.map(({ label }) => label);
  const textOf = (value, shown = value) =>
    valueText(shown, v.unit, decimalsFor(v.decimals, value), v.sep);
  const points = cornersOf([-half, -BAR / 2 - 0.25, 0], [half, BAR / 2 + 0.25, TALL + plate]);
  const usual = groupArea(v, points, W, H, 1.6 * size, 1.4 * size);
  const { scale } = fitScale(points, camerasOf(v), usual);
  const near = Math.min(...camerasOf(v, { scale }).map((cam) => apart(cam, STEP)));
  const texts = v.values ? bars.map(({ value }) => textOf(value)) : [''];
  const valueAcross = fitSize(1.05 * size, widest(texts), 0.92 * near);
  const turnedValue = turnedSize(1.05 * size, texts, valueAcross, near, m);
  const turnedLabel = turnedSize(size, labels, rowLines(size, labels, 0.92 * near).size, near, m);
  const over = (cam) => {
    const room = 0.92 * apart(cam, STEP);
    const small = rowLines(size, labels, room);
    return bars.map(({ value, x, h }, i) => {
      const { u } = partAt(c, lt, i, n);
      const state = entranceState(v.entrance, u);
      const top = plate + h * state.h + 2 * state.lift;
      const [tx] = project([x, 0, top], cam);
      const edges = cornersOf([x - BAR / 2, -BAR / 2, top], [x + BAR / 2, BAR / 2, top]);
      const ty = Math.min(...edges.map((corner) => project(corner, cam)[1]));
      const [lx, ly] = project([x, -BAR / 2 - 0.25, 0], cam);
      const shown = value * countEase(c.ease, u);
      const text = textOf(value, shown);
      const opacity = wordsIn(u);
      const number = turnedValue
        ? turnedWords(C, text, tx + 0.35 * turnedValue, ty - 0.4 * size, {
            size: turnedValue,
            anchor: 'start',
            opacity,
          })
        : words(C, text, tx, ty - 0.4 * size, { size: 1.05 * size, room, opacity });
      const name = turnedLabel
        ? turnedWords(C, labels[i], lx + 0.35 * turnedLabel, ly + 0.5 * size, {
            size: turnedLabel,
            name: 'small',
            anchor: 'end',
          })
        : small.rows[i].map((line, k) =>
            words(C, line, lx, ly + 0.25 * size + (1 + 1.12 * k) * small.size, {
              size: small.size,
              name: 'small',
            }),
          );
      return html`<g data-v="${text}" ${wordOf('data')}>${v.values && number}${name}</g>`;
    });
  };
  const area = groupArea(
    v,
    points,
    W,
    H,
    turnedValue ? turnedValue * widest(texts) + 0.6 * size : 1.6 * size,
    turnedLabel ? turnedLabel * widest(labels) + 0.6 * size : 1.4 * size,
  );
  const floor = { extent: half + 2.5 };
  return drawScene(m, { area, over, points, solids: there(solids), floor });
}

// ---- Flow --------------------------------------------------------------------------------------

const STEP_BOX = { w: 1.3, d: 1.3, h: 0.5 };

/** Where the steps of a flow stand: [[x, y]]. An arc bends towards a viewer at `yaw` degrees. */
export function flowPlaces(n, layout, yaw = 0) {
  if (layout !== 'arc' || n < 3)
    return Array.from({ length: n }, (_, i) => [(i - (n - 1) / 2) * 2.7, 0]);
  const span = (Math.min(150, 40 * (n - 1)) * Math.PI) / 180;
  const radius = 2.7 / (2 * Math.sin(span / (n - 1) / 2));
  const drop = (radius * (1 - Math.cos(span / 2))) / 2;
  const turn = (yaw * Math.PI) / 180;
  return Array.from({ length: n }, (_, i) => {
    const a = (i / (n - 1) - 0.5) * span;
    const [right, back] = [radius * Math.sin(a), radius * (1 - Math.cos(a)) - drop];
    return [
      right * Math.cos(turn) + back * Math.sin(turn),
      back * Math.cos(turn) - right * Math.sin(turn),
    ];
  });
}

export function isoflow(m) {
  const { v, C, lt, tm, W, H } = m;
  const c = clockOf(v, tm);
  const labels = listOf(v.steps);
  while (labels.length < 2) labels.push('');
  const n = labels.length;
  const places = flowPlaces(n, v.layout, cameraAt(v, 0.5).yaw);
  const [first] = paletteOf(v);
  const muted = mixed(first, '#5A6270', 0.82);
  const each = c.countTime / n;
  const lit = places.map((_, i) => clamp((lt - c.delay - i * each) / (0.55 * each), 0, 1));
  const shown = clamp((lt - c.delay + 0.45) / 0.45, 0, 1);
  const solids = places.flatMap(([x, y], i) => {
    const k = lit[i];
    const color = mixed(muted, first, easeValue('cubic-out', k));
    const up = 0.22 * Math.sin(Math.PI * easeValue('back-out', k)) * (1 - k);
    const meta = { id: `step${i + 1}`, color, opacity: shown };
    const step = box({ x, y, z: Math.max(0, up), ...STEP_BOX }, meta);
    const next = places[i + 1];
    const grow = easeValue(
      'cubic-out',
      clamp((lt - c.delay - (i + 0.5) * each) / (0.5 * each), 0, 1),
    );
    if (!next || grow <= 0) return [step];
    const [dx, dy] = [next[0] - x, next[1] - y];
    const gap = 0.65 / Math.max(Math.abs(dx), Math.abs(dy)) + 0.07; // from a box's side, and some air
    const at = (share) => [x + dx * share, y + dy * share];
    const way = { from: at(gap), to: at(1 - gap), grow };
    return [step, arrow(way, { id: `way${i + 1}`, color: first, noShadow: true })];
  });
  const { size } = v;
  const roomIn = (cam) => {
    const spots = places.map(([x, y]) => project([x, y, 0], cam)[0]);
    const gaps = spots.slice(1).map((x, i) => Math.abs(x - spots[i]));
    return (v.layout === 'arc' ? 0.72 : 0.8) * Math.min(...gaps);
  };
  const points = places.flatMap(([x, y]) =>
    cornersOf([x - 0.65, y - 0.65, 0], [x + 0.65, y + 0.65, 0.5]),
  );
  const usual = groupArea(v, points, W, H, 1.6 * size, 0);
  const { scale } = fitScale(points, camerasOf(v), usual);
  const near = Math.min(...camerasOf(v, { scale }).map(roomIn));
  const turned = turnedSize(size, labels, rowLines(size, labels, near).size, near, m);
  const over = (cam) => {
    // The digits lie on the boxes, but turned to who reads them.
    const right = [cam.cosYaw, -cam.sinYaw, 0];
    const towards = [-cam.sinYaw, -cam.cosYaw, 0];
    const fitted = rowLines(size, labels, roomIn(cam));
    return places.map(([x, y], i) => {
      const top = solids.find(({ meta }) => meta.id === `step${i + 1}`).box.max[2];
      const matrix = planeMatrix([x, y, top], right, towards, cam);
      const [, back] = project([x + 0.65, y + 0.65, top], cam);
      const [mx] = project([x, y, top], cam);
      const look = { opacity: shown * (0.45 + 0.55 * lit[i]), of: 'steps' };
      const lines = fitted.rows[i].map((line, k, all) =>
        words(C, line, mx, back - 0.6 * size - 1.12 * (all.length - 1 - k) * fitted.size, {
          size: fitted.size,
          ...look,
        }),
      );
      return html`<g
          transform="matrix(${matrix.map((k) => num(k, 4)).join(' ')})"
          opacity="${num(shown, 3)}"
          >${words(C, String(i + 1), 0, 26, { size: 74, name: 'digit', of: 'steps' })}</g
        >${
          turned
            ? turnedWords(C, labels[i], mx + 0.35 * turned, back - 0.4 * size, {
                size: turned,
                anchor: 'start',
                ...look,
              })
            : lines
        }`;
    });
  };
  const above = turned ? turned * widest(labels) + 0.6 * size : 1.6 * size;
  const area = groupArea(v, points, W, H, above, 0);
  const extent = Math.max(...places.map(([x]) => Math.abs(x))) + 3;
  return drawScene(m, { area, over, points, solids, floor: { extent } });
}

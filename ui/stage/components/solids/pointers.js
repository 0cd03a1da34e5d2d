// Callout, which points at a spot of the picture, and Scene title, words that stand on the floor.
import { easeValue } from '../../motion.js';
import { clamp } from '../../model/numbers.js';
import { html, num, wordOf } from '../../draw/markup.js';
import { clockOf, textWidth } from '../counters/count.js';
import { box, cone, downArrow, sphere } from './shapes.js';
import {
  cornersOf,
  drawScene,
  entering,
  entranceState,
  mixed,
  paletteOf,
  partAt,
  words,
} from './scene.js';
import { fitArea, planeMatrix, tone } from './space.js';
import { broken } from './words.js';

export const CALLOUT_KINDS = [
  { value: 'arrow', label: '3D arrow' },
  { value: 'pin', label: 'Pin' },
];

const matrixOf = (...args) =>
  `matrix(${planeMatrix(...args)
    .map((n) => num(n, 4))
    .join(' ')})`;

/** How many lines words of a size take in a room; a word longer than a line is broken. */
function linesIn(text, size, room) {
  let lines = 0;
  let left = 0;
  for (const word of text.split(/\s+/).filter(Boolean)) {
    const width = textWidth(word) * size;
    if (width > left) {
      lines += Math.max(1, Math.ceil(width / room));
      left = room - (width % room);
    } else left -= width;
    left -= textWidth(' ') * size;
  }
  return lines;
}

const CARD = { room: 530, height: 270, line: 1.15, note: 0.66 }; // px inside its padding
const sizes = new WeakMap(); // values -> what their texts are multiplied by

/** How much smaller than asked for the words of the card are, so that all of them are seen. */
function cardFit(v) {
  if (sizes.has(v)) return sizes.get(v);
  const { room, height, line, note } = CARD;
  const tall = (size) =>
    line * size * (linesIn(v.label, size, room) + note * linesIn(v.note, note * size, room));
  let fit = 1;
  while (tall(fit * v.size) > height && fit > 0.05) fit *= 0.96;
  sizes.set(v, fit);
  return fit;
}

export function isocallout(m) {
  const { v, C, id, lt, tm, W, H } = m;
  const c = clockOf(v, tm);
  const { u } = partAt(c, lt);
  const state = entranceState(v.entrance, u);
  const [color] = paletteOf(v);
  const since = Math.max(0, lt - c.delay - c.countTime); // it has landed
  const bob = v.bob ? 0.045 * (1 - Math.cos((2 * Math.PI * since) / 1.6)) : 0;
  const z = 0.14 + bob + 0.9 * state.lift;
  const meta = { id: 'pointer', color, opacity: state.opacity };
  const rot = v.spin ? 90 * since : 0;
  const pin = () => {
    const h = 0.95 * state.h;
    return [
      cone({ z, w: 0.62 * state.w, h, down: true }, { ...meta, id: 'needle' }),
      sphere({ z: z + h - 0.22, r: 0.4 * state.w }, meta),
    ];
  };
  const solids = v.kind === 'pin' ? pin() : [downArrow({ z, size: 1.05 * state.h, rot }, meta)];
  const under = (cam) => {
    const ring = (radius, opacity, name) =>
      html`<circle class="${C}${name}" r="${num(100 * radius)}" opacity="${num(opacity, 3)}" />`;
    const ping = (since % 1.4) / 1.4;
    // The card is no part of this drawing, so its words learn their size from a style sheet.
    return html`<style>
        #${id}card {
          --${C}fit: ${num(cardFit(v), 3)};
        }
      </style>
      <g transform="${matrixOf([0, 0, 0], [1, 0, 0], [0, 1, 0], cam)}" stroke="${color}">
        ${ring(0.12, state.opacity, 'spot')}
        ${v.ring && since > 0 && ring(0.25 + 0.55 * ping, 1 - ping, 'ping')}
      </g>`;
  };
  // The spot lies at nine tenths of the box, its card above the pointer.
  const tall = 1.95;
  const area = { x: 0.1 * W, y: 0.42 * H, w: 0.8 * W, h: 0.48 * H };
  return drawScene(m, {
    area,
    under,
    solids: u > 0 ? solids : [],
    floor: { extent: 2.4, step: 0.4 },
    points: [...cornersOf([0, 0, 0], [0, 0, tall])],
  });
}

const DEPTH = 0.32; // of the letters
const LAYERS = 20;

/** A title in as many lines as make it largest in an area of that shape: {lines, width}. */
export function titleLines(title, shape) {
  let best = null;
  for (const n of [1, 2, 3, 4]) {
    const made = broken(title, n);
    const size = Math.min(1 / made.width, 1 / (shape * (made.lines.length + 1)));
    if (!best || size > 1.05 * best.size) best = { ...made, size };
  }
  return best;
}

const SMALL = 0.36; // the least size of a subtitle, in letters of the title

export function isotitle(m) {
  const { v, C, lt, tm, W, H } = m;
  const c = clockOf(v, tm);
  const area = fitArea(W, H, { top: 0.16, bottom: 0.16 });
  const { lines, width: own } = titleLines(v.title, area.w / area.h);
  // A long subtitle makes room for itself, or nobody could read it.
  const subs = [1, 2, 3].map((n) => broken(v.subtitle, n));
  const under = subs.find((one) => SMALL * one.width <= Math.max(own, 5)) ?? subs[2];
  const width = Math.max(own, SMALL * under.width);
  const big = Math.min(2, width / own);
  const n = v.block ? 3 : 2;
  const [cube, title, sub] = v.block ? [0, 1, 2] : [-1, 0, 1];
  const progress = (rank) => partAt(c, lt, rank, n).u;
  const [first] = paletteOf(v);

  const side = clamp(0.3 * width, 1.2, 2.4);
  const solids = [];
  const back = DEPTH + 0.5 + side / 2;
  if (cube === 0 && progress(0) > 0) {
    const state = entranceState('drop', progress(0));
    const color = mixed(first, v.bgc, 0.5); // the letters before it stay easy to read
    const place = { x: width / 2 - side / 2, y: back, w: side, h: side };
    solids.push(box(entering(place, state), { id: 'cube', color, opacity: state.opacity }));
  }
  const floorSize = Math.min(0.55, (0.96 * width) / under.width);
  const over = (cam) => {
    const u = progress(title);
    const up = easeValue('back-out', u);
    const seen = clamp(u / 0.2, 0, 1);
    const line = (text, i, name, fill) =>
      html`<text
        class="${C}${name}"
        y="${num(-100 * big * (lines.length - 1 - i))}"
        font-size="${num(100 * big)}"
        fill="${fill}"
        text-anchor="middle"
        >${text}</text
      >`;
    // Letters get their depth from copies of themselves, the farthest first.
    const layers = Array.from({ length: LAYERS }, (_, k) => {
      const y = DEPTH * (1 - k / (LAYERS - 1));
      const front = k === LAYERS - 1;
      const fill = front ? v.ink : tone(first, 0.55 + (0.3 * k) / LAYERS);
      const matrix = matrixOf([0, y, 0.08], [1, 0, 0], [0, 0, -Math.max(0.01, up)], cam);
      return html`<g transform="${matrix}"
        >${lines.map((text, i) => line(text, i, 'title', fill))}</g
      >`;
    });
    const shown = progress(sub);
    const down = [0, -1.7, 0]; // letters on a floor are drawn long, to be read from low down
    const matrix = matrixOf([0, -0.5 - 1.25 * floorSize, 0], [1, 0, 0], down, cam);
    return html`<g opacity="${num(seen, 3)}" data-v="${v.title}" ${wordOf('title')}>${layers}</g>
      <g transform="${matrix}">
        ${under.lines.map((text, i) =>
          words(C, text, 0, 115 * floorSize * i, {
            size: 100 * floorSize,
            name: 'small',
            opacity: shown,
            of: 'subtitle',
          }),
        )}
      </g>`;
  };
  const [x, top] = [width / 2, lines.length * big];
  const front = -0.65 - 1.8 * floorSize * (1.15 * under.lines.length - 0.15);
  const points = cornersOf([-x, front, 0], [x, 0, 0]).concat(
    cornersOf([-x, 0, 0], [x, DEPTH, top]),
    v.block ? cornersOf([x - side, back - side / 2, 0], [x, back + side / 2, side]) : [],
  );
  return drawScene(m, { area, over, points, solids, floor: { extent: x + 3 } });
}

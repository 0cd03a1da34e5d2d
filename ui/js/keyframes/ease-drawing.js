// The picture of a curve with the points and handles that can be pulled.
import { $, $$, clamp } from '../dom.js';
import { Y_MAX, Y_MIN, pointsOf, segsToPath, setHandle, setPoint } from './ease-model.js';

const SIZE = 260; // the width of the picture in its own units
const [LEFT, RIGHT, TOP, BOTTOM] = [40, 244, 16, 268];

export const DRAWING = `
  <svg viewBox="0 0 ${SIZE} 300" role="group" aria-label="Curve">
    <path class="ee-grid" />
    <text x="34" text-anchor="end">Start</text><text x="34" text-anchor="end">End</text>
    <text x="${RIGHT}" y="290" text-anchor="end">Time →</text>
    <text text-anchor="middle">Amount →</text>
    <path class="ee-ghost" /><path class="ee-stems" /><path class="ee-line" />
    <path class="ee-hit"><title>Click to add a point</title></path>
    <g></g>
  </svg>`;
const node = (shape) =>
  `<g tabindex="0" role="button"><rect x="-12" y="-12" width="24" height="24" />${shape}</g>`;
const POINT = node('<circle r="5.5" />');
const HANDLE = node('<rect x="-4" y="-4" width="8" height="8" />');

/** Every handle and inner point of a curve: {at, move(segs, x, y), words, from, point}. */
function spotsOf(segs) {
  const points = pointsOf(segs);
  const end = (i) => (i === 0 ? 'the start' : i === segs.length ? 'the end' : `point ${i}`);
  const handles = segs.flatMap(([x1, y1, x2, y2], i) => [
    { at: [x1, y1], from: points[i], move: (s, x, y) => setHandle(s, i, 1, x, y), words: `Handle after ${end(i)}.` }, // prettier-ignore
    { at: [x2, y2], from: points[i + 1], move: (s, x, y) => setHandle(s, i, 2, x, y), words: `Handle before ${end(i + 1)}.` }, // prettier-ignore
  ]);
  const inner = points.slice(1, -1).map((at, i) => ({
    at,
    point: i + 1,
    words: `Point ${i + 1} of ${segs.length - 1}.`,
    move: (s, x, y) => setPoint(s, i + 1, x, y),
  }));
  return [...handles, ...inner];
}

/**
 * Draws into `svg`, which is made of DRAWING; `ghost` is a curve that stays visible below. Answers
 * - `draw(segs, picked, {dragged})`: `picked` is the number of an inner point, or 0;
 * - `spotOf(el)`: the handle or point that an element belongs to, or null; `focus(spot)`, `focusPoint(n)`;
 * - `pulled(spot, dx, dy)`: where it is after a way of the pointer; `timeAt(clientX)`; `nodes`.
 */
export function createDrawing(svg, ghost) {
  const nodes = $('g', svg);
  const part = (cls) => $(`.ee-${cls}`, svg);
  let range = [-0.35, 1.35]; // of the amounts on show
  let spots = [];

  const mapX = (t) => LEFT + t * (RIGHT - LEFT);
  const mapY = (v) => BOTTOM - ((v - range[0]) / (range[1] - range[0])) * (BOTTOM - TOP);
  const place = ([x, y]) => `${mapX(x)} ${mapY(y)}`;
  const scale = () => SIZE / svg.getBoundingClientRect().width;

  /** Shows amounts near the edge with some room. */
  function widen() {
    const all = spots.map(({ at }) => at[1]);
    const [low, high] = [Math.min(...all), Math.max(...all)];
    if (low < range[0] + 0.06) range = [Math.max(Y_MIN, low - 0.08), range[1]];
    if (high > range[1] - 0.06) range = [range[0], Math.min(Y_MAX, high + 0.08)];
  }

  function drawLines(segs) {
    const [zero, one] = [mapY(0), mapY(1)];
    part('grid').setAttribute('d', `M${LEFT} ${zero}H${RIGHT}V${one}H${LEFT}Z`);
    const [start, end, , amount] = $$('text', svg);
    start.setAttribute('y', zero + 4);
    end.setAttribute('y', one + 4);
    amount.setAttribute('transform', `translate(24 ${(zero + one) / 2}) rotate(-90)`);
    part('ghost').setAttribute('d', segsToPath(ghost, mapX, mapY));
    for (const cls of ['line', 'hit']) part(cls).setAttribute('d', segsToPath(segs, mapX, mapY));
    const stems = spots.filter(({ from }) => from);
    part('stems').setAttribute('d', stems.map((s) => `M${place(s.from)}L${place(s.at)}`).join(''));
  }

  function drawSpots(segs, picked) {
    // Made again only when there are others, so that the keys stay where they are.
    if (nodes.childElementCount !== spots.length + 2) {
      nodes.innerHTML =
        '<circle class="ee-end" r="4" />'.repeat(2) +
        spots.map(({ point }) => (point ? POINT : HANDLE)).join('');
    }
    const ends = pointsOf(segs);
    [ends[0], ends.at(-1), ...spots.map(({ at }) => at)].forEach((at, i) =>
      nodes.children[i].setAttribute('transform', `translate(${place(at)})`),
    );
    spots.forEach(({ at: [x, y], words, point }, i) => {
      const el = nodes.children[i + 2];
      const where = `time ${Math.round(x * 100)} percent, amount ${Math.round(y * 100)} percent.`;
      const how = point ? ' Press Delete to remove it.' : '';
      el.setAttribute('aria-label', `${words} ${where} Use the arrow keys to move it.${how}`);
      el.classList.toggle('on', !!point && point === picked);
    });
  }

  const focus = (spot) => nodes.children[2 + spots.indexOf(spot)]?.focus({ preventScroll: true });

  return {
    nodes,
    draw(segs, picked, { dragged = false } = {}) {
      spots = spotsOf(segs);
      if (!dragged) widen(); // never while something is pulled
      drawLines(segs);
      drawSpots(segs, picked);
    },
    spotOf(target) {
      const i = [...nodes.children].indexOf(target.closest?.('[tabindex]'));
      return i < 2 ? null : spots[i - 2];
    },
    focus,
    focusPoint: (n) => focus(spots.find(({ point }) => point === n)),
    pulled({ at: [x, y] }, dx, dy) {
      const k = scale();
      const perY = (range[1] - range[0]) / (BOTTOM - TOP);
      return [
        clamp(x + (dx * k) / (RIGHT - LEFT), 0, 1),
        clamp(y - dy * k * perY, range[0] + 0.02, range[1] - 0.02),
      ];
    },
    timeAt: (clientX) =>
      ((clientX - svg.getBoundingClientRect().left) * scale() - LEFT) / (RIGHT - LEFT),
  };
}

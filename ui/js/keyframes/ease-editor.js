// The panel in which a person draws a curve of their own.
import { $, $$, clamp, el } from '../dom.js';
import { startDrag } from '../drag.js';
import { openPopover } from '../ui.js';
import {
  FULL_SENTENCE,
  LIMIT_SENTENCE,
  MAX_SAVED,
  MAX_SEGS,
  NAME_MAX,
  Y_MAX,
  Y_MIN,
  easeFromSegs,
  easeLabel,
  findSaved,
  insertPoint,
  linearSegs,
  pointsOf,
  removePoint,
  segsKey,
  segsOf,
  segsToPath,
  setHandle,
  setPoint,
} from './ease-model.js';
import { onCurvesChange, saveCurve, savedCurves } from './ease-store.js';
import { reducedMotion } from './ease-try.js';

const WIDTH = 300;
const [LEFT, RIGHT, TOP, BOTTOM] = [40, 244, 16, 268];
const STEP = 0.01; // of an arrow key
const STEP_FAR = 0.05; // with Shift held
const AFTER = { drag: 80, key: 650, change: 200 }; // ms until an edit is played
const SAY = {
  start: 'Drag the dots and the square handles to shape the curve. Click the line to add a point.',
  added: 'Point added. Drag it, or press Delete to remove it.',
  removed: 'Point removed.',
  close: 'That is too close to another point. Click somewhere else on the line.',
  straight: 'Back to a straight line.',
  calm: 'Press Play to see it in the player.',
  busy: 'Pause the player to see the curve move.',
  plays: 'Playing in the player. Nothing is changed yet.',
  pick: 'Click a point on the curve first, then remove it',
};
const ARROWS = { ArrowLeft: [-1, 0], ArrowRight: [1, 0], ArrowUp: [0, 1], ArrowDown: [0, -1] };

const HTML = `
  <div class="ee">
    <h3>Your own curve</h3>
    <p class="col-hint ee-from"></p>
    <svg viewBox="0 0 260 300" role="group" aria-label="Curve">
      <path class="ee-grid" />
      <text x="34" text-anchor="end">Start</text><text x="34" text-anchor="end">End</text>
      <text x="${RIGHT}" y="290" text-anchor="end">Time →</text>
      <text text-anchor="middle">Amount →</text>
      <path class="ee-ghost" /><path class="ee-stems" /><path class="ee-line" />
      <path class="ee-hit"><title>Click to add a point</title></path>
      <g></g>
    </svg>
    <p class="col-hint ee-say" role="status"></p>
    <div class="ee-row">
      <button class="btn sm" type="button" data-do="add">Add point</button>
      <button class="btn sm" type="button" data-do="remove">Remove point</button>
      <button class="btn sm" type="button" data-do="reset">Reset</button>
      <button class="btn sm" type="button" data-do="play">Play</button>
    </div>
    <form class="ee-name" hidden>
      <label class="field"><span>Name your curve</span>
        <input class="input" maxlength="${NAME_MAX}" placeholder="For example: Soft landing" autocomplete="off" spellcheck="false" /></label>
      <p class="field-problem" role="alert"></p>
      <div class="ee-row"><button class="btn sm primary">Save</button><button class="btn sm" type="button" data-do="back">Back</button></div>
    </form>
    <footer class="ee-row">
      <button class="btn sm" type="button" data-do="save">Save as…</button><span></span>
      <button class="btn sm" type="button" data-do="cancel">Cancel</button>
      <button class="btn sm primary" type="button" data-do="use">Use</button>
    </footer>
  </div>`;

const NODE = '<g tabindex="0" role="button"><rect x="-12" y="-12" width="24" height="24" /></g>';

/**
 * Opens the panel under `anchor`. `start` is the ease as it is, `startLabel` its name; `tryRun(ease, label)`
 * plays one and answers true, false while the player is busy, or a sentence; `stopTry()` ends that; `onUse`
 * gets another ease than `start`. Answers {el, close}.
 */
export function openEaseEditor({ anchor, start, startLabel, tryRun, stopTry, onClosed, onUse }) {
  const root = el(HTML);
  const svg = $('svg', root);
  const nodes = $('g', svg);
  const name = $('.ee-name', root);
  const field = $('input', name);
  const part = (cls) => $(`.ee-${cls}`, root);
  let segs = segsOf(start);
  let picked = 0; // the inner point that "Remove point" takes
  let range = [-0.35, 1.35]; // of the amounts on show
  let timer = 0;
  part('from').textContent = `Starting from: ${startLabel}`;

  const say = (text) => (part('say').textContent = text);
  const mapX = (t) => LEFT + t * (RIGHT - LEFT);
  const mapY = (v) => BOTTOM - ((v - range[0]) / (range[1] - range[0])) * (BOTTOM - TOP);

  // --- Drawing -----------------------------------------------------------------------------------------------

  /** Every dot and handle: {at, move(segs, x, y), words, point}. */
  function spots() {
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

  /** Shows amounts near the edge with some room, never while something is dragged. */
  function widen() {
    const all = [...spots().map(({ at }) => at[1])];
    const [low, high] = [Math.min(...all), Math.max(...all)];
    if (low < range[0] + 0.06) range = [Math.max(Y_MIN, low - 0.08), range[1]];
    if (high > range[1] - 0.06) range = [range[0], Math.min(Y_MAX, high + 0.08)];
  }

  function draw({ dragged = false } = {}) {
    if (!dragged) widen();
    const list = spots();
    const [zero, one] = [mapY(0), mapY(1)];
    part('grid').setAttribute('d', `M${LEFT} ${zero}H${RIGHT}V${one}H${LEFT}Z`);
    $$('text', svg)[0].setAttribute('y', zero + 4);
    $$('text', svg)[1].setAttribute('y', one + 4);
    const middle = (zero + one) / 2;
    $$('text', svg)[3].setAttribute('transform', `translate(24 ${middle}) rotate(-90)`);
    part('ghost').setAttribute('d', segsToPath(segsOf(start), mapX, mapY));
    for (const cls of ['line', 'hit']) part(cls).setAttribute('d', segsToPath(segs, mapX, mapY));
    const place = ([x, y]) => `${mapX(x)} ${mapY(y)}`;
    const stems = list.filter(({ from }) => from);
    part('stems').setAttribute('d', stems.map((s) => `M${place(s.from)}L${place(s.at)}`).join(''));

    // Made again only when there are others, so that the keys stay where they are.
    if (nodes.childElementCount !== list.length + 2) {
      nodes.innerHTML =
        '<circle class="ee-end" r="4" />'.repeat(2) +
        list.map(({ point }) => NODE.replace('</g>', point ? '<circle r="5.5" /></g>' : '<rect x="-4" y="-4" width="8" height="8" /></g>')).join(''); // prettier-ignore
    }
    const ends = pointsOf(segs);
    [ends[0], ends.at(-1), ...list.map(({ at }) => at)].forEach((at, i) =>
      nodes.children[i].setAttribute('transform', `translate(${place(at)})`),
    );
    list.forEach(({ at: [x, y], words, point }, i) => {
      const node = nodes.children[i + 2];
      const where = `time ${Math.round(x * 100)} percent, amount ${Math.round(y * 100)} percent.`;
      const how = point ? ' Press Delete to remove it.' : '';
      node.setAttribute('aria-label', `${words} ${where} Use the arrow keys to move it.${how}`);
      node.classList.toggle('on', !!point && point === picked);
    });
    const remove = $('[data-do="remove"]', root);
    remove.setAttribute('aria-disabled', String(!picked));
    remove.title = picked ? '' : SAY.pick;
  }

  // --- Playing -----------------------------------------------------------------------------------------------

  const ease = () => easeFromSegs(segs, savedCurves());
  function play(asked) {
    clearTimeout(timer);
    const result = tryRun(ease(), easeLabel(ease(), savedCurves()));
    if (result === true) say(SAY.plays);
    else if (result) say(`${result}.`);
    else if (asked) say(SAY.busy);
  }
  function playLater(after) {
    clearTimeout(timer);
    if (reducedMotion()) say(SAY.calm);
    else timer = setTimeout(play, after);
  }

  // --- Changing ----------------------------------------------------------------------------------------------

  function put(next, after) {
    segs = next;
    draw();
    playLater(after);
  }
  function add(x) {
    const made = insertPoint(segs, x);
    if (!made) return say(segs.length >= MAX_SEGS ? FULL_SENTENCE : SAY.close);
    picked = made.index;
    put(made.segs, AFTER.change);
    focusPoint(picked);
    return say(SAY.added);
  }
  function remove() {
    if (!picked) return say(`${SAY.pick}.`);
    const gone = picked;
    picked = 0;
    put(removePoint(segs, gone), AFTER.change);
    return say(SAY.removed);
  }
  const focusPoint = (n) =>
    nodes.children[2 + spots().findIndex(({ point }) => point === n)]?.focus({
      preventScroll: true,
    });
  const spotOf = (target) => {
    const i = [...nodes.children].indexOf(target.closest?.('[tabindex]'));
    return i < 2 ? null : { i: i - 2, ...spots()[i - 2] };
  };
  const scale = () => 260 / svg.getBoundingClientRect().width;

  svg.addEventListener('pointerdown', (event) => {
    const spot = spotOf(event.target);
    if (!spot || event.button) return;
    event.preventDefault();
    stopTry();
    clearTimeout(timer);
    nodes.children[spot.i + 2].focus({ preventScroll: true });
    if (spot.point) picked = spot.point;
    draw();
    const before = segs;
    const k = scale();
    const perY = (range[1] - range[0]) / (BOTTOM - TOP);
    startDrag(
      event,
      {
        move({ dx, dy }) {
          const x = clamp(spot.at[0] + (dx * k) / (RIGHT - LEFT), 0, 1);
          const y = clamp(spot.at[1] - dy * k * perY, range[0] + 0.02, range[1] - 0.02);
          segs = spot.move(before, x, y);
          draw({ dragged: true });
        },
        drop: () => put(segs, AFTER.drag),
        cancel: () => put(before, AFTER.drag),
      },
      { threshold: 1, cursor: 'grabbing' },
    );
  });
  part('hit').addEventListener('click', ({ clientX }) =>
    add(((clientX - svg.getBoundingClientRect().left) * scale() - LEFT) / (RIGHT - LEFT)),
  );
  nodes.addEventListener('focusin', ({ target }) => {
    const { point } = spotOf(target) ?? {};
    if (!point || point === picked) return;
    picked = point;
    draw();
  });
  nodes.addEventListener('keydown', (event) => {
    const spot = spotOf(event.target);
    const way = ARROWS[event.key];
    if (!spot || event.ctrlKey || event.metaKey || event.altKey) return;
    if (way) {
      const by = event.shiftKey ? STEP_FAR : STEP;
      const [x, y] = spot.at;
      put(spot.move(segs, x + way[0] * by, y + way[1] * by), AFTER.key);
    } else if (spot.point && ['Delete', 'Backspace'].includes(event.key)) remove();
    else return;
    event.preventDefault();
    event.stopPropagation();
  });

  // --- Buttons -----------------------------------------------------------------------------------------------

  const naming = (on) => {
    name.hidden = !on;
    $('footer', root).hidden = on;
    $('.field-problem', name).textContent = '';
    popover.place();
    if (on) field.focus();
  };
  const DO = {
    add() {
      const points = pointsOf(segs).map(([x]) => x);
      const gaps = points.slice(1).map((x, i) => [x - points[i], (x + points[i]) / 2]);
      add(gaps.sort((a, b) => b[0] - a[0])[0][1]);
    },
    remove,
    reset() {
      picked = 0;
      put(linearSegs(), AFTER.change);
      say(SAY.straight);
    },
    play: () => play(true),
    save() {
      const saved = findSaved(savedCurves(), { segs });
      if (savedCurves().length >= MAX_SAVED) say(LIMIT_SENTENCE);
      else if (saved) say(`This curve is already saved as “${saved.name}”.`);
      else naming(true);
    },
    back: () => naming(false),
    cancel: () => popover.close(),
    use() {
      const next = ease();
      popover.close();
      if (segsKey(segs) !== segsKey(segsOf(start))) onUse(next);
    },
  };
  root.addEventListener('click', ({ target }) => {
    const what = target.closest('[data-do]')?.dataset.do;
    if (what) DO[what]();
  });
  name.addEventListener('submit', async (event) => {
    event.preventDefault();
    const { ok, message, curve } = await saveCurve(field.value, segs);
    if (!ok) return void ($('.field-problem', name).textContent = message);
    naming(false);
    say(`Saved as “${curve.name}”. You will find it under My curves.`);
  });

  const stop = onCurvesChange(() => {
    if (!name.hidden && savedCurves().length >= MAX_SAVED) naming(false);
  });
  const popover = openPopover(anchor, root, {
    width: WIDTH,
    className: 'ee-pop',
    label: 'Your own curve',
    onClose() {
      stop();
      clearTimeout(timer);
      stopTry();
      onClosed?.();
    },
  });
  say(SAY.start);
  draw();
  popover.place();
  $('[tabindex]', nodes).focus({ preventScroll: true });
  return { el: root, close: popover.close };
}

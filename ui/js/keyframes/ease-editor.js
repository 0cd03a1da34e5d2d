// The panel in which a person draws a curve of their own. The curve itself is drawn by ease-drawing.js.
import { $, el } from '../dom.js';
import { startDrag } from '../drag.js';
import { openPopover } from '../ui.js';
import { DRAWING, createDrawing } from './ease-drawing.js';
import {
  FULL_SENTENCE,
  LIMIT_SENTENCE,
  MAX_SAVED,
  MAX_SEGS,
  NAME_MAX,
  easeFromSegs,
  easeLabel,
  findSaved,
  insertPoint,
  linearSegs,
  pointsOf,
  removePoint,
  segsKey,
  segsOf,
} from './ease-model.js';
import { onCurvesChange, saveCurve, savedCurves } from './ease-store.js';
import { reducedMotion } from './ease-try.js';

const WIDTH = 300;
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
    ${DRAWING}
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

/**
 * Opens the panel under `anchor`. `start` is the ease as it is, `startLabel` its name; `tryRun(ease, label)`
 * plays one and answers true, false while the player is busy, or a sentence; `stopTry()` ends that; `onUse`
 * gets another ease than `start`. Answers {el, close}.
 */
export function openEaseEditor({ anchor, start, startLabel, tryRun, stopTry, onClosed, onUse }) {
  const root = el(HTML);
  const drawing = createDrawing($('svg', root), segsOf(start));
  const name = $('.ee-name', root);
  const field = $('input', name);
  const part = (cls) => $(`.ee-${cls}`, root);
  let segs = segsOf(start);
  let picked = 0; // the inner point that "Remove point" takes
  let timer = 0;
  part('from').textContent = `Starting from: ${startLabel}`;

  const say = (text) => (part('say').textContent = text);

  function draw(how) {
    drawing.draw(segs, picked, how);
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
    drawing.focusPoint(picked);
    return say(SAY.added);
  }
  function remove() {
    if (!picked) return say(`${SAY.pick}.`);
    const gone = picked;
    picked = 0;
    put(removePoint(segs, gone), AFTER.change);
    return say(SAY.removed);
  }

  drawing.nodes.addEventListener('pointerdown', (event) => {
    const spot = drawing.spotOf(event.target);
    if (!spot || event.button) return;
    event.preventDefault();
    stopTry();
    clearTimeout(timer);
    drawing.focus(spot);
    if (spot.point) picked = spot.point;
    draw();
    const before = segs;
    startDrag(
      event,
      {
        move({ dx, dy }) {
          segs = spot.move(before, ...drawing.pulled(spot, dx, dy));
          draw({ dragged: true });
        },
        drop: () => put(segs, AFTER.drag),
        cancel: () => put(before, AFTER.drag),
      },
      { threshold: 1, cursor: 'grabbing' },
    );
  });
  part('hit').addEventListener('click', ({ clientX }) => add(drawing.timeAt(clientX)));
  drawing.nodes.addEventListener('focusin', ({ target }) => {
    const { point } = drawing.spotOf(target) ?? {};
    if (!point || point === picked) return;
    picked = point;
    draw();
  });
  drawing.nodes.addEventListener('keydown', (event) => {
    const spot = drawing.spotOf(event.target);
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
  $('[tabindex]', drawing.nodes).focus({ preventScroll: true });
  return { el: root, close: popover.close };
}

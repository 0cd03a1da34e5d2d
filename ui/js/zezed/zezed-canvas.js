// The hands on the picture: a layer over the player on which things are pointed at, picked, moved and
// typed anew. What lies there is told by canvas-sight.js, what a press becomes stands in canvas-gestures.js,
// and typing in canvas-typing.js.
import { debounce } from '../dom.js';
import { comboOf } from '../keys.js';
import { createPickFrames } from './canvas-frames.js';
import { createGestures } from './canvas-gestures.js';
import { createSight } from './canvas-sight.js';
import { createTyping } from './canvas-typing.js';
import { createBoxes } from './pick-boxes.js';
import { createMoves } from './picture-moves.js';
import { nudgeOf } from './zezed-pick.js';

const REST = 45; // ms that the pointer rests before what is under it gets a frame

/**
 * `o`: the composition `comp`, the layer `over` in the player's `area`, the page's client `frame`,
 * `frameMap()`, `playing()`, `pause()`, `ready()`, `loading()` (a newer page is on its way),
 * `handMode()`, `toast(message, opts)` and `undo()`.
 *
 * Answers {schedule(), touch(), afterReload(), closeText(), hint(text), state(), destroy()}:
 * `schedule` draws the frames again, `touch` measures the picture anew, `afterReload` is for a page that
 * was just loaded.
 */
export function createZezedCanvas(o) {
  const { comp, over, frameMap } = o;
  const boxes = createBoxes(over);
  const sight = createSight(o);
  const frames = createPickFrames(o, {
    boxes,
    sight,
    busy: () => !!gestures.kind,
    learn: (items, descs) => moves.learn(items, descs),
  });
  const { schedule } = frames;
  const moves = createMoves(o, { hint: boxes.hint, schedule, measure: sight.collect });
  const gestures = createGestures(o, { boxes, sight, frames, moves });
  const typing = createTyping(o, { boxes, sight, opens: clearHover });

  // --- The pointer ----------------------------------------------------------------------------------------

  let hover = null;
  function clearHover() {
    rest.cancel();
    hover = null;
    boxes.hover(null);
    delete over.dataset.hover;
  }
  const rest = debounce(async (event) => {
    const there = await sight.look(event, { fresh: false });
    if (gestures.kind || typing.isOpen || o.playing() || !over.matches(':hover')) return;
    const it = there?.found?.it;
    hover = it?.id ?? null;
    boxes.hover(there?.found, frameMap(), comp.isSelected(hover));
    const can = (a, b) => it.editable.includes(a) && it.editable.includes(b);
    if (it) over.dataset.hover = can('x', 'y') || can('left', 'top') ? 'move' : 'pick';
    else delete over.dataset.hover;
  }, REST);
  function point(event) {
    if (gestures.kind || typing.isOpen || event.buttons) return;
    if (o.playing() || o.handMode()) clearHover();
    else rest(event);
  }

  function press(event) {
    if (event.button !== 0 || o.handMode() || typing.holds(event.target)) return;
    over.focus({ preventScroll: true });
    typing.close();
    moves.settle();
    clearHover();
    gestures.follow(event);
  }

  // --- Keys ------------------------------------------------------------------------------------------------

  async function pickAll() {
    comp.setSelection(sight.candidates(await sight.measure()).map(({ id }) => id));
  }
  function key(event) {
    if (event.defaultPrevented || event.isComposing || typing.isOpen) return;
    const combo = comboOf(event);
    const step =
      combo.replace('shift+', '').startsWith('arrow') && nudgeOf(event.key, event.shiftKey);
    if (combo === 'mod+a') pickAll();
    else if (step && comp.sels.length) {
      if (!gestures.kind) moves.nudge(frames.items(), step);
    } else return;
    event.preventDefault();
  }

  // --- Following --------------------------------------------------------------------------------------------

  function touch() {
    sight.touch();
    clearHover();
    schedule();
  }

  const listeners = {
    pointerdown: press,
    pointermove: point,
    pointerleave: clearHover,
    dblclick: typing.typeAt,
    keydown: key,
    blur: () => typing.isOpen || moves.settle(),
  };
  for (const [name, fn] of Object.entries(listeners)) over.addEventListener(name, fn);
  const ends = [
    comp.on('select', () => {
      moves.settle();
      schedule();
    }),
    comp.on('time', frames.timed),
    comp.on('play', clearHover),
    comp.on('items', ({ local }) => (local ? schedule() : touch())),
  ];

  return {
    schedule,
    touch,
    afterReload() {
      moves.afterReload();
      touch();
    },
    closeText: typing.close,
    hint: boxes.hint,
    state: () => ({
      hover,
      lastHit: sight.lastHit,
      selected: [...comp.sels],
      dragging: gestures.kind === 'move',
      marquee: gestures.kind === 'box',
      textBox: typing.isOpen,
    }),
    destroy() {
      typing.close();
      ends.forEach((end) => end());
      for (const [name, fn] of Object.entries(listeners)) over.removeEventListener(name, fn);
      frames.cancel();
      rest.cancel();
      moves.destroy();
      typing.destroy();
      boxes.destroy();
    },
  };
}

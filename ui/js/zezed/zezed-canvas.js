// The hands on the picture: a layer over the player on which things are pointed at, picked, moved and
// typed anew.
import { debounce, raf } from '../dom.js';
import { startDrag } from '../drag.js';
import { comboOf } from '../keys.js';
import { nameOf } from './kinds.js';
import { createBoxes } from './pick-boxes.js';
import { createPageFonts } from './page-fonts.js';
import { createMoves } from './picture-moves.js';
import { openTextBox } from './text-box.js';
import {
  WORDS,
  backdropHit,
  canRetype,
  hitTest,
  isBackdrop,
  isPickedKind,
  isShown,
  isTextual,
  marqueeHits,
  nextSelection,
  nudgeOf,
  pickables,
  pictureDist,
  rectFrom,
  textResult,
  toLayer,
  toPicture,
  unionRect,
  containsPoint,
} from './zezed-pick.js';

const REST = 45; // ms that the pointer rests before what is under it gets a frame
const FRESH = 350; // ms that a measure of the whole picture serves the pointer
const PLAYING = 260; // ms between two looks at the picks while the video plays
const SETTLED = 120; // ms after the last place of a scrub
const START = 3; // px that make a press a drag
const PAD = 3; // px that every box is wider for the pointer

/**
 * `o`: the composition `comp`, the layer `over` in the player's `area`, the page's client `frame`,
 * `frameMap()`, `playing()`, `pause()`, `ready()`, `loading()` (a newer page is on its way),
 * `handMode()`, `toast(message, opts)` and `undo()`.
 *
 * Answers {schedule(), touch(), afterReload(), closeText(save), hint(text), state(), destroy()}:
 * `schedule` draws the frames again, `touch` measures the picture anew, `afterReload` is for a page that
 * was just loaded.
 */
export function createZezedCanvas(o) {
  const { comp, over, frame, frameMap } = o;
  const boxes = createBoxes(over);
  const fonts = createPageFonts(comp);
  let known = { at: -Infinity, descs: [] }; // everything on the picture
  let picks = []; // what the page tells of the picked ones
  let hover = null;
  let lastHit = null;
  let gesture = ''; // "move" or "box" while a press is followed
  let text = null; // the open text box
  let told = false; // the hint about typing
  let turn = 0;
  let presses = 0;

  const pickedItems = () => comp.selectedItems.filter(isPickedKind);

  // --- What is there --------------------------------------------------------------------------------------

  const collect = (items) =>
    frame.collect(
      items.map(({ id }) => id),
      items.filter(isTextual).map(({ id }) => id),
    );

  async function measure(fresh = true) {
    if (fresh || performance.now() - known.at > FRESH) {
      const descs = await collect(comp.items.filter(isPickedKind));
      known = { at: performance.now(), descs };
    }
    return known.descs;
  }
  const candidates = (descs) => pickables(descs, comp.byId, comp.time, comp.canvas, comp.sels);

  /** What is under the pointer: {found, descs, cands, point}; null while there is no picture. */
  async function look({ clientX, clientY }, { fresh = true, picked = true } = {}) {
    const map = frameMap();
    if (!map || !o.ready()) return null;
    const point = toPicture(map, clientX, clientY);
    const ids = comp.items.map(({ id }) => id);
    const [descs, stack] = await Promise.all([measure(fresh), frame.stack(point.x, point.y, ids)]);
    const cands = candidates(descs);
    // What is picked is grabbed anywhere in its box, but not through everything that stands before it.
    const held = (d) => picked && comp.isSelected(d.id) && !isBackdrop(d, comp.canvas);
    const prefer = cands.filter(held).map(({ id }) => id);
    const pad = pictureDist(map, PAD);
    const found = hitTest(cands, point.x, point.y, { stack, prefer, pad });
    const top = prefer.length ? hitTest(cands, point.x, point.y, { stack, pad }) : found;
    lastHit = found?.id ?? null;
    return { found, top, descs, cands, point };
  }

  // --- Frames ------------------------------------------------------------------------------------------------

  /** Draws the frame of the picks, `by` picture pixels from where they were measured. */
  function drawPicks({ dx = 0, dy = 0 } = {}) {
    const map = frameMap();
    const rects = picks.map((d) => ({ ...d, l: d.l + dx, t: d.t + dy }));
    const items = pickedItems();
    boxes.picked(rects, map, {
      dashed: picks.some((d) => !isShown({ ...d, it: comp.byId.get(d.id) }, comp.time)),
      name: items.length > 1 ? WORDS.several(items.length) : nameOf(items[0] ?? {}),
    });
  }

  async function lookAtPicks() {
    if (gesture || !o.ready()) return;
    const mine = (turn += 1);
    const items = pickedItems();
    drawPicks(); // a view that was moved takes its frames along at once
    const found = items.length ? await collect(items) : [];
    if (mine !== turn || gesture) return;
    picks = found.filter(({ id }) => comp.byId.has(id));
    drawPicks();
    moves.learn(items, found);
  }
  const schedule = raf(lookAtPicks);

  let last = 0;
  const later = debounce(schedule, SETTLED);
  function timed() {
    if (!comp.sels.length) return;
    // The picture follows a little after the playhead.
    if (!comp.playing) schedule();
    else if (performance.now() - last > PLAYING) {
      last = performance.now();
      schedule();
    }
    later();
  }
  function touch() {
    known.at = -Infinity;
    clearHover();
    schedule();
  }

  function clearHover() {
    rest.cancel();
    hover = null;
    boxes.hover(null);
    delete over.dataset.hover;
  }
  const rest = debounce(async (event) => {
    const there = await look(event, { fresh: false });
    if (gesture || text || o.playing() || !over.matches(':hover')) return;
    const it = there?.found?.it;
    hover = it?.id ?? null;
    boxes.hover(there?.found, frameMap(), comp.isSelected(hover));
    const can = (a, b) => it.editable.includes(a) && it.editable.includes(b);
    if (it) over.dataset.hover = can('x', 'y') || can('left', 'top') ? 'move' : 'pick';
    else delete over.dataset.hover;
  }, REST);
  function point(event) {
    if (gesture || text || event.buttons) return;
    if (o.playing() || o.handMode()) clearHover();
    else rest(event);
  }

  // --- Presses ---------------------------------------------------------------------------------------------------

  const moves = createMoves(o, {
    hint: boxes.hint,
    schedule,
    measure: collect,
  });

  /** A drag of all that is picked. `adds`: the press also picks; `was`: it was picked before. */
  async function moveGesture(there, { adds, was }) {
    const { found, top, descs, cands } = there;
    gesture = 'move';
    over.dataset.hover = 'move'; // its pointer stays
    picks = descs.filter(({ id }) => comp.isSelected(id));
    drawPicks();
    const drag = await moves.begin(pickedItems(), descs, cands);
    return {
      move(at) {
        const { guides, ...by } = drag.move(at);
        drawPicks(by);
        boxes.guides(guides, frameMap(), comp.canvas);
      },
      drop: drag.drop,
      cancel() {
        drag.cancel();
        drawPicks();
      },
      click() {
        drag.cancel();
        if (!found) return clickEmpty(there, adds);
        // On what is picked already, a click reaches the thing that lies on top of it.
        if (!adds) comp.setSelection([(top ?? found).id]);
        else if (was) comp.toggle(found.id);
        if (!told && canRetype(comp.selected ?? { editable: [] })) {
          told = true;
          boxes.hint(WORDS.textHint);
        }
      },
    };
  }

  function clickEmpty({ descs, point: { x, y } }, adds) {
    const back = backdropHit(descs, comp.byId, comp.time, comp.canvas, x, y);
    if (back) comp.setSelection(nextSelection(comp.sels, [back.id], adds ? 'toggle' : 'set'));
    else if (!adds) comp.setSelection([]);
  }

  /** A box that picks what it meets. */
  function boxGesture(there, { adds }) {
    const { cands, point: from } = there;
    gesture = 'box';
    const before = comp.sels;
    let hits = [];
    return {
      move(at) {
        const map = frameMap();
        const rect = rectFrom(from, toPicture(map, at.x, at.y));
        hits = marqueeHits(cands, rect);
        boxes.marquee(rect, map);
        boxes.taken(
          cands.filter(({ id }) => hits.includes(id)),
          map,
        );
      },
      drop: () => comp.setSelection(nextSelection(before, hits, adds ? 'add' : 'set')),
      cancel() {},
      click: () => clickEmpty(there, adds),
    };
  }

  async function begin(event, adds) {
    const there = await look(event);
    if (!there) return null;
    const { found, descs, point: at } = there;
    if (found) {
      const was = comp.isSelected(found.id);
      if (!was) comp.setSelection(nextSelection(comp.sels, [found.id], adds ? 'add' : 'set'));
      return moveGesture(there, { adds, was });
    }
    const around = unionRect(descs.filter(({ id }) => comp.isSelected(id)));
    if (around && !adds && containsPoint(around, at.x, at.y)) {
      return moveGesture(there, { adds: false, was: true });
    }
    return boxGesture(there, { adds });
  }

  function press(event) {
    if (event.button !== 0 || o.handMode() || text?.el.contains(event.target)) return;
    over.focus({ preventScroll: true });
    closeText(true);
    moves.settle();
    clearHover();
    const mine = (presses += 1);
    const adds = event.shiftKey || event.metaKey || event.ctrlKey;
    let live = null;
    let at = null;
    let open = true;
    const ready = begin(event, adds).then((made) => {
      if (!open) return made;
      live = made;
      if (at) live?.move(at);
      return made;
    });
    const tidy = () => {
      if (mine !== presses) return; // the next press is followed already
      gesture = '';
      boxes.marquee(null);
      boxes.guides([]);
      schedule();
    };
    startDrag(
      event,
      {
        start() {
          o.pause();
          boxes.hint('');
        },
        move(now) {
          at = now;
          live?.move(now);
        },
        // A release that comes before the page has answered is a click.
        drop: () => (live ? live.drop() : ready.then((made) => made?.click())),
        cancel: () => ready.then((made) => made?.cancel()),
        click: () => ready.then((made) => made?.click()),
        finish() {
          open = false;
          if (live) tidy();
          else ready.then(tidy);
        },
      },
      { threshold: START },
    );
  }

  // --- Typing --------------------------------------------------------------------------------------------------------

  function closeText(save) {
    text?.close(save);
  }

  async function typeAt(event) {
    if (event.button !== 0 || o.handMode()) return;
    const found = (await look(event, { picked: false }))?.found;
    if (!found) return;
    const { it } = found;
    comp.setSelection([it.id]);
    if (canRetype(it)) return openText(it, found);
    if (!isTextual(it)) return;
    boxes.hint(it.editable.includes('fontSize') ? WORDS.parts : WORDS.noText);
  }

  /** The item whose words were typed: a place in the page may be another element by now. */
  function typedItem({ id, text: words }) {
    const it = comp.byId.get(id);
    if (!id.startsWith('@') || it?.text === words) return it;
    const same = comp.items.filter((one) => one.kind === 'text' && one.text === words);
    return same.length === 1 ? same[0] : null;
  }

  async function openText(item, desc) {
    const { id } = item;
    o.pause();
    const css = await frame.computed(id);
    if (css) css.fontFamily = await fonts.familyFor(css.fontFamily);
    const map = frameMap();
    if (!css || !map || text || !comp.byId.has(id)) return;
    clearHover();
    boxes.hint('');
    text = openTextBox(over, {
      text: item.text ?? '',
      rect: toLayer(map, desc),
      look: css,
      k: map.ky,
      done(typed) {
        text = null;
        const it = typed === null ? null : typedItem(item);
        const words = it && textResult(it, typed);
        if (words !== null) comp.edit([{ target: it.id, set: { text: words } }], 'Change text');
      },
    });
  }

  // --- Keys ------------------------------------------------------------------------------------------------------------

  async function pickAll() {
    comp.setSelection(candidates(await measure()).map(({ id }) => id));
  }
  function key(event) {
    if (event.defaultPrevented || event.isComposing || text) return;
    const combo = comboOf(event);
    const step =
      combo.replace('shift+', '').startsWith('arrow') && nudgeOf(event.key, event.shiftKey);
    if (combo === 'mod+a') pickAll();
    else if (step && comp.sels.length) {
      if (!gesture) moves.nudge(pickedItems(), step);
    } else return;
    event.preventDefault();
  }

  const listeners = {
    pointerdown: press,
    pointermove: point,
    pointerleave: clearHover,
    dblclick: typeAt,
    keydown: key,
    blur: () => text || moves.settle(),
  };
  for (const [name, fn] of Object.entries(listeners)) over.addEventListener(name, fn);
  const ends = [
    comp.on('select', () => {
      moves.settle();
      schedule();
    }),
    comp.on('time', timed),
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
    closeText,
    hint: boxes.hint,
    state: () => ({
      hover,
      lastHit,
      selected: [...comp.sels],
      dragging: gesture === 'move',
      marquee: gesture === 'box',
      textBox: !!text,
    }),
    destroy() {
      closeText(true);
      ends.forEach((end) => end());
      for (const [name, fn] of Object.entries(listeners)) over.removeEventListener(name, fn);
      [schedule, later, rest].forEach((fn) => fn.cancel());
      moves.destroy();
      fonts.destroy();
      boxes.destroy();
    },
  };
}

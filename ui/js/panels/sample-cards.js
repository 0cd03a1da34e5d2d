// The moving pictures on the cards of the Transitions and Effects lists. A card is an element with
// `data-card`; inside it, a box with `data-sample` names what it shows.
import { presetTransition } from '../../stage/transitions.js';
import { abs } from '../api.js';
import { $$, debounce } from '../dom.js';
import { reducedMotion } from '../keyframes/ease-try.js';
import { ensureGsap, loadStage } from '../stage-api.js';

export const SAMPLE_IMAGE = 'img/sample-portrait.jpg';
/** Where the first change of a transition's loop is centred, in seconds. */
export const CUT_AT = 0.95;
/** How far into the change a resting card stands. */
export const STILL_PROGRESS = 0.2;
/** Where a card starts that the pointer comes to, in seconds. */
export const PLAY_FROM = 0.45;

const WIDTH = 140; // px, of a box that has no size yet
const SHAPE = 0.6; // height of a picture as a share of its width
const AHEAD = 24; // px before a card comes into view
const RESIZED = 6; // px that a box may change before its picture is made again

const MAKE = {
  transition(stage, id, options) {
    const transition = options.transition ?? presetTransition(id);
    return stage.transitionSample(transition?.type ?? id, {
      standIn: true,
      ...options,
      transition,
    });
  },
  component: (stage, id, { def, ...options }) => stage.componentSample(def, options),
  effect: (stage, id, options) => stage.effectSample(id, { image: abs(SAMPLE_IMAGE), ...options }),
};

/**
 * Moves the pictures of the cards that are in `root` now, each only while it is in view of `scroller`.
 * `kind` is "transition", "effect" or "component"; `optionsOf(id, box)` adds options of the stage's samples. `calm`
 * cards rest on a still picture and play under the pointer, one at a time; so do all when the person
 * asked for less motion, but only after a click.
 *
 * Answers {count(), playing(), redo(box), destroy()}: how many pictures exist, how many move, and one
 * made anew because its options changed.
 */
export function loopSamples(root, kind, scroller, { calm = false, optionsOf } = {}) {
  const live = new Map(); // box to its picture
  const inView = new Set();
  let stage = null;
  let active = null; // the box that plays although its list rests
  let gone = false;

  const rests = () => calm || reducedMotion();
  const boxOf = (target) => target.closest?.('[data-card]')?.querySelector('[data-sample]') ?? null;

  function rest(box) {
    const { tl, pre = 0, post = 0, ...loop } = live.get(box)?.__ovrLoop ?? {};
    tl?.pause(loop.rest ?? CUT_AT - pre + (pre + post) * STILL_PROGRESS);
  }
  function run(box) {
    const loop = live.get(box)?.__ovrLoop;
    loop?.tl.play(loop.cut === undefined ? undefined : PLAY_FROM);
  }
  function play(box) {
    if (box === active) return;
    const before = active;
    active = box;
    if (!rests()) return;
    if (before) rest(before);
    if (box) run(box);
  }

  function make(box) {
    if (!stage || live.has(box)) return;
    const width = box.clientWidth || WIDTH;
    const id = box.dataset.sample;
    const size = { width, height: Math.round(width * SHAPE) };
    try {
      const card = MAKE[kind](stage, id, { ...size, ...optionsOf?.(id, box) });
      live.set(box, card);
      box.replaceChildren(card);
      box.classList.remove('no-sample');
      if (rests()) {
        if (box === active) run(box);
        else rest(box);
      }
    } catch (error) {
      console.error(error);
      box.classList.add('no-sample');
    }
  }
  function drop(box) {
    const card = live.get(box);
    if (!card) return;
    live.delete(box);
    stage.sampleDestroy(card);
    card.remove();
  }
  function redo(box) {
    if (!live.has(box)) return;
    drop(box);
    make(box);
  }

  const watcher = new IntersectionObserver(
    (entries) => {
      for (const { target, isIntersecting } of entries) {
        if (isIntersecting) {
          inView.add(target);
          make(target);
        } else {
          inView.delete(target);
          drop(target);
        }
      }
    },
    { root: scroller, rootMargin: `${AHEAD}px` },
  );
  const fit = debounce(() => {
    for (const [box, card] of [...live])
      if (Math.abs(box.clientWidth - card.offsetWidth) > RESIZED) redo(box);
  }, 150);
  const sizes = new ResizeObserver(fit);
  const boxes = $$('[data-sample]', root);
  for (const box of boxes) watcher.observe(box);
  sizes.observe(scroller ?? root);

  const over = ({ target }) => !reducedMotion() && play(boxOf(target));
  const out = () => active?.closest('[data-card]')?.matches(':hover') || play(null);
  const leave = () => play(null);
  const focus = ({ target }) =>
    !reducedMotion() && target.matches(':focus-visible') && play(boxOf(target));
  const click = ({ target }) => reducedMotion() && play(boxOf(target));
  const wired = [
    ['pointerover', over],
    ['pointerleave', leave],
    ['focusin', focus],
    ['focusout', out],
    ['click', click],
  ];
  for (const [event, fn] of wired) root.addEventListener(event, fn);

  Promise.all([loadStage(), ensureGsap()]).then(
    ([loaded]) => {
      if (gone) return;
      stage = loaded;
      for (const box of inView) make(box);
    },
    (error) => {
      console.error(error);
      for (const box of boxes) box.classList.add('no-sample');
    },
  );

  return {
    count: () => live.size,
    playing: () => [...live.values()].filter((card) => !card.__ovrLoop.tl.paused()).length,
    redo,
    destroy() {
      gone = true;
      watcher.disconnect();
      sizes.disconnect();
      fit.cancel();
      for (const [event, fn] of wired) root.removeEventListener(event, fn);
      for (const box of [...live.keys()]) drop(box);
    },
  };
}

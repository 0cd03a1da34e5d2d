// Small pieces that the transition screens share: the arrows of directions and the moving preview.
import { cleanTransition, dirParam, transitionDef } from '../../stage/transitions.js';
import { ic } from '../../icons/icons.js';
import { el, esc } from '../dom.js';
import { reducedMotion } from '../keyframes/ease-try.js';
import { ensureGsap, loadStage } from '../stage-api.js';

const ANGLES = {
  right: 0,
  'down-right': 45,
  down: 90,
  'down-left': 135,
  left: 180,
  'up-left': 225,
  up: 270,
  'up-right': 315,
};
const OWN = {
  center: 'circle-dot',
  all: 'expand',
  in: 'zoom-in',
  out: 'zoom-out',

  cw: 'rotate-cw',
  ccw: 'rotate-ccw',
  horizontal: 'move-horizontal',
  vertical: 'move-vertical',
};

/** The icon of a direction. */
export const dirIcon = (dir, size = 14) =>
  dir in ANGLES
    ? `<span class="dir-arrow" style="rotate:${ANGLES[dir]}deg">${ic('arrow-right', size)}</span>`
    : ic(OWN[dir] ?? 'switch', size);

/** A button for every direction of a kind, the current one pressed; "" for a kind without any. */
export function dirButtons(def, current, size) {
  const param = dirParam(def);
  if (!param) return '';
  const button = ([dir, label]) =>
    `<button class="dir" type="button" data-dir="${esc(dir)}" aria-pressed="${dir === current}"
      title="${esc(label)}" aria-label="${esc(label)}">${dirIcon(dir, size)}</button>`;
  return `<span class="dirs" role="group" aria-label="${esc(param.label)}">${param.options.map(button).join('')}</span>`;
}

const REST = 0.4; // of the part before the cut

/**
 * A transition that plays again and again between two plain pictures, while it is in view: {el, show(tr),
 * destroy()}.
 */
export function createPreviewBox(width = 104, height = 62) {
  const box = el('<div class="tr-preview" aria-hidden="true"></div>');
  Object.assign(box.style, { width: `${width}px`, height: `${height}px` });
  let stage = null;
  let card = null;
  let wanted = null;
  let inView = true;

  function move() {
    const loop = card?.__ovrLoop;
    if (!loop) return;
    if (reducedMotion()) loop.tl.pause(loop.cut - REST * loop.pre);
    else loop.tl.paused(!inView);
  }
  function drop() {
    if (card) stage.sampleDestroy(card);
    card?.remove();
    card = null;
  }
  function draw() {
    if (!stage || !wanted) return;
    drop();
    const options = { standIn: true, width, height, transition: wanted };
    card = stage.transitionSample(wanted.type, options);
    box.append(card);
    move();
  }
  const watcher = new IntersectionObserver(([{ isIntersecting }]) => {
    inView = isIntersecting;
    move();
  });
  watcher.observe(box);
  let gone = false;
  Promise.all([loadStage(), ensureGsap()]).then(
    ([loaded]) => {
      if (gone) return;
      stage = loaded;
      draw();
    },
    (error) => console.error(error),
  );
  return {
    el: box,
    /** Shows a transition; the same one again plays on. */
    show(tr) {
      const next = tr && transitionDef(tr.type) ? cleanTransition(tr) : null;
      if (JSON.stringify(next) === JSON.stringify(wanted)) return;
      wanted = next;
      draw();
    },
    destroy() {
      gone = true;
      watcher.disconnect();
      drop();
    },
  };
}

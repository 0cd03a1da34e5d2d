// The Motion tab: how texts, shapes and pictures come in, go out and keep moving.
import { $, el } from '../dom.js';
import { placeText } from '../items/text-here.js';
import {
  carrierRefs,
  givePreset,
  isChoosing,
  motionAt,
  onMemory,
  patchSide,
  rememberMotion,
  rememberedSide,
  setChoosing,
  takeSide,
  toldWithUndo,
} from '../motion/motion-api.js';
import { createMotionBrowser, tabState } from '../motion/motion-browser.js';
import { showMotion } from '../motion/motion-ctl.js';
import {
  noTargetHint,
  motionFromPreset,
  targetLine,
  targetsFor,
} from '../motion/motion-ui-model.js';
import { toast } from '../ui.js';

const HINT_EVERY = 1500; // ms
const NOTHING = 'Nothing to remove. The selection has no motion.';
const FOR_NEXT = 'Nothing is selected. Your choice is used for the next text.';

// Lives as long as the page.
const state = tabState;

/** Adds a plain text that moves already. */
export function addTitleWithMotion(S, ctx, preset, side, dir) {
  const motion = { [side]: motionFromPreset(preset, side, { dir }) };
  const text = { style: 'plain', anim: 'none', animOut: 'none', motion };
  if (placeText(S, ctx, text)) toldWithUndo(S, `Added text with ${preset.label}.`, 'Add text');
}

/** Answers {el, destroy}. */
export function motionPanel(S, ctx) {
  let hinted = -Infinity;
  const chooses = () => isChoosing() && !S.selection.length;

  function remember(preset, side, dir) {
    rememberMotion(side, preset && motionFromPreset(preset, side, { dir }));
    toast(
      preset ? `The next text will use ${preset.label}.` : `The next text has no ${side} motion.`,
    );
  }
  function pick(preset, side, dir, fromDir) {
    const refs = S.selection;
    if (chooses()) remember(preset, side, dir);
    else if (!refs.length) {
      if (performance.now() - hinted > HINT_EVERY) toast(noTargetHint(S.project, []));
      else return;
      hinted = performance.now();
    } else if (!preset) takeSide(S, carrierRefs(S), side);
    else {
      const [first] = targetsFor(refs, preset).ok;
      const done = fromDir
        ? patchSide(S, targetsFor(refs, preset).ok, side, { dir }, { label: 'Change direction' })
        : givePreset(S, refs, preset, side, dir);
      if (done) showMotion(S, ctx, first, side);
    }
  }
  const browser = createMotionBrowser({
    ctx,
    state,
    /** What all picked items have. */
    current(side) {
      if (chooses())
        return {
          id: rememberedSide(side) === undefined ? undefined : (rememberedSide(side)?.id ?? null),
        };
      const ids = new Set(carrierRefs(S).map((ref) => motionAt(S, ref)[side]?.id ?? null));
      return ids.size === 1 ? { id: [...ids][0] } : {};
    },
    hint() {
      if (chooses()) return FOR_NEXT;
      const { length } = carrierRefs(S);
      return length ? targetLine(length, state.side) : noTargetHint(S.project, S.selection);
    },
    onPick: pick,
    onAdd: (preset, side, dir) => addTitleWithMotion(S, ctx, preset, side, dir),
    onDouble(preset, side, dir) {
      if (!S.selection.length && !isChoosing()) addTitleWithMotion(S, ctx, preset, side, dir);
    },
    onDropOn({ type, id }, preset, side, dir) {
      if (givePreset(S, [{ type, id }], preset, side, dir)) S.select(type, id);
    },
    onRemoveAll: () => takeSide(S, carrierRefs(S), 'all') || toast(NOTHING),
  });
  const head = el(`
    <header><h2>Motion</h2></header>`);
  const bar = el(`
    <div class="mob-next"><span>Choosing the motion for the next text. Click a preset.</span>
      <button class="btn sm" type="button">Done</button></div>`);
  browser.el.prepend(head, bar);
  $('button', bar).addEventListener('click', () => setChoosing(false));

  const paint = () => {
    bar.hidden = !chooses();
    browser.repaint();
  };
  paint();
  const ends = [
    onMemory(paint),
    S.on('select', paint),
    S.on('change', ({ live } = {}) => live || paint()),
    browser.destroy,
  ];
  return {
    el: browser.el,
    destroy() {
      ends.forEach((end) => end());
      setChoosing(false);
    },
  };
}

// What a person does with the transitions of the main video layer, one undo step each. A cut is named by the
// clip after it.
import { refuse } from '../../stage/model/refuse.js';
import { soundOf } from '../../stage/transition-sound.js';
import {
  cleanTransition,
  presetIdOf,
  presetOf,
  switchTransition,
  transitionSummary,
} from '../../stage/transitions.js';
import { arrowBelongsToWidget } from '../editor/edit-points.js';
import { tryEase } from '../keyframes/ease-try.js';
import { comboOf, keysText } from '../keys.js';
import { step } from '../ops/step.js';
import { M } from '../stage-api.js';
import { mainLock } from '../tracks.js';
import { toast } from '../ui.js';
import { cutIds, cutOf, nextCut } from './transition-model.js';
import { changeCut, soundKeyAt, soundOn, tellSkipped } from './transition-sound.js';

const LOCKED = 'This layer is locked. Unlock it to change the transition.';
const ALL_LOCKED = 'This layer is locked. Unlock it to change the transitions.';
const AROUND = 0.3; // seconds that are played before and after a transition

export const BUSY = 'Pause the player to see the transition.';

let held = null; // the copied {tr, sound}, for as long as the page runs
export const hasCopied = () => !!held;

export const cutAt = (S, id) => cutOf(S.layout.clips, id);
const bare = ({ sound: _, ...tr }) => tr;

/** Whether the person changed the sound that came with a cut. */
const ownSound = (S, id) => !!soundOf(S.project, cutAt(S, id)?.clip ?? null)?.touched;

/** Changes the transition into a clip; `next(tr)` answers the new one, `sound` what becomes of its sound. */
function edit(S, id, label, next, sound, opts) {
  const res = {};
  const done = step(
    S,
    label,
    (project) => {
      if (mainLock(project)) refuse(LOCKED);
      const clip = project.clips.find((one) => one.id === id);
      if (clip)
        changeCut(project, clip, () => (clip.transition = next(clip.transition)), sound, res);
    },
    { src: 'insp', ...opts },
  );
  if (done) tellSkipped(res);
  return done;
}

/** Another kind or ready-made transition at a cut; `patch` holds settings, such as a direction. */
export function setKind(S, id, kind, patch = {}) {
  const now = cutAt(S, id)?.tr ?? null;
  const next = switchTransition(now, kind, patch);
  const same = presetIdOf(now) === presetIdOf(next);
  const sound = same ? 'keep' : soundOn() ? 'auto' : 'swap';
  const label = next ? 'Change transition' : 'Remove transition';
  return edit(S, id, label, (tr) => switchTransition(tr, kind, patch), sound);
}

/** Changes settings; null brings one back. `opts` may have an undo `key` and `live`. */
export const patchCut = (S, id, patch, label = 'Change transition', opts) =>
  edit(S, id, label, (tr) => cleanTransition({ ...tr, ...patch }), 'keep', opts);

/** Takes a transition away, with the sound that came with it. */
export const removeCut = (S, id) => edit(S, id, 'Remove transition', () => null, '');

// --- Copies ---------------------------------------------------------------------------------------------

export function copyTransition(S, id) {
  const tr = cutAt(S, id)?.tr;
  if (!tr) return false;
  held = { tr: structuredClone(bare(tr)), sound: soundKeyAt(S, id) };
  toast(`Copied: ${transitionSummary(tr)}.`, { timeout: 2200 });
  return true;
}

export function pasteTransition(S, id) {
  if (!held || !cutAt(S, id)) return false;
  const sound = !soundOn() ? 'swap' : ownSound(S, id) ? 'auto' : held.sound || 'auto';
  return edit(S, id, 'Paste transition', () => structuredClone(held.tr), sound);
}

/** The same transition on every cut, none with null. `from` names the cut whose sound goes along. */
export function applyAll(S, tr, from) {
  const key = from ? soundKeyAt(S, from) : '';
  const card = presetIdOf(tr);
  const res = {};
  const done = step(
    S,
    'Change all transitions',
    (project) => {
      if (mainLock(project)) refuse(ALL_LOCKED);
      for (const id of cutIds(M.layout(project).clips)) {
        const clip = project.clips.find((one) => one.id === id);
        const own = soundOf(project, clip);
        const same = presetIdOf(clip.transition) === card && (!key || own?.item.sfx === key);
        const sound = own?.touched || same ? 'keep' : soundOn() ? key || 'auto' : 'swap';
        const next = tr && structuredClone(bare(tr));
        changeCut(project, clip, () => (clip.transition = next), tr ? sound : '', res);
      }
    },
    { src: 'insp' },
  );
  if (!done) return false;
  toast(
    tr ? `${presetOf(card).label} is on every cut now.` : 'Removed the transition from every cut.',
    {
      timeout: 3000,
    },
  );
  tellSkipped(res);
  return true;
}

// --- Looking at a cut -----------------------------------------------------------------------------------

/** Picks a cut; with `seek` the player shows it, a little way into its transition. */
export function selectCut(S, ctx, id, { seek = true } = {}) {
  S.select('transition', id);
  if (!seek || !S.isSelected('transition', id)) return;
  const cut = cutAt(S, id);
  ctx.pause?.();
  S.seek(cut.at - AROUND * cut.span.pre);
}

export function stepCut(S, ctx, dir) {
  const id = nextCut(S.layout.clips, S.sel?.id, dir);
  if (id) selectCut(S, ctx, id);
  return !!id;
}

/** Plays a transition once; false when the player is busy. */
export function playTransition(S, id) {
  const { at, span, def } = cutAt(S, id);
  return tryEase(S, {
    project: S.project,
    from: Math.max(0, at - span.pre - AROUND),
    to: Math.min(S.duration, at + span.post + AROUND),
    label: def.label,
  });
}

export const openLibrary = (ctx) => ctx.showPanel('transitions', true);

/** Shows the settings of the picked cut and puts the focus on the first of them. */
export const openSettings = (ctx) =>
  ctx.focusSetting('.tr-part :is(input, select, [aria-pressed])', true);

// --- Menu and keys ----------------------------------------------------------------------------------------

export function menuItems(S, ctx, id) {
  const plain = !cutAt(S, id)?.tr;
  const play = () => playTransition(S, id) || toast(BUSY);
  // prettier-ignore
  return [
    { label: plain ? 'Add a transition…' : 'Change…', icon: 'transition', run: () => openLibrary(ctx) },
    { label: 'Settings', icon: 'adjustments-horizontal', kbd: '↩', disabled: plain, run: () => openSettings(ctx) },
    { label: 'Play', icon: 'player-play', disabled: plain, run: play },
    { sep: true },
    { label: 'Copy', icon: 'copy', kbd: keysText('copy'), disabled: plain, run: () => copyTransition(S, id) },
    { label: 'Paste to this cut', icon: 'clipboard-paste', kbd: keysText('paste'), disabled: !held, run: () => pasteTransition(S, id) },
    { label: 'Apply to all cuts', icon: 'copy-check', disabled: plain, run: () => applyAll(S, cutAt(S, id).tr, id) },
    { sep: true },
    { label: 'Remove', icon: 'trash', kbd: keysText('delete'), disabled: plain, run: () => removeCut(S, id) },
  ];
}

/** The keys of a picked cut; answers whether the press was one. */
export function transitionKey(S, ctx, event) {
  if (S.sel?.type !== 'transition') return false;
  const { id } = S.sel;
  const { target } = event;
  const KEYS = {
    'mod+c': () => copyTransition(S, id),
    'mod+v': () => !!held && (pasteTransition(S, id), true),
    enter() {
      const other = target.closest?.('button, a, select, summary');
      if (other && !other.closest('.tl-scroll')) return false;
      if (cutAt(S, id)?.tr) openSettings(ctx);
      else openLibrary(ctx);
      return true;
    },
    arrowup: () => !arrowBelongsToWidget(target) && stepCut(S, ctx, -1),
    arrowdown: () => !arrowBelongsToWidget(target) && stepCut(S, ctx, 1),
  };
  return KEYS[comboOf(event)]?.() ?? false;
}

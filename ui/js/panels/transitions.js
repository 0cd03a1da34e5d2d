// The Transitions tab: every ready-made transition as a moving card, for the picked cut or for all.
import { ic } from '../../icons/icons.js';
import { SOUND_FACTS } from '../../stage/sound-facts.js';
import {
  PRESETS,
  TR_PRESET_GROUPS,
  presetIdOf,
  presetTransition,
  transitionDef,
} from '../../stage/transitions.js';
import { $, $$, el, esc } from '../dom.js';
import { favRowHtml, isFav, starHtml } from '../favorites.js';
import { reducedMotion } from '../keyframes/ease-try.js';
import { switchRow } from '../panel-kit.js';
import { searchTransitions } from '../transitions/transition-model.js';
import { applyAll, cutAt, playTransition, setKind } from '../transitions/transition-ops.js';
import { SW, setSoundOn, soundOn } from '../transitions/transition-sound.js';
import { dirButtons } from '../transitions/transition-ui.js';
import { toast } from '../ui.js';
import { onCardKeys, wireFilter } from './gallery.js';
import { loopSamples } from './sample-cards.js';

const KIND = 'transitions';
const ORDER = PRESETS.map(({ id }) => id);
const NO_CUT = 'There is no cut right before this clip.';
const NO_TARGET =
  'Click a cut on the timeline (the small + between two clips), or pick one here and use Apply to all cuts.';
const hasSounds = () => Object.keys(SOUND_FACTS).length > 0;

// Lives as long as the page.
const kept = { q: '', favs: false, chosen: 'none', dirs: new Map() };

const cardHtml = (preset) => {
  const { id, label, description, kind, sounds } = preset;
  const sound = sounds[0]
    ? `<i class="trc-sound" title="${esc(SW.card)}">${ic('music', 12)}</i>`
    : '';
  return `
  <div class="trc" role="button" tabindex="0" data-card="${id}" aria-label="${esc(label)}">
    <div class="trc-pic" data-sample="${id}"></div>${starHtml(KIND, id)}${sound}
    <b>${esc(label)}</b><p>${esc(description)}</p>${dirButtons(transitionDef(kind), '', 12)}
  </div>`;
};

/** Answers {el, destroy}. */
export function transitionsPanel(S) {
  const groups = TR_PRESET_GROUPS.map((group) => {
    const cards = PRESETS.filter((preset) => (preset.group || TR_PRESET_GROUPS[0]) === group);
    return `<section><h3>${esc(group)}</h3><div class="trc-grid">${cards.map(cardHtml).join('')}</div></section>`;
  });
  const root = el(`
    <div class="trl">
      <header><h2>Transitions</h2><button class="btn sm" type="button" data-do="all">Apply to all cuts</button></header>
      <div class="trl-sound"></div>
      <p class="col-hint" role="status"></p>
      <label class="search">${ic('search', 15)}<input class="input" type="search" placeholder="Search transitions" aria-label="Search transitions" spellcheck="false" /></label>
      ${favRowHtml(KIND, kept.favs)}
      <div class="trl-room">${groups.join('')}<p class="pane-note" hidden>No transition matches that.</p></div>
    </div>`);
  const room = $('.trl-room', root);
  const cards = new Map($$('.trc', root).map((card) => [card.dataset.card, card]));
  if (hasSounds())
    switchRow($('.trl-sound', root), {
      label: SW.toggle,
      get: soundOn,
      on(value) {
        setSoundOn(value);
        paint();
      },
    }).el.title = SW.toggleTip;

  // --- What is changed --------------------------------------------------------------------------------------

  const pickedClip = () => (['clip', 'transition'].includes(S.sel?.type) ? S.sel.id : null);
  const target = () => (pickedClip() ? cutAt(S, pickedClip()) : null);
  const patchOf = (id) => (kept.dirs.has(id) ? { dir: kept.dirs.get(id) } : {});

  function choose(id) {
    kept.chosen = id;
    const cut = target();
    if (cut) {
      const done = setKind(S, cut.clip.id, id, patchOf(id));
      if (done && !reducedMotion() && target()?.tr) playTransition(S, cut.clip.id);
    } else if (pickedClip()) toast(NO_CUT);
    paint();
  }
  function turn(id, dir) {
    kept.dirs.set(id, dir);
    samples.redo($('[data-sample]', cards.get(id)));
    choose(id);
  }
  const all = () => {
    const cut = target();
    if (cut) applyAll(S, cut.tr, cut.clip.id);
    else applyAll(S, presetTransition(kept.chosen, patchOf(kept.chosen)));
  };

  // --- What is shown ------------------------------------------------------------------------------------------

  /** The card that stands for a transition. */
  function cardOf(tr) {
    const id = presetIdOf(tr);
    return cards.has(id) ? id : PRESETS.find(({ kind }) => kind === tr.type)?.id;
  }
  function paint() {
    const cut = target();
    $('.col-hint', root).textContent = cut
      ? `For the cut between clip ${cut.index} and clip ${cut.index + 1}.`
      : pickedClip()
        ? `${NO_CUT} Click a cut on the timeline.`
        : NO_TARGET;
    const current = cut ? cardOf(cut.tr) : kept.chosen;
    for (const [id, card] of cards) {
      card.setAttribute('aria-pressed', String(id === current));
      const tr = cut && id === current ? cut.tr : presetTransition(id, patchOf(id));
      for (const one of $$('.dir', card))
        one.setAttribute('aria-pressed', String(one.dataset.dir === tr?.dir));
    }
    root.classList.toggle('silent', !hasSounds() || !soundOn());
  }
  function filter() {
    const found = new Set(searchTransitions(kept.q).map(({ id }) => id));
    for (const [id, card] of cards) card.hidden = !found.has(id) || (kept.favs && !isFav(KIND, id));
    for (const group of $$('section', room)) group.hidden = !$('.trc:not([hidden])', group);
    $('.pane-note', room).hidden = [...cards.values()].some((card) => !card.hidden);
  }

  root.addEventListener('click', ({ target: hit }) => {
    const card = hit.closest('.trc')?.dataset.card;
    const dir = hit.closest('.dir')?.dataset.dir;
    if (dir) turn(card, dir);
    else if (card) choose(card);
    else if (hit.closest('[data-do="all"]')) all();
  });
  onCardKeys(room, (card, key) => {
    const id = card.dataset.card;
    const way = { ArrowLeft: -1, ArrowRight: 1 }[key];
    const buttons = way ? $$('.dir', card) : [];
    if (key === 'Enter' || key === ' ') choose(id);
    else if (!buttons.length) return false;
    else {
      const at = buttons.findIndex((one) => one.getAttribute('aria-pressed') === 'true');
      turn(id, buttons.at((at + way + buttons.length) % buttons.length).dataset.dir);
    }
    return true;
  });

  const endFilter = wireFilter(root, KIND, { kept, order: ORDER, filter });
  paint();
  const samples = loopSamples(room, 'transition', room, {
    calm: true,
    optionsOf: (id) => ({ transition: presetTransition(id, patchOf(id)) }),
  });
  const ends = [
    samples.destroy,
    endFilter,
    S.on('select', paint),
    S.on('change', ({ live } = {}) => live || paint()),
  ];
  return {
    el: root,
    /** For checks: the moving pictures. */
    samples,
    destroy() {
      ends.forEach((end) => end());
      root.remove();
    },
  };
}

// The Effects tab: motion effects, blur, looks, overlays and the person's own styles as moving cards.
import { ic } from '../../icons/icons.js';
import { hasEffect } from '../../stage/model/effect-kinds.js';
import { LOOKS, OVERLAYS } from '../../stage/vfx.js';
import { $, $$, el, esc, textEl } from '../dom.js';
import { kindWord, partsLine, pickTargets } from '../effects/fx-clipboard.js';
import { applyPreset, removePresetFlow, renamePresetFlow } from '../effects/fx-ops.js';
import { onPresetsChange, savedPresets } from '../effects/fx-presets.js';
import { favRowHtml, isFav, starHtml } from '../favorites.js';
import { tryEdit } from '../panel-kit.js';
import { M } from '../stage-api.js';
import { toast } from '../ui.js';
import { showMenu } from '../ui/point-menu.js';
import { onCardKeys, wireFilter } from './gallery.js';
import { loopSamples } from './sample-cards.js';

const KIND = 'effects';
const BLUR = 0.4;
const PICK = 'Select a clip first';
const HINT =
  'Select a clip to give it an effect. Blur, looks and overlays also work on pictures and adjustment layers.';
const OTHER =
  'Blur, Remove background, Looks and Overlays work on the picked item. The motion effects are for main clips.';

const TEXTS = {
  none: 'The clip stays as it is.',
  'slow-zoom-in': 'The picture drifts closer over the whole clip.',
  'slow-zoom-out': 'The picture drifts back over the whole clip.',
  'punch-in': 'A close-up that creeps closer all the way through.',
  shake: 'A short hand-held shake at the start of the clip.',
};

/**
 * What a kind of card does: `key` is the effect that an item must be able to have, `isOn(item, id)` tells
 * whether it has this one, `put(S, refs, id, on)` gives it or takes it away, and `refusal` is said when no
 * picked item can have it.
 */
const vfx = (which, key, refusal) => ({
  key,
  refusal,
  isOn: (item, id) => item[key]?.id === id,
  put: (S, refs, id, on) =>
    tryEdit(S, `${on ? 'Remove' : 'Add'} ${which}`, (project) =>
      refs.forEach((ref) => M.setVfx(project, ref.id, which, on ? null : id)),
    ),
});
const KINDS = {
  motion: {
    key: 'effect',
    isOn: (item, id) => (M.clipEffect(item)?.type ?? 'none') === id,
    put(S, refs, type) {
      const { amount } = M.EFFECTS.find(({ id }) => id === type);
      const effect = type === 'none' ? null : { type, amount };
      tryEdit(S, 'Change effect', (project) =>
        refs.forEach(({ id }) => M.setItemFields(project, id, { effect })),
      );
    },
    refusal: `${PICK}.`,
  },
  blur: {
    key: 'blur',
    isOn: (item) => hasEffect('blur', item),
    put(S, refs) {
      // Who has a blur already has set it to his liking.
      const sharp = refs.filter(({ type, id }) => !KINDS.blur.isOn(S.itemOf(type, id)));
      if (!sharp.length) return toast('It is blurred already. Set how much with the Blur slider.');
      return tryEdit(S, 'Add blur', (project) =>
        sharp.forEach(({ id }) => M.setBlur(project, id, BLUR)),
      );
    },
    refusal:
      'Blur is for video clips, pictures, components and adjustment layers. Pick one of those first.',
  },
  look: vfx(
    'look',
    'vlook',
    'A look is for video clips, pictures and adjustment layers. Pick one of those first.',
  ),
  overlay: vfx(
    'overlay',
    'vover',
    'An overlay is for video clips, pictures and adjustment layers. Pick one of those first.',
  ),
};

const row = (kind) => (def) => ({ kind, ...def });
const BLUR_CARD = {
  kind: 'blur',
  id: 'blur',
  label: 'Blur',
  text: 'Makes the picture soft. Set how much with the Blur slider.',
};
const CUTOUT_CARD = {
  kind: 'cutout',
  id: 'cutout',
  label: 'Remove background',
  text: 'Takes away what is behind the person.',
};

const cardHtml = ({ id, label, text }) => `
  <div class="trc" role="button" tabindex="0" data-card="${id}" aria-label="${esc(label)}">
    <div class="trc-pic" data-sample="${id}"></div>${starHtml(KIND, id)}
    <b>${esc(label)}</b><p>${esc(text)}</p>
  </div>`;

// Lives as long as the page.
const kept = { q: '', favs: false };

/** Answers {el, destroy}. */
export function effectsPanel(S, ctx) {
  const kinds = {
    ...KINDS,
    cutout: {
      key: 'cutout',
      isOn: (item) => !!item.cutout?.on,
      put: (_, refs) => ctx.cutout.turnOn(refs),
      refusal: 'Remove background works on video clips and pictures only.',
    },
  };
  const effects = M.EFFECTS.map((one) => ({ ...one, kind: 'motion', text: TEXTS[one.id] }));
  const groups = [
    ['', [...effects, BLUR_CARD, CUTOUT_CARD]],
    ['Looks', LOOKS.map(row('look'))],
    ['Overlays', OVERLAYS.map(row('overlay'))],
  ];
  const defs = new Map(groups.flatMap(([, list]) => list.map((def) => [def.id, def])));
  const root = el(`
    <div class="trl fxl">
      <header><h2>Effects</h2></header>
      <p class="col-hint" role="status"></p>
      <label class="search">${ic('search', 15)}<input class="input" type="search" placeholder="Search effects" aria-label="Search effects" spellcheck="false" /></label>
      ${favRowHtml(KIND, kept.favs)}
      <div class="trl-room">
        <section class="fxl-own"><h3>My presets</h3><div class="fxl-presets"></div></section>
        ${groups.map(([name, list]) => `<section>${name && `<h3>${name}</h3>`}<div class="trc-grid">${list.map(cardHtml).join('')}</div></section>`).join('')}
        <p class="pane-note" hidden>No effect matches that.</p>
      </div>
    </div>`);
  const room = $('.trl-room', root);
  const own = $('.fxl-own', root);
  const cards = new Map($$('.trc', root).map((card) => [card.dataset.card, card]));

  // --- What is changed --------------------------------------------------------------------------------------

  const picked = () => S.selectionItems().filter(({ item }) => item);
  /** The picked items that can have an effect. */
  function able(items, { key }) {
    return items.filter(({ item }) =>
      M.itemEffects(S.project, item).some((one) => one.key === key),
    );
  }
  const isOn = (items, kind, id) =>
    items.length > 0 && items.every(({ item }) => kind.isOn(item, id));

  function choose(id) {
    const kind = kinds[defs.get(id).kind];
    const items = able(picked(), kind);
    if (items.length) kind.put(S, items, id, isOn(items, kind, id));
    else toast(kind.refusal);
  }

  // --- The person's own styles --------------------------------------------------------------------------------

  const presetOf = (tile) => savedPresets().find(({ id }) => id === tile?.dataset.preset);
  function presetTiles() {
    const focused = document.activeElement?.dataset?.preset;
    $('.fxl-presets', own).replaceChildren(
      ...savedPresets().map((preset) => {
        const tile = el(`<button class="fxl-preset" type="button">${ic('fx-preset', 17)}</button>`);
        tile.dataset.preset = preset.id;
        tile.title = 'Click to use it. Right-click to rename or remove it.';
        const about = `${kindWord(preset.from)} · ${partsLine(preset.set)}`;
        tile.append(textEl('b', preset.name), textEl('small', about));
        return tile;
      }),
    );
    $(`[data-preset="${focused}"]`, own)?.focus({ preventScroll: true });
    filter();
  }
  function presetMenu(event) {
    const tile = event.target.closest('.fxl-preset');
    const preset = presetOf(tile);
    if (!preset) return;
    event.preventDefault();
    const { left, bottom } = tile.getBoundingClientRect();
    const byKey = event.button !== 2;
    showMenu(byKey ? left + 8 : event.clientX, byKey ? bottom : event.clientY, [
      { label: 'Rename', icon: 'pencil', run: () => renamePresetFlow(preset) },
      { label: 'Remove', icon: 'trash', danger: true, run: () => removePresetFlow(preset) },
    ]);
  }

  // --- What is shown ------------------------------------------------------------------------------------------

  function paint() {
    const items = picked();
    const clip = items.length === 1 && items[0].type === 'clip' && items[0].item;
    $('.col-hint', root).textContent = clip
      ? `Pick an effect for clip ${S.project.clips.indexOf(clip) + 1}.`
      : items.length
        ? OTHER
        : HINT;
    const can = Object.fromEntries(
      Object.entries(kinds).map(([name, kind]) => [name, able(items, kind)]),
    );
    for (const [id, card] of cards) {
      const { kind } = defs.get(id);
      card.setAttribute('aria-pressed', String(isOn(can[kind], kinds[kind], id)));
      card.classList.toggle('off', !can[kind].length);
      card.title = can[kind].length ? '' : items.length ? kinds[kind].refusal : PICK;
    }
  }
  function filter() {
    const word = kept.q.trim().toLowerCase();
    const matches = (name) => name.toLowerCase().includes(word);
    for (const [id, card] of cards)
      card.hidden = !matches(defs.get(id).label) || (kept.favs && !isFav(KIND, id));
    for (const tile of $$('.fxl-preset', own))
      tile.hidden = kept.favs || !matches($('b', tile).textContent);
    for (const group of $$('section', room))
      group.hidden = !$(':is(.trc, .fxl-preset):not([hidden])', group);
    $('.pane-note', room).hidden = $$('section', room).some((group) => !group.hidden);
  }

  root.addEventListener('click', ({ target }) => {
    const card = target.closest('.trc')?.dataset.card;
    const preset = presetOf(target.closest('.fxl-preset'));
    if (card) choose(card);
    else if (preset) applyPreset(S, preset, pickTargets(S.selection));
  });
  onCardKeys(room, (card, key) => {
    if (key !== 'Enter' && key !== ' ') return false;
    choose(card.dataset.card);
    return true;
  });
  own.addEventListener('contextmenu', presetMenu);

  const endFilter = wireFilter(root, KIND, { kept, order: [...defs.keys()], filter });
  presetTiles();
  paint();
  const samples = loopSamples(room, 'effect', room);
  const ends = [
    samples.destroy,
    endFilter,
    onPresetsChange(presetTiles),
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

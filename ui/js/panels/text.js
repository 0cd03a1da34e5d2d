// The Text tab: adds text, shapes and adjustment layers at the playhead, and picks the look of texts.
import { ic } from '../../icons/icons.js';
import { motionOf, presetById } from '../../stage/motion.js';
import { $, $$, el, esc } from '../dom.js';
import { favFirst, favRowHtml, isFav, starHtml, syncFlat, wireFavourites } from '../favorites.js';
import { keysText } from '../keys.js';
import { SHAPE_CARDS, addAdjustmentAtPlayhead, addShapeAtPlayhead } from '../items/shapes-add.js';
import { onMemory, readableAt, rememberedMotion, setChoosing } from '../motion/motion-api.js';
import { showTextMotions } from '../motion/motion-browser.js';
import { tryEdit } from '../panel-kit.js';
import { M } from '../stage-api.js';

// Lives as long as the page.
const kept = { style: 'plain', favs: false };

/** How the next text looks, and how it comes and goes. */
export const titleDefaults = () => ({
  style: kept.style,
  ...M.titleLookDefaults(kept.style),
  ...rememberedMotion(),
});

const shapeHtml = ({ id, label, path }) => `
  <button class="flt-card txt-shape" type="button" data-shape="${id}" title="Add at the playhead">
    <span class="flt-pic"><svg viewBox="0 0 40 40" aria-hidden="true"><path d="${path}" /></svg></span>
    <span class="flt-name">${label}</span>${starHtml('shapes', id)}
  </button>`;
// Drawn with the film's own style sheet.
const styleHtml = ({ id, label, description, color }) => {
  const { css, cssWeight } = M.titleFontOf({ style: id });
  const look = `--t-color: ${color}; font: ${cssWeight} 22px/1.2 ${css}`;
  return `
  <button class="flt-card txt-style" type="button" data-style="${id}" title="${esc(description)}">
    <span class="flt-pic"><span class="ovr-title ovr-title--${id}"><span class="ovr-ti" style="${esc(look)}"><span class="ovr-tl"><span class="ovr-tlb">Aa</span></span></span></span></span>
    <span class="flt-name">${esc(label)}</span>${starHtml('titles', id)}
  </button>`;
};

/** "Rise · Fade · Loop: Bob" */
function motionWords(title) {
  const all = motionOf(title);
  const name = (side) => presetById(all[side]?.id)?.label;
  const loop = name('loop') ? ` · Loop: ${name('loop')}` : '';
  return `${name('in') ?? 'None'} · ${name('out') ?? 'None'}${loop}`;
}

/** Answers {el, destroy}. */
export function textPanel(S, ctx) {
  const root = el(`
    <div class="txt">
      <div class="txt-add"><button class="btn primary" type="button" data-do="text" title="Add text at the playhead (${keysText('add-text')})">${ic('letter-t', 16)}Add text</button></div>
      <h3>Shapes</h3>
      <div class="flt-grid txt-shapes">${favFirst('shapes', SHAPE_CARDS).map(shapeHtml).join('')}</div>
      <button class="btn" type="button" data-do="adjust">Add adjustment layer</button>
      <h3>Text styles</h3>
      <p class="col-hint" role="status"></p>
      ${favRowHtml('titles', kept.favs)}
      <div class="flt-grid">${favFirst('titles', M.TITLE_STYLES).map(styleHtml).join('')}</div>
      <div class="txt-motion">
        <div><h3>Motion</h3><p class="col-hint"></p></div>
        <button class="btn sm" type="button" data-do="motion">Choose…</button>
      </div>
    </div>`);
  const picked = () => S.selection.filter(({ type }) => type === 'title');

  function paint() {
    const [first] = picked();
    const style = first ? M.titleStyleOf(S.itemOf('title', first.id)?.style).id : kept.style;
    for (const card of $$('.txt-style', root))
      card.setAttribute('aria-pressed', String(card.dataset.style === style));
    $('.col-hint', root).textContent = first
      ? 'Picking a style changes the selected text.'
      : 'The next text gets the style you pick.';
    const title = first ? S.itemOf('title', first.id) : { text: '', ...titleDefaults() };
    if (title) $('.txt-motion p', root).textContent = motionWords(title);
  }
  function sync() {
    const { favs: active } = kept;
    const order = M.TITLE_STYLES.map(({ id }) => id);
    const idOf = (card) => card.dataset.style;
    if (syncFlat(root, 'titles', { card: '.txt-style', idOf, order, active })) return;
    kept.favs = false;
    showFavourites();
  }
  function showFavourites() {
    for (const chip of $$('[data-filter]', root))
      chip.setAttribute('aria-pressed', String((chip.dataset.filter === 'favs') === kept.favs));
    for (const card of $$('.txt-style', root))
      card.hidden = kept.favs && !isFav('titles', card.dataset.style);
  }

  function setStyle(style) {
    const titles = picked();
    if (titles.length) {
      tryEdit(S, 'Change text style', (project) => {
        for (const title of project.titles)
          if (titles.some(({ id }) => id === title.id)) M.setTitleStyle(title, style);
      });
      const items = titles.map(({ id }) => S.itemOf('title', id));
      const seen = ({ start, duration }) => S.time >= start && S.time < start + duration;
      // A change that nobody sees would be missed.
      if (!items.some(seen)) S.seek(readableAt(S, titles[0]));
    } else kept.style = style;
    paint();
  }

  const DO = {
    text: () => ctx.addTitleHere(),
    adjust: addAdjustmentAtPlayhead,
    motion() {
      if (!picked().length) S.clearSelection();
      showTextMotions();
      ctx.showPanel('motion', true);
      setChoosing(!picked().length);
    },
  };
  root.addEventListener('click', ({ target }) => {
    const hit = target.closest('button');
    if (!hit) return;
    const { shape, style, filter, do: action } = hit.dataset;
    if (shape) addShapeAtPlayhead(S, shape);
    else if (style) setStyle(style);
    else if (action) DO[action](S);
    else if (filter) {
      kept.favs = filter === 'favs';
      showFavourites();
    }
  });
  const shapes = () =>
    syncFlat(root, 'shapes', {
      card: '.txt-shape',
      idOf: (card) => card.dataset.shape,
      order: SHAPE_CARDS.map(({ id }) => id),
      active: false,
    });
  paint();
  showFavourites();
  const ends = [
    wireFavourites(root, 'titles', { card: '.txt-style', onChange: sync }),
    wireFavourites(root, 'shapes', { card: '.txt-shape', onChange: shapes }),
    onMemory(paint),
    S.on('select', paint),
    S.on('change', paint),
  ];
  return {
    el: root,
    destroy() {
      ends.forEach((end) => end());
      root.remove();
    },
  };
}

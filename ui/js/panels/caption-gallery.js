// Every caption style as a card that the stage draws. Cards exist only while they are in view.
import { fontUrl } from '../api.js';
import { $, $$, debounce, el, esc } from '../dom.js';
import { favChipHtml, favCount, favFirst, isFav, starHtml, wireFavourites } from '../favorites.js';
import { tryEdit } from '../panel-kit.js';
import { M, ensureGsap, loadStage } from '../stage-api.js';

const KIND = 'captions';
const SHAPE = 0.6;
const NARROW = 40;
const RESIZED = 12;
const REDRAW = 180;
const AHEAD = '40px';
const FILTERS = [
  ['all', 'All'],
  ['caption', 'One line'],
  ['stack', 'Stacked'],
];

// Lives as long as the page.
const kept = { show: 'all' };

export const applyStyle = (S, id) =>
  tryEdit(S, 'Change caption style', (project) => M.applyCaptionStyle(project.captions, id), {
    src: 'capstyle',
  });

const cardHtml = ({ id, label, description }) => `
  <button class="flt-card cap-card" type="button" data-style="${id}" title="${esc(description)}">
    <span class="flt-pic cap-pic">Aa</span>
    <span class="flt-name">${esc(label)}</span><small>${esc(description)}</small>${starHtml(KIND, id)}
  </button>`;

/** Answers {el, destroy, count()}: how many cards are drawn. */
export function captionGallery(S) {
  const root = el(`
    <div class="cap-gallery">
      <div class="flt-chips" role="group" aria-label="Kind of caption style"></div>
      <div class="flt-grid"></div>
    </div>`);
  const chips = $('.flt-chips', root);
  const grid = $('.flt-grid', root);
  const live = new Map(); // picture's box to the stage's sample
  const inView = new Set();
  let stage = null;
  let gone = false;

  /** What samples take over from the project; every style keeps its own colours and motion. */
  const look = () => {
    const { fonts, lineHeight, letterSpacing, speed } = S.project.captions ?? {};
    return { fonts, lineHeight, letterSpacing, speed };
  };
  let drawnLook = JSON.stringify(look());

  function drop(box) {
    const sample = live.get(box);
    if (!sample) return;
    live.delete(box);
    stage.sampleDestroy(sample);
    box.textContent = 'Aa';
  }
  function make(box, width) {
    if (!stage || live.has(box) || width < NARROW) return;
    const { style } = box.closest('.cap-card').dataset;
    try {
      const sample = stage.captionSample(style, {
        width,
        height: Math.round(width * SHAPE),
        settings: look(),
        fontUrl,
      });
      live.set(box, sample);
      box.replaceChildren(sample);
    } catch (error) {
      console.error(error);
    }
  }
  /** All widths are read before anything is drawn: else every card lays the page out anew. */
  function makeAll(boxes) {
    const widths = boxes.map((box) => box.clientWidth);
    boxes.forEach((box, i) => make(box, widths[i]));
  }
  function redraw() {
    for (const box of [...live.keys()]) drop(box);
    makeAll([...inView]);
  }

  const watcher = new IntersectionObserver(
    (entries) => {
      for (const { target, isIntersecting } of entries) {
        if (isIntersecting) inView.add(target);
        else {
          inView.delete(target);
          drop(target);
        }
      }
      makeAll([...inView].filter((box) => !live.has(box)));
    },
    { rootMargin: AHEAD },
  );

  function paint() {
    const { style } = M.captionSettings(S.project);
    for (const card of $$('.cap-card', grid))
      card.setAttribute('aria-pressed', String(card.dataset.style === style));
  }

  function draw() {
    if (kept.show === 'favs' && !favCount(KIND)) kept.show = 'all';
    chips.innerHTML =
      favChipHtml(KIND, kept.show === 'favs') +
      FILTERS.map(
        ([id, label]) =>
          `<button class="chip" type="button" data-filter="${id}" aria-pressed="${id === kept.show}">${label}</button>`,
      ).join('');
    const shown =
      {
        all: () => favFirst(KIND, M.CAPTION_STYLES),
        favs: () => M.CAPTION_STYLES.filter(({ id }) => isFav(KIND, id)),
      }[kept.show]?.() ?? M.CAPTION_STYLES.filter(({ mode }) => mode === kept.show);
    watcher.disconnect();
    for (const box of [...live.keys()]) drop(box);
    inView.clear();
    grid.innerHTML = shown.map(cardHtml).join('');
    for (const box of $$('.cap-pic', grid)) watcher.observe(box);
    paint();
  }

  const play = ({ target }) => {
    const box = target.closest?.('.cap-card')?.querySelector('.cap-pic');
    if (!box || box === playing) return;
    playing = box;
    const sample = live.get(box);
    if (sample) stage.captionSampleMotion(sample);
  };
  let playing = null;
  const rest = () => (playing = null);

  chips.addEventListener('click', ({ target }) => {
    const chip = target.closest('[data-filter]');
    if (!chip) return;
    kept.show = chip.dataset.filter;
    draw();
  });
  grid.addEventListener('click', (event) => {
    const card = event.target.closest('.cap-card');
    if (card && !event.target.closest('.fav-star')) applyStyle(S, card.dataset.style);
  });
  grid.addEventListener('pointerover', play);
  grid.addEventListener('focusin', play);
  grid.addEventListener('pointerleave', rest);

  const redrawSoon = debounce(redraw, REDRAW);
  const resize = debounce(() => {
    const changed = [...live].some(
      ([box, sample]) => Math.abs(box.clientWidth - parseFloat(sample.style.width)) > RESIZED,
    );
    if (changed || (!live.size && inView.size)) redraw();
  }, REDRAW);
  const sizes = new ResizeObserver(resize);
  sizes.observe(grid);
  const ends = [
    wireFavourites(root, KIND, { card: '.cap-card', onChange: draw }),
    S.on('change', () => {
      paint();
      const now = JSON.stringify(look());
      if (now === drawnLook) return;
      drawnLook = now;
      redrawSoon();
    }),
  ];
  draw();
  Promise.all([loadStage(), ensureGsap()]).then(
    ([loaded]) => {
      if (gone) return;
      stage = loaded;
      makeAll([...inView]);
    },
    (error) => console.error(error),
  );
  return {
    el: root,
    count: () => live.size,
    destroy() {
      gone = true;
      ends.forEach((end) => end?.());
      redrawSoon.cancel();
      resize.cancel();
      sizes.disconnect();
      watcher.disconnect();
      for (const box of [...live.keys()]) drop(box);
      root.remove();
    },
  };
}

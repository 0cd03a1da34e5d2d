// The Audio tab: the person's music, and every sound effect in one list. What its parts do stands in
// ../sounds/.
import { ic } from '../../icons/icons.js';
import { mediaUrl, sfxUrl } from '../api.js';
import { $, debounce, el } from '../dom.js';
import { downloadable, onTools } from '../engine.js';
import { favCount, wireFavourites } from '../favorites.js';
import { addSfx } from '../ops/add.js';
import { addToFilm } from '../project-panel/add.js';
import { createAudition } from '../sounds/audition.js';
import { chipsHtml, sourceHtml } from '../sounds/choices.js';
import { takePackDrops } from '../sounds/pack-drop.js';
import { openPackMenu } from '../sounds/pack-menu.js';
import {
  STEP,
  filterMusic,
  musicHtml,
  noSoundsHtml,
  playIcon,
  soundsHtml,
} from '../sounds/rows.js';
import {
  FAVOURITES,
  PW,
  categoriesOf,
  filterSounds,
  mergeSounds,
  ownMusic,
  validSource,
} from '../sounds/sound-packs-model.js';
import {
  addPackSound,
  loadPacks,
  onPacks,
  packSoundUrl,
  packsState,
  pickAndAddPack,
} from '../sounds/sound-packs.js';
import { toast } from '../ui.js';

// What the person has chosen; lives as long as the page.
const kept = {
  tab: 'music',
  q: '',
  filter: 'all',
  cat: '',
  source: 'all',
  moreCats: false,
  open: new Set(),
  limit: 0,
};

const SHAPE = `
  <div class="aud">
    <header><h2>Audio</h2><button class="btn sm" type="button" data-do="top"></button></header>
    <label class="search">${ic('search', 15)}<input class="input" type="search" placeholder="Search audio" aria-label="Search audio" spellcheck="false" /></label>
    <div class="flt-chips" role="group" aria-label="What is listed">
      <button class="chip" type="button" data-tab="music">Music</button>
      <button class="chip" type="button" data-tab="sfx">Sound effects</button>
    </div>
    <div class="aud-source"></div>
    <div class="flt-chips aud-chips" role="group" aria-label="Kind of sound"></div>
    <p class="aud-drop">${PW.dropHint}</p>
    <div class="aud-list"></div>
  </div>`;

const namesOf = (music) => music.map(({ id, name }) => `${id} ${name}`).join('\n');

/** Answers {el, destroy}. */
export function audioPanel(S, ctx) {
  const root = el(SHAPE);
  const [list, chips, source, search, top] = [
    '.aud-list',
    '.aud-chips',
    '.aud-source',
    'input',
    '[data-do="top"]',
  ].map((selector) => $(selector, root));
  const adding = new Set(); // keys of the sounds that are on their way into the film
  let sounds = [];
  let music = ''; // the names that were drawn last

  // --- What is shown -----------------------------------------------------------------------------------

  function drawSounds(packs, own) {
    const cats = categoriesOf(filterSounds(sounds, { source: kept.source }));
    if (kept.cat && !cats.some(({ name }) => name === kept.cat)) kept.cat = '';
    source.innerHTML = sourceHtml(packs, kept.source);
    chips.innerHTML = chipsHtml(cats, kept);
    return sounds.length
      ? soundsHtml(sounds, kept, {
          adding,
          playing: audition.key,
          music: kept.q.trim() ? filterMusic(own, kept.q).length : 0,
        })
      : noSoundsHtml(downloadable(ctx.status));
  }

  function draw() {
    const packs = packsState();
    const effects = kept.tab === 'sfx';
    const own = ownMusic(S.root.media);
    sounds = mergeSounds(ctx.sfx, packs);
    music = namesOf(own);
    if (kept.filter === 'fav' && !favCount(FAVOURITES)) kept.filter = 'all';
    kept.source = validSource(kept.source, packs);
    top.textContent = effects ? PW.add : 'Import';
    top.title = effects ? PW.noPacksTip : '';
    for (const tab of root.querySelectorAll('[data-tab]'))
      tab.setAttribute('aria-pressed', String(tab.dataset.tab === kept.tab));
    source.hidden = !effects;
    chips.hidden = !effects || !sounds.length;
    const at = list.scrollTop;
    list.innerHTML = effects
      ? drawSounds(packs, own)
      : musicHtml(own, kept.q, audition.key, filterSounds(sounds, { q: kept.q }).length);
    list.scrollTop = at;
  }
  const drawSoon = debounce(draw, 40);

  function paintPlaying() {
    for (const row of list.querySelectorAll('.aud-row')) {
      const on = row.dataset.key === audition.key;
      if ((row.dataset.on === 'true') === on) continue;
      row.dataset.on = String(on);
      $('[data-play]', row).innerHTML = playIcon(on);
    }
  }

  // --- What a row does: its key is "m:" with the id of a file, or "s:" with the key of a sound -----------

  const audition = createAudition(paintPlaying);
  const soundOf = (key) => sounds.find((sound) => sound.key === key);

  function urlOf(key) {
    const id = key.slice(2);
    if (key.startsWith('m:')) return mediaUrl(S.id, id, 'proxy');
    const sound = soundOf(id);
    return sound.url ? packSoundUrl(sound.url) : sfxUrl(sound.name);
  }

  function play(key) {
    const again = audition.key === key;
    audition.stop();
    if (again) return;
    ctx.pause?.();
    audition.start(key, urlOf(key));
  }

  async function add(key) {
    const id = key.slice(2);
    if (key.startsWith('m:')) return addToFilm(S, S.media(id));
    const sound = soundOf(id);
    if (!sound.pack) return addSfx(S, sound, S.time);
    adding.add(sound.key);
    draw();
    await addPackSound(S, sound, S.time);
    adding.delete(sound.key);
    return root.isConnected && draw();
  }

  // --- What is chosen ------------------------------------------------------------------------------------

  function choose(change) {
    Object.assign(kept, change, { limit: 0 });
    draw();
  }

  function showTab(tab) {
    if (kept.tab === tab) return;
    kept.tab = tab;
    audition.stop();
    draw();
    if (tab === 'sfx') loadPacks(true);
  }

  function chooseChip({ filter, cat }) {
    if (filter) choose({ filter: filter === 'favs' ? 'fav' : 'all', cat: '' });
    else if (cat) choose({ cat, filter: 'all' });
    else choose({ moreCats: !kept.moreCats });
  }

  function showMore(what) {
    if (what === 'flat') kept.limit = Math.max(STEP, kept.limit) + 2 * STEP;
    else kept.open.add(what.slice('group:'.length));
    draw();
  }

  const ACTIONS = {
    top: () => (kept.tab === 'sfx' ? pickAndAddPack() : ctx.actions.pickAndImport('audio')),
    music: () => showTab('music'),
    effects() {
      Object.assign(kept, { filter: 'all', cat: '', source: 'all' });
      showTab('sfx');
    },
    import: () => ctx.actions.pickAndImport('audio'),
    pack: pickAndAddPack,
    manage: (button) => openPackMenu(button, kept.source),
    setup: () =>
      ctx.setupMissing().catch((error) => {
        if (!error.cancelled) toast(error.message, { kind: 'err' });
      }),
  };

  root.addEventListener('click', ({ target }) => {
    const on = (selector) => target.closest(selector);
    const row = on('.aud-row');
    if (on('.fav-star')) return;
    if (on('[data-do]')) ACTIONS[on('[data-do]').dataset.do](on('[data-do]'));
    else if (on('[data-tab]')) showTab(on('[data-tab]').dataset.tab);
    else if (row && on('[data-play]')) play(row.dataset.key);
    else if (row && on('[data-add]')) add(row.dataset.key);
    else if (on('[data-more]')) showMore(on('[data-more]').dataset.more);
    else if (on('.aud-chips .chip')) chooseChip(on('.chip').dataset);
  });
  source.addEventListener('change', ({ target }) =>
    choose({ source: target.value, cat: '', filter: 'all', moreCats: false }),
  );
  search.value = kept.q;
  search.addEventListener('input', (event) => {
    kept.q = search.value;
    kept.limit = 0;
    if (!event.isComposing) drawSoon();
  });
  search.addEventListener('compositionend', drawSoon);

  const showEffects = () => showTab('sfx');
  window.addEventListener('ovr-sound-effects', showEffects);
  const ends = [
    onPacks(draw),
    onTools(draw),
    wireFavourites(root, FAVOURITES, { card: '.aud-row', onChange: draw }),
    takePackDrops(root, ctx, () => kept.tab === 'sfx'),
    S.on('change', ({ live } = {}) => {
      if (live || kept.tab !== 'music') return;
      if (namesOf(ownMusic(S.root.media)) !== music) draw();
    }),
  ];
  draw();
  loadPacks();
  return {
    el: root,
    destroy() {
      ends.forEach((end) => end?.());
      drawSoon.cancel();
      audition.stop();
      window.removeEventListener('ovr-sound-effects', showEffects);
      root.remove();
    },
  };
}

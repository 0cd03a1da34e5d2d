// The Audio tab: the person's music, and every sound effect in one list.
import { ic } from '../../icons/icons.js';
import { keepHeard, setSource } from '../../stage/play/media.js';
import { mediaUrl, sfxUrl } from '../api.js';
import { $, debounce, el, esc } from '../dom.js';
import { downloadable, missingLabel, onTools } from '../engine.js';
import { favChipHtml, favCount, favs, isFav, starHtml, wireFavourites } from '../favorites.js';
import { duration } from '../format.js';
import { bringsFiles } from '../in-window.js';
import { addMusic } from '../ops.js';
import { addSfx } from '../ops/add.js';
import {
  PW,
  categoriesOf,
  chipPlan,
  filterSounds,
  mergeSounds,
  ownMusic,
  sizeText,
  sourceOptions,
  validSource,
} from '../sounds/sound-packs-model.js';
import {
  addPackFromFolder,
  addPackSound,
  loadPacks,
  onPacks,
  packSoundUrl,
  packsState,
  pickAndAddPack,
  removePack,
  revealPack,
  showLicence,
} from '../sounds/sound-packs.js';
import { openMenu, toast } from '../ui.js';

const KIND = 'sfx';
const PEEK = 6; // rows of a group before "Show more"
const STEP = 60;
const DROP_TIME = 1500; // ms between the last move over the list and the paths of a drop

// Lives as long as the page.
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

const player = { audio: null, key: '' };
let onPlayer = () => {};
/** Ends the sound that a row plays. */
export function stopAudioPreview() {
  const { audio } = player;
  player.audio = null;
  player.key = '';
  if (audio) {
    audio.pause();
    setSource(audio, '');
  }
  onPlayer();
}

const many = (n, word) => `${n} ${word}${n === 1 ? '' : 's'}`;

/** Answers {el, destroy}. */
export function audioPanel(S, ctx) {
  const root = el(`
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
    </div>`);
  const find = (selector) => $(selector, root);
  const [list, chips, source, search] = ['.aud-list', '.aud-chips', '.aud-source', 'input'].map(
    find,
  );
  const adding = new Set();
  let sounds = [];
  let music = '';
  let over = 0;

  const soundOf = (key) => sounds.find((sound) => sound.key === key);

  // --- Rows --------------------------------------------------------------------------------------------

  function rowHtml({ key, label, note = '', title = '', time, star = '', add }) {
    const on = player.key === key;
    return `
      <div class="aud-row" data-key="${esc(key)}" title="${esc(title)}">
        <button class="ib" type="button" data-play aria-label="${on ? 'Stop' : 'Play'} ${esc(label)}">${ic(on ? 'player-stop' : 'player-play', 15)}</button>
        <span class="ellipsis">${esc(label)}${note ? ` <small>${esc(note)}</small>` : ''}</span>
        ${star}<time>${time}</time>
        <button class="btn sm" type="button" data-add title="Add at the playhead" aria-label="Add ${esc(label)}" ${add ? '' : 'disabled'}>Add</button>
      </div>`;
  }
  const soundRow = (sound) =>
    rowHtml({
      key: `s:${sound.key}`,
      label: sound.label,
      note: sound.pack ? sound.sourceName : '',
      title: sound.description,
      star: starHtml(KIND, sound.key, { row: true }),
      time: `${Number(sound.duration.toFixed(1))} s`,
      add: !adding.has(sound.key),
    });
  const more = (n, what) =>
    n > 0
      ? `<button class="btn sm ghost" type="button" data-more="${esc(what)}">Show ${n} more</button>`
      : '';
  const none = (text) => `<p class="pj-none muted">${text}</p>`;

  function musicHtml() {
    const all = ownMusic(S.root.media);
    const wanted = kept.q.trim().toLowerCase();
    const found = all.filter(({ name }) => name.toLowerCase().includes(wanted));
    if (!all.length)
      return `<div class="aud-empty"><b>${PW.musicEmptyTitle}</b><p class="muted">${PW.musicEmptyText}</p><button class="btn primary" type="button" data-do="import">${PW.musicEmptyButton}</button></div>`;
    if (!found.length) return none('Nothing matches your search.');
    return found
      .map((media) =>
        rowHtml({
          key: `m:${media.id}`,
          label: media.name,
          time: duration(media.duration),
          add: true,
        }),
      )
      .join('');
  }

  function groupHtml(name, group) {
    const shown = kept.open.has(name) ? group : group.slice(0, PEEK);
    return `<h3>${esc(name)} <small>${group.length}</small></h3>${shown.map(soundRow).join('')}${more(group.length - shown.length, `group:${name}`)}`;
  }

  function soundsHtml() {
    if (!sounds.length) {
      const tools = downloadable(ctx.status);
      return `<div class="aud-empty"><b>No sound effects found.</b><p class="muted">The built-in ones arrive with the missing downloads. You can also add a folder of your own sounds.</p>${tools.length ? `<button class="btn tint" type="button" data-do="setup">${esc(missingLabel(tools))}</button>` : ''}<button class="btn" type="button" data-do="pack">${PW.add}</button></div>`;
    }
    const fav = kept.filter === 'fav' ? new Set(favs(KIND)) : null;
    const found = filterSounds(sounds, { ...kept, fav });
    if (!found.length) return none('Nothing matches your search.');
    const searching = kept.q.trim();
    if (fav || kept.cat || searching) {
      const shown = found.slice(0, Math.max(STEP, kept.limit));
      const count =
        searching && !kept.cat && !fav ? `<p class="muted">${many(found.length, 'sound')}</p>` : '';
      return count + shown.map(soundRow).join('') + more(found.length - shown.length, 'flat');
    }
    const loved = found.filter(({ key }) => isFav(KIND, key));
    const rest = found.filter(({ key }) => !isFav(KIND, key));
    const groups = categoriesOf(rest).map(({ name }) => [
      name,
      rest.filter(({ category }) => category === name),
    ]);
    return [...(loved.length ? [['Favourites', loved]] : []), ...groups]
      .map(([name, group]) => groupHtml(name, group))
      .join('');
  }

  // --- Drawing -----------------------------------------------------------------------------------------

  function drawSource(packs) {
    const options = sourceOptions(packs);
    source.innerHTML =
      options.length < 3
        ? `<p class="muted">${PW.noPacksTip}</p>`
        : `<select class="select" aria-label="${PW.sourceLabel}">${options
            .map(
              ({ value, label, count }) =>
                `<option value="${esc(value)}" ${value === kept.source ? 'selected' : ''}>${esc(label)}${count === undefined ? '' : ` (${count})`}</option>`,
            )
            .join('')}</select>
          <button class="btn sm" type="button" data-do="manage" aria-haspopup="menu">${PW.manage}</button>`;
  }

  function drawChips() {
    const cats = categoriesOf(filterSounds(sounds, { source: kept.source }));
    if (kept.cat && !cats.some(({ name }) => name === kept.cat)) kept.cat = '';
    const plan = chipPlan(cats, kept.cat, { expanded: kept.moreCats });
    const all = kept.filter === 'all' && !kept.cat;
    chips.innerHTML =
      favChipHtml(KIND, kept.filter === 'fav') +
      `<button class="chip" type="button" data-filter="all" aria-pressed="${all}">All</button>` +
      (cats.length < 2
        ? ''
        : plan.names
            .map(
              (name) =>
                `<button class="chip" type="button" data-cat="${esc(name)}" aria-pressed="${name === kept.cat}">${esc(name)}</button>`,
            )
            .join('') +
          (plan.more
            ? `<button class="chip" type="button" data-cats>${kept.moreCats ? 'Fewer' : `More (${plan.hidden})`}</button>`
            : ''));
  }

  function draw() {
    const packs = packsState();
    const effects = kept.tab === 'sfx';
    sounds = mergeSounds(ctx.sfx, packs);
    music = ownMusic(S.root.media)
      .map(({ id, name }) => `${id} ${name}`)
      .join('\n');
    if (kept.filter === 'fav' && !favCount(KIND)) kept.filter = 'all';
    kept.source = validSource(kept.source, packs);
    const top = find('[data-do]');
    top.textContent = effects ? PW.add : 'Import';
    top.title = effects ? PW.noPacksTip : '';
    for (const tab of root.querySelectorAll('[data-tab]'))
      tab.setAttribute('aria-pressed', String(tab.dataset.tab === kept.tab));
    source.hidden = !effects;
    chips.hidden = !effects || !sounds.length;
    if (effects) {
      drawSource(packs);
      drawChips();
    }
    const at = list.scrollTop;
    list.innerHTML = effects ? soundsHtml() : musicHtml();
    list.scrollTop = at;
  }
  const drawSoon = debounce(draw, 40);

  // --- Playing -----------------------------------------------------------------------------------------

  const urlOf = (key) => {
    const id = key.slice(2);
    if (key.startsWith('m:')) return mediaUrl(S.id, id, 'proxy');
    const sound = soundOf(id);
    return sound.url ? packSoundUrl(sound.url) : sfxUrl(sound.name);
  };
  function play(key) {
    const again = player.key === key;
    stopAudioPreview();
    if (again) return;
    ctx.pause?.();
    const audio = new Audio(urlOf(key));
    keepHeard(audio);
    const end = () => player.audio === audio && stopAudioPreview();
    audio.addEventListener('ended', end);
    audio.addEventListener('error', end);
    Object.assign(player, { audio, key });
    audio.play().catch(end);
    onPlayer();
  }
  onPlayer = () => {
    for (const row of list.querySelectorAll('.aud-row')) {
      const on = row.dataset.key === player.key;
      const button = $('[data-play]', row);
      if ((row.dataset.on === 'true') === on) continue;
      row.dataset.on = String(on);
      button.innerHTML = ic(on ? 'player-stop' : 'player-play', 15);
    }
  };

  async function add(key) {
    const id = key.slice(2);
    if (key.startsWith('m:')) return addMusic(S, S.media(id), S.time);
    const sound = soundOf(id);
    if (!sound.pack) return addSfx(S, sound, S.time);
    adding.add(sound.key);
    draw();
    await addPackSound(S, sound, S.time);
    adding.delete(sound.key);
    return root.isConnected && draw();
  }

  // --- Packs --------------------------------------------------------------------------------------------

  const packRows = (pack) => [
    {
      label: PW.licence,
      disabled: !pack.license,
      run: () => showLicence(pack),
      hint: pack.license ? '' : PW.noLicence,
    },
    { label: PW.reveal, run: () => revealPack(pack) },
    { label: PW.remove, danger: true, run: () => removePack(pack) },
  ];
  function manage(button) {
    const packs = packsState()?.packs ?? [];
    const chosen = packs.find(({ id }) => id === kept.source);
    const rows = chosen
      ? packRows(chosen)
      : [
          ...packs.flatMap((pack) => [
            {
              label: `${pack.name} (${many(pack.count, 'sound')}, ${sizeText(pack.bytes)})`,
              disabled: true,
            },
            ...packRows(pack),
            { sep: true },
          ]),
          { label: 'Show all packs in their folder', run: () => revealPack(null) },
        ];
    openMenu(button, rows);
  }

  const actions = {
    top: () => (kept.tab === 'sfx' ? pickAndAddPack() : ctx.actions.pickAndImport('audio')),
    import: () => ctx.actions.pickAndImport('audio'),
    pack: pickAndAddPack,
    manage,
    setup: () =>
      ctx.setupMissing().catch((error) => {
        if (!error.cancelled) toast(error.message, { kind: 'err' });
      }),
  };

  function showTab(tab) {
    if (kept.tab === tab) return;
    kept.tab = tab;
    stopAudioPreview();
    draw();
    if (tab === 'sfx') loadPacks(true);
  }

  root.addEventListener('click', ({ target }) => {
    const on = (selector) => target.closest(selector);
    const row = on('.aud-row');
    if (on('.fav-star')) return;
    if (on('[data-do]')) actions[on('[data-do]').dataset.do](on('[data-do]'));
    else if (on('[data-tab]')) showTab(on('[data-tab]').dataset.tab);
    else if (row && on('[data-play]')) play(row.dataset.key);
    else if (row && on('[data-add]')) add(row.dataset.key);
    else if (on('[data-more]')) {
      const { more: what } = on('[data-more]').dataset;
      if (what === 'flat') kept.limit = Math.max(STEP, kept.limit) + 2 * STEP;
      else kept.open.add(what.slice('group:'.length));
      draw();
    } else if (on('.aud-chips .chip')) {
      const { filter, cat } = on('.chip').dataset;
      if (filter) Object.assign(kept, { filter: filter === 'favs' ? 'fav' : 'all', cat: '' });
      else if (cat) Object.assign(kept, { cat, filter: 'all' });
      else kept.moreCats = !kept.moreCats;
      kept.limit = 0;
      draw();
    }
  });
  source.addEventListener('change', ({ target }) => {
    Object.assign(kept, {
      source: target.value,
      cat: '',
      filter: 'all',
      limit: 0,
      moreCats: false,
    });
    draw();
  });
  search.value = kept.q;
  search.addEventListener('input', (event) => {
    kept.q = search.value;
    kept.limit = 0;
    if (!event.isComposing) drawSoon();
  });
  search.addEventListener('compositionend', drawSoon);

  // --- A folder that is dropped ---------------------------------------------------------------------------

  const dragOver = (event) => {
    if (kept.tab !== 'sfx' || !bringsFiles(event)) return;
    over = performance.now();
    root.classList.add('pk-drag');
  };
  const dragOut = ({ relatedTarget }) =>
    root.contains(relatedTarget) || root.classList.remove('pk-drag');
  root.addEventListener('dragover', dragOver);
  root.addEventListener('dragleave', dragOut);
  const hook = (paths) => {
    root.classList.remove('pk-drag');
    if (kept.tab !== 'sfx' || performance.now() - over > DROP_TIME) return false;
    (async () => {
      for (const path of paths) await addPackFromFolder(path);
    })();
    return true;
  };
  ctx.dropHook ??= hook;

  const another = () => {
    if (kept.tab !== 'sfx') showTab('sfx');
  };
  window.addEventListener('ovr-sound-effects', another);
  const ends = [
    onPacks(draw),
    onTools(draw),
    wireFavourites(root, KIND, { card: '.aud-row', onChange: draw }),
    S.on('change', ({ live } = {}) => {
      if (live || kept.tab !== 'music') return;
      const now = ownMusic(S.root.media)
        .map(({ id, name }) => `${id} ${name}`)
        .join('\n');
      if (now !== music) draw();
    }),
  ];
  draw();
  loadPacks();
  return {
    el: root,
    destroy() {
      ends.forEach((end) => end?.());
      drawSoon.cancel();
      onPlayer = () => {};
      stopAudioPreview();
      window.removeEventListener('ovr-sound-effects', another);
      if (ctx.dropHook === hook) ctx.dropHook = null;
      root.remove();
    },
  };
}

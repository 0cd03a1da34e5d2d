// The Project tab: the files and sequences of the project, in folders.
import { ic } from '../../icons/icons.js';
import { libraryBackgrounds, mediaUrl } from '../api.js';
import { $, $$, el, esc } from '../dom.js';
import { count } from '../format.js';
import { addFiles, addMusic, addOverlay, appendClip } from '../ops.js';
import { folderCardHtml, mediaCardHtml } from '../project-panel/bin-cards.js';
import { dropOnFolders } from '../project-panel/drag.js';
import { isMissing, missingCount, refreshMissing } from '../project-panel/media-status.js';
import { createMenus } from '../project-panel/menus.js';
import * as act from '../project-panel/pj-actions.js';
import {
  cardKeys,
  crumbs,
  dragSet,
  emptyPick,
  folderKey,
  mediaKey,
  parentOf,
  parseKey,
  pick,
  pickAll,
  prune,
  selectedText,
  seqKey,
  viewOf,
} from '../project-panel/pj-model.js';
import { pjView } from '../project-panel/pj-state.js';
import { startRename } from '../project-panel/rename.js';
import { sequenceGroup } from '../project-panel/sequences.js';
import { missingText } from '../replace/replace-model.js';
import { locateAll } from '../replace/replace-ops.js';
import { deleteUnused } from '../sequences/edit.js';
import { M } from '../stage-api.js';
import { lazyThumbs } from '../thumbs.js';
import { hasOverlay } from '../ui.js';
import { backgroundsView } from './backgrounds.js';

const RENAME_AFTER = 600; // ms between the second click on a name and the field
const SIZE = { min: 84, max: 220, step: 4 };

// Lives as long as the page.
const kept = { view: 'grid', size: 128, q: '', tab: 'mine', folder: '', project: '', scroll: 0 };

const PAGE = `
  <div class="pj">
    <div class="pj-chips" role="group" aria-label="What is listed" hidden>
      <button class="chip" type="button" data-tab="mine">Your media</button>
      <button class="chip" type="button" data-tab="bg">Backgrounds</button>
    </div>
    <div class="pj-mine">
      <div class="pj-gone" role="status" hidden></div>
      <div class="pj-top">
        <label class="search">${ic('search', 15)}
          <input class="input" type="search" placeholder="Search" aria-label="Search" spellcheck="false" />
        </label>
        <span class="pj-count muted" aria-live="polite"></span>
      </div>
      <div class="pj-path"></div>
      <div class="pj-room" tabindex="-1">
        <div class="pj-seqs"></div>
        <div class="pj-cards"></div>
      </div>
      <div class="pj-foot">
        <div class="seg" role="group" aria-label="How files are shown">
          <button type="button" data-view="list" aria-label="List" title="List">${ic('list', 15)}</button>
          <button type="button" data-view="grid" aria-label="Thumbnails" title="Thumbnails">${ic('layout-grid', 15)}</button>
        </div>
        <input class="rng pj-size" type="range" min="${SIZE.min}" max="${SIZE.max}" step="${SIZE.step}" aria-label="Thumbnail size" title="Thumbnail size" />
        <span class="pj-gap"></span>
        <button class="btn sm tint" type="button" data-do="add"></button>
        <button class="btn sm" type="button" data-do="overlay" title="Show on top of the video at the playhead">Overlay</button>
        <button class="ib" type="button" data-do="files" aria-label="Add files" title="Add files">${ic('file-plus', 16)}</button>
        <button class="ib" type="button" data-do="folder" aria-label="Add folder" title="Add folder">${ic('folder-input', 16)}</button>
        <button class="ib" type="button" data-do="remove" aria-label="Remove" title="Remove from the project">${ic('trash', 16)}</button>
      </div>
    </div>
  </div>`;

const EMPTY = `
  <div class="pj-empty">${ic('movie', 26)}<b>No media yet.</b>
    <p>Import a file, or start with text or a shape from the Text tab.</p>
    <div><button class="btn sm primary" type="button" data-do="files">Import a file</button>
    <button class="btn sm" type="button" data-do="folder">Add a folder</button></div></div>`;
const NO_HIT = '<p class="pj-none muted">Nothing matches your search.</p>';
const NO_FILE = `<p class="pj-none muted"><b>This folder is empty.</b><br>Drag files here, or add new ones with the buttons below.</p>`;

/** Answers {el, destroy}. */
export function projectPanel(S, ctx) {
  if (kept.project !== S.id) Object.assign(kept, { project: S.id, folder: '', q: '', scroll: 0 });
  const root = el(PAGE);
  const part = (name) => $(`.pj-${name}`, root);
  const field = $('.pj-top input', root);
  const room = part('room');
  const cards = part('cards');
  const thumbs = lazyThumbs(S.id, room);
  const owner = {};
  let view = null;
  let picked = emptyPick();
  let drawn = ''; // the signature of the cards on show
  let renaming = null;
  let renameTimer = 0;
  let active = false; // the last click or focus was in here
  let backgrounds = null;
  let lastPath = []; // the folders down to the one on show, should it disappear

  const cardOf = (target) => target.closest?.('[data-key]') ?? null;
  const elementOf = (key) => $(`[data-key="${CSS.escape(key)}"]`, room);

  // --- Drawing ----------------------------------------------------------------------------------------------

  const bins = () =>
    JSON.stringify([
      S.root.media.map(({ id, name, folder }) => [
        id,
        name,
        folder,
        isMissing(id),
        mediaUrl(S.id, id, 'thumbs'),
      ]),
      M.folderList(S.root).map(({ id, name, parent }) => [id, name, parent]),
    ]);

  function drawCards() {
    view = viewOf(S.root, kept.folder, kept.q);
    const records = new Map(S.root.media.map((media) => [media.id, media]));
    const on = (key) => picked.sel.has(key);
    const folders = view.folders.map((one) =>
      folderCardHtml(one, { key: folderKey(one.id), on: on(folderKey(one.id)) }),
    );
    const files = view.media.map(({ id, where }) => {
      const key = mediaKey(id);
      return mediaCardHtml(records.get(id), { key, where, on: on(key), gone: isMissing(id) });
    });
    cards.innerHTML = [...folders, ...files].join('') || emptyState();
    thumbs.watch(cards);
    drawn = bins();
  }

  function emptyState() {
    if (kept.q.trim()) return view.seqs.length ? '' : NO_HIT;
    if (kept.folder) return view.seqs.length ? '' : NO_FILE;
    return EMPTY;
  }

  function drawPath() {
    const path = part('path');
    const all = '<span class="pj-all muted">Searching in every folder</span>';
    const steps = crumbs(S.root, kept.folder).map(({ id, name }, i, all) => {
      const here = i === all.length - 1;
      return `${i ? ic('chevron-right', 12) : ''}<button class="pj-step" type="button"
        data-folder="${esc(id)}" data-drop="${esc(id)}" ${here ? 'aria-current="true"' : ''}
        title="${here ? 'You are here' : `Go to ${esc(name)}`}">${esc(name)}</button>`;
    });
    path.innerHTML = `
      <button class="ib sm" type="button" data-do="up" aria-label="Up one folder" title="Up one folder"
        ${kept.folder && !kept.q.trim() ? '' : 'disabled'}>${ic('corner-left-up', 15)}</button>
      <div class="pj-steps">${kept.q.trim() ? all : steps.join('')}</div>
      <button class="ib sm" type="button" data-do="new-folder" aria-label="New folder"
        title="Make a new folder here">${ic('folder-plus', 15)}</button>`;
  }

  const seqs = sequenceGroup(S, part('seqs'), {
    state: () => ({ view, q: kept.q.trim(), folder: kept.folder, picked: picked.sel }),
    openOther: () => ctx.openOtherSequence(),
    deleteUnused: () => deleteUnused(S, ctx),
    add: () => ctx.newSequence(),
  });

  function drawGone() {
    const n = missingCount();
    const bar = part('gone');
    bar.hidden = !n;
    bar.innerHTML = n
      ? `${ic('alert-triangle', 15)}<span>${esc(missingText(n))} · </span><button type="button" data-do="locate"
          title="Pick a file for the first missing one. The folder of that file is searched for the others.">Locate…</button>`
      : '';
  }

  /** Everything that follows from what is picked. */
  function paintPick() {
    for (const card of $$('[data-key]', room)) {
      const on = picked.sel.has(card.dataset.key);
      if (card.classList.contains('on') !== on) card.classList.toggle('on', on);
    }
    const shown = view.folders.length + view.media.length;
    part('count').textContent = picked.sel.size
      ? selectedText(picked.sel.size)
      : count(shown, 'item');
    const media = onlyFile();
    const several = pickedFiles().length > 1;
    const add = $('.pj-foot [data-do="add"]', root);
    add.disabled = !media && !several;
    add.textContent = { audio: 'Add as music', image: 'Add as overlay' }[media?.kind] ?? 'Add';
    add.title = several || media?.kind === 'video' ? 'Add to the end of the main video' : '';
    $('.pj-foot [data-do="overlay"]', root).hidden = media?.kind !== 'video';
    $('.pj-foot [data-do="remove"]', root).disabled = !picked.sel.size;
  }

  function draw() {
    if (renaming) return;
    const top = room.scrollTop;
    lastPath = M.folderPath(S.root, kept.folder);
    drawCards();
    drawPath();
    seqs.draw();
    paintPick();
    room.scrollTop = top;
  }

  function paintView() {
    cards.classList.toggle('list', kept.view === 'list');
    root.style.setProperty('--cell', `${kept.size}px`);
    for (const button of $$('[data-view]', root))
      button.setAttribute('aria-pressed', String(button.dataset.view === kept.view));
    part('size').hidden = kept.view !== 'grid';
  }

  function paintTab() {
    for (const chip of $$('[data-tab]', root))
      chip.setAttribute('aria-pressed', String(chip.dataset.tab === kept.tab));
    const bg = kept.tab === 'bg' && !part('chips').hidden;
    part('mine').hidden = bg;
    if (bg && !backgrounds) root.append((backgrounds = backgroundsView(S, ctx)).el);
    else if (!bg && backgrounds) {
      backgrounds.destroy();
      backgrounds = null;
    }
  }

  // --- Picking ------------------------------------------------------------------------------------------------

  const onlyKey = () => (picked.sel.size === 1 ? [...picked.sel][0] : null);
  function onlyFile() {
    const one = parseKey(onlyKey());
    return one?.kind === 'media' ? S.media(one.id) : null;
  }

  /** The picked files, in the order in which they are shown. */
  const pickedFiles = () =>
    cardKeys(view)
      .filter((key) => picked.sel.has(key))
      .map(parseKey)
      .filter(({ kind }) => kind === 'media')
      .map(({ id }) => S.media(id));

  /** Files and folders form one list, the sequences another. */
  const listOf = (key) => (parseKey(key).kind === 'seq' ? view.seqs.map(seqKey) : cardKeys(view));
  const setPick = (next) => {
    picked = next;
    paintPick();
  };
  const pickKey = (key, event) =>
    setPick(
      pick(picked, key, listOf(key), {
        shift: event?.shiftKey,
        toggle: event?.metaKey || event?.ctrlKey,
      }),
    );

  function openFolder(id) {
    kept.folder = id;
    kept.q = field.value = '';
    Object.assign(pjView, { project: S.id, folder: id, owner });
    picked = emptyPick();
    draw();
    room.scrollTop = 0;
  }

  function open(key) {
    const { kind, id } = parseKey(key);
    if (kind === 'folder') openFolder(id);
    else if (kind === 'seq') {
      ctx.pause?.();
      if (ctx.seqTabs) ctx.seqTabs.show(id);
      else S.openSequence(id);
    } else act.openInSource(id);
  }

  // --- What a person does -----------------------------------------------------------------------------------------

  function addPicked() {
    const files = pickedFiles();
    if (files.length < 2) return addToTimeline(onlyFile());
    const at = M.mainLayout(S.project).mainEnd;
    const added = addFiles(S, files);
    if (added) S.seek(at);
    return added;
  }

  function addToTimeline(media, overlay) {
    if (media.kind === 'audio') return addMusic(S, media, S.time);
    if (media.kind === 'image' || overlay) return addOverlay(S, media, S.time);
    const added = appendClip(S, media);
    if (added) S.seek(Math.max(0, S.duration - 0.01));
    return added;
  }

  function rename(key) {
    const { kind, id } = parseKey(key);
    const node = elementOf(key);
    if (!node || kind === 'seq') return;
    const name = kind === 'folder' ? M.findFolder(S.root, id)?.name : S.media(id)?.name;
    renaming = startRename($('.bc-name', node), name ?? '', (next) => {
      renaming = null;
      if (next !== null) act.rename(S, kind, id, next);
      draw();
      elementOf(key)?.focus({ preventScroll: true });
    });
  }

  function newFolder() {
    kept.q = field.value = '';
    const id = act.newFolder(S, kept.folder);
    if (!id) return;
    const key = folderKey(id);
    picked = { sel: new Set([key]), anchor: key };
    draw();
    elementOf(key)?.scrollIntoView({ block: 'nearest' });
    rename(key);
  }

  async function remove(keys = [...picked.sel]) {
    await act.removePicked(S, ctx, keys);
  }

  const menus = createMenus(S, ctx, {
    open,
    rename,
    remove,
    newFolder,
    addToTimeline,
    selectAll: () => setPick(pickAll(view)),
    folder: () => kept.folder,
  });

  const ACTIONS = {
    add: addPicked,
    overlay: () => addToTimeline(onlyFile(), true),
    files: () => ctx.actions.pickAndImport('media'),
    folder: () => ctx.actions.pickFolderAndImport(),
    remove: () => remove(),
    up: () => openFolder(parentOf(S.root, kept.folder)),
    'new-folder': newFolder,
    locate: () => locateAll(S, ctx),
  };

  function click(event) {
    clearTimeout(renameTimer);
    const button = event.target.closest('button');
    if (button) {
      const { do: action, folder, view: shape, tab } = button.dataset;
      if (action) ACTIONS[action]?.();
      else if (folder !== undefined) openFolder(folder);
      else if (shape) {
        kept.view = shape;
        paintView();
      } else if (tab && tab !== kept.tab) {
        kept.tab = tab;
        setPick(emptyPick());
        paintTab();
      }
      return;
    }
    const key = cardOf(event.target)?.dataset.key;
    if (!key) {
      if (room.contains(event.target)) setPick(emptyPick());
      return;
    }
    const plain = !event.shiftKey && !event.metaKey && !event.ctrlKey;
    const again = plain && event.detail === 1 && onlyKey() === key;
    if (again && event.target.closest('.bc-name'))
      renameTimer = setTimeout(() => rename(key), RENAME_AFTER);
    pickKey(key, event);
  }

  function contextMenu(event) {
    if (event.target.closest('input')) return;
    event.preventDefault();
    const { clientX: x, clientY: y } = event;
    const key = cardOf(event.target)?.dataset.key;
    if (key && !picked.sel.has(key)) pickKey(key);
    if (key) menus.things(x, y, key, [...picked.sel]);
    else if (event.target.closest('.pj-seqs')) menus.sequences(x, y);
    else if (event.target.closest('.pj-room, .pj-path')) menus.room(x, y);
  }

  /** Keys on a focused card. */
  function cardKey(event) {
    const key = event.target.matches('[data-key]') && event.target.dataset.key;
    if (!key || event.altKey) return;
    if (event.key === 'Enter') {
      const file = parseKey(key).kind === 'media';
      if (file && onlyKey() !== key) pickKey(key);
      else open(key);
    } else if (event.key === ' ') pickKey(key, event);
    else if (event.key === 'F2') {
      pickKey(key);
      rename(key);
    } else return;
    event.preventDefault();
    event.stopPropagation();
  }

  /** Keys for the whole panel, before the timeline gets them. */
  function panelKey(event) {
    if (!active || kept.tab !== 'mine' || hasOverlay() || !root.offsetParent || event.isComposing)
      return false;
    const held = event.metaKey || event.ctrlKey;
    if (held && !event.shiftKey && !event.altKey && event.key.toLowerCase() === 'a') {
      setPick(pickAll(view));
      return true;
    }
    if (held || event.altKey) return false;
    if (event.key === 'Delete' || event.key === 'Backspace') {
      if (picked.sel.size) remove();
      return true;
    }
    if (event.key !== 'Escape' || !picked.sel.size) return false;
    setPick(emptyPick());
    return true;
  }

  function changed(detail) {
    if (detail?.live) return;
    if (kept.folder && !M.findFolder(S.root, kept.folder)) return openFolder(lastParent());
    const now = viewOf(S.root, kept.folder, kept.q);
    const before = picked.sel.size;
    picked = prune(picked, [...cardKeys(now), ...now.seqs.map(seqKey)]);
    if (bins() !== drawn) return draw();
    view = now;
    seqs.draw();
    if (picked.sel.size !== before) paintPick();
  }
  const lastParent = () => lastPath.findLast(({ id }) => M.findFolder(S.root, id))?.id ?? '';

  const typed = () => {
    kept.q = field.value;
    picked = emptyPick();
    draw();
  };
  const whereIsFocus = ({ target }) => {
    if (target.closest?.('#layer, #stack')) return;
    active = root.contains(target);
  };
  const stopRename = () => clearTimeout(renameTimer);
  const focused = () => refreshMissing(S);
  const status = () => {
    drawGone();
    if (bins() !== drawn) draw();
  };

  field.value = kept.q;
  part('size').value = kept.size;
  field.addEventListener('input', typed);
  field.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape' || !field.value) return;
    event.stopPropagation();
    field.value = '';
    typed();
  });
  part('size').addEventListener('input', ({ target }) => {
    kept.size = Number(target.value);
    paintView();
  });
  room.addEventListener('scroll', () => (kept.scroll = room.scrollTop), { passive: true });
  root.addEventListener('click', click);
  root.addEventListener('dblclick', (event) => {
    clearTimeout(renameTimer);
    const key = cardOf(event.target)?.dataset.key;
    if (key && !event.target.closest('button, input')) open(key);
  });
  part('mine').addEventListener('contextmenu', contextMenu);
  room.addEventListener('keydown', cardKey);
  document.addEventListener('pointerdown', whereIsFocus, true);
  document.addEventListener('pointerdown', stopRename, true);
  document.addEventListener('focusin', whereIsFocus, true);
  window.addEventListener('focus', focused);
  window.addEventListener('ovr-media-status', status);
  ctx.keyHooks?.add(panelKey);

  const endDrag = dropOnFolders(S, root, {
    cardOf,
    setOf: (key) => dragSet(picked.sel, key),
    filesOf: (keys) => (keys.length > 1 ? pickedFiles().map(({ id }) => id) : null),
  });
  const stop = S.on('change', changed);

  Object.assign(pjView, { project: S.id, folder: kept.folder, owner });
  if (kept.folder && !M.findFolder(S.root, kept.folder)) kept.folder = pjView.folder = '';
  paintView();
  draw();
  drawGone();
  refreshMissing(S);
  libraryBackgrounds().then((list) => {
    part('chips').hidden = !list.length;
    paintTab();
  });
  const scroll = kept.scroll;
  requestAnimationFrame(() => (room.scrollTop = scroll));

  return {
    el: root,
    destroy() {
      clearTimeout(renameTimer);
      renaming?.cancel();
      stop();
      endDrag();
      thumbs.stop();
      backgrounds?.destroy();
      ctx.keyHooks?.delete(panelKey);
      document.removeEventListener('pointerdown', whereIsFocus, true);
      document.removeEventListener('pointerdown', stopRename, true);
      document.removeEventListener('focusin', whereIsFocus, true);
      window.removeEventListener('focus', focused);
      window.removeEventListener('ovr-media-status', status);
      if (pjView.owner === owner) Object.assign(pjView, { folder: '', owner: null });
    },
  };
}

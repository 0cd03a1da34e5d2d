// The start page: the person's projects and compositions, and every way to begin a new one.
import { ic } from '../icons/icons.js';
import { api, updateStatus } from './api.js';
import { logoTile } from './brand.js';
import { $, $$, cutText, debounce, el, esc, textEl } from './dom.js';
import {
  canLink,
  downloadable,
  findDownload,
  forLinks,
  getStatus,
  isDownloading,
  missingLabel,
  onTools,
  setupMissing,
} from './engine.js';
import { baseName, stripExt } from './format.js';
import { chooseEmptyProject, makeEmptyProject, makeProjectFor } from './home/new-project.js';
import { compCardHtml, paintProjectThumbs, projectCardHtml } from './home/proj-cards.js';
import { confirmDialog, openDialog, openMenu, promptDialog, toast } from './ui.js';
import { bringsFiles, chooseImport } from './in-window.js';

const UPDATE_POLL = 1500;
const UPDATE_POLLS = 20;
const WEB_LINK = /^https?:\/\//i;

const oops = (error, other) => {
  if (!error.cancelled) toast(error.message || other, { kind: 'err' });
};

const PAGE = `
  <div class="home">
    <nav class="home-side" aria-label="Ovrel">
      <div class="home-brand">${logoTile(30)}<b>Ovrel</b></div>
      <button class="btn primary lg" type="button" data-do="empty">${ic('plus', 17)}New project</button>
      <button class="home-nav" type="button" aria-current="page">${ic('home', 17)}Home</button>
      <div class="home-gap"></div>
      <div id="h-tools"></div>
      <div id="h-update"></div>
      <button class="home-nav" type="button" id="h-settings" title="Settings (Ctrl+,)">${ic('settings', 17)}Settings</button>
    </nav>
    <main class="home-main">
      <header class="home-head">
        <h1>Start a new edit</h1>
        <label class="search" hidden>${ic('search', 15)}
          <input class="input" type="search" placeholder="Search projects" aria-label="Search projects" spellcheck="false" />
        </label>
      </header>
      <div class="home-start">
        <section class="home-drop" id="h-drop">
          <span class="home-drop-icon">${ic('movie', 26)}</span>
          <div>
            <h2>Drop a video here</h2>
            <p>or choose a file from this computer. MOV and MP4 work best.</p>
          </div>
          <button class="btn primary lg" type="button" data-do="choose">Choose a video</button>
        </section>
        <button class="home-tile" type="button" data-do="empty">
          ${ic('file-plus', 20)}<b>New empty project</b><span>Start with text, a shape or a file</span>
        </button>
        <button class="home-tile" type="button" data-do="link">
          ${ic('link', 20)}<b>Import from a link</b><span id="h-link-line"></span>
        </button>
      </div>
      <section id="h-projects"></section>
      <section id="h-comps"></section>
    </main>
  </div>`;

/** Builds the start page in `root`; resolves to {destroy()}. */
export async function mountHome(root, { openProject, openComposition }) {
  let projects = [];
  let comps = [];
  let noComps = ''; // why there is no list of them
  let status = null;
  let search = '';
  let busy = false;
  let destroyed = false;
  let updateTimer = 0;

  async function load() {
    [projects, comps, status] = await Promise.all([
      api('project.list').catch((error) => (oops(error), [])),
      api('hf.list').then(
        (list) => ((noComps = ''), list),
        (error) => ((noComps = error.message), []),
      ),
      getStatus(),
    ]);
    if (!Array.isArray(projects)) projects = [];
    if (!Array.isArray(comps)) comps = [];
  }

  await load();
  const page = el(PAGE);
  root.replaceChildren(page);
  const field = $('.search', page);

  // --- Drawing -------------------------------------------------------------------------------------

  function drawStart() {
    $('[data-do="choose"]', page).disabled = busy;
    const noLinks = !canLink(status);
    const tool = forLinks(downloadable(status)).length > 0;
    $('[data-do="link"]', page).disabled = noLinks && (!tool || isDownloading());
    $('#h-link-line', page).textContent = !noLinks
      ? 'Paste a video link to start'
      : tool
        ? 'Press to download the link tool first'
        : 'The link download tool is not on this computer yet.';
  }

  function drawTools() {
    const place = $('#h-tools', page);
    place.replaceChildren();
    if (!status) {
      place.append(
        el(
          `<div class="banner err" role="alert">${ic('alert-triangle', 16)}<span>The app could not check what it needs. Close Ovrel and open it again.</span></div>`,
        ),
      );
      return;
    }
    const all = downloadable(status);
    const missing = all.length > forLinks(all).length ? all : [];
    if (!missing.length) return;
    const button = el('<button class="btn danger lg home-missing" type="button"></button>');
    button.disabled = isDownloading();
    button.innerHTML = isDownloading()
      ? `${ic('loader-2', 16, 'spin')}Downloading…`
      : `${ic('download', 16)}<span>${esc(missingLabel(missing))}</span>`;
    button.addEventListener('click', download);
    place.append(button);
  }

  const matches = (name) =>
    String(name ?? '')
      .toLowerCase()
      .includes(search);

  /** Shows the cards whose name holds the search text; no card is built again for it. */
  function filter() {
    for (const [id, none] of [
      ['#h-projects', 'No project matches your search.'],
      ['#h-comps', 'No composition matches your search.'],
    ]) {
      const section = $(id, page);
      let shown = 0;
      const cards = $$('.pcard', section);
      for (const card of cards) {
        card.hidden = !matches(card.dataset.name);
        if (!card.hidden) shown++;
      }
      const note = $('.home-nomatch', section);
      if (note) {
        note.textContent = none;
        note.hidden = shown > 0 || !cards.length;
      }
    }
  }

  const grid = (cards) =>
    `<div class="pgrid">${cards.join('')}</div><p class="home-nomatch" role="status" hidden></p>`;
  const cardAttrs = (kind, item) =>
    `data-${kind}="${esc(item.id)}" data-name="${esc(String(item.name ?? '').toLowerCase())}"`;

  function drawLists() {
    field.hidden = !projects.length && !comps.length;
    $('#h-projects', page).innerHTML = projects.length
      ? `<h2>Your projects</h2>${grid(projects.map((p) => projectCardHtml(p, { attrs: cardAttrs('project', p) })))}`
      : `<h2>Projects</h2>
         <div class="home-empty">${ic('movie', 26)}<b>No projects yet.</b>
           <span>Choose a video above, or start an empty project.</span></div>`;
    $('#h-comps', page).innerHTML = `
      <div class="home-row">
        <div><h2>Compositions</h2>
          <p class="muted">Videos that an AI assistant can work on. Open one to change its words, pictures, sounds and timing.</p></div>
        ${
          noComps
            ? ''
            : `<button class="btn" type="button" data-do="new-comp">New composition</button>
               <button class="btn" type="button" data-do="add-comp">Add a folder</button>`
        }
      </div>
      ${
        comps.length
          ? grid(comps.map((c) => compCardHtml(c, { attrs: cardAttrs('comp', c) })))
          : `<p class="home-none">${esc(noComps || 'No compositions yet. Add a folder you already have, or start a new one.')}</p>`
      }`;
    filter();
    paintProjectThumbs(page);
  }

  function draw() {
    if (destroyed) return;
    drawStart();
    drawTools();
    drawLists();
  }

  async function reload() {
    await load();
    draw();
  }

  // --- New projects ----------------------------------------------------------------------------------

  async function createFor(name, from) {
    if (busy) return;
    busy = true;
    drawStart();
    try {
      const id = await makeProjectFor(name, from);
      if (!destroyed) openProject(id);
    } catch (error) {
      oops(error, 'Could not make the project.');
      await reload();
    } finally {
      busy = false;
      if (!destroyed) drawStart();
    }
  }

  const importFiles = (paths) =>
    createFor(cutText(stripExt(baseName(paths[0])), 120) || 'Untitled', { paths });

  async function chooseFile() {
    const paths = await chooseImport('app.pickFiles', { kind: 'media', multiple: false });
    if (paths.length) await importFiles(paths);
  }

  async function importLink() {
    if (!canLink(status)) return download();
    const body = el(`
      <div class="newp"><label class="field"><span>Video link</span>
        <input class="input" type="text" inputmode="url" placeholder="https://" data-autofocus
          autocomplete="off" spellcheck="false" /></label></div>`);
    const link = () => $('input', body).value.trim();
    const newer = forLinks(downloadable(status));
    if (newer.length) {
      const get = textEl('button', missingLabel(newer), 'btn sm tint');
      get.type = 'button';
      get.addEventListener('click', () => {
        get.disabled = true;
        download();
      });
      body.append(textEl('p', 'Some sites need a newer link download tool.', 'muted'), get);
    }
    const answer = await openDialog({
      title: 'Import from a link',
      body,
      buttons: [
        { label: 'Cancel' },
        {
          label: 'Download',
          kind: 'primary',
          value: true,
          onClick() {
            if (WEB_LINK.test(link())) return true;
            toast('Paste a web link that starts with http:// or https://.');
            $('input', body).focus();
            return false;
          },
        },
      ],
    }).done;
    if (!answer) return;
    const url = link().replace(/^[^:]+/, (scheme) => scheme.toLowerCase());
    await createFor('Video from link', { url });
  }

  async function newEmpty() {
    const choice = await chooseEmptyProject();
    if (choice) openProject(await makeEmptyProject(choice));
  }

  // --- Cards -----------------------------------------------------------------------------------------

  async function renameProject(p) {
    const name = await promptDialog({
      title: 'Rename project',
      label: 'Project name',
      value: p.name ?? '',
      okLabel: 'Rename',
    });
    if (!name || name === p.name) return;
    await api('project.rename', { id: p.id, name });
    await reload();
  }

  async function deleteProject(p) {
    const sure = await confirmDialog({
      title: 'Delete this project?',
      message: `“${p.name}” will move to the Trash. Your original video files are not touched.`,
      okLabel: 'Move to Trash',
      danger: true,
    });
    if (!sure) return;
    await api('project.delete', { id: p.id });
    toast('Moved to the Trash.', { timeout: 3000 });
    await reload();
  }

  async function removeComp(c) {
    const sure = await confirmDialog({
      title: 'Remove this composition from the list?',
      message: `“${c.name}” is only taken off this list. Its folder and files stay where they are.`,
      okLabel: 'Remove from list',
      danger: true,
    });
    if (!sure) return;
    await api('hf.remove', { id: c.id });
    await reload();
  }

  async function addComp() {
    const { path } = await api('app.pickFolder');
    if (!path) return;
    const added = await api('hf.add', { path });
    toast(`Added “${added.name}”.`, { kind: 'ok', timeout: 3000 });
    await reload();
  }

  async function newComp() {
    const name = await promptDialog({
      title: 'New composition',
      label: 'Name',
      value: 'New video',
      okLabel: 'Create',
    });
    if (name) openComposition((await api('hf.new', { name })).id);
  }

  function openComp(c) {
    if (!c.missing) return openComposition(c.id);
    toast(
      'The folder of this video is not on this computer any more. You can remove it from the list.',
      { kind: 'err' },
    );
  }

  const tried = (run) => () => Promise.resolve(run()).catch(oops);

  const projectMenu = (p) => [
    { label: 'Open', icon: 'folder-open', run: () => openProject(p.id) },
    { label: 'Rename…', icon: 'pencil', run: tried(() => renameProject(p)) },
    { sep: true },
    { label: 'Delete…', icon: 'trash', danger: true, run: tried(() => deleteProject(p)) },
  ];
  const compMenu = (c) => [
    { label: 'Open', icon: 'folder-open', disabled: !!c.missing, run: () => openComp(c) },
    {
      label: 'Show in folder',
      icon: 'folder-search',
      disabled: !!c.missing,
      run: tried(() => api('app.reveal', { path: c.path })),
    },
    { sep: true },
    { label: 'Remove from list…', icon: 'x', run: tried(() => removeComp(c)) },
  ];

  /** The project or composition of the card around `target`. */
  function cardOf(target) {
    const card = target.closest('.pcard');
    if (!card) return null;
    const { project, comp } = card.dataset;
    const item =
      project !== undefined
        ? projects.find(({ id }) => id === project)
        : comps.find(({ id }) => id === comp);
    return item && { card, item, isProject: project !== undefined };
  }

  const showMenu = ({ card, item, isProject }) => {
    const button = $('.pcard-menu', card);
    openMenu(button, isProject ? projectMenu(item) : compMenu(item), { align: 'right' });
  };

  const ACTIONS = new Map([
    ['empty', newEmpty],
    ['choose', chooseFile],
    ['link', importLink],
    ['new-comp', newComp],
    ['add-comp', addComp],
  ]);

  page.addEventListener('click', (event) => {
    const action = event.target.closest('[data-do]');
    if (action) return void tried(ACTIONS.get(action.dataset.do))();
    const found = cardOf(event.target);
    if (!found) return;
    if (event.target.closest('.pcard-menu')) showMenu(found);
    else if (found.isProject) openProject(found.item.id);
    else openComp(found.item);
  });
  page.addEventListener('contextmenu', (event) => {
    const found = cardOf(event.target);
    if (!found) return;
    event.preventDefault();
    showMenu(found);
  });

  $('#h-settings', page).addEventListener('click', async () => {
    (await import('./settings/settings-window.js')).openSettings();
  });

  const searchSoon = debounce((text) => {
    search = text.trim().toLowerCase();
    filter();
  }, 30);
  $('input', field).addEventListener('input', (event) => searchSoon(event.target.value));

  // --- Missing tools ---------------------------------------------------------------------------------

  async function download() {
    const done = setupMissing();
    drawTools();
    try {
      await done;
      toast('Everything is downloaded.', { kind: 'ok' });
    } catch (error) {
      oops(error);
    }
  }

  const stopTools = onTools((now) => {
    status = now;
    drawTools();
    drawStart();
  });
  findDownload().then((runs) => runs && !destroyed && drawTools());

  // --- Updates ---------------------------------------------------------------------------------------

  /** Shows what is known of a new version, whoever asked for it. */
  function showUpdate({ detail }) {
    const ready = detail.configured !== false && ['available', 'ready'].includes(detail.state);
    const place = $('#h-update', page);
    if (ready === place.childElementCount > 0) return;
    place.replaceChildren();
    if (!ready) return;
    const line = el(
      `<button class="home-nav home-new" type="button">${ic('download', 17)}A new version is ready</button>`,
    );
    line.addEventListener('click', async () => {
      const { openUpdateBoxNow } = await import('./updates/upd-dialog.js');
      await (
        await openUpdateBoxNow()
      )?.done;
      lookForUpdate(0);
    });
    place.append(line);
  }

  async function lookForUpdate(left = UPDATE_POLLS) {
    const state = await updateStatus().catch(() => null);
    if (!destroyed && state?.state === 'checking' && left > 0)
      updateTimer = setTimeout(lookForUpdate, UPDATE_POLL, left - 1);
  }

  // --- Files dropped on the window ---------------------------------------------------------------------

  const drop = $('#h-drop', page);
  const over = (event) => {
    if (bringsFiles(event)) drop.classList.add('over');
  };
  const out = (event) => {
    if (!event.relatedTarget) drop.classList.remove('over');
  };
  const dropped = (event) => {
    event.preventDefault();
    drop.classList.remove('over');
  };
  const files = ({ detail }) => {
    drop.classList.remove('over');
    if (detail?.paths?.length) importFiles(detail.paths);
  };
  const listeners = {
    dragover: over,
    dragleave: out,
    drop: dropped,
    'ovr-drop': files,
    'ovr-update-status': showUpdate,
  };
  for (const [name, fn] of Object.entries(listeners)) window.addEventListener(name, fn);

  draw();
  lookForUpdate();

  return {
    destroy() {
      destroyed = true;
      clearTimeout(updateTimer);
      searchSoon.cancel();
      stopTools();
      for (const [name, fn] of Object.entries(listeners)) window.removeEventListener(name, fn);
    },
  };
}

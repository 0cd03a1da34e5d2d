// The start page: the person's projects and compositions, and every way to begin a new one. What its parts
// do stands in home/.
import { api } from './api.js';
import { $, cutText, debounce, el } from './dom.js';
import { canLink, findDownload, getStatus, onTools, setupMissing } from './engine.js';
import { baseName, stripExt } from './format.js';
import { createCardMenus } from './home/card-menus.js';
import { takeFiles } from './home/file-drop.js';
import { askForLink } from './home/link-dialog.js';
import { drawLists, filterLists } from './home/lists.js';
import { chooseEmptyProject, makeEmptyProject, makeProjectFor } from './home/new-project.js';
import { followNewVersion } from './home/new-version.js';
import { PAGE, drawStart, drawTools } from './home/page.js';
import { chooseImport } from './in-window.js';
import { openMenu, promptDialog, toast } from './ui.js';

const oops = (error, other) => {
  if (!error.cancelled) toast(error.message || other, { kind: 'err' });
};
const tried = (run) => () => Promise.resolve(run()).catch(oops);

/** {projects, comps, noComps: why there is no list of them, status: which tools there are}. */
async function load() {
  let noComps = '';
  const [projects, comps, status] = await Promise.all([
    api('project.list').catch(oops),
    api('hf.list').catch((error) => (noComps = error.message)),
    getStatus(),
  ]);
  const list = (found) => (Array.isArray(found) ? found : []);
  return { projects: list(projects), comps: list(comps), noComps, status };
}

/** Builds the start page in `root`; resolves to {destroy()}. */
export async function mountHome(root, { openProject, openComposition }) {
  let known = await load();
  let search = '';
  let busy = false; // while a project is being made
  let destroyed = false;

  const page = el(PAGE);
  root.replaceChildren(page);

  const paintStart = () => drawStart(page, known.status, busy);
  const paintTools = () => drawTools(page, known.status, download);
  function draw() {
    if (destroyed) return;
    paintStart();
    paintTools();
    drawLists(page, known, search);
  }
  async function reload() {
    known = await load();
    draw();
  }

  async function download() {
    const done = setupMissing();
    paintTools();
    try {
      await done;
      toast('Everything is downloaded.', { kind: 'ok' });
    } catch (error) {
      oops(error);
    }
  }

  // --- Ways to begin -----------------------------------------------------------------------------------

  async function createFor(name, from) {
    if (busy) return;
    busy = true;
    paintStart();
    try {
      const id = await makeProjectFor(name, from);
      if (!destroyed) openProject(id);
    } catch (error) {
      oops(error, 'Could not make the project.');
      await reload();
    } finally {
      busy = false;
      if (!destroyed) paintStart();
    }
  }
  const importFiles = (paths) =>
    createFor(cutText(stripExt(baseName(paths[0])), 120) || 'Untitled', { paths });

  const ACTIONS = {
    async empty() {
      const choice = await chooseEmptyProject();
      if (choice) openProject(await makeEmptyProject(choice));
    },
    async choose() {
      const paths = await chooseImport('app.pickFiles', { kind: 'media', multiple: true });
      if (paths.length) await importFiles(paths);
    },
    async link() {
      if (!canLink(known.status)) return download();
      const url = await askForLink(known.status, download);
      if (url) await createFor('Video from link', { url });
    },
    async 'new-comp'() {
      const name = await promptDialog({
        title: 'New composition',
        label: 'Name',
        value: 'New video',
        okLabel: 'Create',
      });
      if (name) openComposition((await api('hf.new', { name })).id);
    },
    async 'add-comp'() {
      const { path } = await api('app.pickFolder');
      if (!path) return;
      const added = await api('hf.add', { path });
      toast(`Added “${added.name}”.`, { kind: 'ok', timeout: 3000 });
      await reload();
    },
  };

  // --- Cards -------------------------------------------------------------------------------------------

  const menus = createCardMenus({ openProject, openComposition, reload, tried });

  /** The project or composition of the card around `target`. */
  function cardOf(target) {
    const card = target.closest('.pcard');
    if (!card) return null;
    const { project, comp } = card.dataset;
    const isProject = project !== undefined;
    const item = isProject
      ? known.projects.find(({ id }) => id === project)
      : known.comps.find(({ id }) => id === comp);
    return item && { card, item, isProject };
  }
  const showMenu = ({ card, item, isProject }) => {
    const rows = isProject ? menus.project(item) : menus.comp(item);
    openMenu($('.pcard-menu', card), rows, { align: 'right' });
  };

  page.addEventListener('click', (event) => {
    const action = event.target.closest('[data-do]');
    if (action) return void tried(ACTIONS[action.dataset.do])();
    const found = cardOf(event.target);
    if (!found) return;
    if (event.target.closest('.pcard-menu')) showMenu(found);
    else if (found.isProject) openProject(found.item.id);
    else menus.openComp(found.item);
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
    filterLists(page, search);
  }, 30);
  $('.search input', page).addEventListener('input', (event) => searchSoon(event.target.value));

  draw();
  const ends = [
    onTools((status) => {
      known.status = status;
      paintTools();
      paintStart();
    }),
    followNewVersion($('#h-update', page)),
    takeFiles($('#h-drop', page), importFiles),
  ];
  findDownload().then((runs) => runs && !destroyed && paintTools());

  return {
    destroy() {
      destroyed = true;
      searchSoon.cancel();
      ends.forEach((end) => end());
    },
  };
}

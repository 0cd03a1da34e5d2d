// The start page without its lists: the ways to begin, and what is missing on this computer.
import { ic } from '../../icons/icons.js';
import { logoTile } from '../brand.js';
import { $, el, esc } from '../dom.js';
import { canLink, downloadable, forLinks, isDownloading, missingLabel } from '../engine.js';

export const PAGE = `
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

/** `status` tells which tools there are; `busy` while a project is being made. */
export function drawStart(page, status, busy) {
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

/** The button that fetches what is missing, or why nobody knows what that is. */
export function drawTools(page, status, download) {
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

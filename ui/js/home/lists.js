// The person's projects and compositions on the start page, as cards that a search hides and shows.
import { ic } from '../../icons/icons.js';
import { $, $$, esc } from '../dom.js';
import { compCardHtml, paintProjectThumbs, projectCardHtml } from './proj-cards.js';

const grid = (cards) =>
  `<div class="pgrid">${cards.join('')}</div><p class="home-nomatch" role="status" hidden></p>`;
const cardAttrs = (kind, item) =>
  `data-${kind}="${esc(item.id)}" data-name="${esc(String(item.name ?? '').toLowerCase())}"`;

const projectsHtml = (projects) =>
  projects.length
    ? `<h2>Your projects</h2>${grid(projects.map((p) => projectCardHtml(p, { attrs: cardAttrs('project', p) })))}`
    : `<h2>Projects</h2>
       <div class="home-empty">${ic('movie', 26)}<b>No projects yet.</b>
         <span>Choose a video above, or start an empty project.</span></div>`;

const compsHtml = (comps, noComps) => `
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

/** `noComps` says why there is no list of compositions. */
export function drawLists(page, { projects, comps, noComps }, search) {
  $('.search', page).hidden = !projects.length && !comps.length;
  $('#h-projects', page).innerHTML = projectsHtml(projects);
  $('#h-comps', page).innerHTML = compsHtml(comps, noComps);
  filterLists(page, search);
  paintProjectThumbs(page);
}

/** Shows the cards whose name holds the search text; no card is built again for it. */
export function filterLists(page, search) {
  for (const [id, none] of [
    ['#h-projects', 'No project matches your search.'],
    ['#h-comps', 'No composition matches your search.'],
  ]) {
    const section = $(id, page);
    const cards = $$('.pcard', section);
    for (const card of cards) card.hidden = !card.dataset.name.includes(search);
    const note = $('.home-nomatch', section);
    if (!note) continue;
    note.textContent = none;
    note.hidden = !cards.length || cards.some((card) => !card.hidden);
  }
}

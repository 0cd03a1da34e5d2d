// What stands in the "Open other sequence" box, in each of its phases.
import { ic } from '../../icons/icons.js';
import { esc } from '../dom.js';
import { compCardHtml, projectCardHtml } from '../home/proj-cards.js';
import { WORDS, isUnfolded } from './oseq-model.js';

const work = (content) => `<div class="oseq-work">${content}</div>`;
const waiting = (content) =>
  `<div class="oseq-work" role="status">${ic('loader-2', 26, 'spin')}${content}</div>`;

const rowHtml = (card, row) => `
  <div class="oseq-row ${row.hit ? 'hit' : ''}">
    ${ic(row.main ? 'movie' : 'box-multiple', 15)}<span class="ellipsis">${esc(row.name)}</span>
    ${row.tag ? `<span class="sq-tag main">${esc(row.tag)}</span>` : ''}
    <span class="muted oseq-items">${esc(row.itemsText)}</span><span class="muted oseq-len">${esc(row.lengthText)}</span>
    <button class="btn sm" type="button" data-project="${esc(card.id)}" data-row="${esc(row.id)}"
      aria-label="${esc(`${WORDS.open} ${row.name}`)}">${esc(WORDS.open)}</button>
  </div>`;

function projectHtml(card, toggled) {
  const unfolded = isUnfolded(card, toggled);
  const more = card.multi
    ? `<span class="oseq-count">${esc(card.countText)}${ic(unfolded ? 'chevron-up' : 'chevron-down', 13)}</span>`
    : '';
  const html = projectCardHtml(card, {
    menu: false,
    line: card.editedText,
    extra: more,
    openAttr: `data-card="${esc(card.id)}"`,
    ...(card.multi && { expanded: unfolded }),
  });
  const rows = unfolded
    ? `<div class="oseq-rows" data-rows="${esc(card.id)}">${card.rows.map((row) => rowHtml(card, row)).join('')}</div>`
    : '';
  return html + rows;
}

const section = (title, note, content, none) => `
  <section><h3>${esc(title)}</h3>${note ? `<p class="muted">${esc(note)}</p>` : ''}
    ${content.length ? `<div class="pgrid">${content.join('')}</div>` : `<p class="oseq-none muted">${esc(none)}</p>`}</section>`;

function readyHtml({ cards, toggled }) {
  const { projects, compositions, anyProjects, anyCompositions } = cards;
  if (!anyProjects && !anyCompositions) {
    return `<div class="pj-empty">${ic('movie', 26)}<b>${esc(WORDS.empty)}</b><p>${esc(WORDS.emptyNote)}</p></div>`;
  }
  const compHtml = (card) =>
    compCardHtml(card, { menu: false, openAttr: `data-comp="${esc(card.id)}"` });
  return (
    section(
      anyProjects ? WORDS.projects : WORDS.projectsEmpty,
      '',
      projects.map((card) => projectHtml(card, toggled)),
      anyProjects ? WORDS.noProjects : WORDS.empty,
    ) +
    section(
      WORDS.compositions,
      WORDS.compositionsNote,
      compositions.map(compHtml),
      anyCompositions ? WORDS.noCompositions : WORDS.noCompositionsYet,
    )
  );
}

/** `state`: {phase, error, cards, toggled, job: {name, project}}, of which each phase reads its own. */
export const PHASES = {
  loading: () => waiting(`<span class="muted">${esc(WORDS.loading)}</span>`),
  error: ({ error }) =>
    work(`<div class="banner err" role="alert">${ic('alert-triangle', 16)}<span>${esc(error)}</span></div>
      <button class="btn primary" type="button" data-do="retry">${esc(WORDS.retry)}</button>`),
  importing: ({ job }) =>
    waiting(`<b>Bringing in “${esc(job.name)}”</b><span class="muted">from “${esc(job.project)}”</span>
      <p></p><div class="progress indeterminate"><i></i></div>
      <button class="btn" type="button" data-do="stop">${esc(WORDS.stop)}</button>`),
  ready: readyHtml,
};

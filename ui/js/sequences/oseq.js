// The "Open other sequence" box: the person's other projects, to bring a copy of a sequence in.
import { ic } from '../../icons/icons.js';
import { api as request } from '../api.js';
import { $, $$, el, esc } from '../dom.js';
import { compCardHtml, paintProjectThumbs, projectCardHtml } from '../home/proj-cards.js';
import { trackJob } from '../jobs.js';
import { M } from '../stage-api.js';
import { confirmDialog, openDialog, toast as showToast } from '../ui.js';
import { bringIn } from './oseq-flow.js';
import {
  WORDS,
  alreadyText,
  cardAction,
  isUnfolded,
  moveFocus,
  normalizeSources,
  progressText,
  progressValue,
  rowAction,
  view,
} from './oseq-model.js';

const ARROWS = ['ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown', 'Home', 'End'];

let openBox = null;

/** Opens the box, or brings the open one to the front; answers {el, close(), focus(), done}. */
export function openOtherSequence(S, ctx, over = {}) {
  if (openBox) {
    openBox.focus();
    return openBox;
  }
  const env = {
    api: request,
    track: trackJob,
    toast: showToast,
    M,
    show(id) {
      if (ctx.seqTabs) return ctx.seqTabs.show(id);
      ctx.pause?.();
      S.openSequence(id);
    },
    openComposition: (id) => (location.hash = `#/c/${encodeURIComponent(id)}`),
    ...over,
  };
  const state = { phase: 'loading', data: null, error: '', query: '', toggled: new Map() };
  let busy = false;
  let job = null; // {name, project}
  let jobId = null;
  let token = 0;
  let open = true;
  let cards = null;

  const body = el(`
    <div class="oseq">
      <p class="oseq-intro muted">${esc(WORDS.intro)}</p>
      <label class="search">${ic('search', 15)}<input class="input" type="search" placeholder="${esc(WORDS.searchHint)}"
        aria-label="${esc(WORDS.searchLabel)}" data-autofocus autocomplete="off" spellcheck="false" /></label>
      <div class="oseq-room"></div>
    </div>`);
  const field = $('input', body);
  const room = $('.oseq-room', body);
  const dialog = openDialog({ title: WORDS.title, body, className: 'oseq-modal', width: 1000 });

  // --- Drawing ---------------------------------------------------------------------------------------------------

  const rowHtml = (card, row) => `
    <div class="oseq-row ${row.hit ? 'hit' : ''}">
      ${ic(row.main ? 'movie' : 'box-multiple', 15)}<span class="ellipsis">${esc(row.name)}</span>
      ${row.tag ? `<span class="sq-tag main">${esc(row.tag)}</span>` : ''}
      <span class="muted oseq-items">${esc(row.itemsText)}</span><span class="muted oseq-len">${esc(row.lengthText)}</span>
      <button class="btn sm" type="button" data-project="${esc(card.id)}" data-row="${esc(row.id)}"
        aria-label="${esc(`${WORDS.open} ${row.name}`)}">${esc(WORDS.open)}</button>
    </div>`;

  function projectHtml(card) {
    const unfolded = isUnfolded(card, state.toggled);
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

  function readyHtml() {
    cards = view(state.data, state.query);
    if (!cards.anyProjects && !cards.anyCompositions) {
      return `<div class="pj-empty">${ic('movie', 26)}<b>${esc(WORDS.empty)}</b><p>${esc(WORDS.emptyNote)}</p></div>`;
    }
    return (
      section(
        cards.anyProjects ? WORDS.projects : WORDS.projectsEmpty,
        '',
        cards.projects.map(projectHtml),
        cards.anyProjects ? WORDS.noProjects : WORDS.empty,
      ) +
      section(
        WORDS.compositions,
        WORDS.compositionsNote,
        cards.compositions.map((card) =>
          compCardHtml(card, { menu: false, openAttr: `data-comp="${esc(card.id)}"` }),
        ),
        cards.anyCompositions ? WORDS.noCompositions : WORDS.noCompositionsYet,
      )
    );
  }

  const importingHtml = () => `
    <div class="oseq-work" role="status">${ic('loader-2', 26, 'spin')}
      <b>Bringing in “${esc(job.name)}”</b><span class="muted">from “${esc(job.project)}”</span>
      <p></p><div class="progress indeterminate"><i></i></div>
      <button class="btn" type="button" data-do="stop">${esc(WORDS.stop)}</button></div>`;

  const PHASES = {
    loading: () =>
      `<div class="oseq-work" role="status">${ic('loader-2', 26, 'spin')}<span class="muted">${esc(WORDS.loading)}</span></div>`,
    error: () =>
      `<div class="oseq-work"><div class="banner err" role="alert">${ic('alert-triangle', 16)}<span>${esc(state.error)}</span></div>
        <button class="btn primary" type="button" data-do="retry">${esc(WORDS.retry)}</button></div>`,
    importing: importingHtml,
    ready: readyHtml,
  };

  function draw() {
    const top = room.scrollTop;
    room.innerHTML = PHASES[state.phase]();
    body.classList.toggle('busy', state.phase === 'importing');
    field.disabled = state.phase === 'importing';
    room.scrollTop = top;
    if (state.phase === 'ready') paintProjectThumbs(room);
    $('[data-do]', room)?.focus();
  }

  function progress(now) {
    if (state.phase !== 'importing') return;
    const value = progressValue(now);
    $('p', room).textContent = progressText(now);
    $('.progress', room).classList.toggle('indeterminate', value === null);
    $('.progress > i', room).style.width = value === null ? '' : `${Math.round(value * 100)}%`;
  }

  // --- Loading and bringing in -----------------------------------------------------------------------------------------

  async function load() {
    const mine = ++token;
    state.phase = 'loading';
    draw();
    let next;
    try {
      const answer = await env.api('sequence.sources', { projectId: S.id });
      next = { phase: 'ready', data: normalizeSources(answer) };
    } catch (error) {
      next = { phase: 'error', error: error.message || WORDS.error };
    }
    if (!open || mine !== token) return;
    Object.assign(state, next);
    draw();
    if (state.phase === 'ready') field.focus();
  }

  const askAlready = ({ name, project }) =>
    openDialog({
      title: WORDS.alreadyTitle,
      body: textOf(
        `${alreadyText(name, project)} You can go to that copy, or bring in a fresh one next to it.`,
      ),
      width: 440,
      buttons: [
        { label: 'Cancel' },
        { label: WORDS.alreadyFresh, value: 'fresh' },
        { label: WORDS.alreadyGo, kind: 'primary', value: 'go' },
      ],
    }).done;

  async function bring(action) {
    if (busy) return;
    busy = true;
    job = { name: action.name, project: action.project };
    const src = { projectId: action.id, projectName: action.project, sequenceId: action.sequence };
    const result = await bringIn(S, src, {
      ...env,
      askAlready,
      onJob(id) {
        jobId = id;
        // Closed between the click and the answer: nobody waits for this any more.
        if (!open) return stop();
        state.phase = 'importing';
        draw();
      },
      onProgress: progress,
      wanted: () => open,
    });
    busy = false;
    jobId = null;
    if (!open) return;
    if (result.status === 'done' || result.status === 'went') return dialog.close();
    const wasImporting = state.phase === 'importing';
    state.phase = 'ready';
    if (result.status === 'error') env.toast(result.message, { kind: 'err' });
    else if (wasImporting) env.toast(WORDS.stopped, { timeout: 3500 });
    draw();
    focusCard(action.id);
  }

  const stop = () => env.api('jobs.cancel', { id: jobId }).catch(() => {});

  async function compose(id) {
    const sure = await confirmDialog({
      title: WORDS.compAskTitle,
      message: `${WORDS.compAsk} Your work here is saved first.`,
      okLabel: WORDS.compOpen,
    });
    if (!sure || !open) return;
    dialog.close();
    env.openComposition(id);
  }

  // --- Clicks and keys -------------------------------------------------------------------------------------------------------

  const cardOf = (id) => $(`[data-card="${CSS.escape(id)}"]`, room);
  const focusCard = (id) => cardOf(id)?.focus();

  function fold(id) {
    const card = cards.projects.find((one) => one.id === id);
    state.toggled.set(id, !isUnfolded(card, state.toggled));
    draw();
    focusCard(id);
    $(`[data-rows="${CSS.escape(id)}"]`, room)?.scrollIntoView({ block: 'nearest' });
  }

  const DO = {
    import: bring,
    fold: ({ id }) => fold(id),
    compose: ({ id }) => compose(id),
    gone: () => env.toast(WORDS.compGone, { kind: 'err' }),
  };

  room.addEventListener('click', ({ target }) => {
    const data = target.closest('button')?.dataset;
    if (!data) return;
    const project = (id) => cards.projects.find((one) => one.id === id);
    if (data.do === 'retry') load();
    else if (data.do === 'stop') {
      const button = target.closest('button');
      button.disabled = true;
      button.textContent = WORDS.stopping;
      stop();
    } else if (data.row) {
      const card = project(data.project);
      bring(
        rowAction(
          card,
          card.rows.find(({ id }) => id === data.row),
        ),
      );
    } else {
      const card = data.card
        ? project(data.card)
        : cards.compositions.find(({ id }) => id === data.comp);
      const action = cardAction(card);
      DO[action.do](action);
    }
  });

  function arrow(event) {
    const rows = event.target.closest('.oseq-rows');
    if (rows && ['ArrowUp', 'ArrowDown'].includes(event.key)) {
      const buttons = $$('button', rows);
      const at = buttons.indexOf(event.target) + (event.key === 'ArrowDown' ? 1 : -1);
      if (at < 0) focusCard(rows.dataset.rows);
      else buttons[at]?.focus();
      return;
    }
    const all = $$('.pcard-open, .oseq-row button', room)
      .map((node) => ({ node, rect: node.getBoundingClientRect() }))
      .sort((a, b) => a.rect.top - b.rect.top || a.rect.left - b.rect.left);
    const from = all.findIndex(({ node }) => node === event.target);
    const to = moveFocus(
      all.map(({ rect }) => rect),
      from,
      event.key,
    );
    if (event.key === 'ArrowUp' && to === from) field.focus();
    else all[to]?.node.focus();
  }

  body.addEventListener('keydown', (event) => {
    if (state.phase !== 'ready' || event.metaKey || event.ctrlKey || event.altKey) return;
    if (event.target === field) {
      if (event.key !== 'ArrowDown') return;
      $('.pcard-open', room)?.focus();
    } else if (ARROWS.includes(event.key)) arrow(event);
    // The typing goes on in the search field.
    else if (event.key.length === 1 && event.key !== ' ') return field.focus();
    else return;
    event.preventDefault();
  });
  field.addEventListener('input', () => {
    state.query = field.value;
    if (state.phase === 'ready') draw();
  });
  // While something is brought in, a press beside the box does not close it.
  dialog.el.parentElement.addEventListener(
    'pointerdown',
    (event) => {
      if (event.target === event.currentTarget && state.phase === 'importing')
        event.stopImmediatePropagation();
    },
    true,
  );

  const done = dialog.done.then(() => {
    open = false;
    openBox = null;
    if (jobId) stop();
  });
  openBox = {
    el: dialog.el,
    close: () => dialog.close(),
    focus: () => (field.disabled ? $('button', room) : field)?.focus(),
    done,
  };
  load();
  return openBox;
}

function textOf(sentence) {
  const p = el('<p class="modal-text"></p>');
  p.textContent = sentence;
  return p;
}

// The "Open other sequence" box: the person's other projects, to bring a copy of a sequence in.
import { ic } from '../../icons/icons.js';
import { api as request } from '../api.js';
import { $, el, esc } from '../dom.js';
import { paintProjectThumbs } from '../home/proj-cards.js';
import { trackJob } from '../jobs.js';
import { M } from '../stage-api.js';
import { confirmDialog, openDialog, toast as showToast } from '../ui.js';
import { createImport } from './oseq-import.js';
import { followKeys } from './oseq-keys.js';
import {
  WORDS,
  cardAction,
  isUnfolded,
  normalizeSources,
  progressText,
  progressValue,
  rowAction,
  view,
} from './oseq-model.js';
import { PHASES } from './oseq-page.js';

const SHAPE = `
  <div class="oseq">
    <p class="oseq-intro muted">${esc(WORDS.intro)}</p>
    <label class="search">${ic('search', 15)}<input class="input" type="search" placeholder="${esc(WORDS.searchHint)}"
      aria-label="${esc(WORDS.searchLabel)}" data-autofocus autocomplete="off" spellcheck="false" /></label>
    <div class="oseq-room"></div>
  </div>`;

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
  const state = {
    phase: 'loading',
    error: '',
    data: null, // the person's projects and compositions
    query: '',
    cards: null, // those of them that the search finds
    toggled: new Map(), // projects that were folded or unfolded by hand
    job: null, // {name, project} of the sequence that is brought in
  };
  let open = true;

  const body = el(SHAPE);
  const field = $('input', body);
  const room = $('.oseq-room', body);
  const dialog = openDialog({ title: WORDS.title, body, className: 'oseq-modal', width: 1000 });
  const focusCard = (id) => $(`[data-card="${CSS.escape(id)}"]`, room)?.focus();

  function draw() {
    const top = room.scrollTop;
    if (state.phase === 'ready') state.cards = view(state.data, state.query);
    room.innerHTML = PHASES[state.phase](state);
    body.classList.toggle('busy', state.phase === 'importing');
    field.disabled = state.phase === 'importing';
    room.scrollTop = top;
    if (state.phase === 'ready') paintProjectThumbs(room);
    $('[data-do]', room)?.focus();
  }

  let asked = 0;
  async function load() {
    const mine = ++asked;
    state.phase = 'loading';
    draw();
    let next;
    try {
      const answer = await env.api('sequence.sources', { projectId: S.id });
      next = { phase: 'ready', data: normalizeSources(answer) };
    } catch (error) {
      next = { phase: 'error', error: error.message || WORDS.error };
    }
    if (!open || mine !== asked) return;
    Object.assign(state, next);
    draw();
    if (state.phase === 'ready') field.focus();
  }

  const importing = createImport(S, env, {
    isOpen: () => open,
    started() {
      state.phase = 'importing';
      draw();
    },
    progress(now) {
      if (state.phase !== 'importing') return;
      const value = progressValue(now);
      $('p', room).textContent = progressText(now);
      $('.progress', room).classList.toggle('indeterminate', value === null);
      $('.progress > i', room).style.width = value === null ? '' : `${Math.round(value * 100)}%`;
    },
    ended(result, { id }) {
      if (result.status === 'done' || result.status === 'went') return dialog.close();
      const wasImporting = state.phase === 'importing';
      state.phase = 'ready';
      if (result.status === 'error') env.toast(result.message, { kind: 'err' });
      else if (wasImporting) env.toast(WORDS.stopped, { timeout: 3500 });
      draw();
      focusCard(id);
    },
  });

  // --- What a card does ----------------------------------------------------------------------------------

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

  function fold(id) {
    const card = state.cards.projects.find((one) => one.id === id);
    state.toggled.set(id, !isUnfolded(card, state.toggled));
    draw();
    focusCard(id);
    $(`[data-rows="${CSS.escape(id)}"]`, room)?.scrollIntoView({ block: 'nearest' });
  }

  const DO = {
    import(action) {
      if (importing.busy) return;
      state.job = { name: action.name, project: action.project };
      importing.start(action);
    },
    fold: ({ id }) => fold(id),
    compose: ({ id }) => compose(id),
    gone: () => env.toast(WORDS.compGone, { kind: 'err' }),
  };

  function actionOf({ project, row, card, comp }) {
    const { projects, compositions } = state.cards;
    const one = projects.find(({ id }) => id === (project ?? card));
    if (row) {
      const found = one.rows.find(({ id }) => id === row);
      return rowAction(one, found);
    }
    return cardAction(card ? one : compositions.find(({ id }) => id === comp));
  }

  room.addEventListener('click', ({ target }) => {
    const button = target.closest('button');
    if (!button) return;
    if (button.dataset.do === 'retry') load();
    else if (button.dataset.do === 'stop') {
      button.disabled = true;
      button.textContent = WORDS.stopping;
      importing.stop();
    } else {
      const action = actionOf(button.dataset);
      DO[action.do](action);
    }
  });

  followKeys(body, { field, room, isReady: () => state.phase === 'ready', focusCard });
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
    importing.stop();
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

// Making a project: from a file, from a link, or empty.
import { api } from '../api.js';
import { applyDefaults, getDefaults } from '../defaults.js';
import { $, $$, el, esc } from '../dom.js';
import { frameFor } from '../ops/media.js';
import { loadSettings } from '../settings.js';
import { M } from '../stage-api.js';
import { openDialog } from '../ui.js';
import {
  EMPTY_NAME_DEFAULT,
  EMPTY_SHAPES,
  EMPTY_SHAPE_DEFAULT,
  applyEmptySpec,
  emptyProjectSpec,
} from './empty-project.js';

/** Opens a new project, changes it with `change(session)` and saves it. */
async function fill(id, change) {
  const [{ Session }, raw] = await Promise.all([
    import('../store.js'),
    api('project.open', { id }),
    loadSettings(),
  ]);
  const S = new Session(raw);
  change(S);
  await S.flush();
  if (S.unsaved) throw new Error(S.saveError);
}

/** Makes a project that starts as the person's new ones do; a failure leaves none behind. */
async function make(name, change) {
  await loadSettings();
  const { id } = await api('project.create', { name });
  try {
    await fill(id, (S) =>
      S.edit(
        'Defaults',
        (p) => {
          applyDefaults(p);
          change?.(p);
          M.placeCaptions(p);
        },
        { history: false },
      ),
    );
    return id;
  } catch (error) {
    await api('project.delete', { id }).catch(() => {});
    throw error;
  }
}

const firstFiles = new Map(); // project id → {paths} or {url} that its editor imports first

/**
 * Makes a project for files or a link; answers its id. They are imported once it is open; its frame is that
 * of the first video from the beginning, since the editor opens as fits it.
 */
export async function makeProjectFor(name, from) {
  const { paths } = from;
  const first = paths && (await api('media.firstVideo', { paths }).catch(() => null));
  const id = await make(name, (p) => first && Object.assign(p.canvas, frameFor(first)));
  firstFiles.set(id, from);
  return id;
}

/** What the editor of a new project is to import, once. */
export function takeFirstFiles(id) {
  const from = firstFiles.get(id) ?? null;
  firstFiles.delete(id);
  return from;
}

/** Makes a project without files from {name, shape}; answers its id. */
export async function makeEmptyProject({ name, shape }) {
  await loadSettings();
  const spec = emptyProjectSpec(name, shape, getDefaults().fps);
  return make(spec.name, (p) => applyEmptySpec(p, spec));
}

const shapeHtml = ({ id, label, size, width, height }) => {
  const tall = 34 / Math.max(width, height);
  return `
    <button type="button" role="radio" data-shape="${esc(id)}" aria-checked="${id === EMPTY_SHAPE_DEFAULT}"
      tabindex="${id === EMPTY_SHAPE_DEFAULT ? 0 : -1}" aria-label="${esc(label)}, ${esc(size)}">
      <span class="shape-pic"><i style="width:${width * tall}px;height:${height * tall}px"></i></span>
      <b>${esc(id)}</b><small>${esc(size)}</small>
    </button>`;
};

/** Asks for name and shape of an empty project: {name, shape}, or null. */
export async function chooseEmptyProject() {
  const body = el(`
    <div class="newp">
      <label class="field"><span>Project name</span>
        <input class="input" type="text" value="${esc(EMPTY_NAME_DEFAULT)}" data-autofocus
          autocomplete="off" spellcheck="false" /></label>
      <div class="field"><span id="newp-shape">Shape</span>
        <div class="shapes" role="radiogroup" aria-labelledby="newp-shape">${EMPTY_SHAPES.map(shapeHtml).join('')}</div></div>
      <p class="muted">You can add videos, pictures, sounds, text and shapes after this.</p>
    </div>`);
  const shapes = $$('[data-shape]', body);
  const choose = (button) => {
    for (const other of shapes) {
      other.setAttribute('aria-checked', String(other === button));
      other.tabIndex = other === button ? 0 : -1;
    }
    button.focus();
  };
  for (const [i, button] of shapes.entries()) {
    button.addEventListener('click', () => choose(button));
    button.addEventListener('keydown', (event) => {
      const step = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 }[event.key];
      if (!step) return;
      event.preventDefault();
      choose(shapes.at((i + step) % shapes.length));
    });
  }
  const answer = await openDialog({
    title: 'New empty project',
    width: 440,
    body,
    buttons: [{ label: 'Cancel' }, { label: 'Create', kind: 'primary', value: true }],
  }).done;
  if (!answer) return null;
  const shape = shapes.find((button) => button.getAttribute('aria-checked') === 'true');
  return { name: $('input', body).value.toWellFormed(), shape: shape.dataset.shape };
}

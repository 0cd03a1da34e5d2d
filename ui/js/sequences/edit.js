// Making, framing, naming, copying and deleting the sequences of a project.
import { FPS, SHAPES } from '../defaults.js';
import { $, el, esc } from '../dom.js';
import { step } from '../ops/step.js';
import { currentFolder } from '../project-panel/pj-state.js';
import { M } from '../stage-api.js';
import { editTracks } from '../tracks.js';
import { confirmDialog, openDialog, promptDialog, toast } from '../ui.js';
import { fpsText, nameOf } from './list.js';
import { copySequence, nextName, removeUnused, setFrame, unusedIds } from './rules.js';

// --- The form for a frame ----------------------------------------------------------------------------------

function frameForm({ name, width, height, fps, note = '' }) {
  const rates = [...new Set([...FPS, fps])].sort((a, b) => a - b);
  const shape = SHAPES.find((one) => one.width === width && one.height === height);
  const options = [...SHAPES, { id: '', label: 'Custom size' }]
    .map(({ id, label }) => `<option value="${esc(id)}">${esc(label)}</option>`)
    .join('');
  const form = el(`
    <div class="seq-form">
      <label class="field" data-row="name"><span>Name</span>
        <input class="input" name="name" type="text" maxlength="120" autocomplete="off" spellcheck="false" /></label>
      <label class="field"><span>Frame size</span><select class="select" name="shape">${options}</select></label>
      <div class="seq-size" role="group" aria-label="Frame size in pixels">
        <input class="input" name="width" type="number" min="16" max="8192" step="2" aria-label="Width" />
        <span>×</span>
        <input class="input" name="height" type="number" min="16" max="8192" step="2" aria-label="Height" />
        <span class="muted">pixels</span>
      </div>
      <label class="field"><span>Frame rate</span><select class="select" name="fps">${rates
        .map((rate) => `<option value="${rate}">${esc(fpsText(rate))}</option>`)
        .join('')}</select></label>
      <p class="seq-note muted"></p>
      <p class="seq-error" role="alert"></p>
    </div>`);
  const field = (key) => $(`[name="${key}"]`, form);
  if (name === undefined) $('[data-row="name"]', form).remove();
  else {
    field('name').value = name;
    field('name').dataset.autofocus = '';
  }
  Object.assign($('.seq-note', form), { textContent: note, hidden: !note });
  field('shape').value = shape?.id ?? '';
  field('width').value = width;
  field('height').value = height;
  field('fps').value = fps;
  const paint = () => ($('.seq-size', form).hidden = !!field('shape').value);
  field('shape').addEventListener('change', () => {
    const picked = SHAPES.find(({ id }) => id === field('shape').value);
    if (picked) {
      field('width').value = picked.width;
      field('height').value = picked.height;
    }
    paint();
  });
  paint();
  return {
    el: form,
    read: () => ({
      name: field('name')?.value.trim(),
      width: Number(field('width').value),
      height: Number(field('height').value),
      fps: Number(field('fps').value),
    }),
    refuse: (sentence) => ($('.seq-error', form).textContent = sentence),
  };
}

/** Runs the edit of a form; a refusal of the model stays in it. */
const submit = (S, form, label, change) =>
  editTracks(S, label, change, undefined, (sentence) => form.refuse(sentence));

/** Resolves to the id of the new sequence, which is then open, or to null. */
export async function newSequenceDialog(S, ctx, folder = currentFolder(S)) {
  const { width, height, fps } = S.project.canvas;
  const form = frameForm({ name: nextName(S.root), width, height, fps: fps || 30 });
  let id = null;
  await openDialog({
    title: 'New sequence',
    body: form.el,
    width: 420,
    buttons: [
      { label: 'Cancel' },
      {
        label: 'Create',
        kind: 'primary',
        value: true,
        onClick: () =>
          submit(S, form, 'New sequence', (project) => {
            id = M.addSequence(project, form.read());
            if (folder) M.moveToFolder(project, { sequences: [id] }, folder);
          }),
      },
    ],
  }).done;
  if (!id) return null;
  ctx.pause?.();
  S.openSequence(id);
  return id;
}

export async function frameDialog(S, id) {
  const now = M.sequenceCanvas(S.root, id);
  const name = id === 'main' ? S.root.name || 'Main' : nameOf(S.root, id);
  const form = frameForm({
    ...now,
    note: 'Everything keeps its place in the picture when the size changes.',
  });
  const same = (next) => ['width', 'height', 'fps'].every((key) => next[key] === now[key]);
  let changed = false;
  await openDialog({
    title: `Frame size of ${name}`,
    body: form.el,
    buttons: [
      { label: 'Cancel' },
      {
        label: 'Change',
        kind: 'primary',
        onClick() {
          const { width, height, fps } = form.read();
          const next = { width, height, fps };
          if (same(next)) return true;
          changed = submit(S, form, 'Change frame size', (project) => setFrame(project, id, next));
          return changed;
        },
      },
    ],
  }).done;
  return changed;
}

// --- Names and copies ----------------------------------------------------------------------------------------

export async function renameSequence(S, id) {
  if (id === 'main') {
    toast("The main sequence has the project's name. Rename the project instead.");
    return false;
  }
  const before = nameOf(S.root, id);
  const name = await promptDialog({
    title: 'Rename sequence',
    label: 'Name',
    value: before,
    okLabel: 'Rename',
  });
  if (!name || name === before) return false;
  return step(S, 'Rename sequence', (project) => M.setSequence(project, id, { name }));
}

/** Answers the id of the copy, or "". */
export function duplicateSequence(S, id) {
  let copy = '';
  const done = step(S, 'Duplicate sequence', (project) => (copy = copySequence(project, id)));
  return done ? copy : '';
}

// --- Deleting --------------------------------------------------------------------------------------------------

function leave(S, ctx, ids) {
  if (!ids.some((id) => S.nestPath.includes(id))) return;
  ctx?.pause?.();
  S.closeNest(0);
}

export async function deleteSequence(S, id, ctx) {
  if (id === 'main') {
    toast('The main sequence can not be deleted.');
    return false;
  }
  const used = M.sequenceUsedBy(S.root, id).length > 0;
  const sure =
    used ||
    (await confirmDialog({
      title: 'Delete this sequence?',
      message: `${nameOf(S.root, id)} is not used anywhere. You can bring it back with Undo.`,
      okLabel: 'Delete',
      danger: true,
    }));
  if (!sure) return false;
  if (!used) leave(S, ctx, [id]);
  return step(S, 'Delete sequence', (project) => M.removeSequence(project, id));
}

export async function deleteUnused(S, ctx) {
  const ids = unusedIds(S.root);
  if (!ids.length) {
    toast('Every sequence is used.');
    return false;
  }
  const one = ids.length === 1;
  const names = ids.map((id) => nameOf(S.root, id)).join(', ');
  const them = one ? 'it' : 'them';
  const sure = await confirmDialog({
    title: one ? 'Delete the unused sequence?' : `Delete ${ids.length} unused sequences?`,
    message: `${names}. Nothing shows ${them} on a timeline. You can bring ${them} back with Undo.`,
    okLabel: 'Delete',
    danger: true,
  });
  if (!sure) return false;
  leave(S, ctx, ids);
  return step(S, 'Delete unused sequences', removeUnused);
}

// The look file of the colour panel: choosing, importing and removing one, and saving the shown colour.
import { ic } from '../../icons/icons.js';
import { gradeIsEmpty } from '../../stage/grade.js';
import { el, putText } from '../dom.js';
import { numberField } from '../fields.js';
import { paintedSection } from '../panel-kit.js';
import { confirmDialog, toast } from '../ui.js';
import { ownLut, saveLookFile, shownGrade, shownLut, targetKey } from './look-ops.js';

const IMPORT = '+import';
const MIXED = '+mixed';
const fileName = (path) => String(path).split('/').pop();
const LATER = 2600;

/** `looks` are the look files of the open project; `title` is "" in a card that has one. */
export function lookFileSection(env, host, { title }) {
  const { waiting } = env.looks;
  const keys = env.targets.map(targetKey);
  let end = () => {};
  const paint = paintedSection(host, title, (body) => {
    const show = lookFileRows(env, body, keys);
    end = env.S.on('look', show);
    return show;
  });
  return {
    paint,
    destroy() {
      end();
      if (waiting.errorOf(keys)) waiting.clearError();
    },
  };
}

/** Answers the function that shows everything as it is now. */
function lookFileRows(env, body, keys) {
  const { S, looks, targets } = env;
  const { waiting } = looks;
  const find = (selector) => root.querySelector(selector);
  const root = el(`
    <div class="sec-body">
      <select class="select" aria-label="Look file"></select>
      <div class="col-strength"></div>
      <div class="col-busy" role="status" hidden>
        <div>${ic('loader-2', 15, 'spin')}<span>Applying look…</span><b></b>
          <button class="btn sm ghost" type="button" data-do="cancel">Cancel</button></div>
        <div class="progress"><i></i></div>
      </div>
      <p class="col-error" role="alert" hidden></p>
      <p class="col-hint"></p>
      <div class="col-buttons">
        <button class="btn sm" type="button" data-do="all">Apply to all clips</button>
        <button class="col-remove" type="button" data-do="remove">Remove from project</button>
      </div>
    </div>`);
  body.append(root);
  const select = find('select');
  const whole = targets[0] === 'project';

  const settings = () => targets.map((target) => shownLut(S.project, target));
  const nameOf = (id) => S.root.luts?.find((entry) => entry.id === id)?.name ?? '';
  /** What the controls show: {lut, mixed}. */
  function now() {
    const run = waiting.runOf(keys);
    if (run) return { lut: run.value?.id ? run.value : null, mixed: false };
    const all = settings().map((lut) => (lut?.id === 'none' ? null : lut));
    return { lut: all[0], mixed: all.some((lut) => lut?.id !== all[0]?.id) };
  }

  const strength = numberField({
    label: 'Strength',
    value: 1,
    min: 0,
    max: 1,
    step: 0.1,
    mul: 100,
    unit: '%',
    title: 'How much of the look file shows',
    onChange(v, final) {
      const { lut } = now();
      if (!final || !lut || waiting.run || Math.abs(lut.strength - v) < 1e-6) return;
      looks.apply(targets, { id: lut.id, strength: v }, 'Change look file strength');
    },
  });
  find('.col-strength').append(strength.el);

  select.addEventListener('change', async () => {
    const { value } = select;
    const amount = now().lut?.strength || 1;
    if (value === IMPORT) {
      paint();
      await looks.import(targets);
    } else if (value) await looks.apply(targets, { id: value, strength: amount });
    else await looks.apply(targets, 'none');
    paint();
  });

  async function remove() {
    const { lut } = now();
    if (!lut) return;
    const sure = await confirmDialog({
      title: 'Remove this look file?',
      message: `“${nameOf(lut.id)}” is taken out of this project and its file is deleted. Clips that use it go back to their own colours. You cannot undo this.`,
      okLabel: 'Remove',
      danger: true,
    });
    const problem = sure ? await looks.remove(lut.id) : '';
    if (problem) toast(problem, { kind: 'err' });
  }
  async function all() {
    const { lut } = now();
    if (lut && (await looks.applyToAll(lut)))
      toast('The look file is on every clip now. You can undo it.', { timeout: LATER });
  }
  const DO = { cancel: waiting.cancel, remove, all };
  root.addEventListener('click', ({ target }) => {
    const button = target.closest('[data-do]');
    if (button) DO[button.dataset.do]();
  });

  const save = targets.length === 1 ? saveRow(env, body) : null;

  function paint() {
    const { lut, mixed } = now();
    const run = waiting.runOf(keys);
    const options = [
      ['', 'None'],
      ...(S.root.luts ?? []).map(({ id, name }) => [id, name]),
      ...(mixed ? [[MIXED, 'Different looks']] : []),
      [IMPORT, 'Import a look file…'],
    ];
    const text = JSON.stringify(options);
    if (select.dataset.made !== text) {
      select.dataset.made = text;
      select.replaceChildren(...options.map(([id, name]) => new Option(name, id)));
      for (const option of select.options) option.disabled = option.value === MIXED;
    }
    select.value = mixed ? MIXED : (lut?.id ?? '');
    // It applies when it is let go, so nothing may move it before.
    if (!find('.col-strength').matches(':active')) strength.set(lut?.strength ?? 1);
    find('.col-strength').hidden = !lut || mixed;
    for (const field of [select, ...find('.col-strength').querySelectorAll('input')])
      field.disabled = !!waiting.run;

    find('.col-busy').hidden = !run;
    if (run) {
      const known = run.pct >= 0.001;
      const percent = `${Math.round(100 * run.pct)}%`;
      find('.col-busy b').textContent = known ? percent : '';
      find('.progress').classList.toggle('indeterminate', !known);
      find('.progress i').style.width = known ? percent : '';
    }
    const error = waiting.errorOf(keys);
    find('.col-error').hidden = !error;
    find('.col-error').textContent = error;
    const inherited =
      !whole && !run && lut && targets.every((target) => !ownLut(S.project, target));
    const hint = inherited
      ? 'This look file is set for the whole video.'
      : lut || mixed
        ? ''
        : 'Pick a look file to give the picture a ready-made colour style.';
    find('.col-hint').hidden = !hint;
    putText(find('.col-hint'), hint);
    find('[data-do="all"]').hidden = whole || targets.length > 1;
    find('[data-do="remove"]').hidden = !lut || mixed;
    for (const name of ['all', 'remove'])
      find(`[data-do="${name}"]`).disabled = !!waiting.run || !lut || mixed;
    save?.paint();
  }
  return paint;
}

/** The button that saves the colour which shows as a look file. */
export function saveRow({ S, targets: [target] }, host) {
  const row = el(`
    <div class="col-save">
      <button class="btn sm" type="button">Save as look file…</button>
      <p class="col-hint" role="status" hidden></p>
    </div>`);
  const [button, note] = row.children;
  host.append(row);
  const tell = (text, failed = false) => {
    note.hidden = !text;
    note.textContent = text;
    note.className = failed ? 'col-error' : 'col-hint';
  };
  let saving = false;
  const paint = () => {
    const lut = target.type === 'adjust' ? null : shownLut(S.project, target);
    const plain = gradeIsEmpty(shownGrade(S.project, target)) && (!lut || lut.id === 'none');
    button.disabled = saving || plain;
    putText(button, saving ? 'Saving…' : 'Save as look file…');
  };
  button.addEventListener('click', async () => {
    saving = true;
    tell('');
    paint();
    try {
      const { vignette } = shownGrade(S.project, target) ?? {};
      const { path } = await saveLookFile(S, target);
      const more = vignette ? '. The vignette is not part of a look file.' : '';
      if (path) tell(`Saved as ${fileName(path)}${more}`);
    } catch (error) {
      tell(error.message || 'The look file could not be saved.', true);
    }
    saving = false;
    paint();
  });
  return { paint };
}

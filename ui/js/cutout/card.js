// The card of Remove background in Effect Control: what is cut out, its edge, and how far the work is.
import { normalizeCutout } from '../../stage/model/clean-members.js';
import { el, putText, textEl } from '../dom.js';
import { tryEdit } from '../panel-kit.js';
import { M } from '../stage-api.js';
import { popOutState, popTarget } from './pop-out.js';
import { WORDS, statusText } from './words.js';

const KINDS = [
  ['person', WORDS.person, WORDS.personTip],
  ['subject', WORDS.subject, WORDS.subjectTip],
];
const PERCENT = { min: 0, max: 1, step: 0.1, mul: 100, unit: '%' };

/** Mounts the rows for the picked items; `env` is that of the inspector. */
export function mountCutoutCard(body, env) {
  const { S, ctx, refs, rows, fields } = env;
  const { cutout } = ctx;
  const items = () => refs.map(({ type, id }) => S.itemOf(type, id)).filter(Boolean);
  const settings = () => items().map((item) => normalizeCutout(item.cutout) ?? { kind: 'person' });
  const shared = (name, usual) => {
    const [one, ...others] = settings().map((now) => now[name] ?? usual);
    return others.every((value) => value === one) ? one : null;
  };
  const write = (label, change, live = false) =>
    tryEdit(S, label, (project) => refs.forEach(({ id }) => M.setCutout(project, id, change)), {
      live,
      src: 'insp',
      key: `cutout:${label}`,
    });

  // --- What is cut out ---------------------------------------------------------------------------------

  const kinds = el('<div class="insp-chips" role="group" aria-label="What stays"></div>');
  for (const [kind, label] of KINDS) {
    const chip = el('<button class="chip" type="button"></button>');
    chip.textContent = label;
    chip.dataset.kind = kind;
    chip.addEventListener('click', () => write('Change what is cut out', { kind }));
    kinds.append(chip);
  }
  const blocked = el(
    '<div class="co-blocked"><p class="col-hint"></p><button class="btn sm" type="button"></button></div>',
  );
  const [why, usePerson] = blocked.children;
  usePerson.textContent = WORDS.usePerson;
  usePerson.addEventListener('click', () => write('Change what is cut out', { kind: 'person' }));
  body.append(kinds, blocked);
  function paintKinds() {
    const now = shared('kind', 'person');
    const reason = cutout.subjectBlocked();
    for (const [i, chip] of [...kinds.children].entries()) {
      const [kind, , tip] = KINDS[i];
      chip.setAttribute('aria-pressed', String(kind === now));
      chip.disabled = kind === 'subject' && !!reason;
      chip.title = chip.disabled ? reason : tip;
    }
    blocked.hidden = now !== 'subject' || !reason;
    putText(why, reason);
  }

  // --- Its edge ----------------------------------------------------------------------------------------

  const slider = (name, label, tip, more) =>
    rows.number(body, {
      ...PERCENT,
      ...more,
      label,
      tip,
      usual: 0,
      current: () => shared(name, 0),
      write: (value, live) => write(`Change ${label.toLowerCase()}`, { [name]: value }, !!live),
    });
  fields.push(
    slider('edge', WORDS.edge, WORDS.edgeTip, { min: -1 }),
    slider('feather', WORDS.soften, WORDS.softenTip),
  );

  body.append(textEl('p', WORDS.edgeHint, 'col-hint'));

  // --- How far it is -----------------------------------------------------------------------------------

  const status = el(`
    <div class="co-status" role="status">
      <p></p><small></small>
      <div class="progress"><i></i></div>
      <button class="btn sm" type="button"></button>
    </div>`);
  const [line, sub, bar, act] = status.children;
  let view = null;
  act.addEventListener('click', () => cutout[act.dataset.act](view.key));
  function paintStatus() {
    const views = refs.map(({ id }) => cutout.view(id));
    view = views.find(({ state }) => state !== 'ready') ?? views[0];
    const backwards = view.state === 'none' && items().some(({ reverse }) => reverse);
    const told = statusText(view);
    putText(line, backwards ? WORDS.reversed : told.line);
    putText(sub, told.sub);
    status.hidden = !line.textContent;
    status.classList.toggle('err', told.tone === 'err');
    bar.hidden = !told.bar;
    bar.classList.toggle('indeterminate', !(told.pct > 0));
    bar.firstElementChild.style.width = told.pct > 0 ? `${Math.round(100 * told.pct)}%` : '';
    act.hidden = !told.button;
    act.dataset.act = told.button?.act ?? '';
    putText(act, told.button?.label ?? '');
  }
  body.append(status);

  // --- Pop out of the card -----------------------------------------------------------------------------

  const pop = el(
    '<div class="co-pop"><button class="btn sm" type="button"></button><p class="col-hint"></p></div>',
  );
  const [popButton, popHint] = pop.children;
  const popped = () => popTarget(refs.map((ref) => ({ ...ref, item: S.itemOf(ref.type, ref.id) })));
  popButton.addEventListener('click', () => cutout.popOut(popped().type, popped().id));
  function paintPop() {
    const one = popped();
    pop.hidden = !one;
    if (!one) return;
    const { type, item } = one;
    const { mode, reason } = popOutState(S.project, type, item);
    popButton.disabled = mode === 'no';
    putText(popButton, mode === 'remove' ? WORDS.popRemoveLabel : WORDS.popLabel);
    const remove = item.cutout?.pop ? WORDS.popCopy : WORDS.popHintOn;
    putText(popHint, mode === 'no' ? reason : mode === 'remove' ? remove : WORDS.popHint);
    pop.classList.toggle('off', mode === 'no');
  }
  body.append(pop);

  const paint = () => {
    if (!items().length) return;
    paintKinds();
    paintStatus();
    paintPop();
  };
  fields.push(paint);
  env.ends.push(S.on('busy', paint));
}

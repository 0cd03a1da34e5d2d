// The settings of the transition into a main clip, for the inspector.
import { ic } from '../../icons/icons.js';
import { SOUND_FACTS } from '../../stage/sound-facts.js';
import {
  dirParam,
  fullTransition,
  presetIdOf,
  presetOf,
  trParamShown,
} from '../../stage/transitions.js';
import { $$, el, esc, putText } from '../dom.js';
import { durText } from '../format.js';
import { rowFrame } from '../items/item-rows.js';
import { logCurve } from '../motion/bezier-model.js';
import { easeField } from '../motion/ease-field.js';
import { foldsUnder } from '../panel-kit.js';
import { toast } from '../ui.js';
import { durRange, shortNote, snapDur, speedChips } from './transition-model.js';
import {
  BUSY,
  applyAll,
  cutAt,
  openLibrary,
  patchCut,
  playTransition,
  removeCut,
  setKind,
} from './transition-ops.js';
import { soundRow } from './transition-sound.js';
import { createPreviewBox, dirButtons } from './transition-ui.js';

const NO_CUT = 'There is no cut here: a transition needs a clip right before this one.';
const PLAIN = 'This is a plain cut. Pick a transition to soften it.';
const OFF_ON = [
  ['', 'Off'],
  ['on', 'On'],
];
const EASING = 'Change easing';

const open = { easing: false }; // stays while the page runs

function hint(host, text) {
  const line = el('<p class="col-hint"></p>');
  line.textContent = text;
  host.append(line);
  return line;
}

function button(host, text, run, cls = 'ghost') {
  const one = el(`<button class="btn sm ${cls}" type="button"></button>`);
  one.textContent = text;
  one.addEventListener('click', run);
  host.append(one);
  return one;
}

/**
 * Writes the rows of the transition into the clip `refs[0].id`. `fields` takes functions that repaint,
 * `watch` one whose answer decides which rows there are, `ends` what is to be called at the end.
 */
export function mountTransition(host, { S, ctx, refs, fields, watch, ends, rows }) {
  const [{ id }] = refs;
  const cut = () => cutAt(S, id);
  const now = () => cut()?.tr ?? null;
  host.classList.add('tr-part');
  watch(() => [!!cut(), now()?.type, presetIdOf(now())]);
  if (!cut()) return void hint(host, NO_CUT);
  if (!now()) {
    hint(host, PLAIN);
    button(host, 'Choose a transition', () => openLibrary(ctx), 'tint');
    return;
  }
  const { def } = cut();
  const full = () => fullTransition(now()) ?? fullTransition({ type: def.id });
  const set = (name, value, live, label) =>
    patchCut(S, id, { [name]: value }, label, {
      live: !!live,
      key: `insp:${id}:transition:${name}`,
    });
  const env = { S, ctx, id, def, host, rows, fields, ends, cut, now, full, set };

  head(env);
  if (dirParam(def)) direction(env);
  duration(env);
  if (Object.keys(SOUND_FACTS).length) {
    const sound = soundRow(S, ctx, id);
    host.append(sound.el);
    fields.push(sound.refresh);
    ends.push(sound.destroy);
  }
  const plain = def.params.filter(({ key, kind }) => key !== 'dir' && kind !== 'ease');
  for (const param of plain) {
    if (def.pairs?.keys[0] === param.key) pairs(env);
    setting(env, param);
  }
  const ease = def.params.find(({ kind }) => kind === 'ease');
  if (ease) easing(env, ease);

  const buttons = el('<div class="insp-buttons"></div>');
  host.append(buttons);
  button(buttons, 'Apply to all cuts', () => applyAll(S, now(), id));
  button(buttons, 'Remove', () => removeCut(S, id));
}

function head({ S, ctx, id, def, host, fields, ends, now }) {
  const preview = createPreviewBox();
  const root = el(`
    <div class="tr-head"><div><b></b><p></p><span></span></div></div>`);
  root.prepend(preview.el);
  const [name, detail, buttons] = root.lastElementChild.children;
  const preset = presetOf(presetIdOf(now()));
  name.textContent = def.label;
  detail.textContent = preset && preset.id !== def.id ? `based on ${preset.label}` : '';
  button(buttons, 'Change', () => openLibrary(ctx), '');
  button(buttons, 'Play', () => playTransition(S, id) || toast(BUSY), '');
  host.append(root);
  hint(host, def.description);
  fields.push(() => preview.show(now()));
  ends.push(preview.destroy);
}

/** A row of our own, as wide as the others. */
function ownRow(host, label, html) {
  const { body } = rowFrame(host, { label });
  body.innerHTML = `<div class="row-select tr-row"><span></span>${html}</div>`;
  const [name, content] = body.firstElementChild.children;
  name.textContent = label;
  return content;
}

function direction({ S, id, def, host, fields, now }) {
  const { label, hint: title = '' } = dirParam(def);
  const list = ownRow(host, label, dirButtons(def, now().dir));
  list.parentElement.title = title;
  list.addEventListener('click', ({ target }) => {
    const dir = target.closest('.dir')?.dataset.dir;
    if (dir) setKind(S, id, now().preset ?? def.id, { ...kept(now()), dir });
  });
  fields.push(() => {
    for (const one of $$('.dir', list))
      one.setAttribute('aria-pressed', String(one.dataset.dir === now()?.dir));
  });
}

/** The settings of a transition without what names it. */
const kept = ({ type: _, preset: __, sound: ___, ...settings }) => settings;

function duration({ S, def, host, rows, fields, cut, now, set }) {
  const range = { min: def.min, max: def.max };
  const label = 'Change transition length';
  const write = (d, live) => set('duration', snapDur(d, S.fps, range), live, label);
  fields.push(
    rows.number(host, {
      label: 'Duration',
      ...range,
      step: 0.01,
      dec: 2,
      unit: ' s',
      usual: def.duration,
      curve: logCurve(def.min, def.max),
      txLabel: label,
      current: () => now()?.duration ?? def.duration,
      write,
    }),
  );
  const note = hint(host, '');
  const chips = el('<div class="insp-chips"></div>');
  for (const [name, d] of speedChips(def)) {
    const chip = el('<button class="chip" type="button"></button>');
    chip.textContent = name;
    chip.dataset.d = d;
    chip.addEventListener('click', () => write(d));
    chips.append(chip);
  }
  host.append(chips);
  fields.push(() => {
    if (!now()) return;
    const short = shortNote(cut(), S.fps);
    putText(note, short || durText(now().duration, S.fps));
    note.classList.toggle('warn', !!short);
    const { max } = durRange(cut());
    note.title = short && `At this cut it can be ${durText(max, S.fps)} at most.`;
    for (const chip of chips.children)
      chip.setAttribute('aria-pressed', String(Math.abs(chip.dataset.d - now().duration) <= 0.001));
  });
}

/** The row of any other setting. */
function setting({ host, rows, fields, full, set }, param) {
  const { key, label, kind, hint: title, options, min, max, step, mul, dec, unit } = param;
  const common = {
    label,
    title,
    usual: param.def ?? undefined,
    current: () => full()[key],
    write: (value, live) => set(key, value, live),
  };
  const row = {
    num: () =>
      rows.number(host, { ...common, min, max, step, mul, unit, dec: dec ?? (step < 1 ? 2 : 0) }),
    choice: () => rows.select(host, { ...common, options }),
    color: () =>
      rows.color(host, {
        ...common,
        usual: param.def ?? null,
        own: () => full()[key] ?? null,
        current: () => full()[key] ?? param.shown?.(full()),
      }),
    toggle: () =>
      rows.select(host, {
        ...common,
        options: OFF_ON,
        usual: param.def ? 'on' : '',
        current: () => (full()[key] ? 'on' : ''),
        write: (value) => set(key, value === 'on'),
      }),
  }[kind]();
  const node = host.lastElementChild;
  fields.push(() => {
    node.hidden = !trParamShown(param, full());
    row();
  });
}

/** Ready colours, as pairs that go together. */
function pairs({ S, id, def, host, fields, full }) {
  const { keys, list } = def.pairs;
  const buttons = list.map(
    ([name, a, b]) =>
      `<button class="tr-pair" type="button" title="${esc(name)}" aria-label="${esc(name)}" style="--a:${a};--b:${b}"></button>`,
  );
  const row = ownRow(host, 'Colours', `<span class="tr-pairs">${buttons.join('')}</span>`);
  const colours = (i) => ({ [keys[0]]: list[i][1], [keys[1]]: list[i][2] });
  [...row.children].forEach((one, i) => {
    one.addEventListener('click', () => patchCut(S, id, colours(i)));
    fields.push(() => {
      const same = Object.entries(colours(i)).every(([key, value]) => full()[key] === value);
      one.setAttribute('aria-pressed', String(same));
    });
  });
}

function easing({ S, host, fields, ends, now, set }, param) {
  const spec = () => now()?.ease ?? param.shown;
  const head = el(
    `<button class="sec-head" type="button">${ic('chevron-right', 14)}<span>Easing</span></button>`,
  );
  const body = el('<div class="tr-easing"></div>');
  host.append(head, body);
  foldsUnder(head, body, open, 'easing', () => {
    const field = easeField(S, {
      first: 'Standard',
      label: EASING,
      getSpec: spec,
      chosen: () => now()?.ease ?? '',
      getDur: () => now()?.duration,
      write: (ease, live) => set('ease', ease || null, live, EASING),
    });
    body.append(...field.parts);
    ends.push(field.destroy);
    fields.push(field.update);
  });
}

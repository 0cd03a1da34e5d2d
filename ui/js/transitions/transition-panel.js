// The settings of the transition into a main clip, for the inspector.
import { SOUND_FACTS } from '../../stage/sound-facts.js';
import { cutPlace } from '../../stage/transition-sound.js';
import {
  PRESETS,
  cleanTransition,
  fullTransition,
  presetIdOf,
  switchTransition,
  transitionDef,
  trParamShown,
} from '../../stage/transitions.js';
import { findItem } from '../items/item-api.js';
import { itemRows } from '../items/item-rows.js';
import { el } from '../dom.js';
import { tryEdit } from '../panel-kit.js';
import { M } from '../stage-api.js';
import { removeCut } from '../transition-ops.js';
import { changeCut, soundRow } from '../transition-sound.js';

const NO_CUT = 'There is no cut here: a transition needs a clip right before this one.';
const OFF_ON = [
  ['', 'Off'],
  ['on', 'On'],
];

const hint = (host, text) => {
  const line = el('<p class="col-hint"></p>');
  line.textContent = text;
  host.append(line);
};

/**
 * Writes the rows of the transition into the clip `refs[0].id`. `fields` takes functions that repaint,
 * `watch` one whose answer decides which rows there are, `ends` what is to be called at the end.
 */
export function mountTransition(host, { S, ctx, refs, fields, watch, ends, rows = itemRows(S) }) {
  const [{ id }] = refs;
  const isCut = () => !!cutPlace(M, S.project, id);
  watch(isCut);
  if (!isCut()) {
    hint(host, NO_CUT);
    return;
  }
  const now = () => cleanTransition(findItem(S.project, 'clip', id)?.transition);
  const change = (label, patch, sound = 'keep', opts = {}) =>
    tryEdit(
      S,
      label,
      (project) => {
        const clip = M.openItem(project, id).item;
        changeCut(project, clip, () => (clip.transition = patch(clip.transition)), sound);
      },
      { src: 'insp', ...opts },
    );
  const set = (name, value, live) =>
    change('Change transition', (tr) => cleanTransition({ ...tr, ...value }), 'keep', {
      ...{ live: !!live, key: `insp:${id}:transition:${name}` },
    });

  fields.push(
    rows.select(host, {
      label: 'Transition',
      options: PRESETS.map(({ id: preset, label }) => [preset, label]),
      current: () => presetIdOf(now()),
      write: (preset) =>
        change(
          preset === 'none' ? 'Remove transition' : 'Change transition',
          (tr) => switchTransition(tr, preset),
          'swap',
        ),
    }),
  );
  const type = () => now()?.type ?? '';
  watch(type);
  const def = transitionDef(type());
  if (!type() || !def) {
    hint(host, 'This is a plain cut. Pick a transition to soften it.');
    return;
  }
  hint(host, def.description);
  const full = () => fullTransition(now()) ?? {};
  fields.push(
    rows.number(host, {
      ...{ label: 'Duration', min: def.min, max: def.max, step: 0.01, dec: 2, unit: ' s' },
      ...{ usual: def.duration, txLabel: 'Change transition length' },
      current: () => now()?.duration ?? def.duration,
      write: (duration, live) => set('duration', { duration }, live),
    }),
  );
  for (const param of def.params) {
    const { key, label, kind, hint: title, options, min, max, step, mul, dec, unit } = param;
    if (kind === 'ease') continue;
    const common = {
      ...{ label, title, usual: param.def ?? undefined, current: () => full()[key] },
      write: (value, live) => set(key, { [key]: value }, live),
    };
    const row = {
      num: () =>
        rows.number(host, { ...common, min, max, step, mul, unit, dec: dec ?? (step < 1 ? 2 : 0) }),
      choice: () => rows.select(host, { ...common, options }),
      color: () => rows.color(host, common),
      toggle: () =>
        rows.select(host, {
          ...{ ...common, options: OFF_ON, usual: param.def ? 'on' : '' },
          current: () => (full()[key] ? 'on' : ''),
          write: (value) => set(key, { [key]: value === 'on' }),
        }),
    }[kind]();
    const node = host.lastElementChild;
    fields.push(() => {
      node.hidden = !trParamShown(param, full());
      row();
    });
  }
  if (Object.keys(SOUND_FACTS).length) {
    const sound = soundRow(S, ctx, id);
    host.append(sound.el);
    fields.push(sound.refresh);
    ends.push(sound.destroy);
  }
  const remove = el('<button class="btn sm ghost" type="button">Remove transition</button>');
  remove.addEventListener('click', () => removeCut(S, id));
  const buttons = el('<div class="insp-buttons"></div>');
  buttons.append(remove);
  host.append(buttons);
}

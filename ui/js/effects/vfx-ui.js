// The Look and Overlay groups of an item's controls, made from the catalogue.
import { DUOTONE_PAIRS, LOOKS, OVERLAYS, vfxDef, vfxKeyProps } from '../../stage/vfx.js';
import { el, putText } from '../dom.js';
import { findItem } from '../items/item-api.js';
import { kfNumber } from '../keyframes/keyframe-ui.js';
import { tryEdit } from '../panel-kit.js';
import { M } from '../stage-api.js';

const KINDS = {
  look: {
    field: 'vlook',
    label: 'Look',
    list: LOOKS,
    title: 'Changes how the picture itself looks.',
    none: 'No look. Pick one here or in the Effects tab.',
  },
  overlay: {
    field: 'vover',
    label: 'Overlay',
    list: OVERLAYS,
    title: 'Draws something over the picture: film edges, dust or a light leak.',
    none: 'No overlay. Pick one here or in the Effects tab.',
  },
};

const OFF_ON = [
  ['', 'Off'],
  ['on', 'On'],
];

/**
 * Builds the group `kind` ("look" or "overlay") of the item {id} of `type` in `host`; `rows` are the row
 * functions of the panel (see item-rows.js). Answers the function that shows the item's values.
 */
export function vfxGroup(host, { id }, kind, rows, type, S) {
  const { field, label, list, title, none } = KINDS[kind];
  const item = () => findItem(S.project, type, id);
  const spec = () => item()?.[field] ?? null;
  const change = (name, value, opts) =>
    tryEdit(S, name, (project) => M.setVfx(project, id, kind, value), { src: 'insp', ...opts });

  const updates = [
    rows.select(host, {
      label,
      title,
      options: [['none', 'None'], ...list.map((def) => [def.id, def.label])],
      current: () => spec()?.id ?? 'none',
      write: (value) => change(`Change ${label.toLowerCase()}`, value === 'none' ? null : value),
    }),
  ];
  const text = el('<p class="col-hint"></p>');
  const body = el('<div class="sec-body"></div>');
  host.append(text, body);
  let built = null;
  let inner = [];

  function numberRow(param) {
    const { key, label: name, hint: title, min, max, step, def: usual, mul, dec, unit } = param;
    const range = { label: name, title, min, max, step, mul, dec, unit, usual };
    const prop = `${field}.${key}`;
    const put = (project, one, v) => M.setVfx(project, one.id, kind, { [key]: v });
    if (vfxKeyProps(spec()?.id).includes(prop))
      return kfNumber({ S, fields: [], rows }, body, { ...range, type, id, prop, put }).update;
    return rows.number(body, {
      ...range,
      current: () => spec()?.[key] ?? usual,
      write: (v, live) =>
        change(`Change ${name.toLowerCase()}`, { [key]: v }, { live, key: `vfx ${id} ${prop}` }),
    });
  }
  function row(param) {
    const { key, label: name, hint, kind: what, options } = param;
    if (what === 'number') return numberRow(param);
    const label = `Change ${name.toLowerCase()}`;
    const set = (value) => change(label, { [key]: value }, { key: `vfx ${id} ${key}` });
    const common = { label: name, title: hint, current: () => spec()?.[key] };
    if (what === 'color') return rows.color(body, { ...common, write: set });
    if (what === 'choice') return rows.select(body, { ...common, options, write: set });
    return rows.select(body, {
      ...common,
      options: OFF_ON,
      current: () => (spec()?.[key] ? 'on' : ''),
      write: (value) => set(value === 'on'),
    });
  }

  /** One click for two or three colours that go together. */
  function pairs() {
    const chips = el('<div class="vfx-pairs" role="group" aria-label="Colour pairs"></div>');
    for (const { label, shadows, mid, highlights } of DUOTONE_PAIRS) {
      const chip = el('<button type="button"></button>');
      Object.assign(chip, { title: label });
      chip.setAttribute('aria-label', label);
      chip.style.background = `linear-gradient(90deg, ${shadows} 50%, ${highlights} 50%)`;
      chip.addEventListener('click', () =>
        change('Change duotone colours', {
          shadows,
          highlights,
          useMid: !!mid,
          ...(mid && { mid }),
        }),
      );
      chips.append(chip);
    }
    body.append(chips);
  }

  function update() {
    const now = spec();
    const def = vfxDef(now?.id);
    if (built !== (def?.id ?? '')) {
      built = def?.id ?? '';
      body.replaceChildren();
      if (built === 'duotone') pairs();
      inner = (def?.params ?? []).map((param) => {
        const paint = row(param);
        const node = body.lastElementChild;
        if (built !== 'duotone' || param.key !== 'mid') return paint;
        return () => {
          node.hidden = !spec()?.useMid;
          paint();
        };
      });
    }
    putText(text, def?.text ?? none);
    for (const paint of [...updates, ...inner]) paint();
  }
  update();
  return update;
}

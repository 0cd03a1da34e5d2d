// The settings that a component offers: its words, colours, numbers and fonts, in the inspector.
import { compState, compValueOpts, COMP_BUILTIN_FONTS } from '../../stage/model/comp-values.js';
import { setCompValues } from '../../stage/compitems.js';
import { controlValues } from '../../stage/components/values.js';
import { el, textEl } from '../dom.js';
import { section, switchRow, tryEdit } from '../panel-kit.js';

const DIFFERENT = 'Different in each';

/** Mounts the card for the picked components; only those of the first one's kind are changed. */
export function mountComponentCard(host, env) {
  const { S, refs, rows, fields, watch } = env;
  const first = S.itemOf('comp', refs[0].id);
  const state = compState(S.project, first.def);
  if (!state.ok) {
    const box = section(host, state.name || 'Component').body;
    box.append(textEl('p', `This component has a problem. ${state.problem}`, 'banner warn'));
    return;
  }
  const { def } = state;
  const same = () =>
    refs.map(({ id }) => S.itemOf('comp', id)).filter((item) => item?.def === first.def);
  watch(() => first.def);

  /** What all of them have in a control, or null. */
  const current = (id) => {
    const values = same().map(
      (item) => controlValues(def, item.values, compValueOpts(S.project))[id],
    );
    const [one] = values;
    return values.every((value) => JSON.stringify(value) === JSON.stringify(one))
      ? (one ?? null)
      : null;
  };
  const write = ({ id, label }, value, live = false) =>
    tryEdit(
      S,
      `Change ${label.toLowerCase()}`,
      (project) => {
        for (const item of same()) setCompValues(project, item.id, { [id]: value });
      },
      { live, src: 'insp', key: `cmp:${refs[0].id}:${id}` },
    );

  const ROWS = {
    text(body, control) {
      const tag = control.lines > 1 ? 'textarea rows="3"' : 'input type="text"';
      const field = el(
        `<label class="field"><span></span><${tag} class="input" maxlength="${Number(control.max) || 80}" spellcheck="false" autocomplete="off"></label>`,
      );
      field.firstElementChild.textContent = control.label;
      const input = field.lastElementChild;
      input.addEventListener('input', () => write(control, input.value.toWellFormed()));
      body.append(field);
      return () => {
        const now = current(control.id);
        input.placeholder = now === null ? DIFFERENT : '';
        if (document.activeElement !== input) input.value = now ?? '';
      };
    },
    color: (body, control) =>
      rows.color(body, {
        ...{ label: control.label, usual: control.default, current: () => current(control.id) },
        write: (value) => write(control, value),
      }),
    number: (body, control) =>
      rows.number(body, {
        ...{ label: control.label, min: control.min, max: control.max, step: control.step },
        ...{ unit: control.unit ?? '', usual: control.default },
        current: () => current(control.id),
        write: (value, live) => write(control, value, !!live),
      }),
    toggle: (body, control) =>
      switchRow(body, {
        label: control.label,
        get: () => current(control.id) ?? 'mixed',
        on: (value) => write(control, value),
      }).paint,
    choice: (body, control) =>
      rows.select(body, {
        ...{ label: control.label, usual: control.default, current: () => current(control.id) },
        options: control.options.map(({ value, label }) => [value, label]),
        write: (value) => write(control, value),
      }),
    font(body, control) {
      const own = def.fonts?.map(({ family }) => family) ?? [];
      const options = [
        ...own.map((family) => [`bundled ${family}`, family]),
        ...COMP_BUILTIN_FONTS.map((family) => [`builtin ${family}`, family]),
      ];
      const keyOf = (value) => {
        const [[kind, family] = []] = Object.entries(value ?? {}).filter(([name]) =>
          ['bundled', 'builtin'].includes(name),
        );
        return kind ? `${kind} ${family}` : null;
      };
      return rows.select(body, {
        ...{ label: control.label, options, usual: keyOf(control.default) },
        current: () => keyOf(current(control.id)),
        write(key) {
          const gap = key.indexOf(' ');
          write(control, { [key.slice(0, gap)]: key.slice(gap + 1) });
        },
      });
    },
    picture(body, control) {
      const pictures = S.root.media.filter(({ kind }) => kind === 'image');
      const usual = typeof control.default === 'string' ? control.default : '';
      return rows.select(body, {
        ...{ label: control.label, usual },
        options: [[usual, 'As designed'], ...pictures.map(({ id, name }) => [`media ${id}`, name])],
        current() {
          const now = current(control.id);
          return now?.media ? `media ${now.media}` : (now ?? usual);
        },
        write: (key) => write(control, key.startsWith('media ') ? { media: key.slice(6) } : null),
      });
    },
    time: (body, control) =>
      rows.number(body, {
        ...{ label: control.label, min: 0, max: Math.max(control.default, def.length), step: 0.05 },
        ...{ unit: 's', usual: control.default, current: () => current(control.id) },
        write: (value, live) => write(control, value, !!live),
      }),
  };

  let group = null;
  let body = null;
  for (const control of def.controls) {
    const title = control.group ?? def.name;
    if (title !== group) {
      body = section(host, title).body;
      group = title;
    }
    const update = ROWS[control.type](body, control);
    update();
    fields.push(update);
  }
}

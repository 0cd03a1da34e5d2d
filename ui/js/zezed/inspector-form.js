// The rows of the inspector "Change", and how what is typed into them is shown and written.
import { ic } from '../../icons/icons.js';
import { el, textEl } from '../dom.js';
import { itemRows } from '../items/item-rows.js';
import { section, switchRow } from '../panel-kit.js';
import { liveLook } from './live-look.js';
import { SHARED, WORDS, applyField } from './zezed-pick.js';

const PERCENT = { step: 0.01, mul: 100, unit: '%' };
export const LOOK = ['fontFamily', 'fontSize', 'weight', 'color', 'italic', 'uppercase'];
export const SHOW = ['opacity', 'scale', 'volume'];
export const SECONDS = { step: 0.01, dec: 2, unit: ' s', slider: false };
const NUMBERS = {
  fontSize: { min: 8, max: 400, unit: ' px' },
  opacity: { min: 0, max: 1, ...PERCENT },
  scale: { min: 0.1, max: 4, ...PERCENT },
  volume: { min: 0, max: 1, ...PERCENT },
};
const LABELS = new Map([...SHARED, ['fontFamily', 'Font']]);

/**
 * Rows in `host`; `frame()` is the client of the page, and `values` comes from inspector-values.js. Answers
 * - `follow(update)`: calls `update(others)` whenever the values are shown as they are now, which `paint(others)` does:
 *   with `others` after somebody else changed them;
 * - `write(edits, label, how)`: `how.live` in the middle of a drag, `how.now` when nothing more can follow;
 * - `rows`: number, select and colour rows that write so; `group(title, keys)`: a section with a row a field;
 * - `host`; `section(title)` → its body, `head(icon, title, detail)`, `note(body, text)`, `clear()`.
 */
export function createForm(comp, host, frame, values) {
  const { current } = values;
  const { different } = WORDS;
  let updates = [];
  const follow = (update) => updates.push(update);

  // One drag of a slider is one step, and shown while it lasts.
  const rows = itemRows({
    begin: (label) => comp.begin(label),
    end() {
      frame()?.keep();
      comp.end();
    },
    abort() {
      frame()?.restore();
      comp.abort();
    },
  });

  function write(
    edits,
    label,
    { live = false, now = false, key = label, css = liveLook(edits) } = {},
  ) {
    if (css.length) frame()?.style(css);
    if (!live) frame()?.keep();
    return live || now ? comp.edit(edits, label) : comp.editSoon(`field ${key}`, edits, label);
  }
  const change = (key, value, how) =>
    write(applyField(comp.selectedItems, key, value), `Change ${key}`, how);

  // --- A row for a field ---------------------------------------------------------------------------------

  function switchField(body, key, label) {
    const get = () => {
      const { value, mixed } = current(key);
      return mixed ? 'mixed' : !!value;
    };
    const line = switchRow(body, { label, get, on: (on) => change(key, on, { now: true }) });
    return () => {
      line.paint();
      line.el.title = get() === 'mixed' ? different : '';
    };
  }
  const colorField = (body, key, label) =>
    rows.color(body, {
      label,
      current: () => current(key).value,
      mixed: different,
      write: (v) => change(key, v),
    });
  const choiceField = (options, read) => (body, key, label) =>
    rows.select(body, {
      label,
      mixed: different,
      options,
      current: () => (current(key).mixed ? null : String(current(key).value ?? '')),
      write: (v) => change(key, read(v), { now: true }),
    });
  const numberField = (body, key, label) =>
    rows.number(body, {
      label,
      ...NUMBERS[key],
      different,
      usual: null,
      current: () => current(key).value,
      write: (v, live) => change(key, v, { live }),
    });
  const FIELDS = {
    italic: switchField,
    uppercase: switchField,
    color: colorField,
    weight: choiceField(values.weights, Number),
    fontFamily: choiceField(values.fonts, String),
  };

  const newSection = (title) => section(host, title).body;
  return {
    host,
    rows,
    write,
    follow,
    section: newSection,
    note: (body, text) => body.append(textEl('p', text, 'col-hint')),
    group(title, keys) {
      if (!keys.length) return null;
      const body = newSection(title);
      for (const key of keys) follow((FIELDS[key] ?? numberField)(body, key, LABELS.get(key)));
      return body;
    },
    head(icon, title, detail) {
      const line = el(
        `<header class="insp-head zz-head">${ic(icon, 18)}<div><h2></h2><p></p></div></header>`,
      );
      const [name, place] = line.lastElementChild.children;
      host.append(line);
      follow(() => {
        name.textContent = name.title = title();
        place.textContent = place.title = detail();
      });
    },
    paint: (others = false) => updates.forEach((update) => update(others)),
    clear() {
      updates = [];
      host.replaceChildren();
    },
  };
}

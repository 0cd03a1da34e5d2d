// The inspector "Change": everything that can be changed about what is picked.
import { ic } from '../../icons/icons.js';
import { el, textEl } from '../dom.js';
import { numberField } from '../fields.js';
import { count } from '../format.js';
import { itemRows } from '../items/item-rows.js';
import { section, switchRow } from '../panel-kit.js';
import { KIND_NAME, kindIcon, nameOf, placeOf } from './kinds.js';
import { liveLook } from './live-look.js';
import { positionRows } from './position-rows.js';
import {
  SHARED,
  WORDS,
  applyField,
  canRetype,
  mergeValue,
  sameColor,
  sameNumber,
  sharedFields,
  shiftPlan,
  textResult,
} from './zezed-pick.js';

const WEIGHTS = new Map([
  [300, 'Light'],
  [400, 'Regular'],
  [500, 'Medium'],
  [600, 'Semibold'],
  [700, 'Bold'],
  [800, 'Extra bold'],
  [900, 'Black'],
]);
const PERCENT = { step: 0.01, mul: 100, unit: '%' };
const LONGEST = 36_000; // s
const SECONDS = { step: 0.01, dec: 2, unit: ' s', slider: false };
const NUMBERS = {
  fontSize: { min: 8, max: 400, unit: ' px' },
  opacity: { min: 0, max: 1, ...PERCENT },
  scale: { min: 0.1, max: 4, ...PERCENT },
  volume: { min: 0, max: 1, ...PERCENT },
};
const LOOK = ['fontFamily', 'fontSize', 'weight', 'color', 'italic', 'uppercase'];
const SHOW = ['opacity', 'scale', 'volume'];
const LABELS = new Map(SHARED);
const FALLBACK = { opacity: 1, scale: 1, volume: 1, fontSize: 16, weight: 400 };
const PATIENCE = 60; // ms that fields wait for what the page tells of a new pick
const HEX = /^#[0-9a-f]{6}$/i;

const NONE = [
  'Pick something to change it.',
  'Click a word or picture in the video, drag a box around several, click a block in the timeline, or a line in the list.',
];

/** `ctx.player()` answers the player of the workspace. */
export function createZezedInspector(comp, root, ctx) {
  const host = el('<div class="insp-host zz-insp"></div>');
  root.append(host);
  let updates = []; // functions that show the values as they are now
  let looks = new Map(); // id to what the page draws: {look, info, then: the item at that time}
  let shape = '';
  let asked = 0;
  let late = 0;

  const items = () => comp.selectedItems;
  const frame = () => ctx.player()?.frame;

  // --- Values --------------------------------------------------------------------------------------------

  /** What an item shows: its own value, or what the page's style sheets make of it. */
  function valueOf(it, key) {
    const own = it.style[key];
    const drawn = looks.get(it.id)?.look?.[key];
    if (key === 'color') return HEX.test(own) ? own : (drawn ?? own ?? '#FFFFFF');
    return own ?? (key === 'scale' ? null : drawn) ?? FALLBACK[key] ?? null;
  }
  function current(key) {
    const same = { color: sameColor, fontFamily: Object.is }[key] ?? sameNumber;
    return mergeValue(items(), (it) => valueOf(it, key), same);
  }

  // --- Changes ---------------------------------------------------------------------------------------------

  // One drag of a slider is one step, and shown while it lasts.
  const session = {
    begin: (label) => comp.begin(label),
    end() {
      frame()?.keep();
      comp.end();
    },
    abort() {
      frame()?.restore();
      comp.abort();
    },
  };
  const rows = itemRows(session);

  /** `live` in the middle of a drag; `now` when nothing more can follow, as after a choice. */
  function write(
    edits,
    label,
    { live = false, now = false, key = label, css = liveLook(edits) } = {},
  ) {
    if (css.length) frame()?.style(css);
    if (!live) frame()?.keep();
    return live || now ? comp.edit(edits, label) : comp.editSoon(`field ${key}`, edits, label);
  }
  const change = (key, value, how) => write(applyField(items(), key, value), `Change ${key}`, how);

  // --- Rows --------------------------------------------------------------------------------------------------

  function row(body, key) {
    const label = { fontFamily: 'Font' }[key] ?? LABELS.get(key);
    const { different } = WORDS;
    if (key === 'italic' || key === 'uppercase') {
      const get = () => {
        const { value, mixed } = current(key);
        return mixed ? 'mixed' : !!value;
      };
      const line = switchRow(body, { label, get, on: (on) => change(key, on, { now: true }) });
      return updates.push(() => {
        line.paint();
        line.el.title = get() === 'mixed' ? different : '';
      });
    }
    const now = () => current(key).value;
    if (key === 'color') {
      const color = { label, current: now, mixed: different, write: (v) => change(key, v) };
      return updates.push(rows.color(body, color));
    }
    if (key === 'weight' || key === 'fontFamily') {
      const read = key === 'weight' ? Number : String;
      return updates.push(
        rows.select(body, {
          label,
          mixed: different,
          options: key === 'weight' ? weights() : fonts(),
          current: () => (current(key).mixed ? null : String(now() ?? '')),
          write: (v) => change(key, read(v), { now: true }),
        }),
      );
    }
    updates.push(
      rows.number(body, {
        label,
        ...NUMBERS[key],
        different,
        usual: null,
        current: now,
        write: (v, live) => change(key, v, { live }),
      }),
    );
  }

  function weights() {
    const own = items()
      .map((it) => valueOf(it, 'weight'))
      .filter(Boolean);
    const all = [...new Set([...WEIGHTS.keys(), ...own])].sort((a, b) => a - b);
    return all.map((weight) => [String(weight), WEIGHTS.get(weight) ?? String(weight)]);
  }
  function fonts() {
    const own = items()
      .map((it) => valueOf(it, 'fontFamily'))
      .filter(Boolean);
    return [...new Set([...own.filter((name) => !comp.fonts.includes(name)), ...comp.fonts])].map(
      (name) => [name, name],
    );
  }

  function group(title, keys) {
    if (!keys.length) return null;
    const { body } = section(host, title);
    for (const key of keys) row(body, key);
    return body;
  }
  const note = (body, text) => body.append(textEl('p', text, 'col-hint'));

  function head(icon, title, detail) {
    const line = el(
      `<header class="insp-head zz-head">${ic(icon, 18)}<div><h2></h2><p></p></div></header>`,
    );
    const [name, place] = line.lastElementChild.children;
    host.append(line);
    updates.push(() => {
      name.textContent = name.title = title();
      place.textContent = place.title = detail();
    });
  }

  // --- One item ------------------------------------------------------------------------------------------------

  function words(id) {
    const { body } = section(host, 'Words');
    const area = el(
      '<textarea class="input" rows="2" spellcheck="false" aria-label="Text"></textarea>',
    );
    const now = () => comp.byId.get(id);
    area.addEventListener('input', () => {
      const text = now() && textResult(now(), area.value);
      if (typeof text === 'string') write([{ target: id, set: { text } }], 'Change text');
    });
    area.addEventListener('keydown', (event) => {
      if (event.key === 'Escape') area.blur();
    });
    updates.push(() => {
      const text = now()?.text ?? '';
      if (document.activeElement !== area && area.value !== text) area.value = text;
    });
    body.append(area);
  }

  function time(id) {
    const { editable, from = 0 } = comp.byId.get(id);
    const { body } = section(host, 'Time');
    for (const [key, label, min] of [
      ['start', 'Start', from],
      ['duration', 'Length', 0.05],
    ]) {
      if (!editable.includes(key)) continue;
      updates.push(
        rows.number(body, {
          label,
          ...SECONDS,
          min,
          max: Math.max(1, Math.min(comp.reach, LONGEST)),
          current: () => comp.byId.get(id)?.[key] ?? 0,
          write: (v, live) => write([{ target: id, set: { [key]: v } }], `Change ${key}`, { live }),
        }),
      );
    }
  }

  function one({ id, kind, editable }) {
    const now = () => comp.byId.get(id) ?? { kind, label: '', editable: [], style: {} };
    const has = (keys) => keys.filter((key) => editable.includes(key));
    head(
      kindIcon(kind),
      () => nameOf(now()),
      () => placeOf(comp, now()),
    );
    if (!editable.length) return note(host, 'This one cannot be changed here.');
    if (canRetype({ editable })) words(id);
    const look = group('Look', has(LOOK));
    if (look && kind === 'text' && !canRetype({ editable })) note(look, WORDS.parts);
    if (has(['x', 'left']).length) {
      const { body } = section(host, 'Position');
      const facts = () => looks.get(id) ?? { info: null, then: now() };
      updates.push(positionRows(body, { comp, id, rows, facts, write }));
    }
    group(editable.includes('volume') ? 'Sound' : 'Show', has(SHOW));
    if (has(['start', 'duration']).length) time(id);
  }

  // --- Several -------------------------------------------------------------------------------------------------

  function kinds(picked) {
    const sums = new Map();
    for (const { kind } of picked) sums.set(kind, (sums.get(kind) ?? 0) + 1);
    return [...sums].map(([kind, n]) => count(n, KIND_NAME[kind].toLowerCase())).join(', ');
  }

  function later() {
    const { body } = section(host, 'Time');
    const field = numberField({
      label: 'Move later by',
      ...SECONDS,
      min: -3600,
      max: 3600,
      onChange(by, final) {
        if (!final || !by) return;
        const edits = shiftPlan(items(), by, comp.reach);
        if (edits.length) write(edits, 'Move in time', { now: true });
        field.set(0);
      },
    });
    field.box.addEventListener('blur', () => field.set(0));
    body.append(field.el);
    note(
      body,
      'Moves every picked block in time by the same amount. Use a minus to move them earlier.',
    );
  }

  function several(picked) {
    head(
      'box-multiple',
      () => WORDS.several(picked.length),
      () => kinds(picked),
    );
    const shared = sharedFields(picked);
    const has = (keys) => keys.filter((key) => shared.fields.includes(key));
    group('Look', has(SHARED.map(([key]) => key).filter((key) => LOOK.includes(key))));
    group(shared.fields.includes('volume') ? 'Sound' : 'Show', has(SHOW));
    if (shared.time) later();
    if (!shared.fields.length && !shared.time) {
      note(
        host,
        'These have nothing in common that can be changed together. Pick fewer, or pick ones of the same kind.',
      );
    }
    note(host, 'Drag them in the picture to move them together, or use the arrow keys.');
  }

  // --- Following -----------------------------------------------------------------------------------------------------

  /** What decides which rows there are. */
  const shapeNow = () =>
    JSON.stringify([items().map(({ id, kind, editable }) => [id, kind, editable]), comp.fonts]);

  function build() {
    shape = shapeNow();
    updates = [];
    host.replaceChildren();
    host.scrollTop = 0;
    const picked = items();
    if (!picked.length) {
      const empty = el('<div class="zz-empty"></div>');
      empty.append(textEl('b', NONE[0]), textEl('p', NONE[1]));
      host.append(empty);
    } else if (picked.length > 1) several(picked);
    else one(picked[0]);
    paint();
  }
  const paint = () => updates.forEach((update) => update());

  /** Asks the page how it draws what is picked; answers false when something else is picked by then. */
  async function look() {
    const player = ctx.player();
    const picked = player ? items() : [];
    const mine = (asked += 1);
    const found = await Promise.all(
      picked.map(async (then) => {
        const [look, info] = await Promise.all([player.computed(then.id), player.info(then.id)]);
        return [then.id, { look, info, then }];
      }),
    );
    if (mine !== asked) return false;
    looks = new Map(found);
    return true;
  }

  async function learn() {
    const before = [weights(), fonts()].join();
    if (!(await look())) return;
    // Choices that only the page knows are rows of their own.
    if ([weights(), fonts()].join() !== before) build();
    else paint();
  }

  function changed({ ids, local, reload }) {
    if (reload && shapeNow() !== shape) build();
    else if (reload || ids.some((id) => comp.isSelected(id))) paint();
    else return;
    if (!local) learn();
  }
  const ends = [
    comp.on('select', async () => {
      looks = new Map();
      clearTimeout(late);
      late = setTimeout(build, PATIENCE);
      if (!(await look())) return;
      clearTimeout(late);
      build();
    }),
    comp.on('items', changed),
    comp.on('page', learn),
  ];
  // A field that is left has its last value.
  host.addEventListener('focusout', ({ target }) => {
    if (target.matches('textarea, [type="text"]')) comp.flush();
  });
  build();
  return {
    rebuild: build,
    destroy() {
      ends.forEach((end) => end());
      clearTimeout(late);
      asked = NaN;
      host.remove();
    },
  };
}
